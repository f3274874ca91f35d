/*
 * Takes a written crash report from the question to the user up to the mail program. Offer()
 * drives it: a dialog collects address and description, MakeBody() and MailReport() turn them into
 * a message with the zip attached. When that is not taken, the description goes into the zip,
 * SaveReport() may move it, and a notice says where it lies. These steps share m_report, whose zip
 * path changes with a move.
 */
#include "zortools/shell/support/CrashSender.h"

#include "platform/core/SafeFile.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/Zip.h"
#include "zortools/foundation/text/Markup.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/shell/support/CrashDlg.h"
#include "zortools/shell/support/Mail.h"
#include "zortools/shell/support/Services.h"
#include "zortools/shell/support/Texts.h"
#include "zortools/ui/controls/FileDialogs.h"
#include "zortools/ui/dialogs/NotifyDlg.h"

#include <cstdio>
#include <fstream>

namespace {

constexpr unsigned kNotMailedNotice = 3001;

// Copies in blocks of 64 KB: 150000 bytes go as 65536, 65536 and 18928. Commit() is reached only
// when no read or write has thrown.
bool CopyWhole(const CString& from, const CString& to) {
    try {
        CFile source(from, CFile::modeRead);
        CSafeFile target(to);
        std::vector<char> block(1 << 16);
        while (const size_t count = source.Read(block.data(), block.size())) target.Write(block.data(), count);
        target.Commit();
        return true;
    } catch (const CFileException&) {
        return false;
    }
}

}

bool CCrashSender::Offer(bool isFileReport) {
    CCrashDlg dialog(m_report);
    if (dialog.DoModal() != IDOK) return false;
    if (MailReport(dialog.GetAddress(), MakeBody(dialog.GetDescription(), isFileReport))) return true;

    // The description goes in before SaveReport() copies the zip, so that the saved copy holds it
    // too.
    if (!dialog.GetDescription().IsEmpty()) KeepInZip(dialog.GetDescription());
    if (isFileReport) SaveReport();
    // Comes after SaveReport(), so that the link names the new place when the zip has moved. Path
    // and name are escaped because the text is markup.
    CNotifyDlg::ShowDialog(
        NOTICE_WARNING, kNotMailedNotice, LoadStringW(TEXT_NOT_MAILED_TITLE),
        FormatString(TEXT_NOT_MAILED, EscapeMarkup(L"explore:" + m_report.zip), EscapeMarkup(GetRecipientName())));
    return false;
}

CString CCrashSender::MakeBody(const CString& description, bool isFileReport) const {
    const CString note = m_report.flags & CRASH_NO_POINTERS
                             ? L"No exceptions pointers. Report might be generated at startup.\r\n\r\n"
                             : L"";
    CString body = description.IsEmpty() ? description : description + L"\r\n";
    if (!isFileReport) return body + note;
    body += GetProductInformationText(GetProductVersionText());
    if (!m_report.extraFiles.IsEmpty()) body += note + L"File(s):";
    for (const CString& file : m_report.extraFiles) body += L"\r\n" + file;
    return body;
}

void CCrashSender::KeepInZip(const CString& text) const {
    try {
        const CString file = fileCreateTmpName(L"Description.txt");
        // The stream is a temporary that closes at the end of this statement, so the text is
        // written out before the zip takes the file.
        std::ofstream(ToUtf8(file)) << ToUtf8(text) << '\n';
        CZip zip;
        zip.Open(m_report.zip, CZip::OPEN);
        zip.AddNewFile(file, L"Description.txt");
        zip.Close();
    } catch (const CFileException&) { // the zip is as it was, and still worth sending
    }
}

CString CCrashSender::GetRecipient() const {
    return m_report.mailTo.IsEmpty() ? GetServiceSetting(kMailAddressSetting) : m_report.mailTo;
}

CString CCrashSender::GetRecipientName() const {
    return GetRecipient().IsEmpty() ? LoadStringW(TEXT_OUR_SUPPORT) : GetRecipient();
}

int CCrashSender::MailReport(const CString& from, const CString& body) const {
    const CStringArray to{GetRecipient()}, attachments{m_report.zip};
    const CString usual = FormatString(TEXT_CRASH_SUBJECT, fileStripPath(m_report.program), GetProductVersionText());
    return SendMail(body, m_report.subject.IsEmpty() ? usual : m_report.subject, from, &to, &attachments, true);
}

int CCrashSender::SaveReport() {
    const CString name =
        FormatString(TEXT_SAVED_REPORT_NAME, fileStripPathAndExtension(m_report.zip), GetRecipientName());
    const CString target =
        AskForFileToSave(nullptr, {}, LoadStringW(TEXT_ZIP_FILES), L"zip", fileStripName(m_report.zip) + name);
    if (target.IsEmpty()) return 0;
    // The same file needs no copy; going on would end with the removal of the only one.
    if (fileIsSameFile(target, m_report.zip)) return 1;
    if (!CopyWhole(m_report.zip, target)) {
        WarningBox({}, FormatString(TEXT_REPORT_NOT_SAVED, target));
        return 0;
    }
    // exchange() points the report to the copy and returns the old path, which is then removed. A
    // removal that fails is ignored, as the copy is complete.
    std::remove(ToUtf8(std::exchange(m_report.zip, target)).c_str());
    return 1;
}
