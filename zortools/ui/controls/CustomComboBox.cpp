/*
 * Extends Qt's combo box with flags and alternate texts for items and, once SetSettingsList has
 * run, with a list of settings of which one can be the default. Flags and alternate texts live in
 * the data of the model, where the delegate reads them for the open list and paintEvent for the
 * closed box. Typing, choosing and the check box lead to CheckSelection, which derives the bold
 * field and the state of the check box from the items. Keys and menu commands add, delete or mark
 * choices, and the parent is notified of additions and deletions.
 */
#include "zortools/ui/controls/CustomComboBox.h"

#include "platform/ui/QtText.h"
#include "zortools/ui/dialogs/DefaultDlg.h"
#include "zortools/ui/dialogs/Texts.h"
#include "zortools/ui/frames/CustomMenu.h"

#include <QCheckBox>
#include <QKeyEvent>
#include <QLineEdit>
#include <QStandardItemModel>
#include <QStylePainter>
#include <QStyledItemDelegate>

namespace {

// Qt leaves the roles from UserRole upwards to applications, so these can't meet one of its own.
constexpr int kFlagsRole = Qt::UserRole + 100, kAlternateRole = kFlagsRole + 1;
constexpr unsigned kDefaultMarks = COMBO_ITEM_BOLD | COMBO_ITEM_DEFAULT;

class CItemDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        // Only the drawing changes; the item is still found by its own text. An empty alternate
        // text is valid too and draws an empty row.
        if (const QVariant other = index.data(kAlternateRole); other.isValid()) option->text = other.toString();
        option->font.setBold(index.data(kFlagsRole).toUInt() & COMBO_ITEM_BOLD);
    }
};

}

CCustomComboBox::CCustomComboBox(bool editable, QWidget* parent) : QComboBox(parent) {
    setEditable(editable);
    // Otherwise Qt would itself insert typed text on Return, past the checks and the notification
    // of UserAddChoice.
    setInsertPolicy(NoInsert);
    setSizeAdjustPolicy(AdjustToContents);
    setItemDelegate(new CItemDelegate(this));
    // Qt sends this for the user's choices only, so code that calls setCurrentIndex must call
    // CheckSelection itself.
    connect(this, &QComboBox::activated, this, [this] {
        m_chosenFromList = true;
        CheckSelection();
    });
    if (!editable) return;
    // Completion would turn typed text into a listed one.
    setCompleter(nullptr);
    setDuplicatesEnabled(true); // or leaving the field would take "abc" for "ABC"
    setMinimumContentsLength(12);
    connect(lineEdit(), &QLineEdit::textEdited, this, [this] {
        m_chosenFromList = false;
        CheckSelection();
    });
}

void CCustomComboBox::SetSettingsList(CDefaultDlg* dialog, unsigned buttonId, const CStringArray& list,
                                      const CString& defaultText, unsigned style) {
    m_style = style | COMBO_SETTINGS_LIST;
    m_button = dialog->GetDlgItem<QCheckBox>(buttonId);
    dialog->AddVerifyDataCallback(
        [](unsigned ctrlId, unsigned notifyCode, void* self) {
            auto* combo = static_cast<CCustomComboBox*>(self);
            if (ctrlId && ctrlId == GetControlId(combo->m_button) && notifyCode == BN_CLICKED)
                combo->OnCheckButton(false);
            return 1;
        },
        this);
    clear();
    int selection = -1;
    for (const CString& text : list) {
        addItem(ToQString(text));
        if (style & COMBO_MATCH_CASE ? text == defaultText : text.CompareNoCase(defaultText) == 0)
            SetItemFlags(selection = count() - 1, true, kDefaultMarks);
    }
    setCurrentIndex(selection);
    // The field keeps the spelling of defaultText: without COMBO_MATCH_CASE "abc" finds the item
    // "ABC", but an editable box still shows "abc". This call also brings the check box up to
    // date.
    SetEditText(selection < 0 ? CString() : defaultText);
}

// An empty text leaves the menu's usual wording in place.
void CCustomComboBox::SetSettingsMenu(const CString& setDefaultText, const CString& removeDefaultText) {
    m_setDefaultText = setDefaultText;
    m_removeDefaultText = removeDefaultText;
}

// True when the text was new. With "ABC" listed and case ignored, adding "abc" selects the old
// item and returns false.
bool CCustomComboBox::AddChoice(const CString& text) {
    const int index = GetStringIndex(text);
    if (index < 0) addItem(ToQString(text));
    setCurrentIndex(index < 0 ? count() - 1 : index);
    CheckSelection();
    return index < 0;
}

bool CCustomComboBox::DeleteChoice(const CString& text) {
    const int index = GetStringIndex(text);
    if (index < 0) return false;
    // Must be read first, since dropping the selection also clears the field.
    const CString shown = FromQString(currentText());
    // Qt would move on to a neighbour when the current item is removed, and its text would show up
    // in the field.
    if (index == currentIndex()) setCurrentIndex(-1);
    removeItem(index);
    SetEditText(shown == text ? CString() : shown);
    return true;
}

bool CCustomComboBox::GetDefaultSetting(CString& text) const {
    // Without a default the index is negative, for which Qt gives an empty text.
    text = FromQString(itemText(GetDefaultItem()));
    return GetDefaultItem() >= 0;
}

int CCustomComboBox::GetStringIndex(const CString& text) const {
    return findText(ToQString(text),
                    m_style & COMBO_MATCH_CASE ? Qt::MatchFixedString | Qt::MatchCaseSensitive : Qt::MatchFixedString);
}

int CCustomComboBox::GetSelectedItem() const {
    // Qt's current index stays on the last chosen item while the user types. After "abc" is chosen
    // and made "abcd", it still points to "abc", so the typed text is looked up and gives -1 if
    // not listed. After a choice from the list the index itself counts, which tells items of equal
    // text apart.
    const bool typed = IsSettingsList() && isEditable() && !m_chosenFromList;
    return typed ? GetStringIndex(FromQString(currentText())) : currentIndex();
}

int CCustomComboBox::SelectItem(int index) {
    // A refused index changes nothing and the present one is returned, so the caller has to
    // compare.
    if (index < 0 || index >= count() || GetItemFlags(index) & COMBO_ITEM_DISABLED) return currentIndex();
    setCurrentIndex(index);
    CheckSelection();
    return index;
}

void CCustomComboBox::SetEditText(const CString& text) {
    // Must precede CheckSelection, or the index of an earlier choice would count in place of the
    // new text.
    m_chosenFromList = false;
    setEditText(ToQString(text));
    CheckSelection();
}

unsigned CCustomComboBox::GetItemFlags(int index) const { return itemData(index, kFlagsRole).toUInt(); }

void CCustomComboBox::SetItemFlags(int index, bool set, unsigned flags) {
    QStandardItem* item = qobject_cast<QStandardItemModel*>(model())->item(index);
    // An index of -1 ends here; OnCheckButton relies on this when there is no default or no
    // selection.
    if (!item) return;
    flags = set ? GetItemFlags(index) | flags : GetItemFlags(index) & ~flags;
    const QString typed = currentText();
    item->setData(flags, kFlagsRole);
    item->setEnabled(!(flags & COMBO_ITEM_DISABLED));
    if (currentText() != typed) setEditText(typed); // Qt shows the text of a changed item again
}

// An item needs all the given flags. Calling again with the last result plus one goes through the
// matches.
int CCustomComboBox::FindItem(int start, unsigned flags) const {
    for (int index = std::max(start, 0); index < count(); index++)
        if ((GetItemFlags(index) & flags) == flags) return index;
    return -1;
}

void CCustomComboBox::SetAlternateString(int index, const CString& text) {
    setItemData(index, ToQString(text), kAlternateRole);
}

void CCustomComboBox::RemoveAlternateString(int index) { setItemData(index, {}, kAlternateRole); }

// The items and their texts stay; they lose their flags and alternate texts, and disabled ones are
// enabled again.
void CCustomComboBox::DeleteAllItems() {
    for (int index = 0; index < count(); index++) {
        SetItemFlags(index, false, ~0u);
        RemoveAlternateString(index);
    }
}

void CCustomComboBox::CheckSelection() {
    if (!IsSettingsList()) return;
    const int usual = GetDefaultItem(), selection = GetSelectedItem();
    if (lineEdit()) {
        QFont font;
        // Without a default and with unlisted text both are -1, and the equal numbers must not
        // make the field bold.
        font.setBold(usual >= 0 && selection == usual);
        lineEdit()->setFont(font);
        lineEdit()->deselect();
    }
    if (!m_button) return;
    // A click has an effect only when there is a default to remove or a listed item to mark.
    m_button->setEnabled(usual >= 0 || selection >= 0);
    // With the default at 0, selecting item 0 checks the box, while item 1 or unlisted text, -1,
    // gives the partial state. Without a default it is unchecked.
    m_button->setCheckState(usual < 0 ? Qt::Unchecked : selection == usual ? Qt::Checked : Qt::PartiallyChecked);
}

void CCustomComboBox::OnCheckButton(bool removeOnly) {
    // Both are read before the marks change. With the default at 0 and item 2 selected the default
    // moves to 2; with item 0 selected it is only removed, so a second click switches it off. The
    // closing CheckSelection replaces the state that the check box took by itself on the click.
    const int usual = GetDefaultItem(), selection = GetSelectedItem();
    SetItemFlags(usual, false, kDefaultMarks);
    if (selection != usual && !removeOnly) SetItemFlags(selection, true, kDefaultMarks);
    CheckSelection();
}

void CCustomComboBox::UserAddChoice() {
    const CString text = FromQString(currentText());
    if (text.IsEmpty() || GetStringIndex(text) >= 0) return;
    // The item is in the list before the parent hears of it. With COMBO_PARENT_KEEPS_LIST the
    // parent has to change the list itself.
    if (!(m_style & COMBO_PARENT_KEEPS_LIST)) AddChoice(text);
    NotifyParent(this, CBN_CHOICE_ADDED);
}

void CCustomComboBox::UserDeleteChoice() {
    const CString text = FromQString(currentText());
    if (GetStringIndex(text) < 0) return;
    // Sent while the item still exists, so the handler can look it up. DeleteChoice searches anew
    // and copes with a list changed meanwhile.
    NotifyParent(this, CBN_CHOICE_DELETING);
    if (!(m_style & COMBO_PARENT_KEEPS_LIST)) DeleteChoice(text);
}

void CCustomComboBox::keyPressEvent(QKeyEvent* event) {
    const bool control = event->modifiers() & Qt::ControlModifier;
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    // Ctrl+Return always adds, a plain Return only with COMBO_RETURN_ADDS. Delete needs Ctrl, as
    // alone it edits the text.
    if (IsSettingsList() && enter && (control || m_style & COMBO_RETURN_ADDS)) {
        UserAddChoice();
        event->setAccepted(control); // a plain Return goes on to the dialog
    } else if (IsSettingsList() && control && event->key() == Qt::Key_Delete) {
        UserDeleteChoice();
    } else {
        QComboBox::keyPressEvent(event);
    }
}

void CCustomComboBox::contextMenuEvent(QContextMenuEvent* event) {
    if (!IsSettingsList()) return QComboBox::contextMenuEvent(event);
    const bool hasText = !currentText().isEmpty();
    const bool listed = GetStringIndex(FromQString(currentText())) >= 0;
    CCustomMenu menu;
    const auto add = [&](unsigned command, bool enabled, const CString& text = {}) {
        menu.AppendMenuW(enabled ? MF_STRING : MF_GRAYED, command, text.IsEmpty() ? UiText(command) : text);
    };
    add(kAddChoiceText, hasText && !listed);
    add(kDeleteChoiceText, listed);
    menu.AppendMenuW(MF_SEPARATOR);
    add(kSetDefaultText, hasText, m_setDefaultText);
    add(kRemoveDefaultText, GetDefaultItem() >= 0, m_removeDefaultText);
    menu.AppendMenuW(MF_SEPARATOR);
    // Graying these also protects RunMenuCommand, since a box that isn't editable has no
    // lineEdit().
    for (const unsigned command : {kCutText, kCopyText, kPasteText}) add(command, isEditable());
    // The chosen number is returned and not sent to the window; a dismissed menu gives 0, which
    // RunMenuCommand ignores.
    RunMenuCommand(menu.TrackPopupMenu(FromQt(event->globalPos()), window(), TPM_RETURNCMD | TPM_NONOTIFY));
}

/// A command has the number of its text.
void CCustomComboBox::RunMenuCommand(unsigned command) {
    switch (command) {
    case kAddChoiceText: UserAddChoice(); break;
    case kDeleteChoiceText: UserDeleteChoice(); break;
    // The first call clears the default, so the second can't take the selected item for it and
    // switch it off.
    case kSetDefaultText: OnCheckButton(true), OnCheckButton(false); break;
    case kRemoveDefaultText: OnCheckButton(true); break;
    case kCutText: lineEdit()->cut(); break;
    case kCopyText: lineEdit()->copy(); break;
    case kPasteText: lineEdit()->paste(); break;
    default: return;
    }
    CheckSelection();
}

void CCustomComboBox::paintEvent(QPaintEvent*) {
    QStylePainter painter(this);
    QStyleOptionComboBox option;
    initStyleOption(&option);
    if (const QVariant other = currentData(kAlternateRole); other.isValid()) option.currentText = other.toString();
    painter.setPen(palette().color(QPalette::Text));
    painter.drawComplexControl(QStyle::CC_ComboBox, option);
    // Set after the frame is drawn, so bold applies to the label alone. Without a current item the
    // flags are 0.
    QFont font = painter.font();
    font.setBold(GetItemFlags(currentIndex()) & COMBO_ITEM_BOLD);
    painter.setFont(font);
    painter.drawControl(QStyle::CE_ComboBoxLabel, option);
}
