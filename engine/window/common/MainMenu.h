#pragma once

#include <functional>

class CCustomMenu;
class QWidget;

/// Appends what the menus of our windows share: the popup of tools, with the 3D preferences, and that of help.
/// `followPreferences` is called when the user has changed those.
void AddCommonMenus(CCustomMenu& mainMenu, QWidget* window, std::function<void()> followPreferences = {});

/// The program's picture with its version, at a start for a moment, else until the user has seen it.
void ShowSplash(bool atStart);
