/*
 * Carries frames between a movie library and the program's bitmaps. For reading, PrepareReading
 * opens the source and a reader, from which Read then fetches frames by index. For saving, the
 * dialogs leave their choices in the shared options, PrepareSaving creates the target and the
 * writer from them, and Save fits, converts and writes the pictures. CloseMovieFile ends both
 * directions, and it alone commits a finished movie.
 */
#include "bitmapzor/image/formats/avi/AviIo.h"

#include "bitmapzor/image/formats/FrameFitting.h"
#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/io/Texts.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/foundation/user/MessageBox.h"

#include <cstring>
#include <utility>

namespace {

// Copies the pixels as one block, so the frame must have the bitmap's own row layout and size.
// Palette entries hold red in the third byte from the bottom: 0x102030 becomes red 16, green 32,
// blue 48. The caller owns the result.
Bitmap* ToBitmap(const MovieFrame& frame) {
    Bitmap* bitmap = Bitmap::CreateBitmap(frame.indexed ? BITMAP_INDEXED : BITMAP_RGB, frame.width, frame.height);
    std::memcpy(bitmap->GetLine(0), frame.pixels.data(), frame.pixels.size());
    if (frame.indexed) {
        std::array<rgbPixel, 256> palette;
        std::ranges::transform(frame.palette, palette.begin(), [](uint32_t c) {
            return rgbPixel{uint8_t(c >> 16), uint8_t(c >> 8), uint8_t(c)};
        });
        static_cast<indexedBitmap*>(bitmap)->SetLut(palette.data(), int(palette.size()));
    }
    return bitmap;
}

// The reverse of ToBitmap. Whatever is not indexed goes out as RGB, so the caller must have
// converted it before; PrepareBitmap does.
MovieFrame ToMovieFrame(const Bitmap& bitmap) {
    const auto* indexed = dynamic_cast<const indexedBitmap*>(&bitmap);
    const auto* pixels = static_cast<const uint8_t*>(bitmap.GetLine(0));
    MovieFrame frame{
        bitmap.GetWidth(), bitmap.GetHeight(), indexed != nullptr, {pixels, pixels + bitmap.GetMemorySize()}};
    if (indexed)
        std::transform(indexed->GetLut(), indexed->GetLut() + frame.palette.size(), frame.palette.begin(),
                       [](rgbPixel c) { return uint32_t(c.r << 16 | c.g << 8 | c.b); });
    return frame;
}

/// How many bits of colour a compressor keeps; 0 for full frames.
int GetCompressorBits(uint32_t handler) {
    // Without a library, or with a handler it does not list, the answer is 0 as well, and the
    // caller treats the choice as full frames.
    if (const CMovieLibrary* library = GetMovieLibrary())
        for (const MovieCompressor& compressor : library->GetCompressors())
            if (compressor.handler == handler) return compressor.bits;
    return 0;
}

}

IoBitmapResult aviIO::PrepareReading(const CString& path) {
    CloseMovieFile();
    const CMovieLibrary* library = GetMovieLibrary();
    if (library && m_source.Open(path, CFile::modeRead)) m_reader = library->OpenReader(m_source);
    if (m_reader) return IO_BITMAP_READY;
    // The tests follow the order of the steps above, so the first one that failed names the error.
    // Cancelling is asked about only once the file is open.
    GetIoMgr().SetIoError(!library               ? IO_UNKNOWN_TYPE
                          : !m_source.IsOpen()   ? IO_ACCESS_REFUSED
                          : ShouldCancelThread() ? IO_CANCELLED
                                                 : IO_BAD_FORMAT);
    return IO_BITMAP_FAILED;
}

CLayerBitmap* aviIO::Read(const CString&, int index) {
    // Without a reader GetFrameNbr is 0, so this test also keeps the code below from using a null
    // m_reader.
    if (index < 0 || index >= GetFrameNbr()) return nullptr;
    MovieFrame frame;
    if (!m_reader->ReadFrame(index, frame))
        return GetIoMgr().SetIoError(ShouldCancelThread() ? IO_CANCELLED : IO_BAD_FORMAT), nullptr;
    auto image = std::make_unique<CLayerBitmap>();
    image->AddLayer(ToBitmap(frame));
    image->SetFileFrameInfo(unsigned(index), unsigned(GetFrameNbr()));
    return image.release();
}

// Starts from the defaults of MovieSettings, and passes each member both as target and as
// fallback, so an option that is not set leaves its default.
MovieSettings aviIO::GetSettings() const {
    const CCustomData& options = GetIoMgr().GetCustomData();
    MovieSettings s;
    options.GetInt(OPTION_WIDTH, s.width, s.width);
    options.GetInt(OPTION_HEIGHT, s.height, s.height);
    options.GetInt(OPTION_RATE, s.rate, s.rate);
    options.GetInt(OPTION_BITS, s.bits, s.bits);
    options.GetULong(OPTION_COMPRESSOR, s.handler, s.handler);
    options.GetLong(OPTION_COMPRESSOR_QUALITY, s.quality, s.quality);
    options.GetLong(OPTION_DATA_RATE, s.dataRate, s.dataRate);
    options.GetLong(OPTION_KEY_FRAMES, s.keyFrames, s.keyFrames);
    return s;
}

bool aviIO::SaveOptionsDialog(CFrameBitmap* frames, int) {
    return ShowOptionsDialog(DIALOG_AVI, frames) && ChooseCompressor();
}

// Shows the dialog again until the compressor suits the colours or the user, warned of the loss,
// does not answer Yes. No is the default button and keeps the compressor; cancelling the dialog
// returns false.
bool aviIO::ChooseCompressor() {
    CCustomData& options = GetIoMgr().GetCustomData();
    const bool hasPalette = GetUIntOr(options, OPTION_REDUCE_COLORS, 0);
    while (ShowOptionsDialog(DIALOG_AVI_COMPRESSOR, nullptr)) {
        const int kept = GetCompressorBits(GetSettings().handler);
        // Full frames suit any picture. A compressor suits only without a reduced palette and with
        // more than 15 bits: 16 passes, 8 asks, and with a palette even 24 asks.
        const bool suits = kept == 0 || (!hasPalette && kept > 15);
        if (!suits &&
            CMessageBox(hasPalette ? ImageIoText::kCompressorLacksPalette : ImageIoText::kCompressorLosesColors,
                        MB_YESNO | MB_ICONQUESTION | MB_DEFBUTTON2) == IDYES)
            continue;
        options.SetInt(OPTION_BITS, hasPalette && kept == 0 ? 8 : 24); // every compressor takes 24 bits
        return true;
    }
    return false;
}

IoBitmapResult aviIO::PrepareSaving(const CString& path, CFrameBitmap&, int count) {
    CloseMovieFile();
    m_imageCount = count;
    const CMovieLibrary* library = GetMovieLibrary();
    if (library && m_target.Create(path)) m_writer = library->CreateWriter(m_target, GetSettings());
    if (m_writer) return IO_BITMAP_READY;
    // Chosen before Abort, because it depends on whether the target is open: if it is, the writer
    // was what failed.
    GetIoMgr().SetIoError(!library ? IO_UNKNOWN_TYPE : m_target.IsOpen() ? IO_WRONG_OPTIONS : IO_CANNOT_OPEN);
    m_target.Abort();
    return IO_BITMAP_FAILED;
}

CRef<Bitmap> aviIO::PrepareBitmap(const CLayerBitmap& frame) const {
    const CCustomData& options = GetIoMgr().GetCustomData();
    const MovieSettings settings = GetSettings();
    const CFrameFitting fitting(options, {settings.width, settings.height});
    const Bitmap* layer = frame.GetLayerByType(BITMAP_PICTURE_TYPES);
    if (!layer || layer->IsEmpty()) return {};
    const bool reduce = settings.bits == 8 || GetUIntOr(options, OPTION_REDUCE_COLORS, 0);
    // An indexed layer keeps its palette only if colours are to be reduced; otherwise the frame
    // becomes RGB at once.
    CRef<Bitmap> picture(reduce && layer->GetType() == BITMAP_INDEXED ? layer->Copy() : layer->CopyAsType(BITMAP_RGB));
    if (!picture || !fitting.Fit(*picture)) return {};
    if (!reduce) return picture;
    picture = fitting.ReduceColors(*picture);
    // At 24 bits the reduced picture goes back to RGB: it has the few colours that were asked for,
    // in the form that the compressor takes.
    return !picture || settings.bits == 8 ? picture : CRef(picture->CopyAsType(BITMAP_RGB));
}

bool aviIO::Save(const CString&, CFrameBitmap& frames, int index) {
    for (const CLayerBitmap* frame : frames) {
        // The count stays 0 while a frame is prepared and written. If the sixth frame fails after
        // five good ones, CloseMovieFile finds 0, skips Finish and Commit, and drops the target.
        const int writtenBefore =
            std::exchange(m_written, 0); // a movie that lacks a frame does not replace the old file
        const CRef<Bitmap> picture = m_writer ? PrepareBitmap(*frame) : CRef<Bitmap>();
        if (!picture || !m_writer->WriteFrame(ToMovieFrame(*picture), index++)) {
            CloseMovieFile();
            return GetIoMgr().SetIoError(IO_WRONG_OPTIONS), false;
        }
        m_written = writtenBefore + 1;
    }
    // With 10 images announced, a call with 4 frames returns true and leaves the movie open; the
    // next one, with 6, reaches 10 and closes it.
    return m_written < m_imageCount || CloseMovieFile();
}

bool aviIO::CloseMovieFile() {
    // The reader goes before the source that it was opened on.
    m_reader.reset();
    m_source.Abort();
    bool whole = true;
    // The writer moves into a local of this statement, so it is destroyed before the target is
    // aborted below. Without a written frame there is nothing to finish, and the old file stays.
    if (const auto writer = std::move(m_writer); writer && std::exchange(m_written, 0) > 0) {
        try {
            whole = writer->Finish();
            if (whole) m_target.Commit();
        } catch (const CFileException&) {
            whole = false;
        }
    }
    m_target.Abort();
    if (!whole) GetIoMgr().SetIoError(IO_DISK_FULL);
    return whole;
}
