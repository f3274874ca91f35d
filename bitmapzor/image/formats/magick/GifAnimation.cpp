/*
 * Splits a GIF file into frames without decoding it, and shows a frame as it looks on top of those
 * before it. The constructor walks through the blocks and notes where each frame ends, whether it
 * covers the screen and how it is disposed of. Show goes back to the nearest frame that hides all
 * before it, has each needed one decoded from a small file made by Cut, and lets Draw lay them on
 * m_canvas. The canvas and m_next stay for the following call, which can go on from there.
 */
#include "bitmapzor/image/formats/magick/GifAnimation.h"

#include "bitmapzor/image/magick/MagickTools.h"
#include "platform/core/ByteReader.h"

namespace {

constexpr uint8_t kImage = ',', kExtension = '!', kEnd = ';', kControl = 0xF9, kComment = 0xFE;

void SkipColors(CByteReader& in, uint8_t flags) {
    // Three bytes for each of 2 << n colours: n = 7 skips 768 bytes.
    if (flags & 0x80) in.Skip(size_t(6) << (flags & 7));
}

void SkipSubBlocks(CByteReader& in) {
    while (const uint8_t size = in.U8()) in.Skip(size);
}

/// With the frame's attributes, and the size of its page.
Magick::Image MakeEmptyCanvas(Magick::Image image) {
    const MagickCore::RectangleInfo page = image.constImage()->page;
    Transform(image, MagickCore::CloneImage, std::max(page.width, image.columns()), std::max(page.height, image.rows()),
              MagickCore::MagickTrue);
    image.image()->page = {image.columns(), image.rows(), 0, 0};
    // This is opacity, not alpha: the full range is transparent.
    image.image()->background_color.opacity = MagickCore::Quantum(kQuantumRange);
    MagickCore::SetImageBackgroundColor(image.image());
    return image;
}

}

CGifAnimation::CGifAnimation(std::string_view file) : m_file(file) {
    CByteReader in(m_file);
    in.Skip(6); // "GIF89a"
    const uint16_t width = in.U16(), height = in.U16();
    const uint8_t flags = in.U8();
    in.Skip(2);
    SkipColors(in, flags);
    m_start = m_file.substr(0, in.Position());

    // Kept over other blocks until an image takes it, then cleared, so that a frame without a
    // control block does not inherit it.
    uint8_t control = 0; // of the frame to come
    while (in.BytesLeft()) {
        const size_t start = in.Position();
        const uint8_t block = in.U8();
        if (block == kEnd) break;
        if (block == kExtension) {
            const uint8_t kind = in.U8();
            if (kind == kControl) {
                // Read through a copy, so that in still stands on the size byte where
                // SkipSubBlocks has to begin.
                CByteReader values = in;
                values.Skip(1);
                control = values.U8();
            }
            SkipSubBlocks(in);
            // Control blocks stay out of m_start, as Cut finds each one between the end of the
            // frame before and its own image.
            if (kind != kControl && kind != kComment && m_frames.empty())
                m_start += m_file.substr(start, in.Position() - start);
        } else if (block == kImage) {
            // Left and top are read as one number. The declarators are evaluated in turn, so they
            // must keep the order of the fields in the file.
            const bool isAtCorner = in.U32() == 0, isWide = in.U16() >= width, isHigh = in.U16() >= height;
            SkipColors(in, in.U8());
            // The code size of the packed pixels, a single byte before their sub-blocks.
            in.Skip(1);
            SkipSubBlocks(in);
            // In a file that breaks off, the last frame reaches to its end. A control byte of 9
            // means holes (bit 0) and disposal 2, the background.
            m_frames.push_back({in.Failed() ? m_file.size() : in.Position(), isAtCorner && isWide && isHigh,
                                (control & 1) != 0, MagickCore::DisposeType(control >> 2 & 7)});
            control = 0;
        }
    }
}

std::string CGifAnimation::Cut(size_t frame) const {
    const size_t start = frame == 0 ? 0 : m_frames[frame - 1].end;
    return (frame == 0 ? "" : m_start) + m_file.substr(start, m_frames[frame].end - start) + char(kEnd);
}

/// Leaves the canvas as the frame's disposal wants it.
Magick::Image CGifAnimation::Draw(const Magick::Image& image, const Frame& frame) {
    const bool isFirst = !m_canvas;
    if (isFirst && !frame.HidesAllBefore()) m_canvas = MakeEmptyCanvas(image);
    const MagickCore::RectangleInfo page = image.constImage()->page;
    Magick::Image shown = m_canvas ? *m_canvas : image;
    // The first frame is copied with its holes. Later ones are laid over the canvas, which shows
    // through theirs.
    shown.composite(image, page.x, page.y, isFirst ? MagickCore::CopyCompositeOp : MagickCore::OverCompositeOp);
    shown.animationDelay(image.animationDelay());
    shown.comment(image.comment());
    // As a whole picture it may have lost what the next one lacks, too.
    const bool stays = frame.disposal <= MagickCore::NoneDispose;
    shown.gifDisposeMethod(stays ? MagickCore::NoneDispose : MagickCore::BackgroundDispose);

    // The canvas stays as it was before this frame. A first frame of this kind has had an empty
    // one made above, so there is one to go back to.
    if (frame.disposal == MagickCore::PreviousDispose) return shown;
    m_canvas = shown;
    if (frame.disposal == MagickCore::BackgroundDispose) {
        Magick::Image hole = image;
        // Gives hole pixels of its own before they are overwritten, since copies of a
        // Magick::Image share them.
        hole.modifyImage();
        // Black, as where ImageMagick lays transparent pixels on others: formats without transparency show it.
        hole.image()->background_color = {0, 0, 0, MagickCore::Quantum(kQuantumRange)};
        MagickCore::SetImageBackgroundColor(hole.image());
        m_canvas->matte(true);
        m_canvas->composite(hole, page.x, page.y, MagickCore::CopyCompositeOp);
    }
    return shown;
}

Magick::Image CGifAnimation::Show(size_t frame, const Decoder& decode) {
    if (Count() == 1) return decode(m_file);
    const auto read = [&](size_t i) { return decode(Cut(i)); };
    // Nothing earlier can be seen here, so the canvas is left alone.
    if (m_frames[frame].fills && (frame == 0 || !m_frames[frame].hasHoles)) return read(frame);

    size_t start = frame;
    while (start > 0 && !m_frames[start].HidesAllBefore()) start--;
    // The canvas shows the state just before m_next. For frame 7 with start 4, an m_next of 6 goes
    // on from there, while 3 or 9 begins again at 4.
    if (m_next <= start || m_next > frame) m_canvas.reset(), m_next = start;
    // A frame that is taken back leaves no trace and need not be decoded, except at the start,
    // where Draw must make the canvas.
    for (; m_next < frame; m_next++)
        if (m_next == start || m_frames[m_next].disposal != MagickCore::PreviousDispose)
            Draw(read(m_next), m_frames[m_next]);
    const Magick::Image shown = Draw(read(frame), m_frames[frame]);
    m_next = frame + 1;
    return shown;
}
