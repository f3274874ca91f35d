#pragma once

#include "platform/core/Text.h"
#include "platform/core/Wnd.h"

class CCustomData;
class CFileNameSpec;

/// How code that links no window library reaches windows. The window libraries install theirs at start-up; this class
/// itself answers where there are none.
class CUserInterface {
public:
    virtual ~CUserInterface() = default;

    /// Lets the user edit `options` in the dialog of that number; false when they cancel. Without windows the options
    /// are accepted unchanged.
    virtual bool ShowOptionsDialog(unsigned dialogId, CCustomData& options, CWnd* parent) { return true; }
    /// Shows a text in markup, unless the user has turned off the notice of that number. Without windows it is told
    /// like a message.
    virtual void ShowNotice(unsigned flags, unsigned noticeId, const CString& title, const CString& text);
    /// Lets the user name a file of those kinds to save; `file` gives the folder and the format to start with. False
    /// when they cancel, and without windows.
    virtual bool ChooseSaveFile(CFileNameSpec& file, unsigned kinds, CWnd* parent) { return false; }
};

/// Installs the interface (borrowed; null removes it) for the calling thread, the one that runs the windows.
void SetUserInterface(CUserInterface* userInterface);
/// Other threads and silent ones get the interface without windows, so that they never wait for one.
CUserInterface& GetUserInterface();
