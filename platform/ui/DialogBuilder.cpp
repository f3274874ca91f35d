/*
 * Builds a dialog's widget tree call by call. A stack of levels says where the next row goes: the
 * dialog lies at the bottom, columns and sections are pushed on top of it and popped when they
 * end. Every control but the bottom buttons goes through Add, which opens a row if none is open,
 * stores the number, ties a waiting label to its field and hands on the spoken name. Calls such as
 * Grow or Tip act on the last control, so they must follow it directly.
 */
#include "platform/ui/DialogBuilder.h"

#include "platform/core/Prompt.h"
#include "platform/ui/Controls.h"
#include "platform/ui/DialogRow.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "platform/ui/Section.h"
#include "platform/ui/UpDown.h"

#include <QBoxLayout>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QDialogButtonBox>
#include <QLineEdit>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QPushButton>
#include <QRadioButton>
#include <QScreen>
#include <QSlider>
#include <utility>

namespace {

constexpr int kFieldCharacters = 20; // the least width of what holds a text

/// "&Width:" is spoken "Width".
QString GetSpokenName(QString label) {
    // Stepping past the character after a removed "&" lets a doubled one survive: "Black &&
    // &White:" becomes "Black & White".
    for (qsizetype at = 0; (at = label.indexOf('&', at)) >= 0; at++) label.remove(at, 1);
    if (label.endsWith(':')) label.chop(1);
    return label.trimmed();
}

/// A row of a dialog scrolls rather than asking for the room that Qt would like to give it.
template <class Base> class CCompact : public Base {
public:
    // The minimum that MinSize sets is also the size asked for, so the contents do not enlarge the
    // dialog; more room comes from growth shares.
    QSize sizeHint() const override { return this->minimumSize(); }
};

QComboBox* MakeCombo(const CString& items) {
    auto* combo = new QComboBox;
    combo->setSizeAdjustPolicy(QComboBox::AdjustToContents);
    // Splitting an empty text would give one empty item, and a bar at the end would add another:
    // "A|B|" is two items.
    if (!items.IsEmpty()) combo->addItems(ToQString(CString(items).TrimRight(L'|')).split('|'));
    return combo;
}

}

struct CDialogBuilder::State {
    /// What takes rows: the dialog, a section or a column.
    struct Level {
        QBoxLayout* layout;
        // Null for the dialog and for columns, whose layouts end in a spacer.
        CSection* section;
        // Shared by a section and the level around it, so that their labels line up.
        std::shared_ptr<CFieldLabel::Column> labels;
        int indent;
    };

    QWidget& host;
    SectionMaker makeSection;
    std::vector<Level> levels = {};
    CDialogRow* row = nullptr;
    QWidget* last = nullptr;
    // Waits for the next control other than arrows, even one in a later row.
    CFieldLabel* waitingLabel = nullptr;
    CFieldLabel* rowLabel = nullptr;
    QString name = {}; // for the next control that has none
    QButtonGroup* radios = nullptr;
    QDialogButtonBox* buttons = nullptr;

    int GetIndent() const { return host.fontMetrics().height(); }

    // A new row alone does not come through here, so radio buttons in successive rows stay in one
    // group.
    void Break() {
        row = nullptr;
        radios = nullptr;
    }

    /// The dialog and the columns end in a spacer.
    void Append(QWidget* widget) {
        const Level& level = levels.back();
        // With three rows and a spacer the count is 4, and the new row goes in at 3, before the
        // spacer.
        level.layout->insertWidget(level.layout->count() - (level.section ? 0 : 1), widget);
    }

    void OpenColumn(QWidget* widget) {
        auto* layout = new QVBoxLayout(widget);
        if (widget != &host) layout->setContentsMargins({});
        layout->addStretch(0);
        levels.push_back({layout, nullptr, std::make_shared<CFieldLabel::Column>(), 0});
        Break();
    }

    void OpenColumnIn(QWidget* columns) {
        auto* column = new QWidget;
        columns->layout()->addWidget(column);
        OpenColumn(column);
    }

    QDialogButtonBox& GetButtons() {
        // The box goes behind the dialog's spacer. A row added to the dialog later would land
        // between the two, so the buttons have to come last.
        if (!buttons) host.layout()->addWidget(buttons = new QDialogButtonBox);
        return *buttons;
    }

    void AdoptButton(unsigned id, QPushButton* button, const CString& text) {
        if (!text.IsEmpty()) button->setText(ToQString(text));
        SetControlId(last = button, id);
    }
};

CDialogBuilder::CDialogBuilder(QWidget& host, SectionMaker makeSection)
    : m_state(new State{host, std::move(makeSection)}) {
    MarkAsHost(&host);
    m_state->OpenColumn(&host);
}

CDialogBuilder::~CDialogBuilder() = default;

CDialogBuilder& CDialogBuilder::Title(const UiText& title) {
    m_state->host.setWindowTitle(ToQString(title));
    return *this;
}

CDialogBuilder& CDialogBuilder::Row() {
    m_state->Append(m_state->row = new CDialogRow);
    m_state->rowLabel = nullptr;
    return *this;
}

CDialogBuilder& CDialogBuilder::Row(const UiText& label, unsigned labelId) {
    Row().Label(label, labelId).As(m_state->rowLabel);
    m_state->rowLabel->JoinColumn(m_state->levels.back().labels, m_state->levels.back().indent);
    return *this;
}

CDialogBuilder& CDialogBuilder::Indent() {
    State& s = *m_state;
    if (!s.row) Row();
    // The margin is read back, so repeated calls add up: at a font height of 15 the first gives 20
    // and the second 40.
    const int indent = s.row->layout()->contentsMargins().left() + s.GetIndent() * 4 / 3;
    s.row->layout()->setContentsMargins(indent, 0, 0, 0);
    // The label joins again with the larger indent and gets narrower by it, so its field still
    // lines up with the others.
    if (s.rowLabel) s.rowLabel->JoinColumn(s.levels.back().labels, s.levels.back().indent + indent);
    return *this;
}

CDialogBuilder& CDialogBuilder::Gap() {
    if (!m_state->row) Row();
    m_state->row->AddGap();
    return *this;
}

CDialogBuilder& CDialogBuilder::Section(unsigned id, const UiText& caption) {
    State& s = *m_state;
    EndSection();
    CSection* section = s.makeSection ? s.makeSection() : new CSection;
    s.Append(section);
    SetControlId(s.last = section, id);
    section->SetCaption(caption);
    s.name = section->accessibleName();
    auto* layout = new QVBoxLayout(section->GetBody());
    layout->setContentsMargins(s.GetIndent(), 0, 0, 0);
    s.levels.push_back({layout, section, s.levels.back().labels, s.GetIndent()});
    return *this;
}

CDialogBuilder& CDialogBuilder::Foldable(bool unfolded) {
    CSection* section = m_state->levels.back().section;
    Q_ASSERT(section);
    section->ShowToggle(true);
    section->SetToggle(unfolded);
    return *this;
}

CDialogBuilder& CDialogBuilder::EndSection() {
    // A column on top is left alone, so this can be called with no section open and does not close
    // a section around the columns.
    if (m_state->levels.back().section) m_state->levels.pop_back();
    m_state->Break();
    return *this;
}

// An open section stays open, so columns may lie inside one. Their labels line up only within each
// column.
CDialogBuilder& CDialogBuilder::Columns() {
    auto* columns = new QWidget;
    m_state->Append(columns);
    auto* layout = new QHBoxLayout(columns);
    layout->setContentsMargins({});
    layout->setSpacing(m_state->GetIndent());
    m_state->OpenColumnIn(columns);
    return *this;
}

CDialogBuilder& CDialogBuilder::NextColumn() {
    EndSection();
    // The layout's widget is the column, and its parent holds all the columns. It has to be read
    // before EndColumns takes the level away.
    QWidget* columns = m_state->levels.back().layout->parentWidget()->parentWidget();
    EndColumns();
    m_state->OpenColumnIn(columns);
    return *this;
}

CDialogBuilder& CDialogBuilder::EndColumns() {
    EndSection();
    Q_ASSERT(m_state->levels.size() > 1);
    m_state->levels.pop_back();
    return *this;
}

CDialogBuilder& CDialogBuilder::Space() { return Row().Text({}); }

CDialogBuilder& CDialogBuilder::KeepRowsAtTop() {
    QBoxLayout* const rows = m_state->levels.front().layout;
    // The last item is the spacer only while there are no bottom buttons, so this comes before Ok
    // and Cancel. A stretch of 1 beats plain rows at 0, but a Tall row at 120 still outweighs it.
    rows->setStretch(rows->count() - 1, 1);
    return *this;
}

CDialogBuilder& CDialogBuilder::Add(unsigned id, QWidget* control) {
    State& s = *m_state;
    if (!s.row) Row();
    s.row->Append(s.last = control);
    if (id) SetControlId(control, id);
    // Arrows belong to the edit before them, so they must not use up a waiting label or take a
    // name.
    if (qobject_cast<CUpDown*>(control)) return *this;

    if (s.waitingLabel) std::exchange(s.waitingLabel, nullptr)->SetField(control);
    // Labels and buttons with a text name what follows. The name is not used up, so two edits
    // after "Size:" are both called "Size". A name that a control already has is kept.
    const bool speaks = qobject_cast<QLabel*>(control) || qobject_cast<QAbstractButton*>(control);
    const QString text = speaks ? GetSpokenName(control->property("text").toString()) : QString();
    if (!text.isEmpty())
        s.name = text;
    else if (control->accessibleName().isEmpty() && !qobject_cast<QLabel*>(control))
        control->setAccessibleName(s.name);
    return *this;
}

CDialogBuilder& CDialogBuilder::Label(const UiText& text, unsigned id) {
    // Add runs before the label is set waiting; otherwise the label would become its own field.
    return Add(id, new CFieldLabel(ToQString(text))).As(m_state->waitingLabel);
}

CDialogBuilder& CDialogBuilder::Text(const UiText& text, unsigned id) {
    auto* label = new QLabel;
    label->setTextFormat(Qt::PlainText);
    label->setText(ToQString(text));
    return Add(id, label);
}

CDialogBuilder& CDialogBuilder::Paragraph(const UiText& text, unsigned id) {
    static_cast<QLabel*>(Text(text, id).Last())->setWordWrap(true);
    return Grow();
}

CDialogBuilder& CDialogBuilder::Picture(unsigned pictureId, unsigned id) {
    auto* label = new QLabel;
    label->setPixmap(LoadPicture(pictureId).pixmap(GetPictureSize(pictureId)));
    return Add(id, label);
}

CDialogBuilder& CDialogBuilder::Edit(unsigned id) { return Add(id, new QLineEdit).MinSize(kFieldCharacters).Grow(); }

CDialogBuilder& CDialogBuilder::Number(unsigned id, int digits) {
    Add(id, new QLineEdit);
    // Two more digits leave room around the number: 8 digits of 7 pixels give 70. The equal
    // maximum below holds that width until Grow lifts it.
    Last()->setMinimumWidth(Last()->fontMetrics().horizontalAdvance('0') * (digits + 2));
    Last()->setMaximumWidth(Last()->minimumWidth());
    return *this;
}

CDialogBuilder& CDialogBuilder::Spin(unsigned id) {
    auto* buddy = qobject_cast<QLineEdit*>(Last());
    Q_ASSERT(buddy);
    Add(id, new CUpDown(buddy));
    // Later calls such as Tip or Grow then reach the edit, not its arrows.
    m_state->last = buddy;
    return *this;
}

CDialogBuilder& CDialogBuilder::MultiLineEdit(unsigned id, int lines) {
    auto* edit = new CCompact<QPlainTextEdit>;
    edit->setTabChangesFocus(true);
    return Add(id, edit).MinSize(kFieldCharacters, lines + 1).Grow().Tall();
}

CDialogBuilder& CDialogBuilder::Check(unsigned id, const UiText& text) {
    return Add(id, new QCheckBox(ToQString(text)));
}

CDialogBuilder& CDialogBuilder::Radio(unsigned id, const UiText& text) {
    auto* radio = new QRadioButton(ToQString(text));
    Add(id, radio);
    // The buttons may lie in different rows, and Qt by itself excludes only those with the same
    // parent. The group lives as long as the row of its first button.
    if (!m_state->radios) m_state->radios = new QButtonGroup(radio->parentWidget());
    m_state->radios->addButton(radio);
    return *this;
}

CDialogBuilder& CDialogBuilder::NewGroup() {
    m_state->radios = nullptr;
    return *this;
}

CDialogBuilder& CDialogBuilder::Button(unsigned id, const UiText& text) {
    return Add(id, new QPushButton(ToQString(text)));
}

CDialogBuilder& CDialogBuilder::Button(unsigned id, const UiText& text, std::function<void()> onClick) {
    QPushButton* button;
    Button(id, text).As(button);
    // In a QDialog, a push button with auto default would take over Enter while it has the focus.
    button->setAutoDefault(false);
    QObject::connect(button, &QPushButton::clicked, button, std::move(onClick));
    return *this;
}

CDialogBuilder& CDialogBuilder::Combo(unsigned id, const UiText& items) { return Add(id, MakeCombo(items)); }

CDialogBuilder& CDialogBuilder::List(unsigned id, int lines) {
    return Add(id, new CCompact<QListWidget>).MinSize(kFieldCharacters, lines + 1).Grow().Tall();
}

CDialogBuilder& CDialogBuilder::Slider(unsigned id, int minimum, int maximum) {
    auto* slider = new QSlider(Qt::Horizontal);
    slider->setRange(minimum, maximum);
    // A range of 0 to 100 pages by 10; 0 to 5 would give 0 and is raised to 1.
    slider->setPageStep(std::max(1, (maximum - minimum) / 10));
    return Add(id, slider).MinSize(kFieldCharacters).Grow();
}

CDialogBuilder& CDialogBuilder::Date(unsigned id) {
    auto* date = new QDateTimeEdit;
    date->setDisplayFormat(GetTextLanguage() == TextLanguage::French ? "dd/MM/yyyy" : "yyyy-MM-dd");
    date->setCalendarPopup(true);
    return Add(id, date);
}

CDialogBuilder& CDialogBuilder::Progress(unsigned id) {
    auto* bar = new QProgressBar;
    bar->setTextVisible(false);
    bar->setValue(0);
    return Add(id, bar).Grow();
}

CDialogBuilder& CDialogBuilder::Busy(unsigned id) {
    static_cast<QProgressBar*>(Progress(id).Last())->setMaximum(0);
    return *this;
}

CDialogBuilder& CDialogBuilder::Grow(int share) {
    Last()->setMaximumWidth(QWIDGETSIZE_MAX);
    SetGrowth(Last(), Qt::Horizontal, share);
    return *this;
}

CDialogBuilder& CDialogBuilder::Tall(int share) {
    SetGrowth(Last(), Qt::Vertical, share);
    // Beside a tall control the label would otherwise stand halfway down.
    if (CFieldLabel* label = m_state->rowLabel) m_state->row->layout()->setAlignment(label, Qt::AlignTop);
    return *this;
}

CDialogBuilder& CDialogBuilder::MinSize(int characters, int lines) {
    const QFontMetrics metrics = Last()->fontMetrics();
    constexpr QSize kLinesAround(4, 9); // what a dialog has besides
    // Leaves room for the rest of the dialog on a small screen: at a font height of 16, 64 pixels
    // of the width and 144 of the height stay free, and a larger minimum is cut down.
    const QSize room = Last()->screen()->availableSize() - metrics.height() * kLinesAround;
    Last()->setMinimumSize(
        QSize(characters * metrics.averageCharWidth(), lines * metrics.lineSpacing()).boundedTo(room));
    return *this;
}

CDialogBuilder& CDialogBuilder::Name(const UiText& accessibleName) {
    Last()->setAccessibleName(GetSpokenName(ToQString(accessibleName)));
    return *this;
}

CDialogBuilder& CDialogBuilder::Tip(const UiText& toolTip) {
    // Qt wraps a tool tip only when it is rich text; the conversion also escapes characters that
    // would count as markup.
    Last()->setToolTip(Qt::convertFromPlainText(ToQString(toolTip), Qt::WhiteSpaceNormal));
    return *this;
}

CDialogBuilder& CDialogBuilder::ReadOnly() {
    Last()->setProperty("readOnly", true);
    return *this;
}

CDialogBuilder& CDialogBuilder::Disabled(bool disabled) {
    Last()->setDisabled(disabled);
    return *this;
}

CDialogBuilder& CDialogBuilder::Hidden() {
    Last()->hide();
    if (const CDialogRow* row = CDialogRow::Of(Last()))
        for (QWidget* companion : row->GetCompanions(Last())) companion->hide();
    return *this;
}

CDialogBuilder& CDialogBuilder::Bold() {
    // Only the weight is set, so family and size still come from the parent.
    QFont bold;
    bold.setBold(true);
    Last()->setFont(bold);
    return *this;
}

CDialogBuilder& CDialogBuilder::Centred() {
    if (auto* label = qobject_cast<QLabel*>(Last())) label->setAlignment(Qt::AlignCenter);
    return Grow();
}

CDialogBuilder& CDialogBuilder::Default() {
    if (auto* button = qobject_cast<QPushButton*>(Last())) button->setDefault(true);
    return *this;
}

QWidget* CDialogBuilder::Last() const { return m_state->last; }

CDialogBuilder& CDialogBuilder::Ok(const UiText& text) {
    m_state->AdoptButton(IDOK, m_state->GetButtons().addButton(QDialogButtonBox::Ok), text);
    return Default();
}

CDialogBuilder& CDialogBuilder::Cancel(const UiText& text) {
    m_state->AdoptButton(IDCANCEL, m_state->GetButtons().addButton(QDialogButtonBox::Cancel), text);
    return *this;
}

CDialogBuilder& CDialogBuilder::BottomButton(unsigned id, const UiText& text, ButtonRole role) {
    using Box = QDialogButtonBox;
    // Indexed by ButtonRole, so both must keep the same order.
    constexpr Box::ButtonRole kRoles[] = {Box::AcceptRole, Box::RejectRole, Box::ActionRole};
    m_state->AdoptButton(id, m_state->GetButtons().addButton(QString(), kRoles[role]), text);
    return *this;
}
