#pragma once

#include "zortools/ui/frames/CustomMenu.h"

class CCommandMgr;
class CZorCommand;

/// A menu that holds commands.
class CCommandMenu : public CCustomMenu {
    Q_OBJECT
public:
    using CCustomMenu::CCustomMenu;

protected:
    CCustomMenu* CreatePopup() override { return new CCommandMenu; }
};

/// Puts the command where its menu placement says; one whose reference is missing goes to the end. False when it is
/// not meant for menus, or there is no menu.
bool AddCommandToMenu(CCommandMgr& manager, CZorCommand* command, CCommandMenu* menu);
/// Inserts the command of that id as `InsertMenuW` does, and returns the position behind it; the same position when
/// there is no such command.
unsigned AddCommandToMenu(CCommandMenu* menu, CCommandMgr* manager, uint32_t id, unsigned position, unsigned flags);
