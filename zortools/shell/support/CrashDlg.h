#pragma once

#include "zortools/shell/crash/CrashReport.h"
#include "zortools/ui/dialogs/ZorDialog.h"

/// Tells of a crash and asks whether to mail its report; `IDOK` says yes. The report is borrowed.
class CCrashDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned {
        kConfidential = 41,
        kAnswer = 66,
        kThanks = 68,
        kDescription = 5023,
        kAddress,
        kHeader = 5027,
        kContentLink,
        kZipLink,
        kIcon = 5114,
        kExplore = 44004,
    };

    explicit CCrashDlg(const CCrashReport& report, CWnd* parent = nullptr);

    const CString& GetAddress() const { return m_address; }
    const CString& GetDescription() const { return m_description; }

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void ExchangeData() override;
    void OnCommand(unsigned ctrlId, unsigned notifyCode) override;

private:
    QWidget* MakeLink(unsigned id, unsigned text);

    const CCrashReport& m_report;
    CString m_address, m_description;
};

/// Lists the files of a report and shows how each begins.
class CCrashInfoDlg : public CZorDialog {
    Q_OBJECT
public:
    enum Control : unsigned { kDescription = 5023, kPreview = 5025, kList, kName = 5030 };

    explicit CCrashInfoDlg(std::vector<CReportFile> files, CWnd* parent = nullptr)
        : CZorDialog(nullptr, parent), m_files(std::move(files)) {}
    void reject() override { accept(); }

protected:
    void BuildDialog(CDialogBuilder& b) override;
    void OnInitDialog() override;

private:
    void ShowFile(const CReportFile& file);

    std::vector<CReportFile> m_files;
};
