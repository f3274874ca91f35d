/*
 * Takes the models of a command through the engine's batch run and tells the user what became of
 * them. Run gives the engine callbacks that lead back to this object: Load reads a model, counts
 * it and marks what is to stay, Save writes a result and prints its line to standard output, and
 * ReceiveProgress shows progress, notes failures and answers whether to stop. The file at hand
 * lives in members that Load sets and the other two read, so the callbacks rely on one file being
 * handled at a time. Complaints go to standard error.
 */
#include "frontends/standalone/ModelHost.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/SceneSize.h"
#include "engine/reduction/Texts.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/reduction/batch/ResultNames.h"
#include "engine/reduction/batch/ScenePreparation.h"
#include "frontends/standalone/Interrupt.h"
#include "frontends/standalone/Texts.h"
#include "platform/core/TerminalText.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <cstdio>
#include <set>

namespace {

/// Before anything is loaded: a run that was started together with this one may be quick.
const std::chrono::system_clock::time_point programStart = std::chrono::system_clock::now();

/// As it stands, unless the line could not be taken apart then; so the shell would read it.
CString QuoteName(const CString& name) {
    const auto isControl = [](wchar_t c) { return c < L' ' || c == L'\x7F'; };
    const bool hasControls = std::ranges::any_of(name.Str(), isControl);
    // Besides control characters, what forces quotes is whatever would blur the line that Save
    // prints: "->" and ": " separate its parts, and a name that begins with ' or $' would look as
    // if it were quoted already.
    if (!hasControls && name.Find(L"->") < 0 && name.Find(L": ") < 0 && name.Find(L'\'') != 0 && name.Find(L"$'") != 0)
        return name;
    // Plain single quotes cannot express control characters, so a name that has some takes the
    // shell's $'...' form, where a backslash starts an escape.
    CString quoted = hasControls ? L"$'" : L"'";
    for (const wchar_t c : name.Str()) {
        // A tab becomes \x09 within $'...'. A quote inside plain quotes has to close them, stand
        // escaped and open them again: it's: a.obj becomes 'it'\''s: a.obj'. A backslash is
        // doubled in the $'...' form alone, since plain quotes take it literally.
        if (isControl(c))
            quoted += FormatString(L"\\x%02x", unsigned(c));
        else if (c == L'\'')
            quoted += hasControls ? L"\\'" : L"'\\''";
        else
            quoted += c == L'\\' && hasControls ? CString(L"\\\\") : CString(c);
    }
    return quoted + L"'";
}

/// The material's name, and the one that it has in the program it comes from, where the reader has changed that.
std::set<CString> GetNames(const C3DMaterial& material) {
    std::set<CString> names{material.GetName()};
    // A statement without a keyword pairs the name in the file with the one given on reading. It
    // counts if its second name is this material's, so that the user may write either of the two.
    for (const auto& [keyword, nameInFile, name] : material.GetExtras().statements)
        if (keyword.IsEmpty() && name == material.GetName()) names.insert(nameInFile);
    return names;
}

/// Adds the names that the texts stand for: a text is one, or several between commas. False when one is unknown, since
/// that would cost what it was to keep.
bool ResolveNames(std::set<CString>& names, const CStringArray& texts, const std::set<CString>& known,
                  CString& errorText) {
    // The whole text is tried first, so a name that itself contains a comma can be given. With
    // "Door,left" known, that text is one name; otherwise it is split into "Door" and "left", and
    // both must be known.
    for (const CString& text : texts)
        for (const CString& name : known.contains(text) ? CStringArray{text} : SplitAtCommas(text)) {
            if (!known.contains(name)) {
                const CString list = L'"' + Join(known, L"\", \"", kReadableLength) + L'"';
                // The message lists the known names, so that the user can correct the spelling.
                // Names added before the unknown one remain in the set; the caller gives up on the
                // model then and does not use them.
                errorText = FormatString(TEXT_UNKNOWN_NAME, name, list);
                return false;
            }
            names.insert(name);
        }
    return true;
}

}

bool CModelHost::Run() {
    CCustomData settings = m_line.settings.GetRecord();
    _BatchOmbrevaxOptions options;
    // The options hold plain pointers to the settings and to this object. Both outlive the call of
    // DoBatchOptimization below.
    options.settings = &settings;
    options.flags = BATCH_WITHOUT_WIZARD | BATCH_NAMES_OPTIONS;
    options.files = m_line.files;
    options.userData = this;
    options.start = programStart;
    // The callbacks capture nothing and get this object back as the host pointer, which is the
    // userData set above.
    options.load = [](bool, const CString& fileName, CString& errorText, void* host) {
        return static_cast<CModelHost*>(host)->Load(fileName, errorText);
    };
    options.save = [](bool release, bool, const CString& fileName, CSceneExportOptions& exportOptions, C3DScene* scene,
                      CString& errorText, void* host) {
        // The same callback also serves to let go of the scene. With release set, nothing is
        // written and the other arguments are not touched; m_scene just drops its reference.
        if (!release) return static_cast<CModelHost*>(host)->Save(fileName, exportOptions, *scene, errorText);
        static_cast<CModelHost*>(host)->m_scene = {};
        return true;
    };
    options.progress = [](unsigned message, const OmbrevaxProgressInfo& info, void* host) {
        return static_cast<CModelHost*>(host)->ReceiveProgress(message, info);
    };
    const bool hasRun = DoBatchOptimization(options);
    CStringArray failures;
    // The set holds file names, so a model that fails for several levels of detail counts once.
    // The size is cast because the text takes it as %d.
    if (!m_failedModels.empty()) failures.Add(FormatString(TEXT_MODELS_FAILED, int(m_failedModels.size()), m_models));
    if (m_failedFolders > 0) failures.Add(FormatString(TEXT_FOLDERS_FAILED, m_failedFolders));
    // With a single model or folder the failure has been told already, and a summary would repeat
    // it. With three models of which one failed, it says "1 of 3 models failed".
    if (m_models + m_failedFolders > 1 && !failures.IsEmpty()) Complain(JoinSentences(failures));
    // A batch that ran through may still have reported errors on single files, so both are asked.
    return hasRun && !m_hasFailed;
}

C3DScene* CModelHost::Load(const CString& fileName, CString& errorText) {
    // The clock starts before the reading, so the time of the first result includes it.
    m_start = CClock::now();
    m_fileName = fileName;
    // Counted before the checks, so that a model that is refused or cannot be read is part of the
    // total, and ReceiveProgress puts its failure down to this file and not to a folder.
    ++m_models;
    if (!CanReadModel(fileName, errorText)) return nullptr; // a mistyped name has no kind to complain of
    // Without a chosen format the result takes its extension from the model. Where that kind
    // cannot be written, the model is refused here, before time is spent on reading and reducing
    // it.
    if (m_line.settings.extension.IsEmpty() && !CanWriteModel(GetResultExtension(m_line.settings, fileName))) {
        errorText = FormatString(TEXT_NEEDS_FORMAT, fileGetExtension(fileName));
        return nullptr;
    }
    CIoOptions log(true);
    // The member keeps the scene alive while the engine works with the bare pointer that is
    // returned below.
    m_scene = ReadModel(fileName, log, errorText);
    if (!m_scene) return nullptr;
    TellLog(fileName, log);
    // Counted before the engine reduces the scene. With several levels of detail, every result is
    // thus compared with the model as it was read.
    m_faces = CountTriangles(*m_scene);
    m_points = m_scene->GetPointNbr();
    m_objects = m_scene->GetNodeNbr(nullptr, OBJECT_GEOMETRY);
    m_materials = m_scene->GetMaterialNumber();
    return Freeze(errorText) ? m_scene.Get() : nullptr;
}

/// Marks the points of the faces that are to stay as they are.
bool CModelHost::Freeze(CString& errorText) {
    if (m_line.frozen.IsEmpty() && m_line.reduced.IsEmpty()) return true;
    std::set<CString> known, frozen, reduced;
    // The first pass selects nothing, as its answer is false throughout; it uses the walk over the
    // faces to collect the names of their objects and materials, against which the user's names
    // are checked.
    SelectFaces(*m_scene, [&](const C3DSceneNode& node, uint32_t id) {
        known.insert(node.GetName());
        if (const C3DMaterial* const material = m_scene->GetMaterialByID(id)) known.merge(GetNames(*material));
        return false;
    });
    if (!ResolveNames(frozen, m_line.frozen, known, errorText) ||
        !ResolveNames(reduced, m_line.reduced, known, errorText))
        return false;
    // The second pass selects what stays. A name may match the object or the material, and
    // freezing outweighs reducing: with Wheel to be reduced and Rubber frozen, a Wheel face of
    // Rubber stays, a Wheel face of another material is reduced, and a face that is neither stays
    // too.
    SelectFaces(*m_scene, [&](const C3DSceneNode& node, uint32_t id) {
        const C3DMaterial* const material = m_scene->GetMaterialByID(id);
        const auto isIn = [&](const std::set<CString>& chosen) {
            const auto isChosen = [&](const CString& name) { return chosen.contains(name); };
            return isChosen(node.GetName()) || (material && std::ranges::any_of(GetNames(*material), isChosen));
        };
        return isIn(frozen) || (!reduced.empty() && !isIn(reduced));
    });
    return true;
}

bool CModelHost::Save(const CString& fileName, CSceneExportOptions& options, C3DScene& scene, CString& errorText) {
    if (!WriteModel(fileName, scene, options, errorText)) return false;
    TellLog(fileName, options);
    const CClock::time_point now = CClock::now();
    // The exchange restarts the clock, so a second level of detail is charged with the time since
    // the first was written, and not with the reading again.
    const std::chrono::duration<double> seconds = now - std::exchange(m_start, now);
    // Standard output may be the same terminal, where the result would otherwise be appended to
    // the progress line.
    m_progress.Clear();
    const CString line = FormatString(L"%s -> %s: faces %d -> %d, points %d -> %d, objects %d, materials %d, %.2f s\n",
                                      QuoteName(m_fileName), QuoteName(fileName), m_faces, options.m_writtenFaces,
                                      m_points, options.m_writtenPoints, m_objects, m_materials, seconds.count());
    std::fputs(ToUtf8(line).c_str(), stdout);
    // Into a pipe or a file, output is buffered in blocks. Flushing hands the line on as soon as
    // the result exists, and keeps it from being lost if a signal ends the process.
    std::fflush(stdout);
    return true;
}

bool CModelHost::ReceiveProgress(unsigned message, const OmbrevaxProgressInfo& info) {
    // This message is a question, and true as its answer stops the work. The others are news, to
    // which the answer is false.
    if (message & PROGRESS_CANCEL) return CInterrupt::IsRequested();
    // The message is a set of bits, so one call may bring both a text and a position. The text
    // comes first because SetText resets the percentage that SetPercent then sets.
    if (message & PROGRESS_CHANNEL_BATCH) {
        const bool isFailure = info.lineKind == OmbrevaxProgressInfo::LineError;
        // Information is fleeting and goes to the progress line. Errors and other kinds must
        // remain readable, so they get lines of their own; errors alone are marked as failures and
        // change the result of Run.
        if (info.lineKind == OmbrevaxProgressInfo::LineInfo)
            m_progress.SetText(info.status);
        else
            Complain(isFailure ? FormatString(TEXT_FAILED, info.status) : info.status);
        m_hasFailed = m_hasFailed || isFailure;
        if (isFailure && m_models > 0)
            m_failedModels.insert(m_fileName);
        else if (isFailure)
            ++m_failedFolders; // they are told before any model is loaded
    }
    // The cast cuts off the fraction, so 0.999 shows as 99 and 100 appears when all is done.
    if (message & PROGRESS_POS) m_progress.SetPercent(int(100 * info.GetShareDone(message)));
    return false;
}

void CModelHost::TellLog(const CString& fileName, const CIoOptions& options) {
    for (const IoLogInfo& entry : options.GetLog())
        if (entry.level != IoLogInfo::information) Complain(FormatString(TEXT_OF_FILE, fileName, entry.text));
}

void CModelHost::Complain(CString text) {
    // Line breaks become blanks, so that one complaint stays one line behind the program's name.
    // The text is taken by value for this.
    text.Replace(L'\n', L' ');
    m_progress.Clear();
    std::fputs(("ombrevax: " + ToTerminalText(text) + "\n").c_str(), stderr);
}
