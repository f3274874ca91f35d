#pragma once

#include "platform/core/Text.h"

#include <QSplashScreen>

/// A picture over the desktop, which any key or click in the program dismisses, as does turning to another program. One
/// that goes by itself takes no input away from the window that it was meant for.
class CPictureWnd : public QSplashScreen {
    Q_OBJECT
Q_SIGNALS:
    void Dismissed();

protected:
    CPictureWnd();
    /// Centres it on the parent (null: the active window). With a time it goes by itself.
    void PopUp(QWidget* parent, int milliseconds);
    bool eventFilter(QObject* watched, QEvent* event) override;
    void hideEvent(QHideEvent* event) override;

private:
    void timerEvent(QTimerEvent*) override { hide(); }

    int m_timer = 0;
};

/// The program's splash screen; there is one at most.
class CSplashWnd : public CPictureWnd {
    Q_OBJECT
public:
    /// Until it is enabled, none is shown.
    static void EnableSplashScreen(bool enable);
    /// Nothing happens for an unknown picture, or while one is shown. The caption stands in white at its lower edge.
    static void ShowSplashScreen(unsigned pictureId, bool autoClose, QWidget* parent = nullptr,
                                 const CString& caption = {});
    static void HideSplashScreen();

protected:
    void drawContents(QPainter* painter) override;

private:
    CSplashWnd() = default;
};

/// A picture with a transparent colour, or else a panel with the program's title and a text.
class CAboutWnd : public CPictureWnd {
    Q_OBJECT
public:
    /// -1 for no text, or no picture.
    CAboutWnd(int textId, int pictureId);

    /// Returns when the window has gone: by the user, or after the time unless that is 0.
    void Show(int milliseconds);
    /// Hides the window.
    void ChangeBitmap(int pictureId);
    void SetTransparentColor(const QColor& color) { m_transparent = color; }
    /// Deletes an object that was made with new.
    void Hide();

private:
    QPixmap DrawPanel() const;

    CString m_text;
    int m_pictureId;
    QColor m_transparent{0xBD, 0xBD, 0xBD};
};
