// CDefaultDlg: changes to the layout that was built, and the dragging of tall panels.

#include "platform/ui/DialogRow.h"
#include "platform/ui/Section.h"
#include "platform/ui/Windows.h"
#include "zortools/ui/dialogs/DialogParts.h"

#include <QAbstractButton>
#include <QLayout>
#include <QScrollArea>
#include <QScrollBar>

namespace {

// The control itself comes last, so the list is never empty; a control outside a row yields just
// itself.
QList<QWidget*> WithCompanions(QWidget* control) {
    const CDialogRow* row = CDialogRow::Of(control);
    return (row ? row->GetCompanions(control) : QList<QWidget*>()) << control;
}

// With `keepRoom` the layout goes on reserving the place of the hidden widget and nothing around
// it moves; without it the neighbours close up.
void SetHidden(QWidget* widget, bool hidden, bool keepRoom) {
    QSizePolicy policy = widget->sizePolicy();
    policy.setRetainSizeWhenHidden(keepRoom);
    widget->setSizePolicy(policy);
    widget->setHidden(hidden);
}

// A widget inside a `QScrollArea` is a child of the viewport, which is a child of the area, hence
// the two steps up.
QScrollArea* GetScrollArea(const QWidget& panel) {
    return panel.isWindow() ? nullptr : qobject_cast<QScrollArea*>(panel.parentWidget()->parentWidget());
}

/// Empty room, texts and disabled controls.
bool IsGrip(const QWidget& panel, QPoint place) {
    // `childAt` gives the deepest child, which may be a mere part of a control that reacts, so the
    // walk goes up to the panel. Over empty room it gives null and the place counts as grip at
    // once.
    const QWidget* widget = panel.childAt(place);
    while (widget && widget != &panel) {
        const bool reacts = widget->focusPolicy() != Qt::NoFocus || qobject_cast<const QAbstractButton*>(widget);
        if (reacts && widget->isEnabled()) return false;
        widget = widget->parentWidget();
    }
    return true;
}

}

// Only lists the changes and touches no widget, so that `DoControlModification` can compare the
// list with what is applied. `MODIFY_REMOVE | MODIFY_LEAVE_GAP` with value 12, for a control in a
// row, gives two changes for its parent: `hidden`, then `sized` to 12, which leaves an empty strip
// 12 high.
void CDefaultDlg::Layout::Translate(QWidget* control, const Modification& modification, std::vector<Change>& changes) {
    const auto [id, flags, value] = modification;
    const bool section = qobject_cast<CSection*>(control);
    const bool gap = flags & MODIFY_LEAVE_GAP && value > 0;
    const bool resizes = flags & (MODIFY_EMPTY | MODIFY_HEIGHT);

    if (flags & MODIFY_HIDE)
        for (QWidget* widget : WithCompanions(control)) changes.push_back({widget, hidden});
    if (flags & MODIFY_CENTRE && CDialogRow::Of(control)) changes.push_back({control->parentWidget(), centred});
    if (flags & (MODIFY_FOLD | MODIFY_EMPTY) && section) changes.push_back({control, folded, gap ? value : 0});
    // A height below 0 means removal: `MODIFY_HEIGHT` with -1 ends as `removed`, since a gap needs
    // a value above 0.
    if (flags & (MODIFY_REMOVE | MODIFY_REMOVE_SECTION) || (resizes && value < 0)) {
        QWidget* whole = CDialogRow::Of(control) ? control->parentWidget() : control;
        changes.push_back({whole, gap ? hidden : removed});
        if (gap) changes.push_back({whole, sized, value});
    } else if (resizes) {
        changes.push_back({control, sized, value});
    }
}

// The undo functions hold plain pointers, so the caller must check that the widget still exists
// before it calls one.
std::function<void()> CDefaultDlg::Layout::Apply(const Change& change) {
    QWidget* widget = change.widget;
    switch (change.aspect) {
    case hidden:
    case removed: {
        // Qt also reports a child that was not shown yet as hidden. Only an explicit hide is
        // remembered, or the undo would keep such a widget hidden for good.
        const bool wasHidden = widget->isHidden() && widget->testAttribute(Qt::WA_WState_ExplicitShowHide);
        const bool keptRoom = widget->sizePolicy().retainSizeWhenHidden();
        SetHidden(widget, true, change.aspect == hidden);
        return [=] { SetHidden(widget, wasHidden, keptRoom); };
    }
    case folded: {
        auto* section = static_cast<CSection*>(widget);
        section->HideBody(true);
        section->setContentsMargins(0, 0, 0, change.value);
        return [=] {
            section->HideBody(false);
            section->setContentsMargins({});
        };
    }
    case sized: {
        // `setFixedHeight` overwrites both limits, so both are saved.
        const int least = widget->minimumHeight(), most = widget->maximumHeight();
        widget->setFixedHeight(change.value);
        return [=] {
            widget->setMinimumHeight(least);
            widget->setMaximumHeight(most);
        };
    }
    case centred: break;
    }
    // Only `centred` gets here. An empty alignment, set by the undo, lets the widget fill its cell
    // again.
    QLayout* column = widget->parentWidget()->layout();
    column->setAlignment(widget, Qt::AlignHCenter);
    return [=] { column->setAlignment(widget, {}); };
}

// Nothing changes on screen until `DoControlModification` takes the queue.
void CDefaultDlg::ModifyControl(unsigned id, unsigned modFlags, int value) {
    m_layout->queue.push_back({id, modFlags, value});
}

// The queue is the whole wanted state, not an addition to the last one: if A and B were hidden and
// now only A is queued, B comes back, and an empty queue undoes everything. Ids without a control
// are skipped.
void CDefaultDlg::DoControlModification() {
    std::vector<Layout::Change> wanted;
    for (const auto& modification : std::exchange(m_layout->queue, {}))
        if (QWidget* control = GetDlgItem(modification.id)) Layout::Translate(control, modification, wanted);

    // Dialogs queue all their modifications anew on every change; mostly they are the same ones.
    auto& applied = m_layout->applied;
    // Order counts too. A widget deleted since then compares as null, thus as different, and leads
    // to a rebuild.
    const bool same = std::ranges::equal(applied, wanted, {}, &Layout::Applied::change);
    if (!same) {
        const bool painted = m_dialog->updatesEnabled();
        m_dialog->setUpdatesEnabled(false);
        // Newest first, as a change saves the state that the earlier ones left. With heights 10
        // and then 20 for one control, the second undo function holds 10 and the first the
        // original limits.
        for (; !applied.empty(); applied.pop_back())
            if (applied.back().change.widget) applied.back().undo();
        for (const Layout::Change& change : wanted) applied.push_back({change, Layout::Apply(change)});
        m_dialog->setUpdatesEnabled(painted);
    }
    SetFlags(DLG_MODIFIED, !applied.empty());
    if (!same || !m_dialog->isVisible() || !IsFlagSet(DLG_STRETCH_Y)) Refit(); // else the user's height stays
}

// A window takes the size of its contents. A panel that a layout or scroll area places only
// announces its new size hint, and a panel placed by hand is resized here, up to the edges of its
// parent if it stretches.
void CDefaultDlg::Refit() {
    if (m_dialog->isWindow()) {
        FitToContents(*m_dialog);
    } else if (const QWidget* parent = m_dialog->parentWidget(); parent->layout() || GetScrollArea(*m_dialog)) {
        ActivateLayouts(*m_dialog);
        m_dialog->updateGeometry();
    } else {
        FitToContents(*m_dialog);
        QSize size = m_dialog->size();
        if (IsFlagSet(DLG_STRETCH_X)) size.setWidth(parent->width() - m_dialog->x());
        if (IsOneFlagSet(DLG_STRETCH_Y | DLG_FILL_PARENT))
            size.setHeight(std::max(size.height(), parent->height() - m_dialog->y()));
        m_dialog->resize(size);
    }
    m_layout->fitted = m_dialog->size();
}

// Works at once and outside the list of applied changes, so `DoControlModification` does not take
// it back. The room is kept.
void CDefaultDlg::ShowControls(bool show, Ids ids) {
    for (const unsigned id : ids)
        if (QWidget* control = GetDlgItem(id))
            for (QWidget* widget : WithCompanions(control)) SetHidden(widget, !show, true);
}

void CDefaultDlg::SetResizableControls(bool horizontal, std::initializer_list<std::pair<unsigned, int>> idsAndShares) {
    SetFlags(horizontal ? DLG_STRETCH_X : DLG_STRETCH_Y, true);
    for (const auto& [id, share] : idsAndShares) {
        QWidget* control = GetDlgItem(id);
        if (!control) continue;
        // A control with a maximum width could not take its share of the extra room.
        if (horizontal && share > 0) control->setMaximumWidth(QWIDGETSIZE_MAX);
        SetGrowth(control, horizontal ? Qt::Horizontal : Qt::Vertical, share);
        if (CDialogRow* row = CDialogRow::Of(control); row && horizontal && share == 0) row->AddGap(control);
    }
}

void CDefaultDlg::SetControlFlag(unsigned id, unsigned controlFlags, bool on) {
    QWidget* control = GetDlgItem(id);
    if (!control) return;
    if (controlFlags & CONTROL_STRETCH_X) SetGrowth(control, Qt::Horizontal, on);
    if (controlFlags & CONTROL_STRETCH_Y) SetGrowth(control, Qt::Vertical, on);
    if (!(controlFlags & CONTROL_AUTO_HEIGHT)) return;
    // Erased first in either case, so that an id is in the list at most once.
    std::erase(m_layout->autoHeight, id);
    if (!on) return;
    m_layout->autoHeight.push_back(id);
    // Set by name, so it reaches any class with such a property without a cast.
    control->setProperty("wordWrap", true);
    SetGrowth(control, Qt::Horizontal, 1);
}

void CDefaultDlg::SetUnfoldControls(std::initializer_list<std::pair<unsigned, bool>> idsAndUnfolded) {
    for (const auto& [id, unfolded] : idsAndUnfolded) {
        auto* section = GetDlgItem<CSection>(id);
        if (!section) continue;
        // False does not fold a section; it leaves the toggle as it is.
        if (unfolded) section->SetToggle(true);
        section->ShowToggle(true);
    }
}

bool CDefaultDlg::IsUnfold(unsigned id) const {
    const auto* section = GetDlgItem<CSection>(id);
    return section && section->IsToggleOn();
}

// Compares the control's rectangle with each ancestor up to the window; the first one that does
// not contain it decides. In a parent 100 high, a control 20 high at y 90 is clipped partly, at y
// 120 wholly. `partly` is written only when the result is true.
bool CDefaultDlg::IsItemClipped(unsigned id, bool& partly) const {
    const QWidget* control = GetDlgItem(id);
    for (const QWidget* inner = control; inner && !inner->isWindow(); inner = inner->parentWidget()) {
        const QWidget* parent = inner->parentWidget();
        const QRect place(control->mapTo(parent, QPoint()), control->size());
        if (parent->rect().contains(place)) continue;
        partly = parent->rect().intersects(place);
        return true;
    }
    return false;
}

// A press on the grip starts a drag, moves scroll the area, and the first event without the left
// button ends it. True means that the event is used up.
bool CDefaultDlg::OnPanelEvent(QEvent& event) {
    const QEvent::Type type = event.type();
    const bool pointer = type == QEvent::HoverMove || type == QEvent::MouseButtonPress || type == QEvent::MouseMove ||
                         type == QEvent::MouseButtonRelease;
    const QScrollArea* area = pointer && IsFlagSet(DLG_FILL_PARENT) ? GetScrollArea(*m_dialog) : nullptr;
    if (!area) return false;
    // The cast holds only because other event types have returned above.
    const auto& mouse = static_cast<const QSinglePointEvent&>(event);
    // Global, because the panel itself moves under the pointer while it scrolls.
    const int y = qRound(mouse.globalPosition().y());
    QScrollBar* bar = area->verticalScrollBar();

    if (IsFlagSet(DLG_DRAGGING)) {
        // Hover events carry no buttons and would end the drag below.
        if (type == QEvent::HoverMove) return false;
        // The contents follow the pointer: from y 500 to 480, the bar goes from 30 to 50.
        bar->setValue(bar->value() - (y - std::exchange(m_layout->dragY, y)));
        SetFlags(DLG_DRAGGING, mouse.buttons() & Qt::LeftButton);
        return true;
    }
    SetFlags(DLG_DRAGGABLE, bar->maximum() > 0);
    SetFlags(DLG_OVER_GRIP, IsFlagSet(DLG_DRAGGABLE) && IsGrip(*m_dialog, mouse.position().toPoint()));
    IsFlagSet(DLG_OVER_GRIP) ? m_dialog->setCursor(Qt::SizeAllCursor) : m_dialog->unsetCursor();
    if (type != QEvent::MouseButtonPress || mouse.button() != Qt::LeftButton || !IsFlagSet(DLG_OVER_GRIP)) return false;
    m_layout->dragY = y;
    SetFlags(DLG_DRAGGING, true);
    event.accept();
    return true;
}
