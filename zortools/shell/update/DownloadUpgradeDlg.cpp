#include "zortools/shell/update/DownloadUpgradeDlg.h"

#include "platform/ui/PostCall.h"
#include "platform/ui/Windows.h"
#include "zortools/foundation/text/Markup.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/update/Https.h"
#include "zortools/shell/update/Texts.h"
#include "zortools/ui/controls/CustomStatic.h"

#include <QDesktopServices>
#include <QProgressDialog>
#include <QTimer>

CNewsBrowser::CNewsBrowser(const CString& address)
    : m_loader([this, address](const CCustomThread& thread) {
          const std::optional<std::string> page = HttpsGetText(address, thread);
          PostCall(this, [this, page] {
              page ? setHtml(QString::fromStdString(*page)) : setPlainText(ToQString(LoadStringW(TEXT_NO_NEWS)));
          });
      }) {
    setOpenLinks(false);
    connect(this, &QTextBrowser::anchorClicked, [base = QUrl(ToQString(address))](const QUrl& link) {
        if (const QUrl target = base.resolved(link); target.scheme() == "https") QDesktopServices::openUrl(target);
    });
}

QVariant CNewsBrowser::loadResource(int, const QUrl&) {
    QImage nothing(1, 1, QImage::Format_ARGB32); // without a picture, Qt would look for the file itself
    nothing.fill(Qt::transparent);
    return nothing;
}

void CDownloadUpgradeDlg::BuildDialog(CDialogBuilder& b) {
    auto* question = new CCustomStatic(FormatString(TEXT_DOWNLOAD_QUESTION, EscapeMarkup(m_name)));
    b.Title(FormatString(TEXT_UPDATE_TO, m_name));
    b.Row().Add(kNews, new CNewsBrowser(m_news)).Name(TEXT_NEWS).MinSize(70, 18).Grow().Tall();
    b.Row().Add(kQuestion, question).Grow();
    b.Ok(TEXT_DOWNLOAD_SILENTLY).Bold().Cancel(TEXT_DO_NOT_UPDATE);
}

bool WaitForService(CWnd* parent, const std::function<bool()>& hasAnswered) {
    QProgressDialog window(parent);
    window.setLabelText(ToQString(LoadStringW(TEXT_ASKING_SERVICE)));
    window.setRange(0, 0);
    QTimer watch;
    watch.callOnTimeout([&] {
        if (hasAnswered()) window.accept();
    });
    watch.start(50);
    return RunModal(window) == QDialog::Accepted;
}
