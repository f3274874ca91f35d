/*
 * Adds the menus for tools and help that windows have in common, and shows the splash picture.
 * Both popups go through one helper that ties an item to a function taking the parent window, so
 * items appear in the order of the calls.
 */
#include "engine/window/common/MainMenu.h"

#include "3dzor/viewer/settings/3DPreferencesDlg.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/Pictures.h"
#include "engine/window/common/Texts.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/support/Services.h"
#include "zortools/shell/support/TechnicalSupport.h"
#include "zortools/shell/update/OnlineUpgrade.h"
#include "zortools/ui/controls/SplashWnd.h"
#include "zortools/ui/frames/CustomMenu.h"

void AddCommonMenus(CCustomMenu& mainMenu, QWidget* window, std::function<void()> followPreferences) {
    const auto add = [window](CCustomMenu* popup, unsigned text, const std::function<void(CWnd*)>& run) {
        // The inner lambda copies `run`, which is needed because the reference may name a
        // temporary that is gone when the user clicks. The queued call starts after the trigger
        // has returned.
        QObject::connect(
            popup->addAction(Text(text)), &QAction::triggered, window, [=] { run(window); }, Qt::QueuedConnection);
    };
    add(mainMenu.InsertODPopupMenu(LoadStringW(TEXT_TOOLS_MENU)), TEXT_PREFERENCES_ITEM,
        [follow = std::move(followPreferences)](CWnd* parent) {
            // The callback may be empty, so it is tested; a cancelled dialog does not call it.
            if (C3DPreferencesDlg(parent).DoModal() == IDOK && follow) follow();
        });
    CCustomMenu* const help = mainMenu.InsertODPopupMenu(LoadStringW(TEXT_HELP_MENU));
    add(help, TEXT_SUPPORT_ITEM, ShowTechnicalSupport);
    if (!GetServiceSetting(kCheckPageSetting).IsEmpty()) add(help, TEXT_UPDATES_ITEM, RunUpgradeCommand);
    add(help, TEXT_ABOUT_ITEM, [](CWnd*) { ShowSplash(false); });
}

void ShowSplash(bool atStart) {
    CSplashWnd::EnableSplashScreen(true);
    CSplashWnd::ShowSplashScreen(PICTURE_SPLASH, atStart, nullptr, FormatString(TEXT_VERSION, GetProductVersionText()));
}
