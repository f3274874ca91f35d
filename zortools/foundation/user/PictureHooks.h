#pragma once

#include "platform/core/Text.h"

#include <cstddef>
#include <span>
#include <vector>

class Bitmap;

/// How code that links no library of pictures hands pictures to other programs.
///
/// An image block is the 40 bytes of a bitmap's info header, 4 zeros, a table of 256 colours when a pixel has fewer
/// than 16 bits, and the rows from the lowest on, padded to 4 bytes.
class CPictureHooks {
public:
    /// A new bitmap of an image file that fits the size; null when it cannot be read.
    virtual Bitmap* ReadThumbnail(const CString& path, int width, int height) = 0;
    /// Empty for a bitmap without pixels.
    virtual std::vector<std::byte> ToBlock(const Bitmap& bitmap) = 0;
    /// A new bitmap; null unless the block holds what its header claims.
    virtual Bitmap* FromBlock(std::span<const std::byte> block, bool& hasAlpha) = 0;
    virtual void Release(Bitmap* bitmap) = 0;

protected:
    ~CPictureHooks() = default;
};

/// The library of pictures installs its own for as long as it is started; null otherwise.
void SetPictureHooks(CPictureHooks* hooks);
CPictureHooks* GetPictureHooks();
