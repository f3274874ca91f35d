#pragma once

#include "platform/core/Wnd.h"

class CCustomData;

/// How code that links no window library reaches windows. The window libraries install theirs at start-up; this class
/// itself answers where there are none.
class CUserInterface {
public:
    virtual ~CUserInterface() = default;

    /// Lets the user edit `options` in the dialog of that number; false when they cancel. Without windows the options
    /// are accepted unchanged.
    virtual bool ShowOptionsDialog(unsigned dialogId, CCustomData& options, CWnd* parent) { return true; }
};

/// Installs the interface (borrowed; null removes it) for the calling thread, the one that runs the windows.
void SetUserInterface(CUserInterface* userInterface);
/// Other threads and silent ones get the interface without windows, so that they never wait for one.
CUserInterface& GetUserInterface();
