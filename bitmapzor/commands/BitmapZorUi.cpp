#include "bitmapzor/commands/BitmapZorUi.h"

#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/docframe/NotifyDlg2.h"
#include "bitmapzor/dialogs/files/ImageFileDialogs.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/ZorToolsUi.h"

namespace {

struct Category {
    uint32_t code;
    unsigned textId;
};

constexpr unsigned kGroupText = 7231, kFiltersText = 7253;
constexpr Category kCategories[] = {{"EDIT"_4cc, 7333}, {"FILE"_4cc, 7161}, {"VIEW"_4cc, 7184}, {"MODI"_4cc, 7333}};
constexpr Category kFilterCategories[] = {{"COLO"_4cc, 7332}, {"FGEO"_4cc, 7257}, {"FTSP"_4cc, 7368},
                                          {"FTCL"_4cc, 7240}, {"FTNS"_4cc, 7336}, {"FTSH"_4cc, 7367}};

int starts = 0;

}

void InitBitmapZorUi(unsigned flags) {
    if (++starts > 1) return;
    RegisterImageFileDialogs();
    RegisterNoticeDialog(CNotifyDlg2::ShowDialog);
    if (flags & BITMAPZORUI_NO_COMMANDS) return;
    CCommandMgr::RegisterGroupName("BITM"_4cc, kGroupText);
    for (const auto& [code, textId] : kCategories) CCommandMgr::RegisterCategoryName(code, textId);
    for (const auto& [code, textId] : kFilterCategories)
        CCommandMgr::RegisterCategoryName(code, LoadStringW(kFiltersText) + L' ' + LoadStringW(textId));
}

void CloseBitmapZorUi(unsigned flags) {
    if (starts == 0 || --starts > 0) return;
    RegisterNoticeDialog(nullptr);
    if (!(flags & BITMAPZORUI_NO_COMMANDS)) CCommandMgr::CloseBitmapCache();
}
