/*
 * Hands a message to the desktop's mail program through the xdg-email command. SendMail() first
 * asks CanSendMail(), adds sender and file names to the body, and has MakeAddress() pack
 * recipients, subject and body into one mailto address. RunMailer() then starts the command with
 * that address as the last argument and waits a short time for its result.
 */
#include "zortools/shell/files/Gio.h" // before Qt's headers

#include "zortools/shell/support/Mail.h"

#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/shell/support/Texts.h"

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QThread>

namespace {

constexpr char kMailer[] = "xdg-email";
constexpr int kPatience = 5000; // milliseconds; what still runs then is the mail program itself

std::string Encode(const CString& text, const char* keep = "") {
    return QByteArray::fromStdString(ToUtf8(text)).toPercentEncoding(keep).toStdString();
}

/// Encoded here, since the mailer would take a "\" in a text for an escape.
std::string MakeAddress(CString body, const CString& subject, const CStringArray& to) {
    std::string address = "mailto:";
    // The comma is put only between recipients; without any, the address starts with
    // "mailto:?subject=".
    for (const CString& recipient : to)
        if (!recipient.IsEmpty()) address += (address.back() == ':' ? "" : ",") + Encode(recipient, "@");
    // Goes through a plain "\n" first, so that a "\r\n" already there does not turn into "\r\r\n".
    body.Replace(L"\r\n", L"\n");
    body.Replace(L"\n", L"\r\n");
    return address + "?subject=" + Encode(subject) + "&body=" + Encode(body);
}

bool RunMailer(const std::vector<std::string>& arguments) {
    std::vector<const char*> words{kMailer, "--utf8"};
    // The words point into `arguments`, and the list must end with a null.
    for (const std::string& argument : arguments) words.push_back(argument.c_str());
    words.push_back(nullptr);
    const GioPtr<GSubprocess> mailer(g_subprocess_newv(words.data(), G_SUBPROCESS_FLAGS_NONE, nullptr));
    if (!mailer) return false;
    const CExWaitCursor wait;
    // The identifier turns null once the process has ended. Until then events are handled, but
    // user input is held back, so no second click gets in.
    for (const QDeadlineTimer end(kPatience); g_subprocess_get_identifier(mailer.get()); QThread::msleep(10)) {
        if (end.hasExpired()) return true;
        QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    }
    return g_subprocess_get_successful(mailer.get());
}

}

bool CanSendMail() {
    PrepareContentTypes();
    // The command can be there without a program for mailto links, so both are asked for.
    return !TakeText(g_find_program_in_path(kMailer)).empty() &&
           GioPtr<GAppInfo>(g_app_info_get_default_for_uri_scheme("mailto"));
}

int SendMail(const CString& body, const CString& subject, const CString& from, const CStringArray* to,
             const CStringArray* attachments, bool silent) {
    const auto fail = [silent](unsigned text) {
        if (!silent) CMessageBox(text, MB_ICONWARNING);
        return 0;
    };
    if (!CanSendMail()) return fail(TEXT_NO_MAIL_PROGRAM);

    CString text = body;
    if (!from.IsEmpty()) text += L"\n" + FormatString(TEXT_REPLY_TO, from);
    std::vector<std::string> arguments;
    for (const CString& file : attachments ? *attachments : CStringArray()) {
        text += L"\n" + FormatString(TEXT_ATTACHMENT, file);
        arguments.insert(arguments.end(), {"--attach", ToUtf8(file)});
    }
    arguments.push_back(MakeAddress(text, subject, to ? *to : CStringArray()));
    return RunMailer(arguments) ? 1 : fail(TEXT_MAIL_FAILED);
}
