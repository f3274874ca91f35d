#include "engine/reduction/batch/ModelFiles.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/exchange/BridgeIo.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/io/FileGaps.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "platform/core/WriterName.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/WaitCursor.h"

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>
#include <unistd.h>

namespace {

/// Why an import or export failed: what the format says, else the result's own text.
CString GetReason(const CFileIo& io, const CIoOptions& options) {
    const CString result = io.GetIoErrorTxt();
    if (io.GetIoError() == IO_NO_INFORMATION) {
        CString reason = LoadStringW(TEXT_NO_GEOMETRY); // and what was left out, which tells why
        for (const IoLogInfo& entry : options.GetLog())
            if (entry.level == IoLogInfo::warning && entry.text != result) reason += L"; " + entry.text;
        return reason;
    }
    CString reason = result;
    for (const IoLogInfo& entry : options.GetLog())
        if (entry.level == IoLogInfo::error && entry.text != result) reason = entry.text;
    const CString name = io.GetCompleteName() + L": "; // stands before the reason anyway
    return reason.Find(name) == 0 ? reason.Mid(name.GetLength()) : reason;
}

/// Whether objects or groups lie in a space of their own.
bool HasPivots(const C3DScene& scene) {
    C3DBaseObject* object = nullptr;
    for (C3DNodePos pos = scene.GetFirstNode(OBJECT_ALL); pos;) {
        C4x4TMatrix<float> matrix;
        scene.GetNextNode(object, pos)->GetNodeLocalTM(0, matrix);
        if (!matrix.IsIdentity()) return true;
    }
    return false;
}

bool HasHiddenObjects(const C3DScene& scene) {
    C3DGeomObject* object = nullptr;
    for (C3DNodePos pos = scene.GetFirstNode(OBJECT_GEOMETRY); pos;)
        if (scene.GetNextNode(object, pos)->IsFlagSet(NODE_HIDDEN)) return true;
    return false;
}

/// What the preparation of the scene takes from it for a format, apart from what the save warns of.
std::set<CString> GetLossesOfPreparation(const C3DScene& scene, unsigned format) {
    C3DIo io(format, 0);
    if (!io.PrepareSaving()) return {};
    CSceneExportOptions options;
    io.GetParser()->SaveDefaultOptions(options);
    if (options.m_forcedFlags & EXPORT_CONCATENATE)
        return scene.GetNodeNbr(nullptr, OBJECT_GEOMETRY) > 1 ? std::set{LoadStringW(TEXT_DIVISION)}
                                                              : std::set<CString>();

    const auto isLost = [](const CString& name, unsigned rule) {
        const int longest = int(rule & NAME_RULE_LENGTH);
        const auto isInIdentifiers = [](wchar_t c) { return c < 0x80 && (std::isalnum(int(c)) || c == L'_'); };
        return (longest > 0 && name.GetLength() > longest) || (rule & NAME_RULE_NO_SPACES && name.Find(L' ') >= 0) ||
               (rule & NAME_RULE_IDENTIFIER && !std::ranges::all_of(name.Str(), isInIdentifiers));
    };
    bool areNamesLost = false;
    C3DGeomObject* object = nullptr;
    for (C3DNodePos pos = scene.GetFirstNode(OBJECT_GEOMETRY); pos;)
        areNamesLost |= isLost(scene.GetNextNode(object, pos)->GetName(), options.m_objectNameRule);
    for (unsigned pos = scene.GetFirstMaterial(); pos != CMaterials::kEnd;) {
        const C3DMaterial& material = *scene.GetNextMaterial(pos);
        const bool isKept = options.m_extrasFormat && material.GetExtras().format == options.m_extrasFormat;
        areNamesLost |= !isKept && isLost(material.GetName(), options.m_materialNameRule);
    }
    std::set<CString> losses;
    if (areNamesLost) losses.insert(LoadStringW(TEXT_NAMES));
    if (options.m_forcedFlags & EXPORT_GLOBAL_COORDINATES && HasPivots(scene)) losses.insert(LoadStringW(TEXT_PIVOTS));
    return losses;
}

/// Apart from the save, which stays silent: it would answer a cancel with a warning, and a failure without its reason.
/// The choice for a new file is remembered; an update leaves most of that as it is.
bool AskForOptions(C3DIo& io, CSceneExportOptions& options) {
    const bool isUpdate = options.m_flags & EXPORT_UPDATE, isRemembered = !isUpdate && io.GetCustomData().HasData();
    if (isRemembered) {
        const unsigned asked = options.m_flags;
        options.InitFromData(io.GetCustomData());
        options.m_flags = (options.m_flags & ~EXPORT_UPDATE) | asked;
    }
    io.GetParser()->SaveDefaultOptions(options);
    options.m_flags |= options.m_forcedFlags | (isRemembered ? 0 : options.m_defaultFlags);
    if (!io.GetParser()->SaveOptionsDialog(options)) return false;
    CCustomData& choice = options.SaveToData(); // also keeps the format's proposals from coming back
    if (!isUpdate) io.SaveIoParameters(false, choice, io.GetClass());
    return true;
}

}

bool CanWriteModel(const CString& fileName) {
    return fileFindParser(fileName, FILE_3D | FILE_WRITABLE) && !IsOnlyReadByBridge(fileName);
}

bool CanReadModel(const CString& fileName, CString& reason) {
    if (access(ToUtf8(fileName).c_str(), R_OK) != 0)
        reason = FromUtf8(std::strerror(errno));
    else if (!fileFindParser(fileName, FILE_3D | FILE_READABLE))
        reason = FormatString(TEXT_CANNOT_BE_READ, ListModelFormats(FILE_READABLE));
    else
        return true;
    return false;
}

CString ListModelFormats(unsigned ability) {
    CStringArray extensions;
    fileGetExtensionArrayByProperty(FILE_3D | ability, extensions, false, false);
    if (ability == FILE_WRITABLE) std::erase_if(extensions, IsOnlyReadByBridge);
    CString list;
    for (const CString& extension : std::set(extensions.begin(), extensions.end()))
        list += (list.IsEmpty() ? L"" : L" ") + extension.Mid(1);
    return list;
}

bool IsOurModel(const CString& fileName) {
    char start[4096];
    std::ifstream file(ToUtf8(fileName), std::ios::binary);
    file.read(start, sizeof start);
    return std::string_view(start, size_t(file.gcount())).find(WRITER_NAME) != std::string_view::npos;
}

bool TellsItsMaker(const CString& fileName) { return fileFindParser(fileName, FILE_3D | FILE_SIGNED) != 0; }

CStringArray FindModels(CString folder, const std::function<bool(const CString& folder)>& enters,
                        std::map<CString, CString>* unread) {
    fileSlashTerminate(folder);
    CStringArray models;
    if (enters && !enters(folder)) return models;
    CString reason;
    for (CString entry : fileFindFiles(folder, L"*", &reason)) {
        const bool isFolder = fileIsSlashTerminated(entry);
        if (entry[folder.GetLength()] == L'.') continue;
        if (!isFolder && fileFindParser(entry, FILE_3D | FILE_READABLE) && fileIsPlainOrFree(entry)) models.Add(entry);
        fileRemoveSlashTermination(entry);
        if (isFolder && enters && !std::filesystem::is_symlink(ToUtf8(entry)))
            models.Append(FindModels(entry, enters, unread));
    }
    if (unread && !reason.IsEmpty()) unread->emplace(folder, reason);
    return models;
}

CRef<C3DScene> ReadModel(const CString& fileName, CIoOptions& log, CString& reason) {
    if (!CanReadModel(fileName, reason)) return {};
    CSceneImportOptions options(IMPORT_NO_REDUNDANT_CHANNELS | IMPORT_KEEP_FOR_UPDATE);
    C3DIo io(CFileNameSpec(fileName, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    CRef<C3DScene> scene(io.Read(false, &options));
    log = options;
    if (!scene) {
        reason = GetReason(io, options);
        return {};
    }
    // Of several formats with one extension, the one that fitted.
    scene->SetFilename(CFileNameSpec(scene->GetFilename().GetFileName(), io.GetClass()));
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    scene->ConvertToType(nullptr, &creator);
    return scene;
}

bool IsUpdate(const CString& fileName, C3DScene& scene) {
    return fileIsSameFile(fileName, scene.GetFilename().GetFileName()) && !scene.HasFileChanged() &&
           C3DIo::CanUpdate(fileFindParser(fileName, FILE_WRITABLE), &scene);
}

bool HasChangedMeanwhile(const CString& fileName, C3DScene& scene) {
    return fileIsSameFile(fileName, scene.GetFilename().GetFileName()) && scene.HasFileChanged();
}

bool IsOnlyPartlyRead(const CString& fileName, C3DScene& scene) {
    const CFileGaps gaps = CFileGaps::Of(scene);
    return !gaps.failure.IsEmpty() && fileIsSameFile(fileName, gaps.file) && !IsUpdate(fileName, scene);
}

bool WriteModel(const CString& fileName, C3DScene& scene, CSceneExportOptions& options, CString& reason,
                CWnd* askingWindow) {
    if (HasChangedMeanwhile(fileName, scene) && !options.m_replacesChangedFile) {
        reason = LoadStringW(TEXT_FILE_HAS_CHANGED);
        return false;
    }
    const CSettingsKeeper<CSceneExportSettings> settings(options);
    C3DIo io(CFileNameSpec(fileName, fileFindParser(fileName, FILE_WRITABLE)),
             askingWindow ? 0u : unsigned(FILE_PARSER_DEFAULT_OPTIONS), askingWindow);
    if (IsUpdate(fileName, scene)) options.m_flags |= EXPORT_UPDATE;
    if (askingWindow && io.PrepareSaving() && !AskForOptions(io, options)) return false;
    io.SetSilentMode(true);
    {
        const CExWaitCursor wait(askingWindow != nullptr);
        options.m_keepsSceneName = true; // the next level still comes from the same file
        if (!io.Save(false, &scene, &options)) {
            reason = GetReason(io, options);
            return false;
        }
    }
    if (io.IsFlagSet(FILE_PARSER_SHOW_LOG)) {
        options.DisplayLog(IoLogInfo::information | IoLogInfo::warning | IoLogInfo::error, askingWindow);
        options.CutLog(0);
    }
    return true;
}

CString GetLossesOfReplacing(const CString& fileName, C3DScene& scene, unsigned exportFlags) {
    const CFileNameSpec source = scene.GetFilename();
    if (!fileIsSameFile(fileName, source.GetFileName()) || IsUpdate(fileName, scene)) return {};
    const CFileGaps gaps = CFileGaps::Of(scene);
    CString losses = gaps.remarks;
    const unsigned newFormat = fileFindParser(fileName, FILE_3D | FILE_WRITABLE);
    CFileExt before, after;
    if (newFormat != source.GetClass() && fileGetExtensionInfo(source.GetClass(), before) &&
        fileGetExtensionInfo(newFormat, after))
        losses += L"\n" + FormatString(TEXT_KIND_CHANGES, before.GetDescription(), after.GetDescription());
    if (!gaps.parts) losses += L"\n" + LoadStringW(TEXT_ONLY_MESHES_STAY);
    std::set<CString> parts = GetLossesOfPreparation(scene, newFormat);
    if (gaps.parts) parts.insert(gaps.parts->begin(), gaps.parts->end());
    if (!(exportFlags & EXPORT_HIDDEN_OBJECTS) && HasHiddenObjects(scene)) parts.insert(LoadStringW(TEXT_HIDDEN));
    CString names;
    for (const CString& part : parts) names += (names.IsEmpty() ? L"" : L", ") + part;
    constexpr int kLongest = 300;
    if (names.GetLength() > kLongest) names = names.Left(kLongest) + L"...";
    if (!names.IsEmpty()) losses += L"\n" + names;
    return losses.TrimLeft(L'\n');
}

CString TryWriting(const CString& fileName, C3DScene& scene, unsigned exportFlags) {
    CSceneExportOptions options(IsUpdate(fileName, scene) ? exportFlags | EXPORT_UPDATE : exportFlags);
    CString reason;
    const CString folder = fileCreateTmpFolder(L"trial", true);
    const bool isWritten = WriteModel(folder + fileStripPath(fileName), scene, options, reason);
    fileRemoveDirectory(folder, true, true);
    return isWritten ? GetRemarks(options) : CString(); // a failure will be told anyway
}

CString GetRemarks(const CIoOptions& log) {
    return log.GetLogText(IoLogInfo::warning | IoLogInfo::error).TrimRight(L'\n');
}
