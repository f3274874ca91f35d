#pragma once

#include "platform/core/Text.h"
#include "platform/core/Wnd.h"

#include <QWizard>

/// A page that can be left forwards when each of its lists has a choice, and its text is not empty unless it may be.
class CSupportPage : public QWizardPage {
    Q_OBJECT
public:
    explicit CSupportPage(bool isTextNeeded) : m_isTextNeeded(isTextNeeded) {}

    /// When its controls are made.
    void WatchControls();
    bool isComplete() const override;

private:
    bool m_isTextNeeded;
};

/// The wizard that composes a bug report, a request or a suggestion, and hands it to the mail program. When that
/// fails, it stays open with the text.
class CTechnicalSupport : public QWizard {
    Q_OBJECT
public:
    enum Page { kBegin, kBug1, kBug2, kBug3, kBug4, kInfo1, kInfo2, kSuggest1, kSuggest2, kEnd };
    enum Control : unsigned {
        kBrowse = 5013,
        kBugDescription,
        kFrequency,
        kImportance,
        kSteps,
        kFile = 5035,
        kKind = 5039,
        kComposed = 5063,
        kRequest,
        kSuggestion = 5074,
        kSubject,
        kInformationKind = 5077,
    };

    explicit CTechnicalSupport(CWnd* parent = nullptr);
    int DoModal();

    int nextId() const override;
    bool validateCurrentPage() override;

protected:
    void initializePage(int id) override;

private:
    enum Kind { kBug, kInformation, kIdea };

    void BuildPages();
    void Browse();
    int GetKind() const;
    /// Of an edit, or the choice of a list.
    CString GetText(Page page, Control control) const;
    CString Compose() const;
};

/// The support command: the wizard, or the support page where there is one and no mail program.
void ShowTechnicalSupport(CWnd* parent);
