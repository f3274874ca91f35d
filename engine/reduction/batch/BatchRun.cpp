/*
 * Reduces a batch of model files, one after another, and reports to the host through its progress
 * callback. Run takes each file through ReduceFile, which loads the scene, names the results and
 * settles what happens to hidden objects; ReduceScene then splits the wanted levels into those
 * that need a reduction and those that are only converted, and MakeResults makes and saves either
 * group. m_cancelled is shared by all steps and stays set once the user has cancelled.
 * m_settings.hiddenNodes, m_joinsObjects and m_leavesOutHidden belong to the current file and are
 * set anew by ReduceFile before the later steps read them.
 */
#include "engine/reduction/batch/BatchRun.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/SceneSize.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/batch/ScenePreparation.h"
#include "engine/reduction/scene/OmbrevaxObjectCreator.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/Texts.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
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
    // The end of a copy would clear the note while the file is still being worked on.
    CCurrentFile(const CCurrentFile&) = delete;
    CCurrentFile& operator=(const CCurrentFile&) = delete;
};

/// Starts from what the user has chosen for a format of the result's extension.
void InitExportOptions(CSceneExportOptions& options, const CBatchSettings& settings, const CString& result) {
    for (const CFileExt& format : fileGetRegisteredFiles(FILE_3D | FILE_WRITABLE)) {
        // The bar closes both sides, so that an extension is not found as the beginning of a
        // longer one: "st|" is not in "stl|".
        const bool fits = (format.GetExtension() + L'|').Find(fileGetExtension(result).MakeLower() + L'|') >= 0;
        if (CCustomData stored; fits && settings.formatOptions.GetCustomData(format.GetClass(), stored))
            options.InitFromData(stored);
    }
    // Added last, so that stored options cannot switch off a flag that the batch asks for.
    options.m_flags |= settings.GetExportFlags();
}

/// For a failure to write: several models may have results of one name, which are numbered then.
CString NameBoth(const CString& file, const CString& result) { return file == result ? file : file + L" -> " + result; }

/// As levels are counted: the least one that holds the whole model.
double CountAll(const C3DScene& scene, const CBatchSettings& settings) {
    // A ratio of 1 is the whole model, whatever its size.
    if (settings.sizeMode & SIZE_BY_RATIO) return 1;
    if (!(settings.sizeMode & SIZE_POINTS)) return double(CountTriangles(scene, settings.hiddenNodes));
    double points = 0;
    for (const auto& [node, mesh] : WalkGeometry(scene))
        if (!node->IsFlagSet(NODE_HIDDEN) || settings.hiddenNodes) points += mesh->GetPointNbr();
    return points;
}

struct CElements {
    double all = 0, removable = 0, left = 0;
};

/// The points or faces of a scene, shared objects counted at each node; all are those before points and faces merged.
CElements CountElements(const C3DScene& scene, bool points, bool withHidden) {
    CElements sum;
    for (const auto& [node, mesh] : WalkGeometry(scene)) {
        auto* const object = dynamic_cast<C3DExtObject*>(mesh);
        // Hidden nodes count only on request, as in CountAll; geometry of other classes has no
        // record of removals to read.
        if (!object || (node->IsFlagSet(NODE_HIDDEN) && !withHidden)) continue;
        // The object's own number is the one after merging. With 90 faces now, 10 merged before,
        // 80 removable and 30 removed, this adds 100 to all, 90 to removable and 60 to left.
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

CBatchRun::CBatchRun(const _BatchOmbrevaxOptions& host, std::optional<CBatchSources> sources)
    : m_host(host), m_settings(*host.settings), m_sources(GetSources(std::move(sources))),
      m_names(m_sources, m_settings) {}

// Runs while the constructor is still setting up the members, and m_names is built from its
// result, so it must not use m_names. Sources that the caller has found already are only rid of
// results; otherwise the search starts from the host's selection, and its callback stops it by
// returning false on a cancel.
CBatchSources CBatchRun::GetSources(std::optional<CBatchSources> found) {
    if (found) {
        found->LeaveOutResults(m_settings);
        return std::move(*found);
    }
    return {m_settings, GetSelectedFiles(m_host), [&](const CString& folder) {
                if (!IsCancelled()) Tell(OmbrevaxProgressInfo::LineInfo, TEXT_SEARCHING_FOLDER, folder);
                return !m_cancelled;
            }};
}

void CBatchRun::Run() {
    for (const auto& [folder, reason] : m_sources.GetFailures())
        if (!IsCancelled()) TellFailure(folder, reason);
    m_names.Claim(m_host.start.value_or(std::chrono::system_clock::now()));
    for (const CString& file : GetFiles()) {
        if (IsCancelled()) break;
        const CCurrentFile current(file);
        // A failure ends only the file that it struck, and the batch goes on with the next. The
        // handler for memory has to come first, as std::bad_alloc is a std::exception too.
        try {
            ReduceFile(file);
        } catch (const std::bad_alloc&) {
            TellFailure(file, LoadStringW(TEXT_NO_MEMORY));
        } catch (const std::exception& error) {
            TellFailure(file, FromUtf8(error.what()));
        }
    }
    // Told once for the whole batch, and also after a cancel, since Save has replaced these files
    // by then.
    if (!m_replacedUnsigned.IsEmpty())
        Tell(OmbrevaxProgressInfo::LineWarning, TEXT_UNSIGNED_REPLACED, Join(m_replacedUnsigned, L", "));
}

void CBatchRun::ReduceFile(const CString& file) {
    Tell(OmbrevaxProgressInfo::LineInfo, TEXT_LOADING_FILE, file);
    CString reason;
    C3DScene* const scene = Load(file, reason);
    // Declared before the release below and so destroyed after it: the host gets its closing call
    // while the scene still exists. Without the flag this holds nothing, and the scene stays the
    // host's.
    const CRef<C3DScene> owned(m_host.flags & BATCH_OWNS_SCENES ? scene : nullptr);
    if (!scene) {
        m_names.Skip(file);
        // A load that the user broke off gives no scene either, but is no failure to report.
        if (!IsCancelled()) TellFailure(file, reason);
        return;
    }
    m_names.AddCompanions(file, scene->GetCompanionFiles());
    // Makes the closing call to the host, with true and no scene, on every way out from here on,
    // be it an early return or an exception.
    struct CRelease {
        const _BatchOmbrevaxOptions& host;
        ~CRelease() {
            CSceneExportOptions options;
            CString reason;
            host.save(true, false, {}, options, nullptr, reason, host.userData);
        }
    } const release{m_host};
    const CStringArray results = m_names.Make(file);
    // Written anew, a drawing would only lose what scenes cannot hold.
    if (scene->GetFaceNbr() == 0 && fileIsSameFile(results[0], file))
        return Tell(OmbrevaxProgressInfo::LineWarning, TEXT_NOTHING_TO_REDUCE, file);
    const CString folder = fileStripName(results[0]);
    if (std::error_code failure; !folder.IsEmpty() && !fileIsDirectory(folder, true)) {
        std::filesystem::create_directories(ToUtf8(folder), failure); // has failed before, but tells why
        if (failure)
            return TellFailure(NameBoth(file, results[0]),
                               FormatString(TEXT_NO_FOLDER, folder, FromUtf8(failure.message())));
    }
    // Set back for each file, because a file before may have switched it off further down.
    m_settings.hiddenNodes = m_hiddenNodes;
    // These options serve only to judge the format of the first result; Save sets up its own for
    // each result.
    CSceneExportOptions options(0);
    InitExportOptions(options, m_settings, results[0]);
    m_joinsObjects = JoinsObjects(results[0], options.m_flags);
    const CString warning = LeaveOutHidden(*scene, file, results[0], options);
    m_leavesOutHidden = !warning.IsEmpty();
    if (m_leavesOutHidden) {
        // From here on counting, reducing and saving all pass over the hidden objects, so that the
        // numbers fit what the result will show.
        m_settings.hiddenNodes = false;
        Tell(OmbrevaxProgressInfo::LineWarning, TEXT_OF_FILE, file, warning);
    }
    ReduceScene(*scene, file, results);
}

C3DScene* CBatchRun::Load(const CString& file, CString& reason) {
    CProgressReporter reporter;
    reporter.SetProgressCallback(m_host.progress, m_host.userData);
    const CProgressReporter::CProgressPart part(reporter, 0, kLoading);
    const CProgressReporter::CRelay relay(reporter);
    // Asks m_hiddenNodes and not the settings, which may still hold what was decided for the file
    // before.
    return m_host.load(!m_hiddenNodes, file, reason, m_host.userData);
}

void CBatchRun::ReduceScene(C3DScene& scene, const CString& file, const CStringArray& results) {
    std::vector<CLevelFile> files;
    // Pairs each level with its name before the order changes; results holds them in the order of
    // the levels.
    for (size_t i = 0; i < m_settings.levels.size(); ++i) files.push_back({m_settings.levels[i], results[int(i)]});
    // Levels that the model already meets go to the front, and both groups keep their order. For
    // ratios of 0.5, 1 and 0.25 the 1 is only converted; for counts, 8000 is only converted if the
    // model has 5000.
    const auto reduced = std::ranges::stable_partition(
        files, [all = CountAll(scene, m_settings)](const CLevelFile& wanted) { return wanted.level >= all; });
    const std::span converted(files.begin(), reduced.begin());
    const bool changesNothing =
        reduced.empty() && !m_settings.MergesBefore() && m_settings.GetExportFlags() == EXPORT_HIDDEN_OBJECTS;
    // Writing the same model over itself would gain nothing, so the file is left alone; a result
    // under another name is still written.
    if (changesNothing && m_settings.sizeMode & SIZE_BY_COUNT && fileIsSameFile(results[0], file))
        return Tell(OmbrevaxProgressInfo::LineWarning, TEXT_LIGHT_ENOUGH, file);

    // Those that are only converted come first: a reduction joins torn seams and drops doubled faces before it begins.
    const double share = double(converted.size()) / double(files.size());
    if (!converted.empty()) {
        C3DOmbrevaxObjectCreator creator(OBJECTCREATOR_COPY_POINTS);
        // Merging changes the scene, and the reduction must begin from the scene as it was loaded.
        // Without merging, or with nothing to reduce afterwards, the memory for a copy is saved.
        const bool needsCopy = m_settings.MergesBefore() && !reduced.empty();
        const CRef<C3DScene> copy(needsCopy ? scene.Copy(0, nullptr, &creator) : nullptr);
        if (!MakeResults(copy ? *copy : scene, file, converted, false, 0, share)) return;
    }
    if (!reduced.empty()) MakeResults(scene, file, reduced, true, share, 1);
}

/// The work goes from one share of what follows the loading to another. False when the user cancelled, or merging has
/// left nothing.
bool CBatchRun::MakeResults(C3DScene& scene, const CString& file, std::span<const CLevelFile> results, bool isReduced,
                            double begin, double end) {
    CSceneOptimizer optimizer;
    optimizer.SetProgressCallback(m_host.progress, m_host.userData);
    optimizer.SetScene(scene, false);
    // The second part lies within the first: a share from 0.25 to 1 becomes 0.4 to 1 of the file's
    // time, as loading has had the first 0.2.
    const CSceneOptimizer::CProgressPart ofFile(optimizer, kLoading, 1), ofResults(optimizer, begin, end);
    const double merging = m_settings.MergesBefore() ? kMerging : 0;
    if (isReduced || merging > 0) Tell(OmbrevaxProgressInfo::LineInfo, TEXT_REDUCING_FILE, file);
    {
        // Has a block of its own, so that this part ends before those of the results begin.
        const CSceneOptimizer::CProgressPart part(optimizer, 0, merging);
        const int64_t before = CountTriangles(scene, m_settings.hiddenNodes);
        m_cancelled = !MergeBefore(optimizer, m_settings, isReduced);
        // A scene that had no faces to begin with, such as one of curves, has not lost them by
        // merging and goes on.
        if (!m_cancelled && before > 0 && CountTriangles(scene, m_settings.hiddenNodes) == 0) {
            TellFailure(file, LoadStringW(TEXT_ALL_MERGED));
            return false;
        }
    }
    for (size_t i = 0; i < results.size() && !IsCancelled(); ++i) {
        // With merging up to 0.3 and two results, the first runs from 0.3 to 0.65 and the second
        // from there to 1.
        const CSceneOptimizer::CProgressPart part(optimizer, std::lerp(merging, 1, double(i) / double(results.size())),
                                                  std::lerp(merging, 1, double(i + 1) / double(results.size())));
        const auto& [level, result] = results[i];
        unsigned state = 0;
        if (isReduced) {
            if (i > 0) Tell(OmbrevaxProgressInfo::LineInfo, TEXT_REDUCING_FILE, file);
            // The settings are applied once, before the first level; later levels go on with the
            // same optimizer.
            if (i == 0 && !Prepare(optimizer, file)) return false;
            optimizer.Optimize(level, m_cancelled, m_settings.sizeMode | SIZE_OF_SCENE);
            if (m_cancelled) return false;
            TellWarnings(optimizer, scene, level, result);
            if (i + 1 == results.size()) state = GETSCENE_APPLY; // frees what the reduction needed before the last save
        }
        Save(optimizer.GetScene(state), file, result);
    }
    return !IsCancelled();
}

/// False when the user cancelled.
bool CBatchRun::Prepare(CSceneOptimizer& optimizer, const CString& file) {
    m_cancelled = !ApplySettings(optimizer, m_settings);
    if (m_cancelled) return false;
    for (const CString& warning : GetWarnings(optimizer, m_settings, m_host.flags & BATCH_NAMES_OPTIONS))
        Tell(OmbrevaxProgressInfo::LineWarning, TEXT_OF_FILE, file, warning);
    if (const int edges = optimizer.GetSymetricPairsNumber())
        Tell(OmbrevaxProgressInfo::LineNote, TEXT_OF_FILE, file,
             FormatString(TEXT_SYMMETRIC_EDGES_OF, edges, optimizer.GetEdgesNumber()));
    return true;
}

/// Of a level that the scene has just been reduced to.
void CBatchRun::TellWarnings(const CSceneOptimizer& optimizer, const C3DScene& scene, double level,
                             const CString& result) {
    const bool countsPoints = m_settings.sizeMode & SIZE_POINTS, isShare = m_settings.sizeMode & SIZE_BY_RATIO;
    const CElements elements = CountElements(scene, countsPoints, m_settings.hiddenNodes);
    const bool isFreezing = m_settings.optimizeMode & (OPTIMIZE_FREEZE_SELECTION | OPTIMIZE_FREEZE_INVERT_SELECTION);
    // A ratio applies to everything, or with frozen parts only to what can be removed. Of 1000
    // faces with 400 removable, a level of 0.5 asks for 500 left, or for 800 when freezing.
    const double shared = isFreezing ? elements.removable : elements.all; // also of what is protected, not of frozen
    const double asked = isShare ? elements.all - shared * (1 - level) : level;
    constexpr int kFacesOfContraction = 2;
    // A contraction commonly takes two faces at once, so missing the level by that much is no
    // cause for a warning. A level of 0 asks for as few as possible and cannot be missed.
    if (level > 0 && elements.left > asked + kFacesOfContraction) {
        const bool isSpared = isShare && optimizer.IsProgressiveRatioEnabled(), isLimited = m_settings.highestCost >= 0;
        // An error limit is named first, even where small objects are spared as well.
        const unsigned text = isLimited  ? (countsPoints ? TEXT_POINTS_LIMITED : TEXT_FACES_LIMITED)
                              : isSpared ? (countsPoints ? TEXT_POINTS_SPARED : TEXT_FACES_SPARED)
                                         : (countsPoints ? TEXT_POINTS_LEFT : TEXT_FACES_LEFT);
        Tell(OmbrevaxProgressInfo::LineWarning, text, result, int64_t(elements.left), int64_t(asked));
    }
    if (const CString warning = GetWarningOfResult(optimizer, m_joinsObjects); !warning.IsEmpty())
        Tell(OmbrevaxProgressInfo::LineWarning, TEXT_OF_FILE, result, warning);
}

void CBatchRun::Save(C3DScene* scene, const CString& file, const CString& result) {
    Tell(OmbrevaxProgressInfo::LineInfo, TEXT_SAVING_FILE, result);
    CSceneExportOptions options(0);
    InitExportOptions(options, m_settings, result);
    // Has to follow the setup, which may just have added this flag from the settings.
    if (m_leavesOutHidden) options.m_flags &= ~unsigned(EXPORT_HIDDEN_OBJECTS);
    CStringArray written{result};
    // Lets the export ask for names of further files beside the result. A taken name is refused; a
    // granted one is noted, so that later results keep clear of it.
    options.m_claimName = [&](const CString& path) {
        if (m_names.IsTaken(path)) return false;
        written.Add(path);
        return true;
    };
    // Has to be found out before saving, which overwrites the very file that is looked at here.
    const bool replacesOthers =
        !(m_host.flags & BATCH_MAY_REPLACE) && IsModelOfOthers(result) && !fileIsSameFile(result, file);
    CString reason;
    const bool isSaved = m_host.save(false, !m_settings.hiddenNodes, result, options, scene, reason, m_host.userData);
    // Where the format can tell its maker, the replaced model was surely another's, and the user
    // hears of it at once. Otherwise the name is kept for the one warning at the end of Run,
    // unless the user chose the names.
    if (isSaved && replacesOthers && TellsItsMaker(result))
        Tell(OmbrevaxProgressInfo::LineWarning, TEXT_MODEL_REPLACED, result);
    else if (isSaved && replacesOthers && !m_names.IsGivenByUser())
        m_replacedUnsigned.Add(result);
    // Done even if saving failed.
    for (const CString& path : written) m_names.AddResult(path);
    if (!isSaved && !IsCancelled()) TellFailure(NameBoth(file, result), reason);
}

bool CBatchRun::IsCancelled() {
    // Once set, the answer stays and the host is not asked again. Without a progress callback
    // there is nobody to ask.
    m_cancelled = m_cancelled ||
                  (m_host.progress && m_host.progress(PROGRESS_CHANNEL_DIALOG | PROGRESS_CANCEL, {}, m_host.userData));
    return m_cancelled;
}

void CBatchRun::TellFailure(const CString& file, const CString& reason) {
    Tell(OmbrevaxProgressInfo::LineError, TEXT_OF_FILE, file, reason);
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
