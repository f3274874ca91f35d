#pragma once

class CCustomMenu;
class QWidget;

/// Appends the popup that leads to the technical support and, where a service is set, to updates.
void AddHelpMenu(CCustomMenu& mainMenu, QWidget* window);
