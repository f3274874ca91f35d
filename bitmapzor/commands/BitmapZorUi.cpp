/*
 * Starts and stops the windows of the image library behind a counter of starts. Only the first
 * start registers the dialogs and the names of commands, and only the matching last close takes
 * the notice dialog back and closes the picture cache.
 */
#include "bitmapzor/commands/BitmapZorUi.h"

#include "bitmapzor/commands/Texts.h"
#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/docframe/NotifyDlg2.h"
#include "bitmapzor/dialogs/files/ImageFileDialogs.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/ZorToolsUi.h"

using namespace CommandText;

namespace {

struct Category {
    uint32_t code;
    unsigned textId;
};

constexpr Category kCategories[] = {
    {"EDIT"_4cc, kModify}, {"FILE"_4cc, kFile}, {"VIEW"_4cc, kView}, {"MODI"_4cc, kModify}};
constexpr Category kFilterCategories[] = {{"COLO"_4cc, kModes},  {"FGEO"_4cc, kGeometry}, {"FTSP"_4cc, kEffects},
                                          {"FTCL"_4cc, kColors}, {"FTNS"_4cc, kNoise},    {"FTSH"_4cc, kBlur}};

int starts = 0;

}

void InitBitmapZorUi(unsigned flags) {
    // The first call's flags decide; those of a nested start are not looked at.
    if (++starts > 1) return;
    RegisterImageFileDialogs();
    RegisterNoticeDialog(CNotifyDlg2::ShowDialog);
    if (flags & BITMAPZORUI_NO_COMMANDS) return;
    CCommandMgr::RegisterGroupName("BITM"_4cc, kImageCommands);
    for (const auto& [code, textId] : kCategories) CCommandMgr::RegisterCategoryName(code, textId);
    // The name joins two texts, as in "&Filters &Geometry".
    for (const auto& [code, textId] : kFilterCategories)
        CCommandMgr::RegisterCategoryName(code, LoadStringW(kFilters) + L' ' + LoadStringW(textId));
}

void CloseBitmapZorUi(unsigned flags) {
    // A close without a start is ignored, so the counter never goes below zero.
    if (starts == 0 || --starts > 0) return;
    RegisterNoticeDialog(nullptr);
    if (!(flags & BITMAPZORUI_NO_COMMANDS)) CCommandMgr::CloseBitmapCache();
}
