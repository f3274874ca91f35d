/*
 * Ties the scene code of the 3D library to its windows through two hooks, one that shows the
 * export sheet before a save and one that renders thumbnails. A use count lets the first start
 * install them and the last close take them out again. The sheet begins with the flags of a stored
 * preferences record and writes them back at OK. Command groups and categories get their names by
 * text number, from a table in English and French.
 */
#include "3dzor/viewer/3DZorUi.h"

#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/exchange/DynExServerWindow.h"
#include "3dzor/scene/io/3DParser.h"
#include "3dzor/viewer/export/3DExportSheet.h"
#include "3dzor/viewer/view/Thumbnail.h"
#include "bitmapzor/commands/core/CommandMgr.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"

namespace {

constexpr TextEntry kTexts[] = {
    {9174, L"3D commands", L"Commandes 3D"},
    {9182, L"&File", L"&Fichier"},
    {9190, L"&Help", L"&Aide"},
    {9194, L"Light", L"Lumière"},
    {9215, L"Isometric Points of View", L"Points de vue isométriques"},
    {9216, L"Points of View", L"Points de vue"},
    {9223, L"Render", L"Rendu"},
    {9285, L"&Tools", L"&Outils"},
    {9308, L"&View", L"Affic&hage"},
};
const CTextTable g_texts(kTexts);

constexpr unsigned kGroupText = 9174;
constexpr std::pair<uint32_t, unsigned> kCategories[] = {{"TOOL"_4cc, 9285}, {"VIEW"_4cc, 9308}, {"LIGH"_4cc, 9194},
                                                         {"POVW"_4cc, 9216}, {"POV2"_4cc, 9215}, {"REND"_4cc, 9223},
                                                         {"FILE"_4cc, 9182}, {"HELP"_4cc, 9190}};

int g_useCount = 0;

/// Whether a report is wanted is remembered for all formats.
bool ShowExportSheet(C3DParser& parser, CSceneExportOptions& options) {
    CFileIo& io = parser.GetIoMgr();
    const CString preferencesFile = CFileIo::GetPreferencesFilePath();
    CCustomData preferences;
    preferences.LoadFromPrefs(preferencesFile, "3DIO"_4cc, "PREF"_4cc);
    unsigned flags;
    preferences.GetUInt("PREF"_4cc, flags, 0);

    C3DExportSheet sheet(&parser, &options, uint16_t(flags), fileGetMainExtension(io.GetClass()), io.GetParent());
    // Cancelling returns before the log flag and the record are touched, so only OK changes
    // either.
    if (sheet.DoModal() != IDOK) return false;
    io.SetFlag(FILE_PARSER_SHOW_LOG, sheet.GetPreferenceFlags() & FILE_PARSER_SHOW_LOG);
    preferences.SetUInt("PREF"_4cc, sheet.GetPreferenceFlags());
    preferences.SaveToPrefs(preferencesFile, "3DIO"_4cc, "PREF"_4cc);
    return true;
}

}

void Init3DZorUi(unsigned flags) {
    // The flags of the first start decide: a nested start returns here without looking at its own.
    if (g_useCount++ > 0) return;
    C3DParser::SetSaveOptionsDialog(ShowExportSheet);
    CDynExServerWindow::SetRenderHook(RenderThumbnail);
    if (flags & INIT_3DZOR_NO_COMMANDS) return;
    CCommandMgr::RegisterGroupName("3DCO"_4cc, kGroupText);
    for (const auto& [code, text] : kCategories) CCommandMgr::RegisterCategoryName(code, text);
}

void Close3DZorUi() {
    // A close without a start is ignored, so the count cannot fall below 0. After two starts, the
    // first close only takes it from 2 to 1 and the hooks stay.
    if (g_useCount == 0 || --g_useCount > 0) return;
    C3DParser::SetSaveOptionsDialog(nullptr);
    CDynExServerWindow::SetRenderHook(nullptr);
}
