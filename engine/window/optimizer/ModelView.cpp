/*
 * Floats a row of buttons, a caption and a hint over the 3D view and gives each button a letter
 * key. The constructor builds them and wires them to the view's own slots or to the signal for the
 * original; the window then feeds in caption and remarks and asks whether the original is wanted.
 * Layout changes pass through `event`, which puts the two plates side by side or one below the
 * other.
 */
#include "engine/window/optimizer/ModelView.h"

#include "engine/window/common/Fields.h"
#include "engine/window/common/Pictures.h"
#include "engine/window/optimizer/Texts.h"
#include "platform/ui/Controls.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/user/UserInterface.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QBoxLayout>
#include <QComboBox>
#include <QLabel>
#include <QPainter>
#include <QShortcut>
#include <QToolButton>

namespace {

/// A rounded plate that the picture shines through.
class CPlate : public QWidget {
public:
    explicit CPlate(int sideMargin) : row(new QHBoxLayout(this)) {
        // With a font height of 16 the margin is 4, so a side margin of 8 gives 12 at the left and
        // right and still 4 above and below.
        const int margin = fontMetrics().height() / 4;
        row->setContentsMargins(margin + sideMargin, margin, margin + sideMargin, margin);
        row->setSpacing(margin / 2);
    }

    QHBoxLayout* const row;

protected:
    void paintEvent(QPaintEvent*) override {
        QPainter painter(this);
        painter.setRenderHint(QPainter::Antialiasing);
        // Holds for the plate alone: the buttons and labels on it paint themselves, at full
        // strength.
        painter.setOpacity(0.85);
        painter.setPen(Qt::NoPen);
        painter.setBrush(palette().window());
        const double radius = fontMetrics().height() * 0.4;
        painter.drawRoundedRect(rect(), radius, radius);
    }
};

}

CModelView::CModelView() : m_top(new QHBoxLayout), m_caption(new QLabel) {
    MarkAsHost(this);
    const int line = fontMetrics().height();
    auto* buttons = new CPlate(0);
    connect(AddButton(*buttons->row, kFit, TEXT_FIT, PICTURE_FIT, Qt::Key_F), &QToolButton::clicked, this,
            &CModelView::Fit);
    QToolButton* edges = AddButton(*buttons->row, kEdges, TEXT_EDGES, PICTURE_EDGES, Qt::Key_E);
    edges->setCheckable(true);
    connect(edges, &QToolButton::toggled, this, &CModelView::ShowEdges);
    m_original = AddButton(*buttons->row, kOriginal, TEXT_ORIGINAL, PICTURE_ORIGINAL, Qt::Key_O);
    m_original->setCheckable(true);
    // `clicked` and not `toggled`, as `ResetOriginal` unchecks the button by code and must not set
    // off another drawing.
    connect(m_original, &QToolButton::clicked, this, &CModelView::OriginalSwitched);
    m_remarksButton = AddButton(*buttons->row, kRemarks, TEXT_REMARKS, PICTURE_WARNING, Qt::Key_R);
    m_remarksButton->hide();
    connect(m_remarksButton, &QToolButton::clicked, this, [this] { GetUserInterface().ShowLog(m_remarks, this); });

    auto* caption = new CPlate(line / 2);
    caption->row->addWidget(m_caption);
    SetControlId(m_caption, kCaption);
    ScaleFont(*m_caption, 1, true);
    auto* hint = new QLabel(Text(TEXT_VIEW_HINT));
    hint->setWordWrap(true);
    Mute(*hint);

    m_top->addWidget(buttons, 0, Qt::AlignLeft);
    m_top->addWidget(caption, 0, Qt::AlignRight);
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(line * 3 / 4, line * 3 / 4, line * 3 / 4, line / 2);
    layout->addLayout(m_top);
    layout->addStretch();
    layout->addWidget(hint);
    // Heard for the whole application, so the keys come back as soon as the focus leaves the list,
    // even for nothing: the cast of a null pointer is null.
    connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, const QWidget* focus) {
        // There a letter leads to the item that begins with it.
        const bool isList = qobject_cast<const QAbstractItemView*>(focus) || qobject_cast<const QComboBox*>(focus);
        for (QShortcut* shortcut : findChildren<QShortcut*>()) shortcut->setEnabled(!isList);
    });
}

QToolButton* CModelView::AddButton(QBoxLayout& bar, Control id, unsigned text, unsigned picture, Qt::Key key) {
    auto* button = new QToolButton;
    SetControlId(button, id);
    button->setAutoRaise(true);
    button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    button->setIcon(LoadPicture(picture));
    button->setText(QString(" %1 (%2)").arg(Text(text), QKeySequence(key).toString()));
    button->setToolTip(Text(text + kTip));
    button->setMinimumHeight(fontMetrics().height() * 7 / 4);
    // The key presses the button itself, so it toggles checkable ones and does nothing while the
    // button is disabled. As the button's child the shortcut is also found by `findChildren`.
    connect(new QShortcut(key, button), &QShortcut::activated, button, &QToolButton::click);
    bar.addWidget(button);
    return button;
}

bool CModelView::event(QEvent* event) {
    if (event->type() == QEvent::Resize || event->type() == QEvent::LayoutRequest) {
        int widths = layout()->contentsMargins().left() + layout()->contentsMargins().right() + m_top->spacing();
        // Adds up what the plates would like, not what they have. With margins and spacing of 30
        // and plates of 400 and 250 the sum is 680: a view of 679 stacks them, one of 680 doesn't.
        for (int i = 0; i < m_top->count(); ++i) widths += m_top->itemAt(i)->sizeHint().width();
        m_top->setDirection(widths > width() ? QBoxLayout::TopToBottom : QBoxLayout::LeftToRight);
    }
    return C3DViewWidget::event(event);
}

void CModelView::SetCaption(const CString& caption) { m_caption->setText(ToQString(caption)); }

void CModelView::SetRemarks(const CString& remarks) {
    m_remarks = remarks;
    m_remarksButton->setHidden(remarks.IsEmpty());
}

void CModelView::ResetOriginal(bool canCompare) {
    m_original->setChecked(false);
    m_original->setEnabled(canCompare);
}

bool CModelView::WantsOriginal() const { return m_original->isChecked(); }
