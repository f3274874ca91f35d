/*
 * Plays the current file in one of two ways. An AVI gets a CVideoWindow laid over the view, which
 * keeps its own time; other animations are read frame by frame into the view, with
 * m_animationTimer between them. OpenVideo chooses the way, m_video or m_isAnimating records it,
 * and CloseVideo undoes either. The frame reader stays open between frames and goes when playback
 * closes.
 */
#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "bitmapzor/viewer/frame/2DView.h"
#include "bitmapzor/viewer/frame/VideoWindow.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/tags/TagValue.h"

using namespace std::chrono;

namespace {

constexpr unsigned kAviClass = "AVI "_4cc, kFlashClass = "FLAS"_4cc;

milliseconds GetDelay(const CLayerBitmap& frame) {
    constexpr milliseconds kUsual{100}, kUnit{10};
    CTagValue delay;
    if (!frame.GetImageAttribute(ATTRIBUTE_ANIMATION_DELAY, delay, TAGDATA_UINT)) return kUsual;
    // The file counts in hundredths of a second: 7 gives 70 ms. A delay of 0 is raised to 10 ms,
    // so that the timer cannot spin.
    return kUnit * std::clamp(delay.GetUInt(), 1u, 0xFFFFu);
}

}

bool C2DFrameViewer::CanPlayVideo() const {
    if (!m_image) return false;
    const unsigned format = m_image->GetFilename().GetClass();
    // The kind must be exactly these two bits; one with a further bit does not count.
    return format == kAviClass || format == kFlashClass || fileGetKindOf(format) == (FILE_IMAGE | FILE_ANIMATION);
}

bool C2DFrameViewer::OpenVideo(CLayerBitmap* image) {
    // Playback that is already running has to close first, and OnCloseVideo may refuse that.
    if (!image || !CanPlayVideo() || (IsPlayingVideo() && !CloseVideo())) return false;
    const unsigned format = image->GetFilename().GetClass();
    if (format == kFlashClass) return false;
    if (format == kAviClass) {
        if (!OpenMovie(image->GetFileCurrentFrame())) return false;
    } else {
        // The frame itself is not wanted here. ReadFrame hands it over to its caller, so it must
        // be deleted, which does no harm if it is null.
        if (!m_frameReader) delete ReadFrame(0); // decodes the file before the clock runs
        m_isAnimating = true;
        ScheduleNextFrame(Clock::now());
    }
    GetView()->viewport()->update();
    OnOpenVideo(image);
    return true;
}

bool C2DFrameViewer::OpenMovie(unsigned frame) {
    auto video = std::make_unique<CVideoWindow>(GetView());
    if (!video->Open(GetCurrentFilePath())) return false;
    // From here on CloseVideo deletes the window; until then the unique_ptr does so if opening
    // fails.
    m_video = video.release();
    // Ended is emitted from within the window's own Step. The message puts off CloseVideo, which
    // would otherwise delete the window while that method is still running.
    connect(m_video, &CVideoWindow::Ended, this, [this] { PostDifferMessage(kEndOfVideoMessage); });
    AdjustVideoSize();
    m_video->show();
    m_video->PlayFrom(int(frame));
    return true;
}

void C2DFrameViewer::AdjustVideoSize() {
    if (m_video) m_video->setGeometry(QRect(QPoint(), ToQt(GetViewerSize())));
}

bool C2DFrameViewer::CloseVideo(bool force) {
    // With `force` nobody is asked. The rest may also run when nothing is playing.
    if (IsPlayingVideo() && !force && !OnCloseVideo()) return false;
    delete std::exchange(m_video, nullptr);
    m_isAnimating = false;
    m_animationTimer.stop();
    m_frameReader.reset();
    if (GetView()) GetView()->viewport()->update();
    return true;
}

void C2DFrameViewer::OnRegisterMsg(unsigned code, intptr_t parameter) {
    if (code == kEndOfVideoMessage)
        CloseVideo();
    else
        CDocumentFrameWnd::OnRegisterMsg(code, parameter);
}

/// Plays on from that frame; a frame that cannot be read ends the playback.
bool C2DFrameViewer::GoToFrame(unsigned frame) {
    if (!IsPlayingVideo() && !OpenVideo(m_image.get())) return false;
    if (m_video) return m_video->PlayFrom(int(frame)), true;
    CLayerBitmap* image = ReadFrame(frame);
    if (!image) return CloseVideo(true), false;
    m_image.reset(image);
    ScheduleNextFrame(Clock::now());
    return true;
}

CLayerBitmap* C2DFrameViewer::ReadFrame(unsigned frame) {
    // The reader is kept only once it is ready, so a file that failed to open is tried afresh at
    // the next call.
    if (!m_frameReader) {
        auto reader = std::make_unique<C2DIo>(GetCurrentFilePath(),
                                              FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_PLAYING, this);
        if (reader->PrepareReading() != IO_BITMAP_READY) return nullptr;
        m_frameReader = std::move(reader);
    }
    return m_frameReader->Read(int(frame));
}

void C2DFrameViewer::ScheduleNextFrame(Clock::time_point shownAt) {
    const auto now = Clock::now();
    // For a frame due at 1000 ms with a delay of 100, ready at 1030, the next is due at 1100 and
    // the timer gets 70. If it is ready only at 1150, the next comes at once, and the schedule
    // goes on from 1150 instead of rushing to catch up.
    m_nextFrameTime = std::max(shownAt + GetDelay(*m_image), now);
    m_animationTimer.start(ceil<milliseconds>(m_nextFrameTime - now));
}

void C2DFrameViewer::ShowNextFrame() {
    const auto due = m_nextFrameTime; // so that the time of reading does not add up
    // After the last frame it starts again: of 12 frames, 11 is followed by 0.
    const unsigned next = GetCurrentFrame() + 1 < GetCurrentFrameNbr() ? GetCurrentFrame() + 1 : 0;
    if (!LoadCurrentBitmap(GetCurrentFilePath().GetFileName(), m_layer, next)) CloseVideo(true);
    // CloseVideo clears the flag, so a failed load does not start the timer again.
    if (m_isAnimating) ScheduleNextFrame(due);
}
