/*
 * Fills a read-only edit with the given log and puts the focus on OK.
 */
#include "zortools/ui/dialogs/LogInfo.h"

#include "zortools/ui/dialogs/Texts.h"

void CLogInfo::BuildDialog(CDialogBuilder& b) {
    constexpr unsigned kLog = 5042;
    b.Title(kLogTitleText).MultiLineEdit(kLog).MinSize(80, 15).ReadOnly().Name(kLogTitleText).Ok();
    SetText(kLog, m_text);
    PostFocus(IDOK);
}
