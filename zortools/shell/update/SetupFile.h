#pragma once

#include "zortools/shell/update/Https.h"
#include "zortools/shell/update/UpgradeRecords.h"

#include <atomic>

/// A free name in a folder that only the user can enter; empty when there is none to be had.
CString MakeSetupName();

/// Fetches the signature, and the setup from where the record says it was left; stores how far it came.
TransferEnd DownloadSetup(CDownloadRecord record, std::atomic<int>& percent, const CCustomThread& thread);

/// Whether the file is signed with the makers' key, and its signed comment ("version 10.05") names a newer version.
bool IsSetupTrusted(const CDownloadRecord& record);
