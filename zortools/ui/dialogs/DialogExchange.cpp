// CDefaultDlg: values to controls and back.

#include "platform/ui/QtText.h"
#include "zortools/foundation/text/Decimals.h"
#include "zortools/foundation/threads/Progress.h"
#include "zortools/ui/controls/CustomHotKeyCtrl.h"
#include "zortools/ui/dialogs/DialogParts.h"

#include <QAbstractItemView>
#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QDateTimeEdit>
#include <QLabel>
#include <QPlainTextEdit>
#include <QSlider>
#include <QTextEdit>

namespace {

// Carries values between a dialog's fields and its controls. `ExchangeData` makes the same calls
// for both directions, and `m_gettingData` decides which one is meant: a text is scanned, checked
// against its bounds and stored, or the value is clamped, formatted and shown. Numbers in edits
// pass through `Scan` and `Accept`, while integers of other controls use `ReadState` and
// `WriteState`. Refused values go to `InvalidParams`, and an edit in which the user is typing is
// not rewritten. Text is written by `SetText`, which keeps the listener from taking it for input.
constexpr int kMostDroppedLines = 15;

// A hot-key field is left out although it is a line edit: its value is a key, which `ReadState`
// fetches, and not a number to be scanned.
bool IsEdit(const QWidget* control) {
    return (qobject_cast<const QLineEdit*>(control) && !qobject_cast<const CCustomHotKeyCtrl*>(control)) ||
           qobject_cast<const QPlainTextEdit*>(control) || qobject_cast<const QTextEdit*>(control);
}

/// The number that the text begins with; one that is too large, or too low, becomes the largest or lowest there is.
/// Decimals follow a point or a comma, whatever the language.
template <class T> std::optional<T> Scan(CString typed) {
    typed.Replace(L',', L'.');
    const std::string text = ToUtf8(typed);
    const char* first = text.data();
    const char* last = first + text.size();
    T value{};
    if constexpr (std::is_floating_point_v<T>) {
        // The first digit or point may have one character before it, the sign. "-5" passes, while
        // "--5" and words such as "inf" or "nan" are no numbers here.
        if (text.find_first_of(".0123456789") > 1 || ParseNumber(first, last, value) == first) return std::nullopt;
        return std::clamp(value, std::numeric_limits<T>::lowest(), std::numeric_limits<T>::max());
    } else {
        // `from_chars` would reject a minus for an unsigned type, and the text would then count as
        // no number. Instead "-5" becomes 0, the lowest value there is.
        if (std::is_unsigned_v<T> && text.find('-') != text.npos) return 0;
        // `from_chars` takes no leading plus, so it is skipped. In "+-5" it stays, which makes the
        // text fail instead of being read as -5.
        const bool plus = text.starts_with('+') && !text.starts_with("+-");
        const std::errc failure = std::from_chars(first + plus, last, value).ec;
        // On overflow `from_chars` leaves `value` unset, so the sign picks the limit:
        // "99999999999" read as an `int` gives 2147483647.
        if (failure == std::errc::result_out_of_range)
            return text.starts_with('-') ? std::numeric_limits<T>::min() : std::numeric_limits<T>::max();
        return failure == std::errc() ? std::optional(value) : std::nullopt;
    }
}

/// The number that a control other than an edit stands for.
std::optional<int> ReadState(const QWidget* control) {
    if (auto* combo = qobject_cast<const QComboBox*>(control)) return combo->currentIndex();
    if (auto* slider = qobject_cast<const QAbstractSlider*>(control)) return slider->value();
    if (auto* hotKey = qobject_cast<const CCustomHotKeyCtrl*>(control)) return hotKey->GetHotKey();
    // This has to come before the general button, for which a partially checked box would simply
    // be checked and give 1.
    if (auto* box = qobject_cast<const QCheckBox*>(control); box && box->checkState() == Qt::PartiallyChecked) return 2;
    if (auto* button = qobject_cast<const QAbstractButton*>(control)) return button->isChecked();
    return std::nullopt;
}

/// 0 unchecked, 1 checked, 2 undecided where a box can be that.
void SetCheck(QAbstractButton* button, int state) {
    if (auto* box = qobject_cast<QCheckBox*>(button); box && box->isTristate())
        return box->setCheckState(state == 2 ? Qt::PartiallyChecked : state ? Qt::Checked : Qt::Unchecked);
    // An exclusive group refuses to uncheck its checked button. The group is remembered only when
    // it was exclusive, so that the last line does not make another one so.
    QButtonGroup* group = !state && button->group() && button->group()->exclusive() ? button->group() : nullptr;
    if (group) group->setExclusive(false); // or it would not let its last button go
    button->setChecked(state);
    if (group) group->setExclusive(true);
}

bool WriteState(QWidget* control, int state) {
    const std::optional<int> shown = ReadState(control);
    // An equal state needs no writing, and an empty one means that the control is of a kind that
    // holds no number; the result tells the two apart.
    if (!shown || shown == state) return shown.has_value();
    if (auto* combo = qobject_cast<QComboBox*>(control)) combo->setCurrentIndex(state);
    if (auto* slider = qobject_cast<QAbstractSlider*>(control)) slider->setValue(state);
    if (auto* hotKey = qobject_cast<CCustomHotKeyCtrl*>(control)) hotKey->SetHotKey(static_cast<uint16_t>(state));
    if (auto* button = qobject_cast<QAbstractButton*>(control)) SetCheck(button, state);
    return true;
}

QStringList GetItems(const QComboBox& combo) {
    QStringList items;
    for (int i = 0; i < combo.count(); i++) items << combo.itemText(i);
    return items;
}

void SetItems(QComboBox& combo, const CStringArray& texts) {
    QStringList items;
    for (const CString& text : texts) items << ToQString(text);
    // An unchanged list is not rebuilt, which also keeps the selection.
    if (items == GetItems(combo)) return; // the list may be open
    combo.clear();
    combo.addItems(items);
    // Adding items to an empty combo box selects the first one. Nothing is to be chosen until the
    // caller sets the text or the index, as `ExchangeText` and `ComboFromExtractString` do.
    combo.setCurrentIndex(-1);
}

}

template <class T> struct CDefaultDlg::Bounds {
    unsigned msgId;
    T min;
    int minFlags;
    T max;
    int maxFlags;

    // Either flag makes the bound count, so a value that would be refused when typed is still
    // clamped when the dialog shows it. With a minimum of 1 and `BOUND_REFUSE`, a stored 0 is
    // shown as 1; with `BOUND_NONE` the minimum is ignored.
    T Clamp(T value) const { return minFlags && value < min ? min : maxFlags && value > max ? max : value; }
};

// Rewriting the text under the caret would disturb the typing. Both conditions count: other edits
// are updated in the same cycle, and so is this one when the change did not come from a control.
bool CDefaultDlg::IsTypingIn(const QWidget* edit) const { return m_changeFromControl && edit->hasFocus(); }

// Refusing goes before clamping, and a text without a number is treated like one below the
// minimum. With 1 to 100 and `BOUND_CLAMP` at both ends, "250" gives 100 and true, "abc" gives 1
// and false. With `BOUND_REFUSE` at the top, "250" goes to `InvalidParams`; where that returns,
// the value is still 250.
template <class T> bool CDefaultDlg::Accept(unsigned id, std::optional<T> scanned, T& value, const Bounds<T>& bounds) {
    if (scanned) value = *scanned;
    const bool low = !scanned || value < bounds.min;
    const int flags = (low ? bounds.minFlags : 0) | (scanned && value > bounds.max ? bounds.maxFlags : 0);
    if (flags & BOUND_REFUSE)
        InvalidParams(id, bounds.msgId);
    else if (!scanned)
        value = bounds.min;
    else if (flags & BOUND_CLAMP)
        value = bounds.Clamp(value);
    return scanned.has_value();
}

template <class T> bool CDefaultDlg::ExchangeInteger(unsigned id, T& value, const Bounds<T>& bounds) {
    QWidget* control = GetDlgItem(id);
    if (!control) return false;
    if (!IsEdit(control)) {
        // The bounds play no part for these controls. A combo box without a choice has the index
        // -1, which an unsigned value receives as ~0u, and the cast turns ~0u back into -1.
        if (!m_gettingData) return WriteState(control, static_cast<int>(value));
        const std::optional<int> state = ReadState(control);
        if (state) value = static_cast<T>(*state);
        return state.has_value();
    }
    // The text is trimmed because `from_chars` does not skip leading blanks.
    if (m_gettingData) return Accept(id, Scan<T>(GetText(id, true)), value, bounds);
    if (IsTypingIn(control)) return false;
    // The clamped number goes back through the reference, so the dialog's field and the edit
    // agree.
    value = bounds.Clamp(value);
    return SetText(id, CString(FromUtf8(FormatNumber(value))));
}

bool CDefaultDlg::ExchangeInt(unsigned id, int& value, unsigned msgId, int min, int minFlags, int max, int maxFlags) {
    return ExchangeInteger(id, value, {msgId, min, minFlags, max, maxFlags});
}

bool CDefaultDlg::ExchangeUInt(unsigned id, unsigned& value, unsigned msgId, unsigned min, int minFlags, unsigned max,
                               int maxFlags) {
    return ExchangeInteger(id, value, {msgId, min, minFlags, max, maxFlags});
}

bool CDefaultDlg::ExchangeLong2(unsigned id, int64_t& value, unsigned msgId, int64_t min, int minFlags, int64_t max,
                                int maxFlags) {
    return ExchangeInteger(id, value, {msgId, min, minFlags, max, maxFlags});
}

bool CDefaultDlg::ExchangeULongLong(unsigned id, uint64_t& value, unsigned msgId, uint64_t min, int minFlags,
                                    uint64_t max, int maxFlags) {
    return ExchangeInteger(id, value, {msgId, min, minFlags, max, maxFlags});
}

bool CDefaultDlg::ExchangeFloat(unsigned id, float& value, unsigned decimals, unsigned msgId, float min, int minFlags,
                                float max, int maxFlags) {
    QWidget* control = GetDlgItem(id);
    if (auto* slider = qobject_cast<QAbstractSlider*>(control)) {
        // The lower limit of 1 avoids a division by zero when the slider has an empty range.
        const float range = static_cast<float>(std::max(slider->maximum() - slider->minimum(), 1));
        const float shown = static_cast<float>(slider->value()) / range;
        if (m_gettingData) value = shown;
        // With a range of 200, position 50 reads as 0.25. That same 0.25 equals `shown` on the way
        // back, so the handle is not touched.
        if (value != shown) slider->setValue(ToInt(range * value)); // rounding must not push the handle back
        return true;
    }
    if (!IsEdit(control)) return false;
    const Bounds<float> bounds{msgId, min, minFlags, max, maxFlags};
    if (m_gettingData) return Accept(id, Scan<float>(GetText(id, true)), value, bounds);
    if (IsTypingIn(control)) return false;
    // Builds the format for the number: two decimals give "%.2f".
    const CString format = FormatString(L"%%.%df", decimals);
    // A value that already looks like the edit's text is not clamped. With two decimals and a
    // maximum of 0.33, a value of 0.333 stays as it is while the edit shows "0.33", and becomes
    // 0.33 when the edit shows something else.
    if (FormatDecimals(format.GetString(), value) != GetText(id)) value = bounds.Clamp(value);
    return SetText(id, FormatDecimals(format.GetString(), value));
}

bool CDefaultDlg::ExchangeBool(unsigned id, bool& value) {
    auto* button = GetDlgItem<QAbstractButton>(id);
    if (!button) return false;
    if (m_gettingData)
        value = button->isChecked();
    else
        SetCheck(button, value);
    return true;
}

bool CDefaultDlg::ExchangeBool(unsigned id, int& value) {
    bool checked = value;
    const bool found = ExchangeBool(id, checked);
    // The integer ends as 0 or 1 whatever it was before, even when there is no such button.
    value = checked;
    return found;
}

// When reading, the first checked button ends the search; when writing, each button is set in
// turn. For the numbers 100 to 103 an index of 2 means button 102. A missing number is skipped but
// still counts, so the later indices do not shift. Writing ~0u matches no button and unchecks them
// all.
bool CDefaultDlg::ExchangeGroup(unsigned firstId, unsigned lastId, unsigned& index) {
    if (firstId > lastId) std::swap(firstId, lastId);
    bool found = false;
    for (unsigned i = 0; i <= lastId - firstId; i++) {
        bool checked = i == index;
        if (!ExchangeBool(firstId + i, checked)) continue;
        found = true;
        if (m_gettingData && checked) {
            index = i;
            return true;
        }
    }
    if (found && m_gettingData) index = ~0u;
    return found && !m_gettingData;
}

bool CDefaultDlg::ExchangeText(bool read, QWidget* control, CString& value, unsigned msgId, bool allowEmpty) {
    const unsigned id = GetControlId(control);
    auto* combo = qobject_cast<QComboBox*>(control);
    const bool label = qobject_cast<QLabel*>(control);
    if (!combo && !label && !IsEdit(control)) return false;
    if (read) {
        // A label is trimmed, while typed text keeps its blanks, so a text of blanks does not
        // count as empty.
        value = GetText(id, label);
        if (label || allowEmpty || !value.IsEmpty()) return true;
        InvalidParams(id, msgId);
        return false;
    }
    if (!combo) return !IsTypingIn(control) && SetText(id, value);
    // There is no test for typing here; `SetText` leaves the combo box alone when the text is the
    // same.
    if (combo->isEditable()) return SetText(id, value);
    // A fixed list can show only what it contains. For an unknown text the selection stays and the
    // result is false.
    const int index = combo->findText(ToQString(value));
    return index >= 0 && WriteState(combo, index);
}

bool CDefaultDlg::ExchangeString(unsigned id, CString& value, unsigned msgId, bool allowEmpty) {
    return ExchangeText(m_gettingData, GetDlgItem(id), value, msgId, allowEmpty);
}

bool CDefaultDlg::ExchangeStringArray(bool read, unsigned id, CString& current, CStringArray& items, bool withItems,
                                      bool allowEmpty, unsigned msgId) {
    auto* combo = GetDlgItem<QComboBox>(id);
    if (!combo) return false;
    if (withItems && read) {
        items.clear();
        for (const QString& item : GetItems(*combo)) items.push_back(FromQString(item));
    } else if (withItems) {
        // The list goes in before the text, because `ExchangeText` looks the text up among the
        // items and `SetItems` may have cleared the selection.
        SetItems(*combo, items);
    }
    return ExchangeText(read, combo, current, msgId, allowEmpty);
}

bool CDefaultDlg::ExchangeStringArray(unsigned id, CString& current, CStringArray& items, bool withItems,
                                      bool allowEmpty, unsigned msgId) {
    return ExchangeStringArray(m_gettingData, id, current, items, withItems, allowEmpty, msgId);
}

bool CDefaultDlg::ExchangeDate(unsigned id, CTime& value) {
    auto* picker = GetDlgItem<QDateTimeEdit>(id);
    if (!picker) return false;
    const CTime shown(picker->dateTime().toSecsSinceEpoch());
    if (m_gettingData) value = shown;
    // Written only when the time differs, which is never so after reading.
    if (value != shown) picker->setDateTime(QDateTime::fromSecsSinceEpoch(value.GetTime()));
    return true;
}

void CDefaultDlg::ComboFromExtractString(unsigned id, const UiText& items, int selection) {
    auto* combo = GetDlgItem<QComboBox>(id);
    if (!combo) return;
    // Taken before `SetItems`, which resets the index. The place is kept, not the text: with "B"
    // chosen in "A|B", the new list "X|Y|Z" shows "Y".
    const int previous = combo->currentIndex();
    CStringArray parts;
    ExtractString(items, parts);
    SetItems(*combo, parts);
    // Makes the dropped list wide enough for its longest item even when the combo box is narrower.
    combo->view()->setMinimumWidth(combo->view()->sizeHintForColumn(0) + combo->fontMetrics().averageCharWidth());
    combo->setCurrentIndex(selection != -1 ? selection : previous);
}

CString CDefaultDlg::ExtractStringFromCombo(unsigned id, int& count) const {
    const auto* combo = GetDlgItem<QComboBox>(id);
    // The count tells a list with one empty item from an empty list, as both give an empty string.
    count = combo ? combo->count() : 0;
    return combo ? FromQString(GetItems(*combo).join('|')) : CString();
}

void CDefaultDlg::ComboSetDefaultHeight(unsigned id, unsigned lines) {
    if (auto* combo = GetDlgItem<QComboBox>(id))
        combo->setMaxVisibleItems(lines == ~0u ? kMostDroppedLines : static_cast<int>(lines));
}

CString CDefaultDlg::GetText(unsigned id, bool trim) const {
    const QWidget* control = GetDlgItem(id);
    CString text = control ? GetControlText(control) : CString();
    return trim ? text.Trim() : text;
}

bool CDefaultDlg::SetText(unsigned id, const UiText& text) {
    QWidget* control = GetDlgItem(id);
    if (!control) return false;
    // Setting the same text again would move the caret and drop the selection.
    if (GetControlText(control) == text) return true;
    // Lasts until the return, so the listener is also deaf during `Refit`.
    const CPopValue changing(m_changeDepth);
    SetControlText(control, text);
    if (std::ranges::count(m_layout->autoHeight, id)) Refit();
    return true;
}

void CDefaultDlg::SetTexts(const UiText& text, Ids ids) {
    for (const unsigned id : ids) SetText(id, text);
}

void CDefaultDlg::EnableControl(unsigned id, bool enable) {
    if (QWidget* control = GetDlgItem(id)) control->setEnabled(enable);
}

void CDefaultDlg::EnableControls(bool enable, Ids ids) {
    for (const unsigned id : ids) EnableControl(id, enable);
}

bool CDefaultDlg::IsControlEnabled(unsigned id) const {
    const QWidget* control = GetDlgItem(id);
    // Asks up to the dialog only: a control still counts as enabled while the dialog as a whole is
    // disabled.
    return control && control->isEnabledTo(m_dialog);
}

void CDefaultDlg::SetItemFont(unsigned id, const QFont* font) {
    if (QWidget* control = GetDlgItem(id)) control->setFont(font ? *font : QFont());
}

void CDefaultDlg::SlideText(QWidget* dialog, unsigned id, int position) {
    if (auto* line = FindControl<QLineEdit>(dialog, id)) {
        line->setCursorPosition(position < 0 ? static_cast<int>(line->text().size()) : position);
    } else if (auto* lines = FindControl<QPlainTextEdit>(dialog, id)) {
        QTextCursor caret = lines->textCursor();
        // The document counts a closing paragraph mark as a character: "abc" has 4, and its end is
        // 3. A `QTextCursor` does not move to a position beyond the end, hence the limit.
        const int end = lines->document()->characterCount() - 1;
        caret.setPosition(position < 0 ? end : std::min(position, end));
        // `textCursor` hands out a copy, so the caret moves only when it is set back.
        lines->setTextCursor(caret);
    }
}
