#pragma once

#include "platform/core/Array.h"
#include "platform/core/Numbers.h"
#include "platform/core/Wnd.h"

#include <memory>

class CCustomData;
class CFileNameSpec;

/// The class that stands for every format in a choice of files.
inline constexpr unsigned kAllFormats = "ALLF"_4cc;

enum ProgressMode : unsigned {
    PROGRESS_NO_CANCEL = 0x1000,
    PROGRESS_KEEP_PLACE = 0x2000, ///< opens where it was last closed
    PROGRESS_TWO_BARS = 0x4000,
    PROGRESS_NO_TITLE = 0x8000,
    PROGRESS_ELAPSED_TIME = 0x10000,
};

/// The window of a long operation, for as long as this lives; see `CProgressDlg`. This class itself shows nothing.
class CProgressWindow {
public:
    virtual ~CProgressWindow() = default;

    virtual void SetTitle(const CString& /*title*/) {}
    virtual void SetStatus(const CString& /*status*/) {}
    virtual void SetRange(int /*min*/, int /*max*/, bool /*mainBar*/ = true) {}
    virtual void SetStep(int /*step*/, bool /*mainBar*/ = true) {}
    /// True when the bar moved and Cancel was not pressed.
    virtual bool SetPos(int /*position*/, bool /*mainBar*/ = true) { return false; }
    virtual void SetIndeterminate(bool /*on*/, bool /*mainBar*/ = true) {}
    /// True once for each press of Cancel.
    virtual bool CheckCancelButton() { return false; }
};

/// The same for one line of text; see `CInfoBox`.
class CInfoWindow {
public:
    virtual ~CInfoWindow() = default;
    virtual void ChangeTitle(const CString& /*text*/) {}
};

/// How code that links no window library reaches windows. The window libraries install theirs at start-up; this class
/// itself answers where there are none.
class CUserInterface {
public:
    virtual ~CUserInterface() = default;

    /// Lets the user edit `options` in the dialog of that number; false when they cancel. Without windows the options
    /// are accepted unchanged.
    virtual bool ShowOptionsDialog(unsigned /*dialogId*/, CCustomData& /*options*/, CWnd* /*parent*/) { return true; }

    /// Shows a text in markup, unless the user has turned off the notice of that number; flags and answers are in
    /// Notices.h. Without windows it is told like a message, and gets its remembered or default answer.
    virtual int ShowNotice(unsigned flags, unsigned noticeId, const CString& title, const CString& text,
                           const CString& okText = {}, const CString& cancelText = {});
    /// Lines of plain text; without windows they are told like a message.
    virtual void ShowLog(const CString& text, CWnd* parent);

    /// Never null. `mode` adds `ProgressMode` values; without a title it has the program's name.
    virtual std::unique_ptr<CProgressWindow> OpenProgress(unsigned mode, CWnd* parent, const CString& status,
                                                          const CString& title = {});
    virtual std::unique_ptr<CInfoWindow> OpenInfoBox(CWnd* parent, const CString& text);
    /// They nest; see `CExWaitCursor`.
    virtual void BeginWaitCursor() {}
    virtual void EndWaitCursor() {}

    // Choices of files, as in FileDialogs.h. Without windows they are cancelled.

    virtual bool ChooseOpenFile(CFileNameSpec& /*file*/, unsigned /*kinds*/, CWnd* /*parent*/,
                                unsigned /*fileClass*/ = kAllFormats) {
        return false;
    }
    virtual bool ChooseSaveFile(CFileNameSpec& /*file*/, unsigned /*kinds*/, CWnd* /*parent*/,
                                unsigned /*fileClass*/ = kAllFormats) {
        return false;
    }
    virtual bool ChooseOpenFiles(CStringArray& /*files*/, unsigned /*kinds*/, CWnd* /*parent*/,
                                 unsigned /*fileClass*/ = kAllFormats) {
        return false;
    }
    virtual bool ChooseProgram(CString& /*path*/, const CString& /*title*/, CWnd* /*parent*/) { return false; }
    virtual bool ChooseAmongFiles(CStringArray& /*chosen*/, const CStringArray& /*files*/,
                                  const CString& /*preselected*/) {
        return false;
    }
};

/// Installs the interface (borrowed; null removes it) for the calling thread, the one that runs the windows.
void SetUserInterface(CUserInterface* userInterface);
/// Other threads and silent ones get the interface without windows, so that they never wait for one.
CUserInterface& GetUserInterface();
