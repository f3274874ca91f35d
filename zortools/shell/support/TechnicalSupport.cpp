/*
 * Asks the user step by step for a bug report, a request or a suggestion and mails the result.
 * BuildPages() makes all pages at once; the choice on the first one decides through nextId() which
 * branch is walked, and the branches meet again at kEnd. There Compose() gathers the answers
 * straight from the controls, which are the only place where they are kept, and finishing the
 * wizard sends them.
 */
#include "zortools/shell/support/TechnicalSupport.h"

#include "platform/ui/Controls.h"
#include "platform/ui/DialogBuilder.h"
#include "platform/ui/QtText.h"
#include "platform/ui/Windows.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"
#include "zortools/shell/support/Mail.h"
#include "zortools/shell/support/Services.h"
#include "zortools/shell/support/Texts.h"
#include "zortools/ui/controls/FileDialogs.h"

#include <QListWidget>
#include <QPlainTextEdit>

namespace {

// Puts a list under its question. The choices come as one text that is split at "|"; three of them
// give List() a size of 4, one more than there are items.
QListWidget* AddChoice(CDialogBuilder& b, unsigned id, unsigned question, unsigned choices) {
    const QStringList items = ToQString(LoadStringW(choices)).split('|');
    QListWidget* list = nullptr;
    b.Row().Paragraph(question);
    b.Row().List(id, int(items.size()) + 1).Name(question).MinSize(64).As(list);
    list->addItems(items);
    return list;
}

void AddText(CDialogBuilder& b, unsigned id, unsigned question) {
    b.Row().Paragraph(question);
    b.Row().MultiLineEdit(id, 8).Name(question);
}

}

void CSupportPage::WatchControls() {
    // completeChanged makes the wizard ask isComplete() again; without it the Next button would
    // not follow what the user chooses or types.
    for (const QListWidget* list : findChildren<QListWidget*>())
        connect(list, &QListWidget::itemSelectionChanged, this, &QWizardPage::completeChanged);
    if (const auto* edit = findChild<QPlainTextEdit*>())
        connect(edit, &QPlainTextEdit::textChanged, this, &QWizardPage::completeChanged);
}

bool CSupportPage::isComplete() const {
    for (const QListWidget* list : findChildren<QListWidget*>())
        if (list->selectedItems().isEmpty()) return false;
    const auto* edit = findChild<QPlainTextEdit*>();
    return !m_isTextNeeded || !edit || !edit->document()->isEmpty();
}

CTechnicalSupport::CTechnicalSupport(CWnd* parent) : QWizard(parent) {
    setWindowTitle(ToQString(LoadStringW(TEXT_TECHNICAL_SUPPORT)));
    setWizardStyle(ClassicStyle);
    setOption(NoBackButtonOnStartPage);
    BuildPages();
}

void CTechnicalSupport::BuildPages() {
    const auto add = [this](Page id, unsigned title, const std::function<void(CDialogBuilder&)>& build) {
        // Only the steps to reproduce a bug may stay empty.
        auto* page = new CSupportPage(id != kBug3);
        page->setTitle(ToQString(LoadStringW(title)));
        {
            // The builder's scope ends before WatchControls(), which can connect only the controls
            // that exist by then.
            CDialogBuilder builder(*page);
            build(builder);
        }
        page->WatchControls();
        // From here on the wizard owns the page.
        setPage(id, page);
    };
    using B = CDialogBuilder&;
    add(kBegin, TEXT_TECHNICAL_SUPPORT, [](B b) {
        b.Row().Paragraph(TEXT_SUPPORT_WELCOME);
        AddChoice(b, kKind, TEXT_SUPPORT_KIND, TEXT_SUPPORT_KINDS);
    });
    add(kBug1, TEXT_BUG_REPORT, [](B b) {
        AddChoice(b, kImportance, TEXT_BUG_IMPORTANCE, TEXT_BUG_IMPORTANCES);
        AddChoice(b, kFrequency, TEXT_BUG_FREQUENCY, TEXT_BUG_FREQUENCIES);
    });
    add(kBug2, TEXT_BUG_REPORT, [](B b) { AddText(b, kBugDescription, TEXT_BUG_DESCRIBE); });
    add(kBug3, TEXT_BUG_REPORT, [](B b) { AddText(b, kSteps, TEXT_BUG_STEPS); });
    add(kBug4, TEXT_BUG_REPORT, [this](B b) {
        b.Row().Paragraph(TEXT_BUG_FILE);
        b.Row().Edit(kFile).ReadOnly().Name(TEXT_SELECT_ATTACHMENT);
        b.Button(kBrowse, TEXT_BUG_BROWSE, [this] { Browse(); });
        b.Row().Paragraph(TEXT_BUG_FILE_USE);
    });
    add(kInfo1, TEXT_INFORMATION_REQUEST,
        [](B b) { AddChoice(b, kInformationKind, TEXT_INFORMATION_KIND, TEXT_INFORMATION_KINDS); });
    add(kInfo2, TEXT_INFORMATION_REQUEST, [](B b) { AddText(b, kRequest, TEXT_INFORMATION_EXPLAIN); });
    // This list may be sorted because GetText() reads the words of the choice. The list of kinds
    // must keep its order, since GetKind() reads the row.
    add(kSuggest1, TEXT_SUGGESTION,
        [](B b) { AddChoice(b, kSubject, TEXT_SUGGESTION_SUBJECT, TEXT_SUGGESTION_SUBJECTS)->sortItems(); });
    add(kSuggest2, TEXT_SUGGESTION, [](B b) { AddText(b, kSuggestion, TEXT_SUGGESTION_EXPLAIN); });
    add(kEnd, TEXT_TECHNICAL_SUPPORT, [](B b) {
        AddText(b, kComposed, TEXT_SUPPORT_THANKS);
        b.ReadOnly().Row().Paragraph(TEXT_SUPPORT_FINISH);
    });
}

int CTechnicalSupport::DoModal() { return RunModal(*this) == Accepted ? IDOK : IDCANCEL; }

void CTechnicalSupport::Browse() {
    const CString file = AskForFileToOpen(this, LoadStringW(TEXT_SELECT_ATTACHMENT));
    // After a cancel, a file chosen earlier stays.
    if (!file.IsEmpty()) SetControlText(FindControl(page(kBug4), kFile), file);
}

// The row is used as a `Kind`: 0 is a bug, 1 a request, 2 an idea. Without a current row it is -1,
// which nextId() and Compose() treat like a bug.
int CTechnicalSupport::GetKind() const { return FindControl<QListWidget>(page(kBegin), kKind)->currentRow(); }

CString CTechnicalSupport::GetText(Page id, Control control) const {
    const auto* list = FindControl<QListWidget>(page(id), control);
    if (!list) return GetControlText(FindControl(page(id), control));
    return list->currentItem() ? CString(FromQString(list->currentItem()->text())) : CString();
}

// The default relies on the order of `Page`: kBug1 leads to kBug2, and kSuggest2 to kEnd, which
// follows it directly. kBug4 and kInfo2 are followed by the first page of another branch, so they
// name kEnd themselves.
int CTechnicalSupport::nextId() const {
    switch (currentId()) {
    case kBegin: return GetKind() == kInformation ? kInfo1 : GetKind() == kIdea ? kSuggest1 : kBug1;
    case kBug4:
    case kInfo2: return kEnd;
    case kEnd: return -1;
    default: return currentId() + 1;
    }
}

CString CTechnicalSupport::Compose() const {
    const CString head = GetProductInformationText(FormatString(TEXT_RELEASE, GetProductVersionText()));
    // The headings passed as `kind` are fixed English words, while the chosen answers appear in
    // the language of the lists.
    const auto compose = [&](const wchar_t* kind, const CString& about, const CString& text) {
        return FormatString(L"%s%s\r\n%s\r\n%s\r\n\r\n%s\r\n", head, kind, CString(L'-', 42), about, text);
    };
    if (GetKind() == kInformation)
        return compose(L"Information request", GetText(kInfo1, kInformationKind), GetText(kInfo2, kRequest));
    if (GetKind() == kIdea)
        return compose(L"Suggestion", GetText(kSuggest1, kSubject), GetText(kSuggest2, kSuggestion));
    CString text = compose(L"Bug information", GetText(kBug1, kImportance) + L"\r\n" + GetText(kBug1, kFrequency),
                           GetText(kBug2, kBugDescription));
    // Steps and file are optional; an empty one adds no blank lines.
    for (const CString& block : {GetText(kBug3, kSteps), GetText(kBug4, kFile)})
        if (!block.IsEmpty()) text += L"\r\n" + block + L"\r\n";
    return text;
}

void CTechnicalSupport::initializePage(int id) {
    // Composed anew whenever the wizard moves on to this page, so that answers changed after going
    // back are taken in.
    if (id == kEnd) SetControlText(FindControl(page(kEnd), kComposed), Compose());
}

bool CTechnicalSupport::validateCurrentPage() {
    if (currentId() != kEnd) return currentPage()->isComplete();
    const std::tm today = CTime::GetCurrentTime().GetLocalTm();
    // tm_year counts from 1900 and tm_mon from 0: 109, 2 and 5 give "09/03/05", in the order year,
    // month, day.
    const CString subject = FormatString(L"%02d/%02d/%02d - %s", today.tm_year % 100, today.tm_mon + 1, today.tm_mday,
                                         GetText(kBegin, kKind));
    const CStringArray to{GetServiceSetting(kMailAddressSetting)}, file{GetText(kBug4, kFile)};
    // The kind is asked again, since a file may have been chosen before the user went back and
    // switched to another kind. A result of 0 keeps the wizard open, after SendMail() has told
    // why.
    return SendMail(Compose(), subject, {}, &to, GetKind() == kBug && !file[0].IsEmpty() ? &file : nullptr, false);
}

void ShowTechnicalSupport(CWnd* parent) {
    // The page is tried only without a mail program. When it cannot be opened either, the wizard
    // still comes up, and its composed text can be read there.
    if (CanSendMail() || !WWWTechnicalSupport()) CTechnicalSupport(parent).DoModal();
}
