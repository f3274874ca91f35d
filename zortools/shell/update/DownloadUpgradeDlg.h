#pragma once

#include "zortools/foundation/threads/CustomThread.h"
#include "zortools/ui/dialogs/ZorDialog.h"

#include <QTextBrowser>

/// Shows a page from the network: only its text, and no file of this computer that it names.
class CNewsBrowser : public QTextBrowser {
    Q_OBJECT
public:
    explicit CNewsBrowser(const CString& address);

protected:
    QVariant loadResource(int, const QUrl&) override;

private:
    CCustomThread m_loader;
};

/// Shows the news of an upgrade and asks whether to download it.
class CDownloadUpgradeDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kQuestion = 30, kNews = 5073 };

    CDownloadUpgradeDlg(const CString& name, const CString& news, CWnd* parent = nullptr)
        : CZorDialog(nullptr, parent), m_name(name), m_news(news) {}

protected:
    void BuildDialog(CDialogBuilder& b) override;

private:
    CString m_name, m_news;
};

/// Shows that the service is being asked, until it has answered; false when the user gives up.
bool WaitForService(CWnd* parent, const std::function<bool()>& hasAnswered);
