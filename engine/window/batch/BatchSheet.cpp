#include "engine/window/batch/BatchSheet.h"

#include "engine/reduction/batch/BatchRun.h"
#include "engine/window/batch/BatchListDlg.h"
#include "engine/window/batch/Texts.h"
#include "engine/window/common/Fields.h"
#include "engine/window/common/Pictures.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/Windows.h"

namespace {
constexpr uint32_t kProposedFolderKey = "PRFO"_4cc;
}

CBatchSheet::CBatchSheet(const _BatchOmbrevaxOptions& options)
    : QWizard(options.parent), m_plan{options, CBatchSettings(*options.settings)} {
    m_plan.options.files = CBatchRun::GetSelectedFiles(options);
    m_plan.options.flags &= ~BATCH_WITH_ALBUM;
    options.settings->GetString(kProposedFolderKey, m_plan.proposedFolder);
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
    for (QWizardPage* page : pages) page->setMinimumSize(largest); // so that the buttons stay where they are
    return RunModal(*this) == Accepted;
}

bool CBatchSheet::Execute() {
    const _BatchOmbrevaxOptions& options = m_plan.options;
    if (!(options.flags & BATCH_WITHOUT_WIZARD)) {
        if (!Ask()) return false;
        options.settings->Copy(m_plan.settings.GetRecord(), CCustomData::overwritePresent);
        options.settings->SetString(kProposedFolderKey, m_plan.proposedFolder);
    }
    if (options.progress || options.flags & BATCH_WITHOUT_LIST)
        CBatchMonitor(options).Run();
    else
        CBatchListDlg(options).DoModal();
    return true;
}
