#pragma once

#include "platform/core/Array.h"

#include <QComboBox>
#include <QPointer>

class CDefaultDlg;
class QCheckBox;

enum ComboItemFlags : unsigned { COMBO_ITEM_DISABLED = 0x1, COMBO_ITEM_BOLD = 0x2, COMBO_ITEM_DEFAULT = 0x4 };

enum ComboStyle : unsigned {
    COMBO_SETTINGS_LIST = 0x1,
    COMBO_MATCH_CASE = 0x1000,
    COMBO_PARENT_KEEPS_LIST = 0x2000, ///< what the user adds or deletes is only reported
    COMBO_RETURN_ADDS = 0x4000,
};

/// A combo box whose items can be disabled, bold, or shown with another text. As a list of settings, which needs the
/// edit field, the user adds and deletes items (Ctrl+Return, Ctrl+Delete, the context menu) and makes one the default;
/// it reports `CBN_CHOICE_ADDED` and `CBN_CHOICE_DELETING`.
class CCustomComboBox : public QComboBox {
    Q_OBJECT
public:
    explicit CCustomComboBox(bool editable = false, QWidget* parent = nullptr);

    /// The dialog's check box `buttonId` tells whether the item shown is the default, and makes it so.
    void SetSettingsList(CDefaultDlg* dialog, unsigned buttonId, const CStringArray& list, const CString& defaultText,
                         unsigned style);
    /// Other texts for the two commands of the context menu.
    void SetSettingsMenu(const CString& setDefaultText, const CString& removeDefaultText);

    /// Selects the item; false when it was there already.
    bool AddChoice(const CString& text);
    bool DeleteChoice(const CString& text);
    bool GetDefaultSetting(CString& text) const;
    /// -1 for none, as everywhere here.
    int GetStringIndex(const CString& text) const;
    int GetSelectedItem() const;
    /// Returns the selection now in force.
    int SelectItem(int index);
    void SetEditText(const CString& text);
    QLineEdit* GetEditControl() const { return lineEdit(); }

    void EnableItem(int index, bool enable) { SetItemFlags(index, !enable, COMBO_ITEM_DISABLED); }
    void SetItemFlags(int index, bool set, unsigned flags);
    unsigned GetItemFlags(int index) const;
    /// The first item from `start` on that has all the flags.
    int FindItem(int start, unsigned flags) const;
    void SetAlternateString(int index, const CString& text);
    void RemoveAlternateString(int index);
    /// Drops every item's flags and other text; the items stay.
    void DeleteAllItems();

protected:
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

private:
    bool IsSettingsList() const { return m_style & COMBO_SETTINGS_LIST; }
    int GetDefaultItem() const { return FindItem(0, COMBO_ITEM_DEFAULT); }
    void CheckSelection();
    void OnCheckButton(bool removeOnly);
    void UserAddChoice();
    void UserDeleteChoice();
    void RunMenuCommand(unsigned command);

    unsigned m_style = 0;
    bool m_chosenFromList = false;
    QPointer<QCheckBox> m_button;
    CString m_setDefaultText, m_removeDefaultText;
};
