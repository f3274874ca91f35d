/*
 * Stacks two arrow buttons for a line edit and turns their clicks and the edit's Up and Down keys
 * into the same signal. The event filter on the edit brings in the keys and keeps the arrows
 * enabled only while the edit is enabled and writable.
 */
#include "platform/ui/UpDown.h"

#include <QBoxLayout>
#include <QKeyEvent>
#include <QLineEdit>
#include <QToolButton>

CUpDown::CUpDown(QLineEdit* buddy, QWidget* parent) : QWidget(parent), m_buddy(buddy) {
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    for (const int direction : {1, -1}) {
        auto* arrow = new QToolButton;
        arrow->setArrowType(direction > 0 ? Qt::UpArrow : Qt::DownArrow);
        arrow->setAutoRepeat(true);
        // Otherwise a click on an arrow could take the focus from the edit.
        arrow->setFocusPolicy(Qt::NoFocus);
        // With their own size hints ignored, both arrows fit into the fixed height.
        arrow->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
        column->addWidget(arrow);
        connect(arrow, &QToolButton::clicked, this, [this, direction] { Q_EMIT Stepped(direction); });
    }
    const int height = buddy->sizeHint().height();
    setFixedSize(height * 3 / 4, height);
    setEnabled(buddy->isEnabled() && !buddy->isReadOnly());
    buddy->installEventFilter(this);
}

QLineEdit* CUpDown::GetBuddy() const { return m_buddy; }

bool CUpDown::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::EnabledChange || event->type() == QEvent::ReadOnlyChange)
        setEnabled(m_buddy->isEnabled() && !m_buddy->isReadOnly());
    if (event->type() != QEvent::KeyPress || !isEnabled()) return false;
    const int key = static_cast<QKeyEvent*>(event)->key();
    if (key != Qt::Key_Up && key != Qt::Key_Down) return false;
    Q_EMIT Stepped(key == Qt::Key_Up ? 1 : -1);
    // Swallows the key, so that the edit does not act on it too.
    return true;
}
