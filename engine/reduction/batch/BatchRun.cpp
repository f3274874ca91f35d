#include "engine/reduction/batch/BatchRun.h"

#include "3dzor/scene/io/3DIo.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/batch/ScenePreparation.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "zortools/foundation/files/BatchInfo.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Progress.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <filesystem>

namespace {

constexpr double kLoading = 0.2; ///< of the time that a file takes
constexpr double kMerging = 0.3; ///< of the rest

/// Notes the file under optimisation for as long as it lasts.
class CCurrentFile {
public:
    explicit CCurrentFile(const CString& file) { SetCurrentOptimizedFile(file); }
    ~CCurrentFile() { SetCurrentOptimizedFile({}); }
    CCurrentFile(const CCurrentFile&) = delete;
    CCurrentFile& operator=(const CCurrentFile&) = delete;
};

/// Never with an exponent.
CString FormatLevel(double level) {
    char digits[400];
    return FromUtf8({digits, std::to_chars(digits, std::end(digits), level, std::chars_format::fixed).ptr});
}

CString GetResultExtension(const CBatchSettings& settings, const CString& file) {
    if (!settings.extension.IsEmpty()) return settings.extension;
    const bool keepsFormat = settings.otherExtension.IsEmpty() || CanWriteModel(file);
    return keepsFormat ? fileGetExtension(file) : settings.otherExtension;
}

/// Starts from what the user has chosen for a format of the result's extension.
void InitExportOptions(CSceneExportOptions& options, const CBatchSettings& settings, const CString& result) {
    for (const CFileExt& format : fileGetRegisteredFiles(FILE_3D | FILE_WRITABLE)) {
        const bool fits = (format.GetExtension() + L'|').Find(fileGetExtension(result).MakeLower() + L'|') >= 0;
        if (CCustomData stored; fits && settings.formatOptions.GetCustomData(format.GetClass(), stored))
            options.InitFromData(stored);
    }
    options.m_flags |= settings.GetExportFlags();
}

/// As far as the format tells.
bool IsModelOfOthers(const CString& path) {
    const uint64_t size = fileGetSize(path);
    return size > 0 && size != UINT64_MAX && TellsItsMaker(path) && !IsOurModel(path);
}

struct CElements {
    double all = 0, removable = 0, left = 0;
};

/// The points or faces of a scene, shared objects counted at each node; all are those before points and faces merged.
CElements CountElements(const C3DScene& scene, bool points) {
    CElements sum;
    for (C3DNodePos position = scene.GetFirstNode(OBJECT_GEOMETRY); position;) {
        C3DGeomObject* geom;
        scene.GetNextNode(geom, position);
        auto* const object = dynamic_cast<C3DExtObject*>(geom);
        if (!object) continue;
        const int all = object->GetElementNumber(points);
        const double merged = double(object->GetMerged().Get(points));
        sum.all += all + merged;
        sum.removable +=
            merged + (points ? object->GetInitialRemovablePointsNumber() : object->GetInitialRemovableFacesNumber());
        sum.left += all - (points ? object->GetRemovedPointsNumber() : object->GetRemovedFacesNumber());
    }
    return sum;
}

}

CBatchRun::CBatchRun(const _BatchOmbrevaxOptions& host) : m_host(host), m_settings(*host.settings) {
    if (!m_settings.sourceFolder.IsEmpty())
        m_sources.push_back(FindFiles(m_settings.sourceFolder));
    else
        for (const CString& file : GetSelectedFiles(host))
            m_sources.push_back(fileIsDirectory(file, true) ? FindFiles(file) : CSource{file, {}, {file}});
    for (const CSource& source : m_sources)
        if (!source.root.IsEmpty())
            for (const CString& file : source.files) m_roots[file] = source.root;
    TakeFiles();
    // Earlier results are left out for good, also when others are then to go elsewhere.
    const std::set<CString> taken(m_files.begin(), m_files.end());
    for (CSource& source : m_sources)
        std::erase_if(source.files, [&](const CString& file) { return !taken.contains(file); });
    DropRepeatedFiles();
}

void CBatchRun::SetHost(const _BatchOmbrevaxOptions& host) {
    m_host = host;
    m_settings = CBatchSettings(*host.settings);
    m_results = {};
    m_nameCounts.clear();
    TakeFiles();
    DropRepeatedFiles();
}

CBatchRun::CSource CBatchRun::FindFiles(const CString& folder) {
    CString root = folder;
    fileSlashTerminate(root);
    const auto enters = [&](const CString& place) {
        if (place == root) return !m_cancelled;
        if (!m_settings.withSubfolders || IsCancelled()) return false;
        Tell(OmbrevaxProgressInfo::LineInfo, TEXT_SEARCHING_FOLDER, place);
        return true;
    };
    return {folder, root, FindModels(root, enters, &m_unreadFolders)};
}

/// Takes the files that were found, but for those in the folders that the settings name for results.
void CBatchRun::TakeFiles() {
    const CStringArray before = std::exchange(m_files, {});
    m_emptyFolders.RemoveAll();
    for (const CSource& source : m_sources) {
        const int count = m_files.GetSize();
        const bool mayHoldResults =
            !source.root.IsEmpty() && (m_settings.besideEach || fileExists(GetResultFolder(source.root, source.root)));
        std::map<CString, bool> known;
        for (const CString& file : source.files)
            if (!mayHoldResults || !IsOfResults(fileStripName(file), source.root, known)) m_files.Add(file);
        if (m_files.GetSize() == count && !m_unreadFolders.contains(source.root)) m_emptyFolders.Add(source.name);
    }
    if (std::ranges::equal(m_files, before)) return;
    m_companions = {};
    Protect(m_files);
}

/// A file may be named twice, or lie in a folder that is named, too. A link of another name is meant for a model
/// itself.
void CBatchRun::DropRepeatedFiles() {
    std::set<std::filesystem::path> known;
    std::erase_if(m_files, [&](const CString& file) {
        std::error_code none;
        const std::filesystem::path path = absolute(std::filesystem::path(ToUtf8(file)), none);
        return !known.insert(weakly_canonical(path.parent_path(), none) / path.filename()).second;
    });
}

/// Whether results go there, or to a folder around it: they would be reduced again and again.
bool CBatchRun::IsOfResults(const CString& folder, const CString& root, std::map<CString, bool>& known) const {
    if (folder == root) return false;
    const auto [answer, isNew] = known.try_emplace(folder);
    if (!isNew) return answer->second;
    const auto getParent = [](const CString& of) { return of.Left(of.Left(of.GetLength() - 1).ReverseFind(L'/') + 1); };
    const CString parent = getParent(folder), name = folder.Mid(parent.GetLength());
    bool isOne = IsOfResults(parent, root, known);
    if (!m_settings.besideEach) return answer->second = isOne || fileIsSameFile(folder, GetResultFolder(root, root));
    // The models may lie any number of folders above, as those of "light/small" do.
    for (CString models = parent; !isOne && models.GetLength() >= root.GetLength(); models = getParent(models)) {
        const CString results = GetResultFolder(models, root);
        isOne = results.Right(name.GetLength()).CompareNoCase(name) == 0 && fileIsSameFile(folder, results);
    }
    return answer->second = isOne;
}

CStringArray CBatchRun::GetSelectedFiles(const _BatchOmbrevaxOptions& host) {
    CStringArray files = host.files;
    if (host.flags & BATCH_WITH_ALBUM)
        for (const CString& file : host.albumFiles) files.Add(fileMakeAbsolutePath(host.sourceFolder, file));
    return files;
}

void CBatchRun::Run() {
    for (const auto& [folder, reason] : m_unreadFolders)
        if (!IsCancelled()) Tell(OmbrevaxProgressInfo::LineError, TEXT_OF_FILE, folder, reason);
    for (const CString& folder : m_emptyFolders)
        if (!IsCancelled()) Tell(OmbrevaxProgressInfo::LineError, TEXT_OF_FILE, folder, LoadStringW(TEXT_NO_MODELS));
    m_unreadFiles.insert(m_files.begin(), m_files.end());
    ClaimNames();
    for (const CString& file : m_files) {
        if (IsCancelled()) break;
        const CCurrentFile current(file);
        try {
            ReduceFile(file);
        } catch (const std::bad_alloc&) {
            Tell(OmbrevaxProgressInfo::LineError, TEXT_OF_FILE, file, LoadStringW(TEXT_NO_MEMORY));
        } catch (const std::exception& error) {
            Tell(OmbrevaxProgressInfo::LineError, TEXT_OF_FILE, file, error.what());
        }
    }
    m_claims.reset();
}

/// What has a result's name now may be replaced. What comes to it later is of another run, even if that has ended.
void CBatchRun::ClaimNames() {
    m_claims.emplace(m_host.start.value_or(std::chrono::system_clock::now()));
    if (IsResultNamed()) return;
    std::map<CString, int> counts;
    for (const CString& file : m_files) {
        const std::vector<CNumberedName> names = GetResultNames(file);
        int& count = counts[names[0].Get(1)];
        for (bool isAnyThere = true; isAnyThere;) {
            isAnyThere = false;
            ++count;
            for (const CNumberedName& name : names) isAnyThere |= m_claims->AllowToReplace(name.Get(count));
        }
    }
}

void CBatchRun::ReduceFile(const CString& file) {
    Tell(OmbrevaxProgressInfo::LineInfo, TEXT_LOADING_FILE, file);
    CString reason;
    C3DScene* const scene = Load(file, reason);
    if (!scene) {
        if (!IsCancelled()) Tell(OmbrevaxProgressInfo::LineError, TEXT_OF_FILE, file, reason);
        return;
    }
    m_unreadFiles.erase(file);
    Protect(scene->GetCompanionFiles());
    struct CRelease {
        const _BatchOmbrevaxOptions& host;
        ~CRelease() {
            CSceneExportOptions options;
            CString reason;
            host.save(true, false, {}, options, nullptr, reason, host.userData);
        }
    } const release{m_host};
    ReduceScene(*scene, file);
}

C3DScene* CBatchRun::Load(const CString& file, CString& reason) {
    CSceneOptimizer messenger;
    messenger.SetProgressCallback(m_host.progress, m_host.userData);
    const CSceneOptimizer::CProgressPart part(messenger, 0, kLoading);
    const CPushedProgress merging(ReportMerging, &messenger);
    return m_host.load(!m_settings.hiddenNodes, file, reason, m_host.userData);
}

void CBatchRun::ReduceScene(C3DScene& scene, const CString& file) {
    CSceneOptimizer optimizer;
    optimizer.SetProgressCallback(m_host.progress, m_host.userData);
    optimizer.SetScene(scene, m_host.flags & BATCH_OWNS_SCENES);
    const double all =
        m_settings.sizeMode & SIZE_BY_RATIO ? 1 : CountElements(scene, m_settings.sizeMode & SIZE_POINTS).all;
    const auto isReducing = [&](double level) { return level < all; };
    const bool isAnyReducing = std::ranges::any_of(m_settings.levels, isReducing);
    const CSceneOptimizer::CProgressPart ofFile(optimizer, kLoading, 1);
    const double merging = m_settings.MergesBefore() ? kMerging : 0;
    if (isAnyReducing || merging > 0) Tell(OmbrevaxProgressInfo::LineInfo, TEXT_REDUCING_FILE, file);
    {
        const CSceneOptimizer::CProgressPart part(optimizer, 0, merging);
        m_cancelled = !MergeBefore(optimizer, m_settings, isAnyReducing);
    }
    if (m_cancelled) return;

    bool isReduced = false;
    const CStringArray results = MakeResultNames(file);
    for (size_t i = 0; i < m_settings.levels.size() && !IsCancelled(); ++i) {
        const double level = m_settings.levels[i], levels = double(m_settings.levels.size());
        const CSceneOptimizer::CProgressPart part(optimizer, std::lerp(merging, 1, double(i) / levels),
                                                  std::lerp(merging, 1, double(i + 1) / levels));
        const CString& result = results[int(i)];
        if (const CString folder = fileStripName(result); !folder.IsEmpty() && !fileIsDirectory(folder, true)) {
            Tell(OmbrevaxProgressInfo::LineError, TEXT_OF_FILE, result, FormatString(TEXT_NO_FOLDER, folder));
            return;
        }
        if (isReduced || isReducing(level)) { // else nothing needs to be prepared
            if (isReduced) Tell(OmbrevaxProgressInfo::LineInfo, TEXT_REDUCING_FILE, file);
            m_cancelled = !isReduced && !ApplySettings(optimizer, m_settings);
            if (m_cancelled) return;
            if (!isReduced) TellPreparation(optimizer, file);
            isReduced = true;
            if (!Reduce(optimizer, scene, level, result)) return;
        }
        const bool isLast = i + 1 == m_settings.levels.size(); // what the reduction needs is free before the last save
        C3DScene* const reduced = optimizer.GetScene(isReduced && isLast ? unsigned(GETSCENE_APPLY) : 0u);

        Tell(OmbrevaxProgressInfo::LineInfo, TEXT_SAVING_FILE, result);
        CSceneExportOptions options(0);
        InitExportOptions(options, m_settings, result);
        CStringArray written;
        written.Add(result);
        options.m_isProtected = [&](const CString& path) {
            if (m_results.Contains(path) || IsProtected(path)) return true;
            written.Add(path);
            return false;
        };
        const bool replacesOthers = IsModelOfOthers(result) && !fileIsSameFile(result, file);
        CString reason;
        const bool isSaved =
            m_host.save(false, !m_settings.hiddenNodes, result, options, reduced, reason, m_host.userData);
        if (isSaved && replacesOthers) Tell(OmbrevaxProgressInfo::LineWarning, TEXT_MODEL_REPLACED, result);
        for (const CString& path : written) m_results.Add(path);
        if (!isSaved && !IsCancelled()) Tell(OmbrevaxProgressInfo::LineError, TEXT_OF_FILE, result, reason);
    }
}

void CBatchRun::TellPreparation(CSceneOptimizer& optimizer, const CString& file) {
    for (const CString& warning : GetWarnings(optimizer, m_settings, m_host.flags & BATCH_NAMES_OPTIONS))
        Tell(OmbrevaxProgressInfo::LineWarning, TEXT_OF_FILE, file, warning);
    if (const int edges = optimizer.GetSymetricPairsNumber())
        Tell(OmbrevaxProgressInfo::LineNote, TEXT_OF_FILE, file, FormatString(TEXT_SYMMETRIC_EDGES, edges));
}

/// False when the user cancelled.
bool CBatchRun::Reduce(CSceneOptimizer& optimizer, const C3DScene& scene, double level, const CString& result) {
    optimizer.Optimize(level, m_cancelled, m_settings.sizeMode | SIZE_OF_SCENE);
    if (m_cancelled) return false;

    const bool countsPoints = m_settings.sizeMode & SIZE_POINTS, isShare = m_settings.sizeMode & SIZE_BY_RATIO;
    const CElements elements = CountElements(scene, countsPoints);
    const bool isFreezing = m_settings.optimizeMode & (OPTIMIZE_FREEZE_SELECTION | OPTIMIZE_FREEZE_INVERT_SELECTION);
    const double shared = isFreezing ? elements.removable : elements.all; // also of what is protected, not of frozen
    const double asked = isShare ? elements.all - shared * (1 - level) : level;
    constexpr int kFacesOfContraction = 2;
    if (level > 0 && elements.left > asked + kFacesOfContraction) {
        const bool isSpared = isShare && optimizer.IsProgressiveRatioEnabled();
        const unsigned text = countsPoints ? (isSpared ? TEXT_POINTS_SPARED : TEXT_POINTS_LEFT)
                                           : (isSpared ? TEXT_FACES_SPARED : TEXT_FACES_LEFT);
        Tell(OmbrevaxProgressInfo::LineWarning, text, result, int64_t(elements.left), int64_t(asked));
    }
    return true;
}

CString CBatchRun::GetResultFolder(const CString& file) const {
    const auto root = m_roots.find(file);
    return GetResultFolder(file, root == m_roots.end() ? CString() : root->second);
}

CString CBatchRun::GetCommonFolder() const {
    const auto root = m_roots.find(m_files[0]);
    return m_settings.besideEach || root == m_roots.end() ? GetResultFolder(m_files[0])
                                                          : GetResultFolder(root->second, root->second);
}

CString CBatchRun::GetResultFolder(const CString& file, const CString& root) const {
    CString folder = m_settings.folder;
    if (folder.IsEmpty()) return m_settings.name.IsEmpty() ? fileStripName(file) : CString();
    fileSlashTerminate(folder);
    if (root.IsEmpty() && !m_settings.besideEach) return folder;
    const bool isFromHere = !m_settings.besideEach && m_settings.sourceFolder.IsEmpty() && fileIsPathRelative(folder);
    const CString here = fileGetCurrentDirectory();
    BatchInfo info;
    info.m_source = BatchInfo::FOLDER;
    info.m_srcFolder = root;
    info.m_destination = m_settings.besideEach ? BatchInfo::SUB_FOLDER : BatchInfo::ONE_FOLDER;
    info.m_dstFolder = isFromHere ? fileMakeAbsolutePath(here, folder) : folder;
    info.m_recreateTree = m_settings.recreatesTree;
    const CString found = info.GetDstFolder(file);
    return isFromHere ? fileMakeRelativePath(here, found, true) : found;
}

CString CBatchRun::CNumberedName::Get(int number) const {
    return number == 1 ? start + extension : start + FormatString(L"-%d", number) + extension;
}

std::vector<CBatchRun::CNumberedName> CBatchRun::GetResultNames(const CString& file) const {
    const CString start = GetResultFolder(file) +
                          (m_settings.name.IsEmpty() ? fileStripPathAndExtension(file) : m_settings.name) +
                          m_settings.suffix;
    const CString extension = GetResultExtension(m_settings, file);
    if (m_settings.levels.size() == 1) return {{start, extension}};
    std::vector<CNumberedName> names;
    for (const double level : m_settings.levels) names.push_back({start + L"-" + FormatLevel(level), extension});
    return names;
}

CStringArray CBatchRun::MakeResultNames(const CString& file) {
    const std::vector<CNumberedName> names = GetResultNames(file);
    const CString plain = names[0].Get(1), folder = fileStripName(plain);
    if (m_claims && !folder.IsEmpty()) fileCreateDirectory(folder, true); // whoever writes there tells when it failed
    if (IsResultNamed()) return {plain};

    // A name with a level is taken for ours where the format cannot tell.
    const bool sparesOthers = fileIsSameDir(plain, file) && (m_settings.levels.size() == 1 || TellsItsMaker(plain));
    const auto isKept = [&](const CString& path) {
        return !fileIsPlainOrFree(path) || IsProtected(path) || (sparesOthers && fileExists(path) && !IsOurModel(path));
    };
    // Where "car-2.obj" may be a model, too.
    const bool isAmongModels =
        std::ranges::any_of(names, [&](const CNumberedName& name) { return isKept(name.Get(1)); });
    const auto isTaken = [&](const CString& path) {
        return (m_claims && !m_claims->Take(path)) || m_results.Contains(path) || isKept(path) ||
               (isAmongModels && fileExists(path));
    };
    int& count = m_nameCounts[plain];
    CStringArray results;
    do {
        results.RemoveAll();
        ++count;
        for (const CNumberedName& name : names) results.Add(name.Get(count));
    } while (std::ranges::any_of(results, isTaken));
    for (const CString& result : results) m_results.Add(result);
    return results;
}

/// By the user, who may mean any file.
bool CBatchRun::IsResultNamed() const {
    return m_settings.replacesNamed && !m_settings.name.IsEmpty() && m_settings.levels.size() == 1 &&
           m_files.GetSize() == 1;
}

void CBatchRun::Protect(const CStringArray& files) {
    for (const CString& file : files) m_companions.Add(file);
}

/// Whether any source, also one that is still to come, is read along with that file.
bool CBatchRun::IsProtected(const CString& path) {
    if (m_companions.Contains(path)) return true;
    if (!fileExists(path)) return false;
    for (const CString& file : std::exchange(m_unreadFiles, {})) Protect(C3DIo::GetCompanionFiles(file));
    return m_companions.Contains(path);
}

bool CBatchRun::IsCancelled() {
    m_cancelled = m_cancelled ||
                  (m_host.progress && m_host.progress(PROGRESS_CHANNEL_DIALOG | PROGRESS_CANCEL, {}, m_host.userData));
    return m_cancelled;
}

template <class... Arguments>
void CBatchRun::Tell(OmbrevaxProgressInfo::ELine kind, unsigned text, const Arguments&... arguments) {
    if (!m_host.progress) return;
    OmbrevaxProgressInfo message;
    message.status = FormatString(text, arguments...);
    message.operation = PROGRESS_OP_BATCH;
    message.lineKind = kind;
    m_host.progress(PROGRESS_CHANNEL_BATCH | PROGRESS_STATUS, message, m_host.userData);
}
