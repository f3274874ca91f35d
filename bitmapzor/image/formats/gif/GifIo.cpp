/*
 * Prepares pictures for ImageMagick's GIF writer. PrepareSaving stores the number of images to
 * come, and that number picks the route in Save: a single image goes straight to the base class,
 * while an animation is rebuilt first, its frames fitted and reduced to palettes by PrepareBitmap.
 * Transparency leaves here as a mask layer together with a background colour that matches the
 * masked pixels.
 */
#include "bitmapzor/image/formats/gif/GifIo.h"

#include "bitmapzor/image/formats/FrameFitting.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/io/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/UserInterface.h"

CString gifIO::GetParametersInfo() {
    const CCustomData attributes = GetBitmapData();
    return YesNoString(ImageIoText::kCompressionOption,
                       GetUIntOr(attributes, ATTRIBUTE_COMPRESS, kCompressedByLzw) != kNotCompressed) +
           YesNoString(ImageIoText::kProgressiveOption,
                       GetUIntOr(attributes, ATTRIBUTE_INTERLACE, kProgressive) != kNotInterlaced) +
           YesNoString(ImageIoText::kAlphaOption,
                       GetUIntOr(attributes, ATTRIBUTE_ALPHA, kGifTransparent) != kGifOpaque);
}

bool gifIO::SaveOptionsDialog(CFrameBitmap* frames, int count) {
    const bool single = count == 1 || !frames || frames->GetFrameNbr() <= 1;
    return ShowOptionsDialog(single ? DIALOG_GIF : DIALOG_ANIMATED_GIF, frames);
}

BitmapExport gifIO::CheckBitmap(CLayerBitmap& image, int& convertTo, int& neededLayers) {
    const BitmapExport verdict = CMagickParser::CheckBitmap(image, convertTo, neededLayers);
    // An image marked opaque needs no further layer. For an animation the verdict of the base
    // class is dropped, because Save converts the frames itself.
    if (GetUIntOr(image.GetCustomData(), ATTRIBUTE_ALPHA, 0) == kGifOpaque) neededLayers = 0;
    return m_imageCount > 1 ? EXPORT_UNCHANGED : verdict;
}

IoBitmapResult gifIO::PrepareSaving(const CString&, CFrameBitmap&, int count) {
    m_imageCount = count;
    return IO_BITMAP_READY;
}

bool gifIO::Save(const CString& path, CFrameBitmap& frames, int) {
    if (m_imageCount <= 1) return CMagickParser::Save(path, frames, 0);

    CFrameBitmap animation;
    auto progress = IsSilentMode() ? std::make_unique<CProgressWindow>()
                                   : GetUserInterface().OpenProgress(PROGRESS_NO_CANCEL, nullptr, {},
                                                                     LoadStringW(ImageIoText::kConvertingImages));
    progress->SetRange(0, frames.GetFrameNbr());
    for (int i = 0; i < frames.GetFrameNbr(); i++) {
        progress->SetStatus(FormatString(ImageIoText::kConvertingGifFrame, i));
        progress->SetPos(i);
        auto frame = std::make_unique<CLayerBitmap>(frames.GetFrame(i), false);
        // A frame that cannot be prepared is left out and the others go on; saving fails only if
        // none remains.
        if (PrepareBitmap(frame.get())) animation.AddTailFrame(frame.release());
    }
    progress->SetPos(frames.GetFrameNbr());
    if (animation.IsEmpty()) return GetIoMgr().SetIoError(LoadStringW(ImageIoText::kNoGifFrames)), false;
    return CMagickParser::Save(path, animation, 0);
}

bool gifIO::PrepareBitmap(CLayerBitmap* frame) {
    if (!frame) return false;
    const CCustomData& options = GetIoMgr().GetCustomData();
    const CFrameFitting fitting(options,
                                {int(GetUIntOr(options, OPTION_WIDTH, 0)), int(GetUIntOr(options, OPTION_HEIGHT, 0))});
    const uint32_t choice = GetUIntOr(frame->GetCustomData(), ATTRIBUTE_ALPHA, 0);
    const bool keepsAlpha = choice != kGifOpaque && frame->GetTransparency();
    // Real transparency is first merged into an RGBA layer, so that colour and alpha are resized
    // together. Otherwise an indexed layer is preferred, since its palette may be kept.
    if (keepsAlpha) frame->MakeRGBALayer(false);
    CRef<Bitmap> picture(keepsAlpha ? nullptr : frame->DetachLayerByType(BITMAP_INDEXED));
    if (!picture) picture = CRef(frame->DetachStandardLayer(false));
    frame->RemoveAll();
    frame->RemoveAttribute(ATTRIBUTE_PAGE_X); // every frame fills the canvas
    if (!picture || !fitting.Fit(*picture)) return false;
    // As a number keepsAlpha is 1 or 0: with transparency, one palette entry is to stay free.
    const CRef<indexedBitmap> indexed = fitting.ReduceColors(*picture, keepsAlpha);
    if (!indexed) return false;
    // The copied reference is given to the frame, while indexed keeps its own for the lookup
    // below.
    frame->AddLayer(CRef(indexed).Detach());
    if (!keepsAlpha && choice != kGifTransparent) return true;

    CTagValue color;
    frame->GetImageAttribute(ATTRIBUTE_BACKGROUND_COLOR, color, TAGDATA_COLOR);
    // The mask comes from the fitted picture, so it has the size of the indexed layer. It is made
    // from the alpha channel or, without one, from the pixels that have the background colour.
    alphaBitmap* mask = keepsAlpha ? static_cast<alphaBitmap*>(picture->CopyAsType(BITMAP_ALPHA))
                                   : picture->ExtractAlpha(color.GetColor(), 0);
    if (frame->AddLayer(mask) < 0) return false;
    // The reduction may have moved the colour.
    const auto pixels = mask->GetPixels();
    const auto hidden = std::ranges::find_if(pixels, [](g8Pixel pixel) { return pixel.g != 0; });
    if (hidden == pixels.end()) return true;
    // The first masked position is looked up in the indexed layer, and its palette colour becomes
    // the background. If 255, 0, 255 was reduced to 250, 4, 250, the latter is stored. When
    // nothing is masked, the old colour stays.
    color.SetColor(PackColor(indexed->GetLut()[indexed->GetPixels()[hidden - pixels.begin()].index]));
    frame->SetImageAttribute(ATTRIBUTE_BACKGROUND_COLOR, color);
    return true;
}
