/*
 * Shows the frames of a movie by the clock: PlayFrom notes the first frame and starts the clock,
 * and Step works out which frame is due, shows it and sets a timer for the next. The slider seeks
 * through the same two methods that playback uses. A second timer hides the play bar and the
 * pointer. Open must have succeeded before PlayFrom or ShowFrame is called, since both use the
 * reader unchecked.
 */
#include "bitmapzor/viewer/frame/VideoWindow.h"

#include "bitmapzor/viewer/Texts.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QBoxLayout>
#include <QPainter>
#include <QSlider>
#include <QStyle>
#include <QToolButton>
#include <cmath>

namespace {

// The first QImage only borrows the frame's pixels. The conversion to another format makes a copy,
// so the result may outlive the frame.
QImage ToImage(const MovieFrame& frame) {
    QImage image(frame.pixels.data(), frame.width, frame.height, qsizetype(frame.GetRowSize()),
                 frame.indexed ? QImage::Format_Indexed8 : QImage::Format_RGB888);
    if (frame.indexed) {
        QList<QRgb> colors;
        for (const uint32_t color : frame.palette) colors << QColor(color).rgb();
        image.setColorTable(colors);
    }
    return image.convertToFormat(QImage::Format_RGB32);
}

}

CVideoWindow::CVideoWindow(QWidget* parent)
    : QWidget(parent), m_playBar(new QWidget), m_playButton(new QToolButton), m_slider(new QSlider(Qt::Horizontal)) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setAttribute(Qt::WA_NoMousePropagation);
    // Without tracking, moves arrive only while a button is held, and the play bar would not come
    // back.
    setMouseTracking(true);
    m_playButton->setAccessibleName(ToQString(LoadStringW(ViewerText::kPlayOrStop)));
    m_slider->setAccessibleName(ToQString(LoadStringW(ViewerText::kVideoPosition)));
    m_playBar->setAutoFillBackground(true);
    auto* row = new QHBoxLayout(m_playBar);
    row->addWidget(m_playButton);
    row->addWidget(m_slider);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->addWidget(m_playBar, 0, Qt::AlignBottom);
    m_playBar->hide();

    connect(m_playButton, &QToolButton::clicked, this, [this] { IsPlaying() ? Stop() : PlayFrom(m_position); });
    // This signal comes from the user's actions and not from setValue, so the slider can follow
    // playback without causing a seek. The value is still the old one at this point, hence
    // sliderPosition.
    connect(m_slider, &QSlider::actionTriggered, this, [this] {
        if (const int frame = m_slider->sliderPosition(); IsPlaying())
            PlayFrom(frame);
        else
            ShowFrame(frame);
        ShowPlayBar(true);
    });
    m_frameTimer.setSingleShot(true);
    m_frameTimer.setTimerType(Qt::PreciseTimer);
    m_frameTimer.callOnTimeout(this, &CVideoWindow::Step);
    m_restTimer.setSingleShot(true);
    m_restTimer.setInterval(std::chrono::seconds(3));
    // While the pointer is on the bar it stays, and showing it starts the timer for another check.
    m_restTimer.callOnTimeout(this, [this] { ShowPlayBar(m_playBar->underMouse()); });
    m_restTimer.start();
}

bool CVideoWindow::Open(const CString& path) {
    const CMovieLibrary* library = GetMovieLibrary();
    if (library && m_file.Open(path, CFile::modeRead)) m_reader = library->OpenReader(m_file);
    if (m_reader) m_slider->setRange(0, m_reader->GetFrameNbr() - 1);
    return m_reader != nullptr;
}

void CVideoWindow::PlayFrom(int frame) {
    m_playButton->setIcon(style()->standardIcon(QStyle::SP_MediaStop));
    m_firstFrame = frame;
    m_sinceFirstFrame.start();
    Step();
}

void CVideoWindow::Stop() {
    m_frameTimer.stop();
    m_playButton->setIcon(style()->standardIcon(QStyle::SP_MediaPlay));
}

void CVideoWindow::Step() {
    constexpr double kLongestWait = 1000;
    const double period = m_reader->GetFrameDuration() * 1000; // milliseconds
    // At 40 ms a frame, started at frame 10 and with 130 ms gone, 3 periods are over and frame 13
    // is shown, whatever was shown before. The next is due at 160, so the wait is 30 ms.
    const double played = std::floor(double(m_sinceFirstFrame.elapsed()) / period);
    if (m_firstFrame + played >= m_reader->GetFrameNbr() || !ShowFrame(m_firstFrame + int(played))) {
        Stop();
        Q_EMIT Ended();
        return;
    }
    // The clock is read again, so the time spent on decoding is taken off the wait. A wait cut to
    // the limit just leads to a Step that finds the same frame shown.
    m_frameTimer.start(
        int(std::clamp(std::ceil((played + 1) * period) - double(m_sinceFirstFrame.elapsed()), 0., kLongestWait)));
}

bool CVideoWindow::ShowFrame(int index) {
    // Nothing is shown at -1, so the first frame is always read.
    if (index == m_position) return true;
    try {
        MovieFrame frame;
        if (!m_reader->ReadFrame(index, frame)) return false;
        m_picture = ToImage(frame);
    } catch (const std::exception&) { // must not reach the event loop
        return false;
    }
    m_position = index;
    // While the user drags the handle, playback must not pull it away.
    if (!m_slider->isSliderDown()) m_slider->setValue(index);
    update();
    return true;
}

void CVideoWindow::ShowPlayBar(bool show) {
    m_playBar->setVisible(show);
    setCursor(show ? Qt::ArrowCursor : Qt::BlankCursor);
    if (show) m_restTimer.start();
}

void CVideoWindow::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), Qt::black);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    // A 640 x 480 picture in a 1280 x 720 window becomes 960 x 720, with 160 black pixels on
    // either side.
    const QSize fitted = m_picture.size().scaled(size(), Qt::KeepAspectRatio);
    painter.drawImage(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, fitted, rect()), m_picture);
}
