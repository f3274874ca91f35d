/*
 * Carries a batch from the host's options to its run. The constructor merges the host's record
 * with the wizard's proposals into one plan, which the three pages then edit by reference. Execute
 * is the way in: it calls Ask unless a flag forbids the wizard, writes accepted settings back and
 * hands the plan's options and sources to a monitor or to the list dialog.
 */
#include "engine/window/batch/BatchSheet.h"

#include "engine/window/batch/BatchListDlg.h"
#include "engine/window/batch/Texts.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/Pictures.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/Windows.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QBoxLayout>
#include <QScreen>

namespace {

/// Where earlier releases noted that the folder of the results was the proposed one.
constexpr uint32_t kProposedFolderKey = "PRFO"_4cc;

/// Lays a page out in an area that scrolls.
void MakeScroll(QWizardPage& page) {
    // Qt lets setLayout take a layout over from another widget. That leaves the page without one,
    // so it can receive the new layout that holds just the scroll area.
    auto* contents = new QWidget;
    contents->setLayout(page.layout());
    auto* layout = new QVBoxLayout(&page);
    layout->setContentsMargins({});
    layout->addWidget(MakeScrollArea(contents));
}

/// What the user chose last, and what the wizard proposes otherwise.
CBatchSettings GetRemembered(const CCustomData& record) {
    CBatchSettings proposal;
    proposal.withSubfolders = true;
    proposal.folder = LoadStringW(TEXT_RESULTS_FOLDER);
    // The record is laid over the proposals, so a proposal holds only where the user has left no
    // choice.
    CCustomData all = proposal.GetRecord();
    all.Copy(record, CCustomData::overwritePresent);
    CBatchSettings settings(all);
    CString proposed;
    // A folder equal to the noted proposal was not the user's own choice, so it follows the
    // present language: a noted "optimized" becomes "optimise" in French. A folder that differs
    // from the note stays.
    if (record.GetString(kProposedFolderKey, proposed) && settings.folder == proposed && !proposed.IsEmpty())
        settings.folder = proposal.folder;
    return settings;
}

}

CBatchSheet::CBatchSheet(const _BatchOmbrevaxOptions& options)
    : QWizard(options.parent), m_plan{options, GetRemembered(*options.settings)} {
    m_plan.options.files = GetSelectedFiles(options);
    m_plan.options.flags &= ~BATCH_WITH_ALBUM;
}

bool CBatchSheet::Ask() {
    setWindowTitle(Text(TEXT_BATCH_TITLE));
    setWizardStyle(ModernStyle);
    setOption(NoBackButtonOnStartPage);
    setButtonText(FinishButton, Text(TEXT_START));
    setPixmap(LogoPixmap, LoadPicture(PICTURE_BATCH).pixmap(fontMetrics().height() * 3));
    QWizardPage* const pages[] = {new CSourcesPage(m_plan), new CLevelsPage(m_plan), new CResultsPage(m_plan)};
    QSize largest(fontMetrics().height() * 46, 0);
    for (QWizardPage* page : pages) {
        addPage(page);
        largest = largest.expandedTo(page->sizeHint());
    }
    constexpr QSize kLinesAround(4, 9); // the margins; the title bar, the page's heading and the buttons
    const QSize room = screen()->availableSize() - fontMetrics().height() * kLinesAround;
    for (QWizardPage* page : pages) {
        // The test is the same for the three pages, so they scroll together or not at all. With
        // text 16 pixels high and 1280 x 720 available, the room is 1216 x 576.
        if (largest.boundedTo(room) != largest) MakeScroll(*page);
        page->setMinimumSize(largest.boundedTo(room)); // the buttons stay where they are
    }
    return RunModal(*this) == Accepted;
}

bool CBatchSheet::Execute() {
    _BatchOmbrevaxOptions& options = m_plan.options;
    CCustomData record = *options.settings;
    if (!(options.flags & BATCH_WITHOUT_WIZARD)) {
        if (!Ask()) return false;
        // The host keeps the folder as it was entered; the run gets the one that GetRunSettings
        // works out.
        options.settings->Copy(m_plan.settings.GetRecord(), CCustomData::overwritePresent);
        // Left in place, the old note could make a folder that the user has now confirmed pass for
        // a mere proposal next time.
        options.settings->RemoveCustom(kProposedFolderKey);
        record = m_plan.GetRunSettings().GetRecord();
        options.flags |= BATCH_MAY_REPLACE; // the last page has asked
    }
    options.settings = &record;
    // Without the wizard no page has searched, so the sources handed on are still empty.
    if (options.progress || options.flags & BATCH_WITHOUT_LIST)
        CBatchMonitor(options, std::move(m_plan.sources)).Run();
    else
        CBatchListDlg(options, std::move(m_plan.sources)).DoModal();
    return true;
}
