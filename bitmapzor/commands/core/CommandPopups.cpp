#include "bitmapzor/commands/bars/CustomToolbar.h"
#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"

void CCommandMgr::OnInitMenuPopup(CCustomMenu* menu) {
    std::vector<unsigned> ids; // the commands change the menu
    for (unsigned position = 0; position < menu->GetMenuItemCount(); ++position)
        ids.push_back(menu->GetMenuItemID(position));

    for (const unsigned id : ids) {
        CZorCommand* command = GetWindowsCommand(id);
        if (!command || (m_popupMenus.contains(command) && m_popupMenus[command] == menu)) continue;
        UpdateState(command);
        if (!IsEnabled(command) || !command->GetState(STATE_POPUP_MENU)) continue;
        CCustomMenu* popup = command->OnPopupMenu(menu, GetMenuPositionFromID(menu, id));
        if (!popup) continue;
        m_popupMenus[command] = popup->GetSubMenu(0) ? popup->GetSubMenu(0) : popup;
        AddPopupCmdID(popup, command);
    }
}

void CCommandMgr::AddPopupCmdID(CCustomMenu* menu, CZorCommand* command) {
    for (unsigned position = 0; position < menu->GetMenuItemCount(); ++position) {
        if (CCustomMenu* popup = menu->GetSubMenu(position))
            AddPopupCmdID(popup, command);
        else if (const unsigned id = menu->GetMenuItemID(position))
            m_byPopupId[id] = command;
    }
}

unsigned CCommandMgr::GetFreePopupCmdId(CZorCommand* command) {
    constexpr unsigned kFirstPopupId = 0xC300;
    const unsigned id = GetGlobalCommandID(kFirstPopupId);
    m_lentPopupIds.insert(id);
    m_byPopupId[id] = command;
    return id;
}

void CCommandMgr::OnExitMenuPopup() {
    for (const unsigned id : std::exchange(m_lentPopupIds, {})) RemoveGlobalCommandID(id);
    m_byPopupId.clear();
    m_popupMenus.clear();
}

unsigned CCommandMgr::GetPopupCmdState(unsigned id) const {
    return IsPopupCmd(id) ? m_byPopupId.at(id)->GetPopupCmdState(id) : 0;
}

void CCommandMgr::ShowToolbarMenu(CZorCommand* command) {
    const unsigned id = GetWindowsId(command);
    if (CCustomToolbar* toolbar = id ? m_frame->GetCommandToolbar(command) : nullptr) toolbar->OpenPopup(id, true);
}
