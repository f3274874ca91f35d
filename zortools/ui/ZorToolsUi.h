#pragma once

#include "platform/core/Prompt.h"
#include "platform/core/Wnd.h"

#include <functional>

class CCustomData;

/// Starts the window library, and the foundation below it, on the thread of the `QApplication`: from now on prompts
/// and the requests of `CUserInterface` open windows, and Qt's own texts are in our language. Calls nest; each is
/// ended by `CloseZorToolsUi`.
void InitZorToolsUi();
void CloseZorToolsUi();

/// Both calls, for a scope.
struct CZorToolsUiScope {
    CZorToolsUiScope() { InitZorToolsUi(); }
    ~CZorToolsUiScope() { CloseZorToolsUi(); }
    CZorToolsUiScope(const CZorToolsUiScope&) = delete;
    CZorToolsUiScope& operator=(const CZorToolsUiScope&) = delete;
};

/// Runs a dialog over the options; false when the user cancels.
using OptionsDialog = std::function<bool(CCustomData& options, CWnd* parent)>;
/// Names the dialog that `CUserInterface::ShowOptionsDialog` opens for a number, until the last close; an empty one
/// takes it back. Options without a dialog are accepted unchanged.
void RegisterOptionsDialog(unsigned dialogId, OptionsDialog dialog);
/// For a `CZorDialog` that is made from a record and a parent.
template <class Dialog> void RegisterOptionsDialog(unsigned dialogId) {
    RegisterOptionsDialog(
        dialogId, [](CCustomData& options, CWnd* parent) { return Dialog(&options, parent).DoModal() == IDOK; });
}

using NoticeDialog = int (*)(unsigned flags, unsigned noticeId, const CString& title, const CString& text,
                             const CString& okText, const CString& cancelText);
/// What `CUserInterface::ShowNotice` opens in place of `CNotifyDlg::ShowDialog`, until the last close.
void RegisterNoticeDialog(NoticeDialog dialog);
