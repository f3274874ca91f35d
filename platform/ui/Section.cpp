/*
 * Builds a header of caption, line and arrow button over a body widget. The body's visibility
 * follows from three things: whether the toggle is shown, whether it is on, and a separate flag
 * that hides the body. Their setters all end in UpdateBody, which alone applies the outcome.
 */
#include "platform/ui/Section.h"

#include "platform/ui/Controls.h"
#include "platform/ui/QtText.h"

#include <QBoxLayout>
#include <QLabel>
#include <QTextDocumentFragment>
#include <QToolButton>

CSection::CSection(QWidget* parent)
    : QWidget(parent), m_label(new QLabel(this)), m_toggle(new QToolButton(this)), m_body(new QWidget(this)) {
    QFont bold;
    bold.setBold(true);
    m_label->setFont(bold);
    m_label->hide();
    auto* line = new QFrame(this);
    line->setFrameStyle(QFrame::HLine | QFrame::Sunken);
    m_toggle->setAutoRaise(true);
    m_toggle->hide();
    connect(m_toggle, &QToolButton::clicked, this, [this] {
        // The state changes before the parent is told, so its handler already sees the new one.
        SetToggle(!m_on);
        NotifyParent(this, BN_CLICKED);
    });

    auto* header = new QHBoxLayout;
    header->addWidget(m_label);
    header->addWidget(line, 1);
    header->addWidget(m_toggle);
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, fontMetrics().height() / 4, 0, 0);
    column->addLayout(header);
    column->addWidget(m_body, 1);
    UpdateBody();
}

void CSection::SetCaption(const CString& caption) {
    m_caption = caption;
    ShowCaption(*m_label);
    m_label->setVisible(!caption.IsEmpty());
    // An override of ShowCaption may have chosen rich text, whose tags do not belong in the
    // accessible name.
    const bool rich = m_label->textFormat() == Qt::RichText;
    setAccessibleName(rich ? QTextDocumentFragment::fromHtml(m_label->text()).toPlainText() : m_label->text());
    m_toggle->setAccessibleName(accessibleName());
}

void CSection::ShowCaption(QLabel& label) {
    label.setTextFormat(Qt::PlainText);
    label.setText(ToQString(m_caption));
}

void CSection::changeEvent(QEvent* event) {
    if (event->type() == QEvent::PaletteChange) ShowCaption(*m_label);
    QWidget::changeEvent(event);
}

void CSection::ShowToggle(bool show) {
    m_toggle->setVisible(show);
    UpdateBody();
}

// isVisible would also be false while the section itself is off screen, and UpdateBody would then
// unfold a folded body.
bool CSection::HasToggle() const { return !m_toggle->isHidden(); }

void CSection::SetToggle(bool on) {
    m_on = on;
    UpdateBody();
}

void CSection::HideBody(bool hide) {
    m_bodyHidden = hide;
    UpdateBody();
}

void CSection::UpdateBody() {
    m_toggle->setArrowType(m_on ? Qt::UpArrow : Qt::DownArrow);
    // Without a toggle the off state does not count, so a plain section shows its body although
    // m_on starts as false.
    m_body->setHidden(m_bodyHidden || (HasToggle() && !m_on));
}
