#pragma once

#include "platform/core/Array.h"
#include "platform/core/Text.h"

#include <optional>
#include <set>

class C3DScene;

/// What a scene lacks of the file that it was read from, and what that file would lose if a new one replaced it. The
/// scene and its copies keep that among their settings; streams leave it out.
struct CFileGaps {
    CStringArray files{}; ///< that one first, and its copies that hold as much
    CString remarks{};    ///< the warnings of the reader, one a line
    CString failure{};    ///< why a part that scenes have a place for could not be read
    /// What the reader passed over without a warning, in words for the user. Without a value the format keeps no
    /// account, and anything may be missing.
    std::optional<std::set<CString>> parts{};

    bool AreOf(const CString& fileName) const;
    /// Whether that is the file that could only be read in part: nothing may replace it. New files may replace copies.
    bool Protect(const CString& fileName) const;
    static CFileGaps Of(const C3DScene& scene);
    void NoteIn(C3DScene& scene) const;
};

/// For readers, when they are done: what a writer of the same format would not put back, also when that is nothing.
void NoteLeftOut(C3DScene& scene, const std::set<CString>& parts);
/// The same for names of groups and the like, of which only those are lost that no object or material bears.
void NoteNamesLeftOut(C3DScene& scene, std::set<CString> names);
