#include "3dzor/scene/materials/MaterialMap.h"
#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"

// The members of CMaterialMap that open pictures.

namespace {

/// A scene names its textures and nobody is asked, so these formats could bring any picture of the disk into it.
bool CanIncludeFiles(unsigned fileClass) {
    return fileClass == "SVG "_4cc || fileClass == "SVGZ"_4cc || fileClass == "MSVG"_4cc || fileClass == "IHTM"_4cc;
}

/// `name` becomes the path at which the file was found, if it was.
std::unique_ptr<CLayerBitmap> ReadPicture(const CString& found, CString& name, CSize needed) {
    if (found.IsEmpty()) return nullptr;
    name = found;
    C2DIo io(CFileNameSpec(found, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
    if (CanIncludeFiles(io.GetClass()) || io.PrepareReading() != IO_BITMAP_READY) return nullptr;
    if (needed.cx != -1 && needed.cy != -1) io.SetNeededBitmapSize(needed.cx, needed.cy);
    return std::unique_ptr<CLayerBitmap>(io.Read(0));
}

/// RGB, or RGBA in which 255 is opaque; null when the picture has no colours.
CRef<Bitmap> TakeColors(CLayerBitmap& picture) {
    if (const Bitmap* colors = picture.GetStandardLayer(false); colors && colors->GetType() == BITMAP_GA)
        picture.AddLayer(colors->CopyAsType(BITMAP_RGBA));
    picture.MakeRGBALayer(true);
    const CRef<Bitmap> colors(picture.DetachStandardLayer(false));
    if (!colors || colors->GetBaseClass() == BITMAP_RGB || colors->GetBaseClass() == BITMAP_RGBA) return colors;
    return CRef(colors->CopyAsType(BITMAP_RGB));
}

/// The transparency that a picture stands for: its own, or else its greys.
CRef<const g8Bitmap> GetTransparency(const CLayerBitmap& picture) {
    if (const Bitmap* mask = picture.GetLayerByType(BITMAP_ALPHA)) return mask->As<g8Bitmap>();
    if (const Bitmap* withAlpha = picture.GetLayerByType(BITMAP_RGBA | BITMAP_GA)) return withAlpha->As<alphaBitmap>();
    const Bitmap* greys = picture.GetLayerByType(BITMAP_RGB | BITMAP_G8);
    if (!greys) greys = picture.GetLayerByType(BITMAP_PICTURE_TYPES);
    return greys ? greys->As<g8Bitmap>() : CRef<const g8Bitmap>();
}

/// Null when the mask cannot be brought to the size of the colours.
CRef<Bitmap> Join(const Bitmap& colors, const g8Bitmap& transparency) {
    const CRef<Bitmap> mask(transparency.Copy());
    if (mask->GetWidth() != colors.GetWidth() || mask->GetHeight() != colors.GetHeight())
        mask->Resize(colors.GetWidth(), colors.GetHeight(), false);
    return CRef<Bitmap>(rgbaBitmap::CreateRGBABitmap(colors.As<rgbBitmap>().Get(), mask.Get(), true));
}

}

void CMaterialMap::LoadTexture(const C3DScene* scene, const CSize& needed) try {
    m_texture.state = notFound;
    const auto picture = ReadPicture(GetBitmapPath(scene, false), m_fileName, needed);
    if (!picture) return;
    CRef<Bitmap> texture = TakeColors(*picture);
    if (!texture) {
        m_texture.state = unusable;
        return;
    }
    if (const auto opacity = ReadPicture(GetBitmapPath(scene, true), m_alphaFileName, needed))
        if (const auto transparency = GetTransparency(*opacity))
            if (CRef<Bitmap> joined = Join(*texture, *transparency)) texture = joined;
    m_texture.picture = texture;
    m_texture.state = loaded;
} catch (const std::exception&) { // too large: like a picture that cannot be read
}

Bitmap* CMaterialMap::GetBitmap(const C3DScene* scene, const CSize& needed) {
    if (m_texture.state == notTried) LoadTexture(scene, needed);
    return static_cast<Bitmap*>(m_texture.picture.Get());
}

Bitmap* CMaterialMap::GetBitmap(const C3DScene* scene) { return GetBitmap(scene, {-1, -1}); }

bool CMaterialMap::HasAlpha(const C3DScene* scene) {
    const Bitmap* picture = GetBitmap(scene);
    return picture ? picture->GetType() != BITMAP_RGB : !m_alphaFileName.IsEmpty();
}
