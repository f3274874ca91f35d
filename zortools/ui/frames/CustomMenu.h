#pragma once

#include "platform/core/Array.h"
#include "platform/core/Wnd.h"
#include "zortools/ui/drawing/QtGraphics.h"
#include "zortools/ui/frames/MenuItem.h"

#include <QMenu>

#include <initializer_list>

class CCustomMenu;

enum MenuFlags : unsigned {
    MF_BYCOMMAND = 0, ///< an item is named by its command's number
    MF_STRING = 0,
    MF_GRAYED = 0x1,
    MF_DISABLED = 0x2,
    MF_CHECKED = 0x8,
    MF_HILITE = 0x80,
    MF_BYPOSITION = 0x400, ///< an item is named by its position
    MF_SEPARATOR = 0x800,
};

enum TrackMenuFlags : unsigned {
    TPM_NONOTIFY = 0x80,   ///< the frame leaves the items' states alone
    TPM_RETURNCMD = 0x100, ///< answers the chosen command instead of sending it
};

/// No position; for an insertion, the end.
constexpr unsigned kNoMenuPosition = ~0u;

struct MenuPosition {
    CCustomMenu* menu;
    unsigned position;
};

/// A main menu, a popup or a context menu, built and searched by the numbers of commands. It owns its popups and the
/// items that it made. Texts mark their mnemonic with "&", and may name their keys after a tab.
class CCustomMenu : public QMenu {
    Q_OBJECT
public:
    explicit CCustomMenu(QWidget* parent = nullptr);

    /// Takes in the items of another menu, with popups of this menu's class.
    void LoadMenuW(const QMenu& source);
    /// Empties the menu.
    void DestroyMenu();

    unsigned GetMenuItemCount() const { return static_cast<unsigned>(actions().size()); }
    /// Null beyond the end.
    QAction* GetItem(unsigned position) const { return actions().value(position); }
    /// 0 for a separator; all bits set for a popup and beyond the end.
    unsigned GetMenuItemID(unsigned position) const;
    CCustomMenu* GetSubMenu(unsigned position) const;

    bool AppendMenuW(unsigned flags, unsigned id = 0, const CString& text = {}, const QIcon& image = {});
    /// Inserts before an item; false when no item has that command.
    bool InsertMenuW(unsigned before, unsigned flags, unsigned id = 0, const CString& text = {},
                     const QIcon& image = {});
    /// Inserts an item that stays its owner's.
    void InsertItem(unsigned position, QAction* item) { insertAction(GetItem(position), item); }
    /// Inserts before the first item whose text is greater, whatever the case.
    bool SortInsertMenu(unsigned flags, unsigned id, const CString& text);
    /// The new, empty popup; null when no item has that command.
    CCustomMenu* InsertODPopupMenu(const CString& text, unsigned before = kNoMenuPosition,
                                   unsigned flags = MF_BYPOSITION);
    /// Changes the text and the image, as far as they are given, of all the command's items in the tree.
    bool ModifyODMenu(unsigned id, const CString& text, const QIcon& image = {});
    bool DeleteMenu(unsigned item, unsigned flags);
    /// At every level, also those that this leaves empty.
    void DeleteEmptyPopup();
    /// Leaves no leading, trailing or doubled separator at any level.
    void RemoveDuplicatedSeparator();

    /// The menu that holds the command, and its position there; null and `kNoMenuPosition` when there is none.
    CCustomMenu* FindMenuOption(unsigned id, unsigned& position, bool recurse);
    /// Appends all places of the command in the tree, and returns the array's size.
    int FindMenuOptions(unsigned id, CArray<MenuPosition>& places);
    /// The text's length; 0 when there is no such item.
    int GetMenuText(unsigned item, CString& text, unsigned flags);
    bool SetMenuText(unsigned item, const CString& text, unsigned flags);
    /// 0x20000 plus the position of the first item with that mnemonic, or 0.
    static unsigned FindKeyboardShortcut(wchar_t character, const QMenu* menu);

    COLORREF GetBackgroundColor() const;
    CSize GetIconSize() const;

    /// Shows the menu at a point of the screen and waits. The chosen command goes to the dialog or frame that the
    /// window lies in, and the answer is 1; 0 when nothing was chosen.
    unsigned TrackPopupMenu(const CPoint& point, CWnd* window, unsigned flags = 0, bool alignRight = false);
    static bool IsTracking();
    /// True while a menu is tracked with `TPM_NONOTIFY`.
    static bool IsMenuUpdateLocked();

protected:
    /// An empty menu of the derived class.
    virtual CCustomMenu* CreatePopup() { return new CCustomMenu; }

private:
    /// A null menu when no item has that command.
    MenuPosition Locate(unsigned item, unsigned flags);
    void DeleteItem(QAction* item);
};

// Popups by the numbers of their titles. A path's step is such a number, or ~position.

using MenuPath = std::initializer_list<int>;

CCustomMenu* FindPopupMenu(CCustomMenu* menu, bool create, unsigned titleId);
/// Null when a step fails.
CCustomMenu* FindPopup(CCustomMenu* menu, bool create, MenuPath path);

enum AddPopupFlags : unsigned { POPUP_INSERT = 0x1, POPUP_BEFORE_SEPARATOR = 0x100 };
/// The popup of that title at the path's end. `POPUP_INSERT` first makes it, after that separator (counted from 1) or
/// else at the end.
CCustomMenu* AddPopupMenu(CCustomMenu* menu, unsigned titleId, int separator, unsigned flags, MenuPath path = {});
/// Appends a separator to the popup one step away.
bool AddMenuSeparator(CCustomMenu* menu, int step);
/// Among the menu's own items; `kNoMenuPosition` when absent, 0 without a menu.
unsigned GetMenuPositionFromID(const QMenu* menu, unsigned id);
