#pragma once

#include "bitmapzor/image/movie/Movie.h"
#include "platform/core/File.h"

#include <QElapsedTimer>
#include <QImage>
#include <QTimer>
#include <QWidget>

class QSlider;
class QToolButton;

/// Plays a movie, without sound, as large as it fits on black. Its play bar and the pointer go while the mouse rests.
class CVideoWindow : public QWidget {
    Q_OBJECT

public:
    explicit CVideoWindow(QWidget* parent);

    bool Open(const CString& path);
    /// Frames that are late are left out.
    void PlayFrom(int frame);
    /// Stays at the frame shown.
    void Stop();
    bool IsPlaying() const { return m_frameTimer.isActive(); }
    int GetPosition() const { return m_position; }

Q_SIGNALS:
    /// The last frame has had its time, or one could not be read.
    void Ended();

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseMoveEvent(QMouseEvent* /*event*/) override { ShowPlayBar(true); }
    void wheelEvent(QWheelEvent* /*event*/) override {} // not for the view below

private:
    bool ShowFrame(int index);
    void Step();
    void ShowPlayBar(bool show);

    CFile m_file;
    std::unique_ptr<CMovieReader> m_reader;
    QImage m_picture;
    int m_position = -1, m_firstFrame = 0;
    QElapsedTimer m_sinceFirstFrame;
    QTimer m_frameTimer, m_restTimer;
    QWidget* m_playBar;
    QToolButton* m_playButton;
    QSlider* m_slider;
};
