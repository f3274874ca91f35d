/*
 * Works out the paths that the results of a batch run are written to. GetNumbered builds a name
 * for each level from folder, name, suffix and extension, and Make counts a number up until the
 * whole set is free. The counts are kept under the plain name of the first level, so models that
 * would get the same name draw from one sequence. Before Claim, Make neither creates folders nor
 * claims names.
 */
#include "engine/reduction/batch/ResultNames.h"

#include "3dzor/scene/io/3DIo.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <charconv>

namespace {

/// Never with an exponent.
CString FormatLevel(double level) {
    // Fixed notation can take 309 digits before the point or well over 300 places after it, so 400
    // characters hold any finite level. The text is the shortest that reads back as the same
    // value: 12.5 gives "12.5", and 50 gives "50".
    char digits[400];
    return FromUtf8({digits, std::to_chars(digits, std::end(digits), level, std::chars_format::fixed).ptr});
}

/// Formats share their extensions with others, so ".ma" is written for ".mb", and ".wrl" for ".vrml". Empty if there is
/// none.
CString FindWritableRelative(const CString& extension) {
    CFileExt format;
    CStringArray relatives;
    for (unsigned i = 0; fileGetFileExt(extension, format, i); ++i) {
        fileGetExtensionArray(format.GetClass(), relatives, false);
        // The bare extension will do as a file name, since CanWriteModel looks at nothing else.
        const auto found = std::ranges::find_if(relatives, CanWriteModel);
        if (found != relatives.end()) return *found;
    }
    return {};
}

}

CString GetResultExtension(const CBatchSettings& settings, const CString& file) {
    if (!settings.extension.IsEmpty()) return settings.extension;
    const CString own = fileGetExtension(file);
    if (CanWriteModel(file)) return own;
    if (!settings.otherExtension.IsEmpty()) return settings.otherExtension;
    const CString relative = FindWritableRelative(own);
    return relative.IsEmpty() ? own : relative;
}

CString CResultNames::CNumberedName::Get(int number) const {
    return number == 1 ? start + extension : start + FormatString(L"-%d", number) + extension;
}

void CResultNames::Claim(std::chrono::system_clock::time_point start) {
    const CStringArray& files = m_sources.GetFiles();
    m_unreadFiles.insert(files.begin(), files.end());
    m_claims.emplace(start);
    if (IsGivenByUser()) return;
    std::map<CString, int> counts;
    for (const CString& file : files) {
        const std::vector<CNumberedName> names = GetNumbered(file);
        int& count = counts[names[0].Get(1)];
        // Leaves the count at the first number for which no level has anything to replace. If
        // numbers 1 and 2 have something, it stops at 3, and a second model of that name goes on
        // from 4.
        for (bool isAnyThere = true; isAnyThere;) {
            isAnyThere = false;
            ++count;
            for (const CNumberedName& name : names) isAnyThere |= m_claims->AllowToReplace(name.Get(count));
        }
    }
}

CStringArray CResultNames::Make(const CString& file) {
    const std::vector<CNumberedName> names = GetNumbered(file);
    const CString plain = names[0].Get(1), folder = fileStripName(plain);
    if (m_claims && !folder.IsEmpty()) fileCreateDirectory(folder, true); // whoever writes there tells when it failed
    // The name is used as it stands, with no number, no check and no entry among the results.
    if (IsGivenByUser()) return {plain};

    const bool sparesOthers = fileIsSameDir(plain, file);
    const auto isKept = [&](const CString& path) {
        return !fileIsPlainOrFree(path) || IsProtected(path) || (sparesOthers && fileExists(path) && !IsOurModel(path));
    };
    // Where "car-2.obj" may be a model, too.
    const bool isAmongModels =
        std::ranges::any_of(names, [&](const CNumberedName& name) { return isKept(name.Get(1)); });
    // Where a run after this one would take the next number, one beside it does, too.
    const bool isShared = !isAmongModels && (!sparesOthers || TellsItsMaker(plain));
    // If "car.obj" is a source and "car-2.obj" exists, whoever made it, the result becomes
    // "car-3.obj", provided that is free.
    const auto isTaken = [&](const CString& path) {
        return m_results.Contains(path) || (m_claims && !m_claims->Take(path, file, isShared)) || isKept(path) ||
               (isAmongModels && fileExists(path));
    };
    int& count = m_counts[plain];
    CStringArray results;
    // The levels move on together to share one number: if just "car-25.obj" is an earlier result,
    // levels 50 and 25 get "car-50-2.obj" and "car-25-2.obj".
    do {
        results.RemoveAll();
        ++count;
        for (const CNumberedName& name : names) results.Add(name.Get(count));
    } while (std::ranges::any_of(results, isTaken));
    for (const CString& result : results) AddResult(result);
    return results;
}

CString CResultNames::GetFolder(const CString& file) const {
    return m_settings.GetResultFolder(file, m_sources.GetRoot(file));
}

// Needs at least one source.
CString CResultNames::GetCommonFolder() const {
    const CString& first = m_sources.GetFiles()[0];
    const CString root = m_sources.GetRoot(first);
    return m_settings.besideEach || root.IsEmpty() ? GetFolder(first) : m_settings.GetResultFolder(root, root);
}

void CResultNames::AddCompanions(const CString& source, const CStringArray& files) {
    m_unreadFiles.erase(source);
    for (const CString& file : files) m_companions.Add(file);
}

// Needs at least one level, as callers take the first entry. A single level is left out of the
// name.
std::vector<CResultNames::CNumberedName> CResultNames::GetNumbered(const CString& file) const {
    const CString start = GetFolder(file) +
                          (m_settings.name.IsEmpty() ? fileStripPathAndExtension(file) : m_settings.name) +
                          m_settings.suffix;
    const CString extension = GetResultExtension(m_settings, file);
    if (m_settings.levels.size() == 1) return {{start, extension}};
    std::vector<CNumberedName> names;
    for (const double level : m_settings.levels) names.push_back({start + L"-" + FormatLevel(level), extension});
    return names;
}

bool CResultNames::IsGivenByUser() const {
    return m_settings.replacesNamed && !m_settings.name.IsEmpty() && m_settings.levels.size() == 1 &&
           m_sources.GetFiles().GetSize() == 1;
}

bool CResultNames::IsProtected(const CString& path) {
    if (m_sources.Contains(path) || m_companions.Contains(path)) return true;
    if (!fileExists(path)) return false;
    // The set is emptied before the loop, as AddCompanions erases from it meanwhile. The next call
    // finds nothing left to look into.
    for (const CString& file : std::exchange(m_unreadFiles, {})) AddCompanions(file, C3DIo::GetCompanionFiles(file));
    return m_companions.Contains(path);
}
