/*
 * Connects the foundation to the dialogs of this library. One static object answers the requests
 * of CUserInterface by opening dialogs, and a hook turns prompts into message windows; the first
 * init installs both and the last close takes them out. Registered dialogs are kept in that object
 * until then. The count of users is a plain integer, so the init and close calls belong on one
 * thread.
 */
#include "zortools/ui/ZorToolsUi.h"

#include "platform/core/TerminalText.h"
#include "platform/ui/Windows.h"
#include "zortools/foundation/application/ZorTools.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/foundation/user/UserInterface.h"
#include "zortools/ui/controls/FileDialogs.h"
#include "zortools/ui/dialogs/InfoBox.h"
#include "zortools/ui/dialogs/LogInfo.h"
#include "zortools/ui/dialogs/MessageWindow.h"
#include "zortools/ui/dialogs/NotifyDlg.h"
#include "zortools/ui/dialogs/ProgressDlg.h"

#include <QGuiApplication>
#include <QThread>
#include <cstdio>
#include <map>

namespace {

CWnd* OrOwner(CWnd* parent) { return parent ? parent : GetDialogOwner(); }

class CWindowInterface : public CUserInterface {
public:
    std::map<unsigned, OptionsDialog> optionsDialogs;
    NoticeDialog noticeDialog = nullptr;

    bool ShowOptionsDialog(unsigned dialogId, CCustomData& options, CWnd* parent) override {
        // An unknown number gives an empty function, and the options then count as accepted. The
        // copy stays whole even if the number is registered anew while the dialog is open.
        const OptionsDialog dialog = optionsDialogs[dialogId];
        return !dialog || dialog(options, OrOwner(parent));
    }
    int ShowNotice(unsigned flags, unsigned noticeId, const CString& title, const CString& text, const CString& okText,
                   const CString& cancelText) override {
        // Both branches are called with the same arguments, so NoticeDialog must keep the
        // signature of CNotifyDlg::ShowDialog.
        return (noticeDialog ? noticeDialog : CNotifyDlg::ShowDialog)(flags, noticeId, title, text, okText, cancelText);
    }
    void ShowLog(const CString& text, CWnd* parent) override { CLogInfo(text, OrOwner(parent)).DoModal(); }

    std::unique_ptr<CProgressWindow> OpenProgress(unsigned mode, CWnd* parent, const CString& status,
                                                  const CString& title) override {
        auto window = std::make_unique<CProgressDlg>(mode);
        window->Create(parent, status, title);
        return window;
    }
    std::unique_ptr<CInfoWindow> OpenInfoBox(CWnd* parent, const CString& text) override {
        return std::make_unique<CInfoBox>(parent, text);
    }
    // Qt stacks these cursors, so pairs may nest, but each begin needs its own end.
    void BeginWaitCursor() override { QGuiApplication::setOverrideCursor(Qt::WaitCursor); }
    void EndWaitCursor() override { QGuiApplication::restoreOverrideCursor(); }

    bool ChooseOpenFile(CFileNameSpec& file, unsigned kinds, CWnd* parent, unsigned fileClass) override {
        return fileOpenFile(parent, file, kinds, fileClass);
    }
    bool ChooseProgram(CString& path, const CString& title, CWnd* parent) override {
        return fileOpenProgram(parent, path, title);
    }
    bool ChooseSaveFile(CFileNameSpec& file, unsigned kinds, CWnd* parent, unsigned fileClass) override {
        return fileSaveFile(parent, file, kinds, fileClass);
    }
    bool ChooseOpenFiles(CStringArray& files, unsigned kinds, CWnd* parent, unsigned fileClass) override {
        // The function gives a number of files; zero means that nothing was chosen.
        return fileOpenFiles(parent, files, kinds, fileClass) > 0;
    }
    bool ChooseAmongFiles(CStringArray& chosen, const CStringArray& files, const CString& preselected) override {
        return fileMultipleFilesDialog(chosen, files, preselected);
    }
} g_interface;

// Inits not yet closed. Work is done only on the way from 0 to 1 and back.
int g_users = 0;
// Held from the first init to the last close, which puts it back in force.
PromptHook g_hookBefore;

/// Other threads never wait for a window.
int Ask(const Prompt& prompt) {
    // Qt allows widgets on the application's thread alone, and even there a thread marked silent
    // gets no window. Otherwise the prompt goes to stderr as "caption: text", and its default
    // answer is returned at once.
    if (QThread::currentThread() == qApp->thread() && !IsSilentThread()) return ShowMessageWindow(prompt);
    const CString line = (prompt.caption.IsEmpty() ? CString() : prompt.caption + L": ") + prompt.text + L"\n";
    std::fputs(ToTerminalText(line).c_str(), stderr);
    return GetDefaultAnswer(prompt.type);
}

}

void InitZorToolsUi() {
    if (g_users++ > 0) return;
    // The foundation starts first and is closed last, so it is there for as long as the windows
    // are attached to it.
    InitZorTools();
    InstallQtTranslations();
    SetUserInterface(&g_interface);
    g_hookBefore = SetPromptHook(Ask);
}

void CloseZorToolsUi() {
    // A close without an init is ignored. After two inits the first close goes from 2 to 1 and
    // returns, and the second takes everything down.
    if (g_users == 0 || --g_users > 0) return;
    SetPromptHook(std::move(g_hookBefore));
    SetUserInterface(nullptr);
    // Drops the registered dialogs, with whatever their functions have captured, before the
    // foundation goes.
    g_interface = {};
    CloseZorTools();
}

void RegisterOptionsDialog(unsigned dialogId, OptionsDialog dialog) {
    g_interface.optionsDialogs[dialogId] = std::move(dialog);
}

// A null pointer brings CNotifyDlg back.
void RegisterNoticeDialog(NoticeDialog dialog) { g_interface.noticeDialog = dialog; }
