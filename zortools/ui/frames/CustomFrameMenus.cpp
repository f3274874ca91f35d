// A frame's main menu, and the time during which its menus are open.

#include "zortools/ui/frames/CustomFrameWnd.h"

#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/frames/CustomMenuBar.h"

#include <QApplication>
#include <QDir>

namespace {

// One for the whole program, so at most one frame is in its menu loop. It becomes null by itself
// when that frame is deleted.
QPointer<CCustomFrameWnd> frameInMenuLoop;

/// A file of the current folder shows its name alone.
CString GetRecentFileText(const CString& path, unsigned index) {
    // Without a slash lastIndexOf gives -1, so the name starts at 0 and the whole text is kept.
    const qsizetype nameAt = ToQString(path).lastIndexOf('/') + 1;
    const bool isHere = ToQString(path).left(nameAt) == QDir::currentPath() + '/';
    // A single '&' would mark a shortcut letter, so those in the name are doubled.
    const QString name = ToQString(path).mid(isHere ? nameAt : 0).replace("&", "&&");
    // The tenth file gets the digit 0. In the folder /data, the first file /data/a&b.zdl shows as
    // "&1 a&&b.zdl".
    return FormatString(L"&%d ", (index + 1) % 10) + FromQString(name);
}

}

void CCustomFrameWnd::ReplaceMenu(CCustomMenu* menu, bool owned) {
    // Must come before the ownership flag changes, because ReleaseMenu goes by the flag of the old
    // menu. Passing the same menu again only changes who owns it.
    if (menu != m_menu) ReleaseMenu();
    SetCreationFlag(FRAME_OWNS_MENU, owned);
    m_menu = menu;
    // setParent without flags would drop the window type and turn the popup into an ordinary child
    // widget.
    if (menu && owned) menu->setParent(this, menu->windowFlags());
    if (!m_menuBar) setMenuBar(m_menuBar = new CCustomMenuBar(this));
    m_menuBar->SetMenu(menu);
}

void CCustomFrameWnd::ReleaseMenu() {
    // A borrowed menu is left alone. An owned one came through ReplaceMenu, so the menu bar exists
    // by now.
    if (!IsCreationFlagSet(FRAME_OWNS_MENU) || !m_menu) return;
    SetCreationFlag(FRAME_OWNS_MENU, false);
    m_menuBar->SetMenu(nullptr);
    std::exchange(m_menu, nullptr)->deleteLater(); // one of its commands may be running
}

CCustomFrameWnd* CCustomFrameWnd::FindMenuFrame(const QObject* object) {
    // While a context menu is tracked, the frame in the loop takes precedence over the object's
    // own; otherwise it is only the fallback.
    if (frameInMenuLoop && CCustomMenu::IsTracking()) return frameInMenuLoop;
    CCustomFrameWnd* frame = FindFrame(object);
    return frame ? frame : frameInMenuLoop.data();
}

void CCustomFrameWnd::EnterMenuLoop() {
    // Each popup that opens gets here, but only the first starts the loop. Another frame's loop is
    // ended first, so that its dynamic changes are undone.
    if (frameInMenuLoop == this) return;
    if (frameInMenuLoop) frameInMenuLoop->ExitMenuLoop();
    frameInMenuLoop = this;
    OnEnterMenuLoop();
}

void CCustomFrameWnd::ExitMenuLoop() {
    if (frameInMenuLoop != this) return;
    // Cleared before the handler runs, so a nested call returns at once.
    frameInMenuLoop = nullptr;
    OnExitMenuLoop();
}

void CCustomFrameWnd::OnMenuOpening(CCustomMenu* popup) {
    EnterMenuLoop();
    OnInitMenuPopup(popup);
}

void CCustomFrameWnd::OnMenuClosing() {
    // A menu hides before it tells what was chosen, and before its neighbour opens.
    const auto exitIfAllClosed = [this] {
        if (CCustomMenu::IsTracking()) return; // a context menu ends the loop itself
        // With the keyboard on the menu bar an item can be active while no popup is open; the loop
        // goes on then.
        const bool barHasKeys = m_menuBar && m_menuBar->hasFocus() && m_menuBar->activeAction();
        if (!qobject_cast<QMenu*>(QApplication::activePopupWidget()) && !barHasKeys) ExitMenuLoop();
    };
    // With the frame as context, the check is dropped if the frame is deleted first.
    QMetaObject::invokeMethod(this, exitIfAllClosed, Qt::QueuedConnection);
}

void CCustomFrameWnd::OnInitMenuPopup(CCustomMenu* popup) {
    if (!CCustomMenu::IsMenuUpdateLocked()) UpdateItems(*popup);
}

void CCustomFrameWnd::AddDynamicMenu(unsigned position, CCustomMenu* menu, CCustomMenu* source, bool deleteSource) {
    QAction* item = source->GetItem(0);
    if (item) menu->InsertItem(position, item);
    // Recorded even when the source has no item, because the source may still have to be deleted.
    m_menuChanges.append({menu, item, kNoMenuPosition, deleteSource ? source : nullptr});
}

void CCustomFrameWnd::RemoveDynamicEntry(CCustomMenu* menu, unsigned id) {
    unsigned position;
    if (!menu->FindMenuOption(id, position, false)) return;
    // Recorded before the removal, while the position still belongs to this item.
    m_menuChanges.append({menu, menu->GetItem(position), position, nullptr});
    menu->removeAction(menu->GetItem(position));
}

void CCustomFrameWnd::OnExitMenuLoop() {
    // Last change first, since each position was taken with the earlier changes in place. If C and
    // then D leave A B C D, both from position 2, putting D back and then C at 2 restores the
    // order; the other way round gives A B D C.
    while (!m_menuChanges.isEmpty()) {
        const MenuChange change = m_menuChanges.takeLast();
        if (change.source) change.source->deleteLater();
        // Either pointer is null when its menu or item has been deleted meanwhile.
        if (!change.menu || !change.item) continue;
        if (change.removedAt == kNoMenuPosition)
            change.menu->removeAction(change.item);
        else
            change.menu->InsertItem(change.removedAt, change.item);
    }
}

void CCustomFrameWnd::UpdateRecentFileMenu(const CStringArray& files, unsigned capacity, CCustomMenu* popup,
                                           unsigned firstId) {
    if (!popup) return;
    // Must be read before the items are deleted below. It is kept for the frame's lifetime, as
    // later the item firstId may carry a file name.
    if (m_noRecentFileText.IsEmpty()) popup->GetMenuText(firstId, m_noRecentFileText, MF_BYCOMMAND);
    const unsigned count = std::min<size_t>(files.size(), capacity);
    // Also taken before the deletion, while the item can still be found.
    const unsigned firstPosition = GetMenuPositionFromID(popup, firstId);
    for (unsigned i = 0; i < capacity; i++) popup->DeleteMenu(firstId + i, MF_BYCOMMAND);
    if (count == 0) popup->InsertMenuW(firstPosition, MF_BYPOSITION | MF_GRAYED, firstId, m_noRecentFileText);
    for (unsigned i = 0; i < count; i++)
        popup->InsertMenuW(i, MF_BYPOSITION, firstId + i, GetRecentFileText(files[i], i));
}
