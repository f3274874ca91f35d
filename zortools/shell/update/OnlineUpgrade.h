#pragma once

#include "zortools/ui/frames/CustomMenuBar.h"

// Asks the check page (see Services.h) for a newer release, downloads its setup and starts it. All is called on the
// thread of the windows, and only `RunUpgradeCommand` waits for the network.

/// From now on menu bars show the state of the update.
void InitOnlineUpgrade();
/// Stops what is under way and forgets the state; a download goes on in the next run.
void CloseOnlineUpgrade();

/// Returns the state. The service is asked when its last answer is more than ten days old, or with `force`; until it
/// has answered, the state is `UPGRADE_CHECK_DUE`.
_ONLINE_UPGRADE OnlineCheckUpgrade(bool reserved, bool force);
/// False only when the desktop knows that the service is out of reach. With `ask` the user gets the chance to connect;
/// `report` tells of a failure.
bool CheckInternetConnection(bool ask, bool report);

/// Shows the news of a known upgrade; true when the user has its download started.
bool DownloadUpgradeDlg(CWnd* parent);
int GetDownloadUpgradePercent();
/// True when the setup was started. One that can't be trusted is deleted, and is on offer again.
bool LaunchDowloadedUpgrade();

/// The command of a menu: asks the service unless a download was begun, and takes the next step or tells why not.
void RunUpgradeCommand(CWnd* parent);
