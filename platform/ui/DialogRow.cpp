/*
 * Lays out the rows of a dialog and shares out their spare room. Each row keeps a spacer as its
 * last item, and controls go in before it. Field labels that share a column widen to a common
 * right edge, and a label without a number follows its field when that is enabled or disabled.
 * SetGrowth carries a share up through the layouts between a control and its host.
 */
#include "platform/ui/DialogRow.h"

#include "platform/ui/Controls.h"
#include "platform/ui/UpDown.h"

#include <QBoxLayout>
#include <QLineEdit>

namespace {

constexpr int kWhole = 120; // the stretch of a control that takes all; many shares divide it

/// The layout that holds the widget, when that runs in the direction.
QBoxLayout* GetBox(const QWidget* widget, Qt::Orientation direction) {
    auto* box = qobject_cast<QBoxLayout*>(widget->parentWidget()->layout());
    const bool across = box && box->direction() == QBoxLayout::LeftToRight;
    return box && across == (direction == Qt::Horizontal) ? box : nullptr;
}

/// The spacer at the end of a row takes what the controls leave.
void GiveRestToEnd(QBoxLayout& row) {
    const int last = row.count() - 1;
    int rest = kWhole;
    // One control of share 2 has a stretch of 60 and leaves 60 to the spacer; two of share 1 leave
    // -120, taken as 0. Without shares the spacer needs no stretch.
    for (int i = 0; i < last; i++) rest -= row.stretch(i);
    row.setStretch(last, rest == kWhole ? 0 : std::max(rest, 0));
}

}

CDialogRow::CDialogRow(QWidget* parent) : QWidget(parent), m_layout(new QHBoxLayout(this)) {
    m_layout->setContentsMargins({});
    m_layout->addStretch(0);
}

void CDialogRow::Append(QWidget* control) { m_layout->insertWidget(m_layout->count() - 1, control); }

void CDialogRow::AddGap(QWidget* before) {
    m_layout->insertStretch(before ? m_layout->indexOf(before) : m_layout->count() - 1, 0);
    // The end spacer stops taking room, so the gap pushes what follows to the right. Qt heeds a
    // changed spacer only after the layout is invalidated.
    m_layout->itemAt(m_layout->count() - 1)->spacerItem()->changeSize(0, 0, QSizePolicy::Fixed);
    m_layout->invalidate();
}

CDialogRow* CDialogRow::Of(const QWidget* control) { return qobject_cast<CDialogRow*>(control->parentWidget()); }

QList<QWidget*> CDialogRow::GetCompanions(const QWidget* control) const {
    QList<QWidget*> companions;
    for (CFieldLabel* label : findChildren<CFieldLabel*>(Qt::FindDirectChildrenOnly))
        if (label->buddy() == control && !GetControlId(label)) companions.append(label);
    for (CUpDown* arrows : findChildren<CUpDown*>(Qt::FindDirectChildrenOnly))
        if (arrows->GetBuddy() == control) companions.append(arrows);
    return companions;
}

CFieldLabel::CFieldLabel(const QString& text, QWidget* parent) : QLabel(parent) {
    setTextFormat(Qt::PlainText);
    setText(text);
}

void CFieldLabel::SetField(QWidget* field) {
    setBuddy(field);
    field->installEventFilter(this);
}

void CFieldLabel::JoinColumn(const std::shared_ptr<Column>& column, int indent) {
    m_column = column;
    m_indent = indent;
    column->emplace_back(this);
}

QSize CFieldLabel::sizeHint() const {
    QSize size = QLabel::sizeHint();
    if (!m_column) return size;
    // Asks for QLabel's own hint, since this override would call itself without end. A label of 50
    // at indent 0 and one of 60 at indent 15 get 75 and 60, so both end at 75.
    for (const CFieldLabel* label : *m_column)
        if (label)
            size.setWidth(std::max(size.width(), label->QLabel::sizeHint().width() + label->m_indent - m_indent));
    return size;
}

bool CFieldLabel::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::EnabledChange && watched == buddy() && !GetControlId(this))
        setEnabled(buddy()->isEnabled());
    return false;
}

void SetGrowth(QWidget* control, Qt::Orientation direction, int share) {
    QSizePolicy policy = control->sizePolicy();
    const auto rule = share > 0 ? QSizePolicy::Expanding : QSizePolicy::Preferred;
    direction == Qt::Horizontal ? policy.setHorizontalPolicy(rule) : policy.setVerticalPolicy(rule);
    control->setSizePolicy(policy);

    const int stretch = share > 0 ? std::max(kWhole / share, 1) : 0;
    const QWidget* host = GetHost(control);
    for (QWidget* widget = control; host && widget != host; widget = widget->parentWidget()) {
        QBoxLayout* box = GetBox(widget, direction);
        // Layouts of the other direction are passed over: a wide control gets its stretch in the
        // row, and its column gets one among the columns, but the rows between are left alone.
        if (!box) continue;
        box->setStretchFactor(widget, stretch);
        if (CDialogRow::Of(widget)) GiveRestToEnd(*box);
        if (stretch == 0) break; // others may have made the section or column grow
    }
}
