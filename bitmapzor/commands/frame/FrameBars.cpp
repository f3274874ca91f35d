/*
 * Connects the commands to what the user sees of them: menu items, icons, help texts, the status
 * bar and the full screen toolbar. `GetCommandItem` keeps one shared item for a command in
 * `m_items`; choosing it leads to `OnCommand`, and `OnUpdateCommand` refreshes its look from the
 * manager's state. While a menu is open, `m_menuIsOpen` is set and hovering over items sends their
 * help to the status bar, whose text is locked against other updates. Leaving the menu must send
 * `kIdleMessage`, which unlocks it.
 */
#include "bitmapzor/commands/bars/CommandMenu.h"
#include "bitmapzor/commands/bars/CommandStatusBar.h"
#include "bitmapzor/commands/bars/TransparentToolbar.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QApplication>
#include <QMetaMethod>
#include <QStyle>

namespace {

void SetItemName(CMenuItem& item, const CZorCommand& command, bool forMenu) {
    item.setText(ToQString(command.GetMenuName(forMenu)));
    item.setIconText(ToQString(CleanText(command.GetName()))); // or buttons would show the keys
}

}

CCustomMenu* CCommandFrameWnd::CreateMainMenu() { return new CCommandMenu; }
CCommandMenu* CCommandFrameWnd::GetMenu() const { return qobject_cast<CCommandMenu*>(CCustomFrameWnd::GetMenu()); }

CMenuItem* CCommandFrameWnd::GetCommandItem(CZorCommand* command) {
    const unsigned id = m_commands.GetWindowsId(command);
    if (!id) return nullptr;
    // A reference into the map: a new entry starts as null and is filled by the assignment below.
    // Later calls return the same item.
    CMenuItem*& item = m_items[command];
    if (item) return item;
    item = new CMenuItem(id, {}, this);
    SetItemName(*item, *command, true);
    item->setIcon(MakeMenuIcon(*command));
    return item;
}

void CCommandFrameWnd::DeleteCommandItems() {
    // The map is emptied first, so a call of `GetCommandItem` from here on makes new items and
    // never returns one that is about to go.
    for (const auto& [command, item] : std::exchange(m_items, {})) {
        // Deletion is deferred, so the item has to leave its menus and toolbars now or it would
        // stay visible until then.
        for (QObject* holder : item->associatedObjects())
            if (auto* widget = qobject_cast<QWidget*>(holder)) widget->removeAction(item);
        item->setIcon({});   // or the next item of this id would take it
        item->deleteLater(); // it may be the one that was just chosen
    }
}

QIcon CCommandFrameWnd::MakeMenuIcon(const CZorCommand& command) const {
    // The size is in device pixels: a small icon of 16 at a ratio of 1.5 asks for a picture of 24.
    const int side = qRound(style()->pixelMetric(QStyle::PM_SmallIconSize) * devicePixelRatioF());
    const QImage* image =
        CCommandMgr::GetBitmap(&command, {side, side}, ToColorRef(m_iconBackground), COMMAND_BITMAP_MENU);
    if (!image) return {};
    QIcon icon(QPixmap::fromImage(*image));
    // With the same picture given for `Active`, Qt doesn't derive one of its own for the
    // highlighted item.
    icon.addPixmap(QPixmap::fromImage(*image), QIcon::Active);
    return icon;
}

void CCommandFrameWnd::changeEvent(QEvent* event) {
    CCustomFrameWnd::changeEvent(event);
    const QColor background = palette().color(QPalette::Active, QPalette::Window);
    // Other palette changes leave the icons alone, since they are drawn for the window colour.
    // Until `m_iconBackground` has been set there is nothing to renew.
    if (event->type() != QEvent::PaletteChange || !m_iconBackground.isValid() || background == m_iconBackground) return;
    m_iconBackground = background;
    // The cache is shared by all frames, so the main frame alone resets it. This comes before the
    // loop, which fetches the pictures again.
    if (this == GetMainFrame()) CCommandMgr::ResetBitmapCache(uint64_t(QApplication::palette().cacheKey()));
    for (const auto& [command, item] : m_items) item->setIcon(MakeMenuIcon(*command));
    for (CCustomToolbar* toolbar : findChildren<CCustomToolbar*>()) // which get the palette after their frame
        QMetaObject::invokeMethod(toolbar, &CCustomToolbar::UpdateImages, Qt::QueuedConnection);
}

// Tries the help command, then the manager's popup entries, then the commands, and leaves what
// remains to the base class. The id of a disabled command still counts as handled, so the base
// class never sees it.
bool CCommandFrameWnd::OnCommand(unsigned id) {
    if (id == kHelpCommand) {
        Q_EMIT HelpRequested(GetCommandHelpContext(0));
        return true;
    }
    if (m_commands.DoPopupCmd(id)) return true;
    CZorCommand* command = FindCommandByWindowID(id);
    if (!command) return CCustomFrameWnd::OnCommand(id);
    m_commands.UpdateState(command); // what the item shows may be out of date
    if (m_commands.IsEnabled(command)) RunCommand(command);
    return true;
}

// Looks ids up in the same order as `OnCommand`, so that an item shows the state of what it would
// run.
void CCommandFrameWnd::OnUpdateCommand(CMenuItem& item) {
    if (m_commands.IsPopupCmd(item.GetId())) {
        const unsigned state = m_commands.GetPopupCmdState(item.GetId());
        item.setEnabled(state & STATE_ENABLED);
        item.SetCheck(state & STATE_CHECKED);
        return;
    }
    CZorCommand* command = FindCommandByWindowID(item.GetId());
    if (!command) return CCustomFrameWnd::OnUpdateCommand(item);
    m_commands.UpdateState(command);
    if (command->NameCanChange()) SetItemName(item, *command, false);
    item.setEnabled(m_commands.IsEnabled(command));
    item.SetCheck(m_commands.IsChecked(command));
}

void CCommandFrameWnd::OnEnterMenuLoop() { m_menuIsOpen = true; }

void CCommandFrameWnd::OnInitMenuPopup(CCustomMenu* popup) {
    // The manager hears of popups only between `OnEnterMenuLoop` and `OnExitMenuLoop`, and not
    // while menu updates are locked.
    if (m_menuIsOpen && !CCustomMenu::IsMenuUpdateLocked()) m_commands.OnInitMenuPopup(popup);
    // A popup comes here each time it opens; a unique connection keeps one hover from being
    // reported several times.
    connect(popup, &QMenu::hovered, this, &CCommandFrameWnd::OnItemHovered, Qt::UniqueConnection);
    CCustomFrameWnd::OnInitMenuPopup(popup);
}

void CCommandFrameWnd::OnItemHovered(const QAction* item) { SetMessageText(CMenuItem::GetId(item)); }

void CCommandFrameWnd::OnExitMenuLoop() {
    CCustomFrameWnd::OnExitMenuLoop();
    // `ProcessKeyMsg` and the view refuse input while this is set, so it has to be cleared on
    // every way out of the menu.
    m_menuIsOpen = false;
    m_commands.OnExitMenuPopup();
    SetMessageText(kIdleMessage);
}

unsigned CCommandFrameWnd::GetCommandHelpContext(unsigned windowId) const {
    // Popups that aren't menus are passed over, and the id then stays 0.
    if (const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget()); menu && !windowId)
        windowId = CMenuItem::GetId(menu->activeAction());
    const CZorCommand* command = FindCommandByWindowID(windowId);
    return command ? command->GetID() : windowId;
}

bool CCommandFrameWnd::HasHelp() const {
    return isSignalConnected(QMetaMethod::fromSignal(&CCommandFrameWnd::HelpRequested));
}

/// `statusBar()` would make one.
QStatusBar* CCommandFrameWnd::FindStatusBar() const { return findChild<QStatusBar*>({}, Qt::FindDirectChildrenOnly); }
CCommandStatusBar* CCommandFrameWnd::FindCommandStatusBar() const {
    return qobject_cast<CCommandStatusBar*>(FindStatusBar());
}

// Does nothing while the text is locked, so the help of a highlighted menu item isn't overwritten.
void CCommandFrameWnd::UpdateStatusBar(HelpInfo kind) {
    if (CCommandStatusBar* bar = FindCommandStatusBar(); bar && !bar->IsCommandTextLock()) bar->UpdateHelp(kind);
}

// A plain status bar ignores `hold` and shows the text on a single line until another message
// replaces it.
void CCommandFrameWnd::SetHelp(const CString& text, bool hold) {
    if (CCommandStatusBar* bar = FindCommandStatusBar())
        bar->SetHelp(text, hold);
    else if (QStatusBar* plain = FindStatusBar())
        plain->showMessage(ToQString(CleanEnhancedText(text)).simplified());
}

void CCommandFrameWnd::SetHelp(unsigned textId, bool hold) { SetHelp(LoadStringW(textId), hold); }

// Does more than look up a text: a command's id locks the status bar's text, and `kIdleMessage`
// sets the idle help and unlocks it. Callers must therefore end with the idle message.
CString CCommandFrameWnd::GetMessageString(unsigned windowId) {
    CCommandStatusBar* bar = FindCommandStatusBar();
    if (const CZorCommand* command = FindCommandByWindowID(windowId)) {
        if (bar && !bar->IsCommandTextLock()) bar->LockCommandText();
        return command->GetHelp(HELP_MENU);
    }
    if (windowId != kIdleMessage || !bar) {
        const CString text = LoadStringW(windowId); // its second line is the tip
        // The added line break makes `Find` succeed for texts of one line too: "Open\nTip" and
        // "Open" both give 4, and so "Open".
        return text.Left((text + L'\n').Find(L'\n'));
    }
    CString idle;
    GetIdleMessage(idle);
    bar->SetIdleHelp(idle);
    bar->UnlockCommandText();
    return {};
}

// Null, and so no toolbar, also when no command has the id.
QWidget* CCommandFrameWnd::InitFullscreenToolbar(const CPoint& point) {
    constexpr unsigned kToolbarId = 59533;
    CZorCommand* command = m_fullScreenCommand ? FindCommand(m_fullScreenCommand) : nullptr;
    if (!command) return nullptr;
    auto* toolbar = new CTransparentToolbar;
    toolbar->InitToolbar(this, kToolbarId, true);
    toolbar->AddCommand(command, true); // its usual place would bring separators along
    toolbar->Show(point);
    return toolbar;
}
