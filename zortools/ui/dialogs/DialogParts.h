#pragma once

// The inner parts of CDefaultDlg, for its own source files.

#include "zortools/ui/dialogs/DefaultDlg.h"

#include <QKeyEvent>
#include <QPointer>

/// Turns the signals and events of the controls into reports, and applies the rules for keys.
class CDefaultDlg::CListener : public QObject {
public:
    explicit CListener(CDefaultDlg& owner) : m_owner(owner) {}
    void Watch(QWidget* control);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Connect(QWidget* control);
    void Report(const QWidget* control, unsigned code);
    void OnFocus(QWidget* control, const QFocusEvent& event);
    void OnStep(QWidget* edit, int direction);
    /// For a key that no control wanted; true when it is used up.
    bool OnDialogKey(QKeyEvent& event);
    bool MoveFocusToOk();
    bool IsPanelOfFrame() const;

    CDefaultDlg& m_owner;
    QList<QPointer<QWidget>> m_watched;
    std::unique_ptr<QKeyEvent> m_relayed; // a shortcut that no control wanted; it waits for its release
};

struct CDefaultDlg::Layout {
    struct Modification {
        unsigned id;
        unsigned flags;
        int value;
    };
    enum Aspect { hidden, removed, folded, sized, centred };
    /// One thing that a modification does to one widget.
    struct Change {
        QPointer<QWidget> widget;
        Aspect aspect;
        int value = 0;
        bool operator==(const Change&) const = default;
    };
    struct Applied {
        Change change;
        std::function<void()> undo;
    };

    static void Translate(QWidget* control, const Modification& modification, std::vector<Change>& changes);
    /// Returns what takes the change back.
    static std::function<void()> Apply(const Change& change);

    std::vector<Modification> queue;
    std::vector<Applied> applied;
    std::vector<unsigned> autoHeight;
    QSize fitted;
    int dragY = 0;
};
