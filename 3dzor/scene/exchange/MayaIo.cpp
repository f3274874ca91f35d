/*
 * Reads and saves Maya files by passing scenes to and from a converter program over m_peer.
 * InitMayaLibrary finds or starts that program, Connect turns its failure into an error for the
 * user, and Send calls it again when the connection was lost. Read and Save add what the exchange
 * itself does not cover: names of materials, paths of textures and notes on what gets lost.
 * SetMayaPath stores another converter and ends the running one.
 */
#include "3dzor/scene/exchange/MayaIo.h"

#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/exchange/MayaProcess.h"
#include "3dzor/scene/exchange/Texts.h"
#include "3dzor/scene/io/TemporaryTextures.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/Markup.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/ThreadMarks.h"
#include "zortools/foundation/user/Notices.h"
#include "zortools/foundation/user/UserInterface.h"

#include <atomic>

namespace {

enum MayaNotice : unsigned { kMissing = 2004, kInvalid = 2005, kSelect = 2006 };

// Shared by all objects here and never set back, so after one failed question the user is not
// asked again while the program runs.
std::atomic<bool> g_mayAskForConverter = true;

void ShowNotice(MayaNotice notice, const CString& text) {
    GetUserInterface().ShowNotice(NOTICE_WARNING, notice, LoadStringW(TEXT_MAYA_SUPPORT), text);
}

/// The converter writes the names as they are, and they have to lead to the pictures from the new file too.
void NameTexturesFor(const CString& fileName, C3DScene& scene) {
    const auto absolute = [](const CString& path) { return fileMakeAbsolutePath(fileGetCurrentDirectory(), path); };
    for (const C3DMaterial* material : WalkMaterials(scene)) {
        CMaterialMap* const map = material->GetDiffuseMaps();
        const CString found = map ? map->GetBitmapPath(&scene) : CString(), folder = fileStripName(absolute(fileName));
        if (!found.IsEmpty()) map->SetFileName(GetLastingTexturePath(absolute(found), folder), folder);
    }
}

}

CMayaIo::CMayaIo(CFileIo& io) : CBridgeIo(io, kMayaClientClass, kMayaServerClass) {}

void CMayaIo::LoadDefaultOptions(CSceneImportOptions& options) {
    options.m_forcedFlags = IMPORT_CLEAN_GROUPS;
    options.m_defaultFlags = 0;
}

void CMayaIo::SaveDefaultOptions(CSceneExportOptions& options) {
    // Maya has Y up by default, while the scene has Z up.
    options.m_swap = SWAP_Z_UP_TO_Y_UP;
    options.m_forcedFlags =
        EXPORT_REMOVE_CURVES | EXPORT_SUBDIVIDE_PATCHES | EXPORT_GLOBAL_COORDINATES | EXPORT_UNIQUE_NAMES;
    options.m_defaultFlags = EXPORT_GENERATE_UV;
    options.m_keepsTextureTransforms = true;
    options.m_objectNameRule = options.m_materialNameRule = NAME_RULE_IDENTIFIER;
}

// A material "blinn1SG" gets "blinn1" as an extra name beside the full one. The name "SG" alone is
// left as it is, since nothing would remain. Null when the request brought no scene.
C3DScene* CMayaIo::Read(const CString& fileName, CSceneImportOptions& options) {
    C3DScene* const scene = RequestScene(fileName, options);
    if (!scene) return nullptr;
    // A material is called after its shading group, and that after its shader, with "SG" behind the name.
    for (C3DMaterial* material : WalkMaterials(*scene))
        if (const CString& name = material->GetName(); name.GetLength() > 2 && name.Right(2) == L"SG")
            material->SetExtras({0, {{{}, name.Left(name.GetLength() - 2), name}}}); // the name that users know
    return scene;
}

// Has the whole file converted just to list its companions, so it costs as much as a read. A
// failed read gives an empty list, as does a file without companions.
CStringArray CMayaIo::GetCompanionFiles(const CString& fileName) {
    CSceneImportOptions options;
    const CRef<C3DScene> scene(Read(fileName, options));
    return scene ? scene->GetCompanionFiles() : CStringArray();
}

// The scene must not be null, and its texture names are changed by the save.
bool CMayaIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) {
    NameTexturesFor(fileName, *scene);
    // The converter writes neither. Told here, they are part of the one sentence about this save.
    ReportOtherTextures(*scene, options);
    ReportLostTints(*scene, options);
    for (const auto& [node, object] : WalkNodes(*scene))
        if (node->GetCustomData().HasData(kMayaPlacement)) options.m_losses.Note(ELoss::OfOldFile, TEXT_PLACEMENTS);
    return HandOver(fileName, *scene, options);
}

// An empty path starts nothing and only looks for a converter that runs already. The old
// connection is replaced in either case, so after a failure m_peer is closed.
bool CMayaIo::ExecutePlugin(const CString& path) {
    m_peer = path.IsEmpty() ? CExchangeConnection::ToClass(kMayaClientClass) : StartMayaConverter(path);
    return bool(m_peer);
}

// Goes from cheap to costly: a running converter, the stored path, the path from the second
// lookup, and last the user. It stops at the first that gives a connection.
bool CMayaIo::InitMayaLibrary() {
    m_peer = CExchangeConnection::ToClass(kMayaClientClass);
    if (m_peer) return true;
    C3DPreferences& preferences = C3DPreferences::Get3DPreferences();
    bool isKnown = false;
    const CString stored = preferences.GetMayaPath(isKnown, false);
    if (ExecutePlugin(stored)) return true;
    CString path = preferences.GetMayaPath(isKnown, true);
    // The same path is not started twice, as it has just failed.
    if (path != stored && ExecutePlugin(path)) return true;
    if (!CanAsk() || !g_mayAskForConverter) return false;

    ShowNotice(kSelect, LoadStringW(TEXT_SELECT_MAYA_CONVERTER));
    if (GetUserInterface().ChooseProgram(path, LoadStringW(TEXT_MAYA_CONVERTER), GetIoMgr().GetParent())) {
        // Quiet, because a missing file is reported by ShowMayaInfo below and would be told twice.
        // This also ends a converter of another path before the new one starts.
        preferences.SetMayaPath(path, true, false);
        preferences.Save();
        if (ExecutePlugin(path)) return true;
    }
    // Reached when the user chose nothing and when the chosen program did not start.
    ShowMayaInfo(path);
    g_mayAskForConverter = false;
    return false;
}

void CMayaIo::ShowMayaInfo(const CString& path) {
    const bool exists = !path.IsEmpty() && fileExists(path);
    // Escaped, as a file name with "<" in it would be read as markup in the notice.
    const CString name = EscapeMarkup(path.IsEmpty() ? CString(C3DPreferences::kMayaConverterName) : path);
    ShowNotice(exists ? kInvalid : kMissing, FormatString(exists ? TEXT_CANNOT_RUN_FILE : TEXT_CANNOT_FIND_FILE, name) +
                                                 LoadStringW(TEXT_MAYA_NEEDS_FILE));
}

void C3DPreferences::SetMayaPath(const CString& path, bool quiet, bool force) {
    bool isValid = false;
    const CString present = GetMayaPath(isValid, false);
    // Setting the same valid path again leaves the running converter alone, unless forced.
    if (!force && isValid && fileIsSameFile(present, path)) return;
    if (!quiet && !fileExists(path)) CMayaIo::ShowMayaInfo(path);
    StoreMayaPath(path);
    // Ended so that the next use starts the program from the new path; a connection to the old one
    // would be found first.
    QuitMayaConverter();
}

bool CMayaIo::Connect(CIoOptions& options) {
    if (InitMayaLibrary()) return true;
    // Looked at only after a failure, to tell a folder that cannot hold the sockets from a
    // converter that did not start.
    const CString folder = FindClosedExchangeFolder();
    return Fail(options.IsLoading() ? IO_CANNOT_OPEN : IO_WRONG_OPTIONS, options,
                folder.IsEmpty() ? FormatString(TEXT_CONVERTER_NOT_STARTED, C3DPreferences::kMayaConverterName)
                                 : FormatString(TEXT_NEEDS_PRIVATE_FOLDER, folder));
}

// Tries at most twice, the second time over a new connection and with the whole message again.
// After a cancel there is no second try, as the first was ended on purpose.
bool CMayaIo::Send(CDynExWindow* sender, uint32_t kind, std::span<const std::byte> data, CExchangeReply& reply) {
    if (SendInfoToWnd(sender, &m_peer, kind, data, &reply)) return true;
    // It may have quit just after it was found.
    return !ShouldCancelThread() && InitMayaLibrary() && SendInfoToWnd(sender, &m_peer, kind, data, &reply);
}
