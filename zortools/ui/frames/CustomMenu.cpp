#include "zortools/ui/frames/CustomMenu.h"

#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/dialogs/DefaultDlg.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QApplication>
#include <QPointer>
#include <QScopedValueRollback>
#include <QStyle>

#include <optional>

namespace {

std::optional<unsigned> trackingFlags; // of the context menu that is open

/// The dialog that a window lies in; null when a frame comes first.
CWnd* FindDialog(CWnd* window) {
    while (window && !dynamic_cast<CDefaultDlg*>(window))
        window = qobject_cast<CCustomFrameWnd*>(window) ? nullptr : window->parentWidget();
    return window;
}

CCustomMenu* PopupOf(const QAction* item) { return item ? qobject_cast<CCustomMenu*>(item->menu()) : nullptr; }

}

CCustomMenu::CCustomMenu(QWidget* parent) : QMenu(parent) {
    connect(this, &QMenu::aboutToShow, this, [this] {
        if (CCustomFrameWnd* frame = CCustomFrameWnd::FindMenuFrame(this)) frame->OnMenuOpening(this);
    });
    connect(this, &QMenu::aboutToHide, this, [this] {
        if (CCustomFrameWnd* frame = CCustomFrameWnd::FindMenuFrame(this)) frame->OnMenuClosing();
    });
}

void CCustomMenu::LoadMenuW(const QMenu& source) {
    for (QAction* item : source.actions()) {
        if (item->menu())
            InsertODPopupMenu(FromQString(item->text()))->LoadMenuW(*item->menu());
        else
            addAction(item);
    }
}

void CCustomMenu::DestroyMenu() {
    for (QAction* item : actions()) DeleteItem(item);
}

void CCustomMenu::DeleteItem(QAction* item) {
    removeAction(item);
    // Later, since it may be the item whose command is running.
    QObject* object = item->menu() ? static_cast<QObject*>(item->menu()) : item;
    if (object->parent() == this) object->deleteLater();
}

unsigned CCustomMenu::GetMenuItemID(unsigned position) const {
    const QAction* item = GetItem(position);
    return item && !item->menu() ? CMenuItem::GetId(item) : ~0u;
}

CCustomMenu* CCustomMenu::GetSubMenu(unsigned position) const { return PopupOf(GetItem(position)); }

MenuPosition CCustomMenu::Locate(unsigned item, unsigned flags) {
    MenuPosition place{this, item};
    if (!(flags & MF_BYPOSITION)) place.menu = FindMenuOption(item, place.position, true);
    return place;
}

bool CCustomMenu::AppendMenuW(unsigned flags, unsigned id, const CString& text, const QIcon& image) {
    return InsertMenuW(kNoMenuPosition, flags | MF_BYPOSITION, id, text, image);
}

bool CCustomMenu::InsertMenuW(unsigned before, unsigned flags, unsigned id, const CString& text, const QIcon& image) {
    const auto [menu, position] = Locate(before, flags);
    if (!menu) return false;
    if (flags & MF_SEPARATOR) return menu->insertSeparator(menu->GetItem(position));

    auto* item = new CMenuItem(id, ToQString(text), menu);
    item->setEnabled(!(flags & (MF_GRAYED | MF_DISABLED)));
    item->SetCheck(flags & MF_CHECKED);
    if (!image.isNull()) CMenuItem::SetCommandImage(id, image);
    menu->InsertItem(position, item);
    if (flags & MF_HILITE) menu->setActiveAction(item);
    return true;
}

bool CCustomMenu::SortInsertMenu(unsigned flags, unsigned id, const CString& text) {
    unsigned position = 0;
    while (GetItem(position) && FromQString(GetItem(position)->text()).CompareNoCase(text) <= 0) position++;
    return InsertMenuW(position, flags | MF_BYPOSITION, id, text);
}

CCustomMenu* CCustomMenu::InsertODPopupMenu(const CString& text, unsigned before, unsigned flags) {
    const auto [menu, position] = Locate(before, before == kNoMenuPosition ? MF_BYPOSITION : flags);
    if (!menu) return nullptr;
    CCustomMenu* popup = CreatePopup();
    popup->setParent(menu, popup->windowFlags());
    popup->setTitle(ToQString(text));
    popup->menuAction()->setEnabled(!(flags & (MF_GRAYED | MF_DISABLED)));
    menu->InsertItem(position, popup->menuAction());
    return popup;
}

bool CCustomMenu::ModifyODMenu(unsigned id, const CString& text, const QIcon& image) {
    CArray<MenuPosition> places;
    if (!FindMenuOptions(id, places)) return false;
    if (!text.IsEmpty())
        for (const auto& [menu, position] : places) menu->SetMenuText(position, text, MF_BYPOSITION);
    if (!image.isNull()) CMenuItem::SetCommandImage(id, image);
    return true;
}

bool CCustomMenu::DeleteMenu(unsigned item, unsigned flags) {
    const auto [menu, position] = Locate(item, flags);
    if (!menu || !menu->GetItem(position)) return false;
    menu->DeleteItem(menu->GetItem(position));
    return true;
}

void CCustomMenu::DeleteEmptyPopup() {
    for (QAction* item : actions()) {
        CCustomMenu* popup = PopupOf(item);
        if (!popup) continue;
        popup->DeleteEmptyPopup();
        if (popup->actions().isEmpty()) DeleteItem(item);
    }
}

void CCustomMenu::RemoveDuplicatedSeparator() {
    bool afterItem = false;
    for (QAction* item : actions()) {
        if (CCustomMenu* popup = PopupOf(item)) popup->RemoveDuplicatedSeparator();
        if (!std::exchange(afterItem, !item->isSeparator()) && item->isSeparator()) DeleteItem(item);
    }
    if (!afterItem && !actions().isEmpty()) DeleteItem(actions().last());
}

CCustomMenu* CCustomMenu::FindMenuOption(unsigned id, unsigned& position, bool recurse) {
    CArray<MenuPosition> places;
    FindMenuOptions(id, places);
    for (const MenuPosition& place : places) {
        position = place.position;
        if (recurse || place.menu == this) return place.menu;
    }
    position = kNoMenuPosition;
    return nullptr;
}

int CCustomMenu::FindMenuOptions(unsigned id, CArray<MenuPosition>& places) {
    for (unsigned position = 0; position < GetMenuItemCount(); position++) {
        if (CCustomMenu* popup = GetSubMenu(position))
            popup->FindMenuOptions(id, places);
        else if (GetMenuItemID(position) == id)
            places.push_back({this, position});
    }
    return static_cast<int>(places.size());
}

int CCustomMenu::GetMenuText(unsigned item, CString& text, unsigned flags) {
    const auto [menu, position] = Locate(item, flags);
    text = menu && menu->GetItem(position) ? FromQString(menu->GetItem(position)->text()) : CString();
    return text.GetLength();
}

bool CCustomMenu::SetMenuText(unsigned item, const CString& text, unsigned flags) {
    const auto [menu, position] = Locate(item, flags);
    if (!menu || !menu->GetItem(position)) return false;
    menu->GetItem(position)->setText(ToQString(text));
    return true;
}

unsigned CCustomMenu::FindKeyboardShortcut(wchar_t character, const QMenu* menu) {
    constexpr unsigned kExecute = 0x20000;
    if (!qobject_cast<const CCustomMenu*>(menu)) return 0;
    const QString mnemonic = "&" + ToQString(CString(character));
    const QList<QAction*> items = menu->actions();
    for (unsigned position = 0; position < items.size(); position++)
        if (items[position]->text().remove("&&").contains(mnemonic, Qt::CaseInsensitive)) return kExecute + position;
    return 0;
}

COLORREF CCustomMenu::GetBackgroundColor() const { return ToColorRef(palette().color(QPalette::Window)); }

CSize CCustomMenu::GetIconSize() const {
    const int side = style()->pixelMetric(QStyle::PM_SmallIconSize, nullptr, this);
    return {side, side};
}

unsigned CCustomMenu::TrackPopupMenu(const CPoint& point, CWnd* window, unsigned flags, bool alignRight) {
    const QPointer<CCustomFrameWnd> frame = CCustomFrameWnd::FindFrame(window ? window : QApplication::activeWindow());
    const QPointer<CWnd> dialog = FindDialog(window);
    unsigned id = 0;
    {
        const QScopedValueRollback tracking(trackingFlags, std::optional(flags));
        if (frame) frame->EnterMenuLoop();
        id = CMenuItem::GetId(exec(ToQt(point) - QPoint(alignRight ? sizeHint().width() : 0, 0)));
    }
    if (id && !(flags & TPM_RETURNCMD)) {
        if (dialog)
            dynamic_cast<CDefaultDlg&>(*dialog).Report(id, BN_CLICKED);
        else if (frame)
            frame->SendCommand(id);
        id = 1;
    }
    if (frame) frame->ExitMenuLoop();
    return id;
}

bool CCustomMenu::IsTracking() { return trackingFlags.has_value(); }
bool CCustomMenu::IsMenuUpdateLocked() { return trackingFlags.value_or(0) & TPM_NONOTIFY; }

CCustomMenu* FindPopupMenu(CCustomMenu* menu, bool create, unsigned titleId) {
    if (!menu) return nullptr;
    const CString title = LoadStringW(titleId);
    for (const QAction* item : menu->actions())
        if (PopupOf(item) && FromQString(item->text()).CompareNoCase(title) == 0) return PopupOf(item);
    return create ? menu->InsertODPopupMenu(title) : nullptr;
}

CCustomMenu* FindPopup(CCustomMenu* menu, bool create, MenuPath path) {
    for (const int step : path) {
        if (!menu || step == 0) break;
        menu = step < 0 ? menu->GetSubMenu(~step) : FindPopupMenu(menu, create, step);
    }
    return menu;
}

CCustomMenu* AddPopupMenu(CCustomMenu* menu, unsigned titleId, int separator, unsigned flags, MenuPath path) {
    menu = FindPopup(menu, false, path);
    if (menu && (flags & POPUP_INSERT)) {
        unsigned position = 0;
        while (menu->GetItem(position) && !(menu->GetItem(position)->isSeparator() && --separator == 0)) position++;
        menu->InsertODPopupMenu(LoadStringW(titleId), flags & POPUP_BEFORE_SEPARATOR ? position : position + 1);
    }
    return FindPopupMenu(menu, false, titleId);
}

bool AddMenuSeparator(CCustomMenu* menu, int step) {
    CCustomMenu* popup = FindPopup(menu, false, {step});
    return popup && popup->AppendMenuW(MF_SEPARATOR);
}

unsigned GetMenuPositionFromID(const QMenu* menu, unsigned id) {
    if (!menu) return 0;
    const QList<QAction*> items = menu->actions();
    for (unsigned position = 0; position < items.size(); position++)
        if (!items[position]->menu() && CMenuItem::GetId(items[position]) == id) return position;
    return kNoMenuPosition;
}
