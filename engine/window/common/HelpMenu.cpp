/*
 * Builds the help popup with its own small table of texts. An item gets its text by number and a
 * plain function that receives the window as its parent.
 */
#include "engine/window/common/HelpMenu.h"

#include "platform/core/TextTable.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/support/Services.h"
#include "zortools/shell/support/TechnicalSupport.h"
#include "zortools/shell/update/OnlineUpgrade.h"
#include "zortools/ui/frames/CustomMenu.h"

namespace {

enum : unsigned { kHelpText = 5900, kSupportText, kUpdatesText };

constexpr TextEntry kTexts[] = {
    {kHelpText, L"&Help", L"Aide"},
    {kSupportText, L"&Technical Support...", L"Assistance &technique..."},
    {kUpdatesText, L"Check for &Updates...", L"Rechercher des &mises à jour..."},
};
const CTextTable g_texts(kTexts);

}

void AddHelpMenu(CCustomMenu& mainMenu, QWidget* window) {
    CCustomMenu* const help = mainMenu.InsertODPopupMenu(LoadStringW(kHelpText));
    const auto add = [&](unsigned text, void (*run)(CWnd*)) {
        // Queued, the command runs from the event loop after the trigger has returned. With the
        // window as context, Qt drops the call once the window is gone.
        QObject::connect(
            help->addAction(ToQString(LoadStringW(text))), &QAction::triggered, window, [=] { run(window); },
            Qt::QueuedConnection);
    };
    add(kSupportText, ShowTechnicalSupport);
    // The setting is read once, while the menu is built; a later change adds no item.
    if (!GetServiceSetting(kCheckPageSetting).IsEmpty()) add(kUpdatesText, RunUpgradeCommand);
}
