/*
 * Builds the bar that leads the user from computing to choosing a level, and keeps the slider and
 * three number fields in step. User input leaves as signals: a moved slider or an entered number
 * emits LevelAsked. The answer comes back through ShowLevel, which sets all the controls to what
 * was really reached. OfferCompute, ShowProgress and OfferLevels each bring up one page of the
 * stack through ShowPage, which also decides about the focus and whether the numbers can be
 * edited. SetModelSize should come before OfferCompute, which displays the stored size as the full
 * level.
 */
#include "engine/window/optimizer/LevelPanel.h"

#include "engine/window/common/Fields.h"
#include "engine/window/common/NumberField.h"
#include "engine/window/optimizer/ShareSlider.h"
#include "engine/window/optimizer/Texts.h"
#include "platform/ui/Controls.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QPushButton>
#include <QStackedLayout>

namespace {

// Sizes in this mode are shares of the faces, from 0 to 1. The slider and the percent field both
// use it, and AddField and OfferLevels compare with it to tell a share from a count.
constexpr unsigned kShareMode = SIZE_FACES | SIZE_BY_RATIO;

QString FormatOf(int64_t count) { return ToQString(FormatString(TEXT_OF, FormatCount(count))); }

/// Goes where there is no room for all of it, rather than keep the window wide.
class CSpareLabel : public QLabel {
public:
    using QLabel::QLabel;
    // A least width of 0 lets the layout squeeze the label; the height is kept so that the row
    // does not jump.
    QSize minimumSizeHint() const override { return {0, QLabel::minimumSizeHint().height()}; }

protected:
    // Paints all of the text or nothing, since a number that is cut off would read as a smaller
    // one.
    void paintEvent(QPaintEvent* event) override {
        if (width() >= sizeHint().width()) QLabel::paintEvent(event);
    }
};

/// The same for several widgets.
class CSpareGroup : public QWidget {
public:
    CSpareGroup() : row(*new QHBoxLayout(this)) { row.setContentsMargins({}); }
    QSize minimumSizeHint() const override { return {0, QWidget::minimumSizeHint().height()}; }

    QBoxLayout& row;

protected:
    // Shows or hides the direct children together, so that a field never stands there without its
    // name. The row's minimum width is the measure, and it must be the same whether the parts are
    // visible or not; otherwise hiding them would shrink it and the next resize would show them
    // again.
    void resizeEvent(QResizeEvent*) override {
        const bool hasRoom = width() >= row.minimumSize().width();
        for (QWidget* part : findChildren<QWidget*>(Qt::FindDirectChildrenOnly)) {
            QSizePolicy policy = part->sizePolicy();
            policy.setRetainSizeWhenHidden(true); // or the row would think that there is room again
            part->setSizePolicy(policy);
            part->setVisible(hasRoom);
        }
    }
};

QHBoxLayout* MakeRow(QWidget* holder) {
    auto* row = new QHBoxLayout(holder);
    row->setContentsMargins({});
    return row;
}

}

// The order matters here: AddField reads m_modelSize for the width of the fields and connects them
// to m_slider, so both are set in the initializer list. The first page added to a stacked layout
// is the current one, so the panel starts with the compute button.
CLevelPanel::CLevelPanel(const CModelSize& largest)
    : m_modelSize(largest), m_pages(new QStackedLayout), m_lowest(new QLabel), m_ofFaces(new CSpareLabel),
      m_ofPoints(new CSpareLabel), m_slider(new CShareSlider), m_numbers(new QWidget) {
    MarkAsHost(this);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    const int line = fontMetrics().height();
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(line, line * 2 / 3, line, line * 3 / 4);
    layout->addLayout(m_pages);
    m_pages->addWidget(MakeComputePage());
    m_pages->addWidget(MakeProgressPage());
    m_pages->addWidget(m_slider);
    SetControlId(m_slider, kSlider);
    connect(m_slider, &CShareSlider::Moved, this, [this](double share) { Q_EMIT LevelAsked({share, kShareMode}); });

    layout->addWidget(m_numbers);
    QHBoxLayout* row = MakeRow(m_numbers);
    m_share = AddField(*row, kShare, TEXT_SHARE, kShareMode, new QLabel("%"));
    m_faces = AddField(*row, kFaces, TEXT_FACES, SIZE_FACES | SIZE_BY_COUNT, m_ofFaces);
    // The points are the first to go when the window gets narrow: the whole group can shrink to
    // nothing, while the fields for share and faces keep their room.
    auto* points = new CSpareGroup;
    row->addWidget(points);
    m_points = AddField(points->row, kPoints, TEXT_POINTS, SIZE_POINTS | SIZE_BY_COUNT, m_ofPoints);
    SetControlId(m_lowest, kLowest);
    m_lowest->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
    // With the size hint ignored, the note about the lowest level takes what room is left, and its
    // coming and going does not resize the panel.
    m_lowest->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Ignored);
    m_lowest->setWordWrap(true);
    Mute(*m_lowest);
    row->addWidget(m_lowest, 1);
}

// The button must be a direct child of the page, because ShowPage finds the page as the parent of
// the control. The same holds for the stop button on the progress page.
QWidget* CLevelPanel::MakeComputePage() {
    auto* page = new QWidget;
    m_compute = new QPushButton(Text(TEXT_COMPUTE));
    m_compute->setToolTip(Text(TEXT_COMPUTE + kTip));
    m_compute->setAutoDefault(true); // Return presses it while it has the focus
    Highlight(*m_compute);
    const int line = fontMetrics().height();
    m_compute->setMinimumHeight(line * 9 / 4);
    connect(m_compute, &QPushButton::clicked, this, &CLevelPanel::ComputeAsked);
    m_message = new QLabel;
    m_message->setTextFormat(Qt::PlainText);
    m_message->setWordWrap(true);
    m_message->setMinimumWidth(10 * line); // enough for three lines
    SetControlId(m_compute, kCompute);
    SetControlId(m_message, kMessage);

    QHBoxLayout* row = MakeRow(page);
    row->setSpacing(line);
    row->addWidget(m_compute);
    row->addWidget(m_message, 1);
    return page;
}

QWidget* CLevelPanel::MakeProgressPage() {
    auto* page = new QWidget;
    m_progress = new QProgressBar;
    m_progress->setAccessibleName(Text(TEXT_COMPUTING));
    m_stop = new QPushButton(Text(TEXT_STOP));
    SetControlId(m_stop, kStop);
    connect(m_stop, &QPushButton::clicked, this, &CLevelPanel::StopAsked);

    QHBoxLayout* row = MakeRow(page);
    row->setSpacing(fontMetrics().height());
    row->addWidget(new CSpareLabel(Text(TEXT_COMPUTING)));
    row->addWidget(m_progress, 1);
    row->addWidget(m_stop);
    return page;
}

CNumberField* CLevelPanel::AddField(QBoxLayout& row, Control id, unsigned label, unsigned sizeMode, QLabel* behind) {
    const bool isShare = sizeMode == kShareMode;
    // The fields get their width once, from the larger of the two counts known at construction. A
    // later SetModelSize does not widen them, so the constructor needs the largest size to come.
    const int digits = int(FormatNumber(double(std::max(m_modelSize.faces, m_modelSize.points))).size());
    auto* field = isShare ? new CNumberField(0, 100, 2, 4) : new CNumberField(1, INT_MAX, 0, digits);
    SetControlId(field, id);
    field->setAccessibleName(Text(label).remove('&'));
    field->setToolTip(Text(label + kTip));
    ScaleFont(*field, 1.15, true);
    // A typed share moves the slider at once. A count cannot, as its share is known only when
    // ShowLevel brings the answer.
    connect(field, &CNumberField::Entered, this, [=, this](double value) {
        const double size = isShare ? PercentToShare(value) : value;
        if (isShare) m_slider->SetShare(size);
        Q_EMIT LevelAsked({size, sizeMode});
    });
    connect(field, &QLineEdit::returnPressed, m_slider, qOverload<>(&QWidget::setFocus));

    auto* name = new QLabel(Text(label));
    name->setBuddy(field);
    Mute(*behind);
    row.addWidget(name);
    row.addWidget(field);
    row.addWidget(behind);
    row.addSpacerItem(new QSpacerItem(fontMetrics().height() * 3 / 2, 0, QSizePolicy::Preferred)); // or less
    return field;
}

void CLevelPanel::SetModelSize(const CModelSize& size) {
    m_modelSize = size;
    m_ofFaces->setText(FormatOf(size.faces));
    m_ofPoints->setText(FormatOf(size.points));
}

/// The focus follows, unless the user works elsewhere.
void CLevelPanel::ShowPage(QWidget* control) {
    // The focus is looked up before the page changes, because hiding or disabling the widget that
    // has it would move it. The panel takes the focus if nobody has it, if it is already within
    // the panel, or if its holder is disabled.
    const QWidget* const focus = window()->focusWidget();
    const bool follows = !focus || isAncestorOf(focus) || !focus->isEnabled();
    // The slider is a page itself; the buttons sit inside theirs.
    m_pages->setCurrentWidget(control == m_slider ? control : control->parentWidget());
    m_numbers->setEnabled(control == m_slider);
    if (follows) control->setFocus();
}

void CLevelPanel::OfferCompute(const CString& message) {
    m_message->setText(ToQString(message));
    ShowLevel(1, m_modelSize, false);
    ShowPage(m_compute);
}

// The bar keeps its default range of 0 to 100, so 0.5 becomes 50 and 0.999 is cut to 99. The page
// is switched only while the bar is not visible, so later calls leave the focus alone.
void CLevelPanel::ShowProgress(double done) {
    m_progress->setValue(int(100 * done));
    if (!m_progress->isVisible()) ShowPage(m_stop);
}

// A level given as a count leaves the slider where it is until ShowLevel supplies the matching
// share.
void CLevelPanel::OfferLevels(const CLevel& level) {
    if (level.sizeMode == kShareMode) m_slider->SetShare(level.size);
    ShowPage(m_slider);
}

// The share is shown as a percentage, so 0.25 appears as 25. An empty text clears the note when
// the level is not the lowest.
void CLevelPanel::ShowLevel(double share, const CModelSize& size, bool isLowest) {
    m_slider->SetShare(share);
    m_share->SetValue(100 * share);
    m_faces->SetValue(double(size.faces));
    m_points->SetValue(double(size.points));
    m_lowest->setText(isLowest ? Text(TEXT_AT_LOWEST) : QString());
}

void CLevelPanel::Commit() {
    for (CNumberField* field : {m_share, m_faces, m_points}) field->Commit();
}
