#include "engine/reduction/batch/ModelFiles.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/exchange/BridgeIo.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "platform/core/File.h"
#include "platform/core/PictureMark.h"
#include "platform/core/WriterName.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/WaitCursor.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <set>
#include <unistd.h>

using namespace std::literals;

namespace {

/// Which extension the first bytes of a file call for, and others of the same kind; empty where they tell nothing.
CString GetExtensionsOfContent(std::string_view start) {
    constexpr struct {
        size_t at;
        std::string_view mark;
        const wchar_t* extensions;
    } kMarks[] = {
        {6, "\x02\0\x0A\0"sv, L".3ds"},
        {0, "QC4D", L".c4d"},
        {0, "Caligari", L".cob|.scn"},
        {0, "AC10", L".dwg"},
        {0, "<!DOCTYPE html", L".html"},
        {0, "<!DOCTYPE HTML", L".html"},
        {0, "<!doctype html", L".html"},
        {0, "<html", L".html"},
        {8, "LWO", L".lwo|.lwb|.lw|.lwm"},
        {0, "LWSC", L".lws"},
        {8, "LXO", L".lxo"},
        {0, "//Maya", L".ma"},
        {0, "FOR4", L".mb"},
        {0, "FOR8", L".mb"},
        {0, "\xFF\xFE\xFF\x0ES"sv, L".skp"},
        {0, "solid ", L".stl"},
        {0, "#VRML", L".wrl|.wrl97|.vrml|.iv"},
        {0, "#Inventor", L".iv|.wrl"},
        {0, "xof ", L".x"},
        {0, "xsi ", L".xsi"},
        {0, "PK\x03\x04", L".zip"},
        {0, "version https://git-lfs", L"Git LFS pointer"}, // the model itself was not fetched
    };
    for (const auto& [at, mark, extensions] : kMarks)
        if (start.size() > at && start.substr(at).starts_with(mark)) return extensions;
    return CString(GetPictureExtension(start));
}

/// What the file itself tells about a failure to read it. Throws `CFileException` where its bytes cannot be had.
CString ExamineUnreadFile(const CString& fileName) {
    if (!fileIsPlainOrFree(fileName)) return {}; // a pipe can be read only once
    char start[32];
    const size_t size = CFile(fileName, CFile::modeRead).Read(start, sizeof start);
    if (size == 0) return LoadStringW(TEXT_FILE_IS_EMPTY);
    const CString extensions = GetExtensionsOfContent({start, size});
    const bool isMisnamed =
        !extensions.IsEmpty() && (extensions + L'|').Find(fileGetExtension(fileName).MakeLower() + L'|') < 0;
    return isMisnamed ? FormatString(TEXT_IS_OF_OTHER_KIND, Split(extensions, L"|")[0]) : CString();
}

/// What to do about a file that could not be read for this reason; empty where that tells it.
CString GetAdvice(IO_FILE_RESULT result, const CString& reason) {
    if (reason == LoadStringW(TEXT_BAD_FORMAT)) return LoadStringW(TEXT_MAY_BE_DAMAGED);
    if (reason == LoadStringW(TEXT_NO_GEOMETRY)) return LoadStringW(TEXT_HOLDS_NO_SHAPE);
    return result == IO_BAD_FORMAT ? LoadStringW(TEXT_EXPORT_OTHERWISE) : CString();
}

/// Why an import or export failed: what the format says, else the result's own text.
CString GetReason(const CFileIo& io, const CIoOptions& options) {
    const CString result = io.GetIoErrorTxt();
    if (io.GetIoError() == IO_NO_INFORMATION) {
        CStringArray reasons{LoadStringW(TEXT_NO_GEOMETRY)}; // and what was left out, which tells why
        for (const IoLogInfo& entry : options.GetLog())
            if (entry.level == IoLogInfo::warning && entry.text != result) reasons.Add(entry.text);
        return JoinSentences(reasons);
    }
    CStringArray reasons;
    for (const IoLogInfo& entry : options.GetLog())
        if (entry.level == IoLogInfo::error && entry.text != result) reasons.Add(entry.text);
    const CString reason = reasons.IsEmpty() ? result : JoinSentences(reasons);
    const CString name = io.GetCompleteName() + L": "; // stands before the reason anyway
    return reason.Find(name) == 0 ? reason.Mid(name.GetLength()) : reason;
}

/// Apart from the save, which stays silent: it would answer a cancel with a warning, and a failure without its reason.
/// The choice for a new file is remembered; an update leaves most of that as it is.
bool AskForOptions(C3DIo& io, CSceneExportOptions& options) {
    const bool isUpdate = options.m_flags & EXPORT_UPDATE, isRemembered = !isUpdate && io.GetCustomData().HasData();
    if (isRemembered) {
        const unsigned asked = options.m_flags;
        options.InitFromData(io.GetCustomData());
        options.m_flags = (options.m_flags & ~(EXPORT_UPDATE | EXPORT_HIDDEN_OBJECTS)) | asked;
    }
    io.GetParser()->SaveDefaultOptions(options);
    options.m_flags |= options.m_forcedFlags | (isRemembered ? 0 : options.m_defaultFlags);
    if (!io.GetParser()->SaveOptionsDialog(options)) return false;
    CCustomData& choice = options.SaveToData(); // also keeps the format's proposals from coming back
    if (!isUpdate) io.SaveIoParameters(false, choice, io.GetClass());
    return true;
}

/// Adds what the file's format needs; false if there is none.
bool AskFormat(const CString& fileName, CSceneExportOptions& options) {
    C3DIo io(CFileNameSpec(fileName, fileFindParser(fileName, FILE_WRITABLE)),
             FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    if (!io.PrepareSaving()) return false;
    io.GetParser()->SaveDefaultOptions(options);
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
    for (CString& extension : extensions) extension.Delete(0);
    return Join(std::set(extensions.begin(), extensions.end()), L" ");
}

bool IsOurModel(const CString& fileName) {
    char start[1 << 16]; // which may begin with a small picture of the model
    std::ifstream file(ToUtf8(fileName), std::ios::binary);
    file.read(start, sizeof start);
    return std::string_view(start, size_t(file.gcount())).find(WRITER_NAME) != std::string_view::npos;
}

bool IsModelOfOthers(const CString& fileName) {
    const uint64_t size = fileGetSize(fileName);
    return size > 0 && size != UINT64_MAX && !IsOurModel(fileName);
}

bool TellsItsMaker(const CString& fileName) { return fileFindParser(fileName, FILE_3D | FILE_SIGNED) != 0; }

CStringArray FindModels(CString folder, const std::function<bool(const CString& folder)>& enters,
                        std::map<CString, CString>& unread) {
    fileSlashTerminate(folder);
    CStringArray models;
    if (!enters(folder)) return models;
    CString reason;
    for (CString entry : fileFindFiles(folder, L"*", &reason)) {
        const bool isFolder = fileIsSlashTerminated(entry);
        if (entry[folder.GetLength()] == L'.') continue;
        if (!isFolder && fileFindParser(entry, FILE_3D | FILE_READABLE) && fileIsPlainOrFree(entry)) models.Add(entry);
        fileRemoveSlashTermination(entry);
        std::error_code closed; // a folder may be listed but not entered; its own sub-folders tell of it then
        if (isFolder && !std::filesystem::is_symlink(ToUtf8(entry), closed))
            models.Append(FindModels(entry, enters, unread));
    }
    if (!reason.IsEmpty()) unread.emplace(folder, reason);
    return models;
}

CRef<C3DScene> ReadModel(const CString& fileName, CIoOptions& log, CString& reason) {
    reason.Empty();
    if (!CanReadModel(fileName, reason)) return {};
    CSceneImportOptions options(IMPORT_NO_REDUNDANT_CHANNELS | IMPORT_KEEP_FOR_UPDATE);
    C3DIo io(CFileNameSpec(fileName, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_DEFAULT_OPTIONS);
    CRef<C3DScene> scene(io.Read(false, &options));
    log = options;
    if (!scene) {
        reason = GetReason(io, options);
        try {
            CString advice = ExamineUnreadFile(fileName);
            if (advice.IsEmpty()) advice = GetAdvice(io.GetIoError(), reason);
            if (!advice.IsEmpty()) reason = JoinSentences({reason, advice});
        } catch (const CFileException& failure) { // whatever the format took it for
            reason = FromUtf8(std::strerror(failure.m_systemError));
        }
        return {};
    }
    // Of several formats with one extension, the one that fitted.
    scene->SetFilename(CFileNameSpec(scene->GetFilename().GetFileName(), io.GetClass()));
    C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_SHARE_POINTS);
    scene->ConvertToType(nullptr, &creator);
    return scene;
}

bool WriteModel(const CString& fileName, C3DScene& scene, CSceneExportOptions& options, CString& reason,
                CWnd* askingWindow) {
    reason.Empty();
    const CSettingsKeeper<CSceneExportSettings> settings(options);
    C3DIo io(CFileNameSpec(fileName, fileFindParser(fileName, FILE_WRITABLE)),
             askingWindow ? 0u : unsigned(FILE_PARSER_DEFAULT_OPTIONS), askingWindow);
    const unsigned update = C3DIo::Foresee(fileName, scene) == ESaving::Update ? unsigned(EXPORT_UPDATE) : 0;
    if (fileIsSameFile(fileName, scene.GetFilename().GetFileName())) options.m_flags |= update;
    if (askingWindow && io.PrepareSaving() && !AskForOptions(io, options)) return false;
    options.m_flags |= update; // a copy has the options of a new file until then, as some make it one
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

CString LeaveOutHidden(const C3DScene& scene, const CString& source, const CString& fileName,
                       CSceneExportOptions& options) {
    if (!(options.m_flags & EXPORT_HIDDEN_OBJECTS) || fileIsSameFile(fileName, source)) return {};
    CSceneExportOptions ofFormat(options.m_flags);
    if (!AskFormat(fileName, ofFormat) || !ofFormat.ShowsHidden()) return {};
    const bool hasCurves = !((ofFormat.m_flags | ofFormat.m_forcedFlags) & EXPORT_REMOVE_CURVES);
    int hidden = 0, shown = 0;
    for (const auto& [node, object] : WalkGeometry(scene, hasCurves ? OBJECT_GEOMETRY : OBJECT_POLYGON | OBJECT_PATCH))
        if (object->GetKindOf() != OBJECT_POLYGON || object->GetFaceNbr() > 0)
            ++(node->IsFlagSet(NODE_HIDDEN) ? hidden : shown);
    if (shown == 0 || hidden == 0) return {};
    options.m_flags &= ~unsigned(EXPORT_HIDDEN_OBJECTS);
    return FormatString(TEXT_HIDDEN_LEFT_OUT, hidden);
}

bool JoinsObjects(const CString& fileName, unsigned exportFlags) {
    CSceneExportOptions options(exportFlags);
    return AskFormat(fileName, options) && (options.m_flags | options.m_forcedFlags) & EXPORT_CONCATENATE;
}

CString TryWriting(const CString& fileName, C3DScene& scene, unsigned exportFlags) {
    CSceneExportOptions options(exportFlags);
    options.m_trialFolder = fileCreateTmpFolder(L"trial", true);
    options.m_replacesChangedFile = true;
    CString reason;
    const bool isWritten = WriteModel(fileName, scene, options, reason);
    fileRemoveDirectory(options.m_trialFolder, true, true);
    return isWritten ? GetRemarks(options) : CString(); // a failure will be told anyway
}

CString GetRemarks(const CIoOptions& log) {
    return log.GetLogText(IoLogInfo::warning | IoLogInfo::error).TrimRight(L'\n');
}
