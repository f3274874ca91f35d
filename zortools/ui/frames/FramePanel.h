#pragma once

#include "platform/core/Text.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QMainWindow>
#include <QMap>
#include <QPointer>

class CCustomToolTip;
class CFramePanel;
class QToolButton;

enum NamedWindowButtonState : unsigned { BUTTON_PRESSED = 0x2, BUTTON_HOT = 0x1000 };

/// A panel's caption: its name in bold, and its buttons from right to left.
class CNamedWindow : public QWidget {
    Q_OBJECT
public:
    explicit CNamedWindow(CFramePanel* owner);

    /// Asks the panel for its buttons again.
    void UpdateButtons();
    void SetButtonState(int button, unsigned state, bool set);
    /// Null for one without an image.
    QToolButton* GetButton(int button) const { return m_buttons.value(button); }
    QSize sizeHint() const override;

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void ShowState(int button);

    CFramePanel* m_owner;
    CCustomToolTip* m_toolTip;
    QMap<int, QToolButton*> m_buttons;
    QMap<int, unsigned> m_states;
};

/// A tool panel in a frame: a caption with buttons, toolbars, and one control. Construct it, then call `Create`.
class CFramePanel : public QMainWindow {
    Q_OBJECT
public:
    static constexpr int kControlId = 0xE900;
    static constexpr int kCaptionDoubleClick = -1;

    explicit CFramePanel(QWidget* parent = nullptr);
    ~CFramePanel() override;
    bool Create();

    void AddToolbar(QToolBar* bar);
    void RemoveToolbar(QToolBar* bar);
    QWidget* GetControl() const { return centralWidget(); }
    void SetName(const CString& name);
    void SetButtonState(int button, unsigned state, bool set) { m_caption->SetButtonState(button, state, set); }
    void InvalidateButton(int button);
    /// Takes up changed buttons; false, and does nothing, while the panel is not visible.
    bool UpdateWindowsPosition();
    unsigned GetHelpContext() const;

    virtual int GetButtonNbr() { return 1; }
    /// The button's index, or `kCaptionDoubleClick`.
    virtual void OnPushButton(int /*button*/) {}
    /// A button without an image is left out.
    virtual QIcon LoadButtonBitmap(int button);
    virtual CString LoadButtonText(int button);

protected:
    /// Makes the control and hands it to `setCentralWidget`. Clearing `deleteControl` lets it outlive the panel.
    virtual bool InitControl(int /*id*/, bool& /*deleteControl*/) { return true; }
    /// Paints behind the control.
    virtual void OnDraw(CDC* /*dc*/) {}
    int GetNameWndHeight() const { return m_caption->height(); }

    void paintEvent(QPaintEvent* event) override;

private:
    CNamedWindow* m_caption;
    bool m_deleteControl = true;
};
