/*
 * Manages the pixel memory of bitmaps, and creates, copies and converts them by type. The table
 * kTypes ties a type to its storage, working type, name and create function, and the methods that
 * ask about a type look it up there. ConvertToType and ConvertIfNeeded compare storages first and
 * have CopyAsType write new pixels only where these differ. OnPixelsChange is called before pixels
 * are replaced or handed out for writing.
 */
#include "bitmapzor/image/pixels/Bitmap.h"

#include "bitmapzor/image/magick/MagickBitmap.h"
#include "bitmapzor/image/palette/IndexedBitmap.h"
#include "bitmapzor/image/pixels/Conversion.h"
#include "bitmapzor/image/pixels/FloatBitmaps.h"
#include "bitmapzor/image/pixels/Texts.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cstring>
#include <sys/mman.h>

namespace {

struct TypeInfo {
    // Types that share a storage have the same pixel layout, so ConvertToType can turn one into
    // the other by changing the type alone.
    BitmapType type, storage, working;
    unsigned nameId;
    Bitmap* (*create)(int width, int height);
};

template <class T> constexpr TypeInfo Row(BitmapType storage, BitmapType working, unsigned nameId) {
    // The lambda captures nothing, so it converts to a plain function pointer, which a constexpr
    // table can hold.
    return {T::kType, storage, working, nameId, [](int width, int height) -> Bitmap* { return new T(width, height); }};
}

// BITMAP_FLOAT is a mere storage, without a name or a create function, so CreateBitmap returns
// null for it. Its row serves GetWorkingType, which looks up the storage and not the type.
constexpr TypeInfo kTypes[] = {
    Row<rgbBitmap>(BITMAP_RGB, BITMAP_RGB, TEXT_PIXELS_RGB),
    Row<rgbaBitmap>(BITMAP_RGBA, BITMAP_RGBA, TEXT_PIXELS_RGBA),
    Row<g8Bitmap>(BITMAP_G8, BITMAP_G8, TEXT_PIXELS_GRAY),
    Row<gaBitmap>(BITMAP_GA, BITMAP_GA, TEXT_PIXELS_GRAY_ALPHA),
    Row<rgbShortBitmap>(BITMAP_RGBSHORT, BITMAP_RGB, TEXT_PIXELS_RGB16),
    Row<indexedBitmap>(BITMAP_INDEXED, BITMAP_RGB, TEXT_PIXELS_INDEXED),
    Row<monochromeBitmap>(BITMAP_MONOCHROME, BITMAP_RGB, TEXT_PIXELS_MONOCHROME),
    Row<cmykBitmap>(BITMAP_CMYK, BITMAP_RGB, TEXT_PIXELS_CMYK),
    Row<magickBitmap>(BITMAP_MAGICK, BITMAP_MAGICK, TEXT_PIXELS_UNKNOWN),
    Row<alphaBitmap>(BITMAP_G8, BITMAP_G8, TEXT_PIXELS_ALPHA),
    Row<zBitmap>(BITMAP_FLOAT, BITMAP_RGB, TEXT_PIXELS_DEPTH),
    Row<materialBitmap>(BITMAP_G8, BITMAP_G8, TEXT_PIXELS_MATERIAL),
    Row<objectBitmap>(BITMAP_G16, BITMAP_G16, TEXT_PIXELS_OBJECTS),
    Row<uvBitmap>(BITMAP_UV, BITMAP_RGBA, TEXT_PIXELS_UV),
    Row<normalBitmap>(BITMAP_FLOAT, BITMAP_RGB, TEXT_PIXELS_NORMALS),
    Row<nonclampedBitmap>(BITMAP_RGBA, BITMAP_RGBA, TEXT_PIXELS_REAL_COLOR),
    Row<coverageBitmap>(BITMAP_G8, BITMAP_G8, TEXT_PIXELS_COVERAGE),
    Row<coverage16Bitmap>(BITMAP_G16, BITMAP_G16, TEXT_PIXELS_COVERAGE16),
    Row<backgroundBitmap>(BITMAP_RGB, BITMAP_RGB, TEXT_PIXELS_BACKGROUND),
    Row<materialcolorBitmap>(BITMAP_RGB, BITMAP_RGB, TEXT_PIXELS_MATERIAL_COLOR),
    Row<transparencyBitmap>(BITMAP_RGB, BITMAP_RGB, TEXT_PIXELS_TRANSPARENCY),
    Row<velocityBitmap>(BITMAP_UV, BITMAP_RGBA, TEXT_PIXELS_VELOCITY),
    Row<weightBitmap>(BITMAP_RGB, BITMAP_RGB, TEXT_PIXELS_WEIGHT),
    {BITMAP_FLOAT, BITMAP_FLOAT, BITMAP_RGB, 0, nullptr},
    Row<g16Bitmap>(BITMAP_G16, BITMAP_G16, TEXT_PIXELS_GRAY16),
};

/// Fresh pages are zero already, and take no memory until they are written. Large ones cost far less to touch.
std::byte* AllocateZeros(size_t count, size_t size) {
    // Also fails when the product overflows, so `room` below can't have wrapped.
    void* const block = std::calloc(count, size);
    if (!block) throw std::bad_alloc();
    constexpr size_t kLargePage = size_t(2) << 20;
    void* start = block;
    size_t room = count * size;
    // std::align moves `start` to the next 2 MB border and shortens `room` to match, or returns
    // null if no large page fits. Of 5 MB that begin 1 MB before a border, 4 MB remain, two whole
    // pages. The advice is only a hint, so its result is ignored.
    if (std::align(kLargePage, kLargePage, start, room)) ::madvise(start, room - room % kLargePage, MADV_HUGEPAGE);
    // The block itself, since `start` may have moved past its beginning.
    return static_cast<std::byte*>(block);
}

/// All zeros for what is no type.
TypeInfo FindType(BitmapType type) {
    const auto* row = std::ranges::find(kTypes, type, &TypeInfo::type);
    return row == std::end(kTypes) ? TypeInfo{} : *row;
}

}

Bitmap* Bitmap::CreateBitmap(BitmapType type, int width, int height) {
    const auto create = FindType(type).create;
    return create ? create(width, height) : nullptr;
}

Bitmap* Bitmap::CreateFrom(const Bitmap* model, int width, int height) {
    Bitmap* bitmap = model ? CreateBitmap(model->m_type, width, height) : nullptr;
    if (bitmap) bitmap->Inherit(model);
    return bitmap;
}

BitmapType Bitmap::GetBaseClass(BitmapType type) { return FindType(type).storage; }

BitmapType Bitmap::GetWorkingType() const { return FindType(m_storage).working; }

void Bitmap::GetTypeName(CString& name) const {
    // An id of 0 leaves the name as it was.
    if (const unsigned id = FindType(m_type).nameId) name = LoadStringW(id);
}

const void* Bitmap::GetLine(int y) const {
    // Rows follow each other without padding. The factors are widened first, as the product may
    // exceed an int in a large picture.
    return m_pixels ? m_pixels.get() + size_t(y) * size_t(m_width) * size_t(m_pixelSize) : nullptr;
}

void* Bitmap::GetLine(int y) {
    // The caller may write through the pointer at any time after this, so the change is announced
    // beforehand.
    OnPixelsChange();
    return const_cast<void*>(std::as_const(*this).GetLine(y));
}

void Bitmap::InitBitmap(int width, int height) {
    if (width < 0 || height < 0) throw std::bad_alloc();
    // Allocated before anything else changes: if that throws, the bitmap still has its old pixels
    // and size.
    decltype(m_pixels) pixels;
    if (width > 0 && height > 0) pixels.reset(AllocateZeros(size_t(width) * size_t(height), size_t(m_pixelSize)));
    OnPixelsChange();
    m_pixels = std::move(pixels);
    m_width = width;
    m_height = height;
}

void Bitmap::GetPixelsFrom(Bitmap* other) {
    OnPixelsChange();
    other->OnPixelsChange();
    // Moves the memory without copying it. The pixel size stays as it is, so it must be the same
    // in both; the other bitmap keeps its width and height but no pixels.
    m_pixels = std::move(other->m_pixels);
    m_width = other->m_width;
    m_height = other->m_height;
}

Bitmap* Bitmap::Copy() const {
    Bitmap* copy = CreateFrom(this, m_width, m_height);
    if (copy && m_pixels) std::memcpy(copy->m_pixels.get(), m_pixels.get(), GetMemorySize());
    return copy;
}

Bitmap* Bitmap::CopyAsType(BitmapType type) const {
    // A Magick bitmap is built from the source by its own constructor, and doesn't go through
    // ConvertPixels.
    if (type == BITMAP_MAGICK) return new magickBitmap(this);
    CRef result(CreateBitmap(type, m_width, m_height));
    if (result) ConvertPixels(*this, *result, type == BITMAP_ALPHA);
    return result.Detach();
}

Bitmap* Bitmap::ConvertToType(BitmapType type, bool replace) {
    if (GetBaseClass(type) == m_storage) {
        if (type != BITMAP_FLOAT) SetType(type); // which names a storage, and would leave a bitmap that has no copies
        return replace ? this : Copy();
    }
    Bitmap* result = CopyAsType(type);
    // Deleted only once there is a result, so that after a null the caller still has the source.
    if (result && replace) DeleteBitmap();
    return result;
}

// The flag is meant for DeleteIfNeeded, called on the result: a converted bitmap is deleted there,
// while this one, returned as it is, stays.
Bitmap* Bitmap::ConvertIfNeeded(BitmapType type, bool& converted) {
    converted = GetBaseClass(type) != m_storage;
    return converted ? CopyAsType(type) : this;
}

bool Bitmap::DeleteIfNeeded(bool converted) const {
    if (converted) DeleteBitmap();
    return converted;
}
