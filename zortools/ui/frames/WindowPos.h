#pragma once

#include "platform/core/Text.h"

#include <QList>
#include <QPointer>
#include <QWidget>

enum WindowPosOptions : unsigned {
    WINDOWPOS_OWN_TOOLBAR = 0x1, ///< full screen shows a button that ends it
    WINDOWPOS_KEEP_BARS = 0x2,   ///< never hides or shows a bar
    WINDOWPOS_NO_STATE = 0x8,    ///< never loads or saves
};

/// Remembers where a frame stood, in the settings' section named after its class, and makes it fill the screen.
class CWindowPos {
public:
    CWindowPos() = default;
    CWindowPos(const CWindowPos&) = delete;
    CWindowPos& operator=(const CWindowPos&) = delete;
    ~CWindowPos();

    void Init(QWidget* frame, unsigned options);

    /// A frame without a stored place is maximized; one whose monitor is gone comes to the nearest.
    void LoadWindowState();
    /// A frame that is maximized, minimized or in full screen keeps its last normal place.
    void SaveWindowState();

    bool IsFullScreen() const { return m_fullScreen; }
    /// Hides the toolbars meanwhile; leaving shows again all bars that were hidden through this object.
    void SetFullScreen(bool on);
    void ToggleFullScreen() { SetFullScreen(!m_fullScreen); }
    /// Follows the desktop, which may itself begin or end the frame's full screen.
    void OnWindowStateChanged();

    void ShowToolbars(bool show, bool keepMenuAndStatusBars);

    // What is stored, for the frame's class or another.
    bool WasFullScreen() const;
    bool WasMaximized() const;
    static bool WasFullScreen(const QMetaObject& frameClass);
    static bool WasMaximized(const QMetaObject& frameClass);
    static void SetFullScreen(const QMetaObject& frameClass, bool on);
    static void SetMaximized(const QMetaObject& frameClass, bool on);

private:
    const QMetaObject& GetFrameClass() const { return m_frameClass ? *m_frameClass : *m_frame->metaObject(); }
    bool KeepsState() const;
    void AdaptBars(bool fullScreen);
    QWidget* CreateToolbar();

    QWidget* m_frame = nullptr;
    const QMetaObject* m_frameClass = nullptr; // a frame no longer knows it while it is destructed
    unsigned m_options = 0;
    bool m_fullScreen = false;
    QPointer<QWidget> m_toolbar; // owned
    QList<QPointer<QWidget>> m_hiddenBars;
};
