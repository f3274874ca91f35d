#pragma once

#include "bitmapzor/image/magick/MagickBitmap.h"

#include <functional>
#include <optional>

/// A GIF file, whose frames may hold only what has changed. ImageMagick would keep every frame up to the wanted one, so
/// it gets them one by one, each as a file of its own.
class CGifAnimation {
public:
    using Decoder = std::function<Magick::Image(std::string_view file)>;

    explicit CGifAnimation(std::string_view file);

    /// At least 1: whether a picture is there shows when it is read.
    size_t Count() const { return std::max(m_frames.size(), size_t(1)); }
    /// The frame as it is seen. One after the other is fastest.
    Magick::Image Show(size_t frame, const Decoder& decode);

private:
    struct Frame {
        size_t end; ///< its place in the file
        bool fills, hasHoles;
        MagickCore::DisposeType disposal;

        bool HidesAllBefore() const { return fills && !hasHoles && disposal != MagickCore::PreviousDispose; }
    };

    std::string Cut(size_t frame) const;
    Magick::Image Draw(const Magick::Image& image, const Frame& frame);

    std::string m_file;
    std::string m_start; // what every frame needs of the file
    std::vector<Frame> m_frames;
    std::optional<Magick::Image> m_canvas; // on which the next one is drawn
    size_t m_next = 0;
};
