/*
 * Lets the user choose what is done to a scene before it is saved. The sheet has one page, which
 * copies the flags of the options, adds the forced ones, builds its boxes from a table and moves
 * values between boxes and flags. The borrowed options stay untouched until OK, when the page
 * writes its flags and folder into them.
 */
#include "3dzor/viewer/export/3DExportSheet.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/3DParser.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/viewer/export/Texts.h"
#include "zortools/foundation/io/FileIo.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/FileDialogs.h"

#include <bit>

namespace {

constexpr unsigned kFaceFlags = EXPORT_TRIANGULATE | EXPORT_QUADRANGULATE;
// The index is the entry chosen in the combo box, so the order must match that of its texts.
constexpr unsigned kFaceChoices[] = {0, EXPORT_TRIANGULATE, EXPORT_QUADRANGULATE};
/// An update leaves the file's objects, materials and texture names as they are.
constexpr unsigned kNotInUpdates = kExportsOfNewFiles | EXPORT_KEEP_MATERIALS | EXPORT_MOVE_TEXTURES;

/// A check box, or without a flag the caption of a section.
struct CChoice {
    unsigned text, flag = 0;
};
constexpr CChoice kChoices[] = {
    {TEXT_EXPORT_OBJECTS},
    {TEXT_GLOBAL_COORDINATES, EXPORT_GLOBAL_COORDINATES},
    {TEXT_CONCATENATE, EXPORT_CONCATENATE},
    {TEXT_REMOVE_GROUPS, EXPORT_REMOVE_GROUPS},
    {TEXT_REMOVE_CURVES, EXPORT_REMOVE_CURVES},
    {TEXT_SUBDIVIDE_PATCHES, EXPORT_SUBDIVIDE_PATCHES},
    {TEXT_EXPORT_HIDDEN, EXPORT_HIDDEN_OBJECTS},
    {TEXT_EXPORT_SURFACES},
    {TEXT_REMOVE_UV, EXPORT_REMOVE_UV},
    {TEXT_REMOVE_COLORS, EXPORT_REMOVE_VERTEX_COLORS},
    {TEXT_REMOVE_NORMALS, EXPORT_REMOVE_NORMALS},
    {TEXT_GENERATE_UV, EXPORT_GENERATE_UV},
    {TEXT_KEEP_MATERIALS, EXPORT_KEEP_MATERIALS},
    {TEXT_MOVE_TEXTURES, EXPORT_MOVE_TEXTURES},
};

// The flag must be a single bit: 0x10 has four zeros below it and gets control 103 + 4 = 107.
unsigned GetCheckId(unsigned flag) { return C3DExportPage::kFirstFlag + unsigned(std::countr_zero(flag)); }

unsigned GetImposedFlags(const CSceneExportOptions& options) {
    unsigned flags;
    options.GetData().GetUInt(kImposedExportFlags, flags, 0);
    return flags;
}

/// A silent manager shows the sheet only to fill a record for later saves.
bool FillsRecord(C3DParser* parser) { return parser && parser->GetIoMgr().IsSilentMode(); }

/// A record does not keep every flag, and whoever saves by it leaves out what is hidden if the file would show that.
unsigned GetIdleFlags(C3DParser* parser, const CSceneExportOptions& options) {
    if (!FillsRecord(parser)) return 0;
    // A round trip finds out what a record keeps: all flags are saved and read back over none, and
    // those that do not return are idle.
    CSceneExportOptions all(~0u), kept(0);
    kept.InitFromData(all.SaveToData());
    return ~kept.m_flags | (options.ShowsHidden() ? EXPORT_HIDDEN_OBJECTS : 0u);
}

}

// The initialisers build on each other, so the forced flags must stay declared before the locked
// ones. A flag in `lockedFlags` loses its tick even if it is imposed, but not if the options force
// it. An update locks further boxes without changing their ticks.
C3DExportPage::C3DExportPage(const CSceneExportOptions& options, unsigned lockedFlags, bool offersReport,
                             bool showsReport)
    : m_forcedFlags(options.m_forcedFlags | (GetImposedFlags(options) & ~lockedFlags)),
      m_lockedFlags(lockedFlags | options.m_lockedFlags | m_forcedFlags |
                    ((options.m_flags | m_forcedFlags) & EXPORT_UPDATE ? kNotInUpdates : 0)),
      m_flags((options.m_flags & ~lockedFlags) | m_forcedFlags), m_areTexturesBeside(options.m_texturesBesideFile),
      m_offersReport(offersReport), m_textureFolder(options.m_textureFolder), m_showsReport(showsReport) {}

void C3DExportPage::BuildDialog(CDialogBuilder& b) {
    b.Title(TEXT_EXPORT_PAGE);
    // One locked face flag disables the whole combo box, since its entries exclude each other.
    b.Row(TEXT_EXPORT_FACES).Combo(kFaces, TEXT_EXPORT_FACE_CHOICES).Disabled(m_lockedFlags & kFaceFlags);
    for (const auto& [text, flag] : kChoices)
        if (flag)
            b.Row().Check(GetCheckId(flag), text).Disabled(m_lockedFlags & flag);
        else
            b.Section(0, text);
    b.Row(TEXT_TEXTURE_FOLDER).Indent().Edit(kTextureFolder);
    b.EndSection();
    if (m_offersReport) b.Row().Check(kReport, TEXT_SHOW_REPORT);
}

void C3DExportPage::ExchangeData() {
    int faces = m_flags & EXPORT_TRIANGULATE ? 1 : m_flags & EXPORT_QUADRANGULATE ? 2 : 0;
    ExchangeInt(kFaces, faces);
    // Both face bits are cleared before the chosen one is set; forced flags are put back last so
    // that no choice can remove them.
    m_flags = (m_flags & ~kFaceFlags) | kFaceChoices[faces] | m_forcedFlags;
    for (const auto& [text, flag] : kChoices) {
        bool isSet = m_flags & flag;
        // A caption has flag 0 and no control, so it must not reach the exchange.
        if (flag && ExchangeBool(GetCheckId(flag), isSet)) m_flags = isSet ? m_flags | flag : m_flags & ~flag;
    }
    ExchangeString(kTextureFolder, m_textureFolder);
    // Comes after the loop, so it goes by the box for copying textures as it stands now.
    EnableControl(kTextureFolder, m_flags & EXPORT_MOVE_TEXTURES && !m_areTexturesBeside);
    if (m_offersReport) ExchangeBool(kReport, m_showsReport);
}

void C3DExportPage::WriteTo(CSceneExportOptions& options) const {
    const unsigned imposed = GetImposedFlags(options);
    // Imposed bits return to what the options held. With options 1, imposed 4 and page flags 5,
    // the result is 1, not 5.
    options.m_flags = (m_flags & ~imposed) | (options.m_flags & imposed);
    options.m_textureFolder = ExpandHome(m_textureFolder);
}

C3DExportSheet::C3DExportSheet(C3DParser* parser, CSceneExportOptions* options, uint16_t preferenceFlags,
                               const CString& extension, CWnd* parent)
    : CCustomPropertySheet(FormatString(TEXT_SAVING_SETTINGS, extension), parent), m_options(*options),
      m_page(*options, GetIdleFlags(parser, *options), !FillsRecord(parser), preferenceFlags & FILE_PARSER_SHOW_LOG) {
    AddPage(&m_page);
    RemoveApplyButton();
}

uint16_t C3DExportSheet::GetPreferenceFlags() const {
    return m_page.ShowsReport() ? uint16_t(FILE_PARSER_SHOW_LOG) : 0;
}

bool C3DExportSheet::OnApplyOrOK(bool) {
    m_page.WriteTo(m_options);
    return true;
}
