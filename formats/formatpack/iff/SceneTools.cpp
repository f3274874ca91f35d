/*
 * Orders linked records, lists the folders above a file, tidies paths, names materials and puts
 * finished chunks on disk. The functions keep no state of their own; what they alter belongs to
 * the caller, such as the list of parents, the table of used names and the parser's result code.
 */
#include "formats/formatpack/iff/SceneTools.h"

#include "3dzor/scene/tree/Scene.h"
#include "formats/common/ParserFile.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/iff/IffChunks.h"
#include "formats/formatpack/iff/Warnings.h"
#include "platform/core/IffWriter.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/StringTools.h"

std::vector<uint32_t> OrderParentsFirst(std::span<uint32_t> parents) {
    enum State : uint8_t { WAITING, ON_PATH, PLACED };
    std::vector<State> states(parents.size(), WAITING);
    std::vector<uint32_t> order, path;
    for (uint32_t start = 0; start < parents.size(); start++) {
        uint32_t at = start;
        // Climbs from child to parent, so the path is emptied from its back to put parents first.
        // With the parents {1, 0} the climb from 0 collects 0 and 1, meets 0 again, cuts the
        // parent of 1 and gives the order 1, 0.
        for (; at != kIffNone && states[at] == WAITING; at = parents[at]) {
            states[at] = ON_PATH;
            path.push_back(at);
        }
        if (at != kIffNone && states[at] == ON_PATH) parents[path.back()] = kIffNone;
        for (; !path.empty(); path.pop_back()) {
            states[path.back()] = PLACED;
            order.push_back(path.back());
        }
    }
    return order;
}

CStringArray GetFoldersUpwards(const CString& fileName) {
    const std::wstring path = fileMakeAbsolutePath(fileGetCurrentDirectory(), fileName).Str();
    CStringArray folders;
    for (size_t end = path.size(); end-- > 0;)
        if (path[end] == L'/') folders.Add(CString(path.substr(0, end + 1)));
    return folders;
}

CString ToSlashedPath(CString path) {
    path = WithSlashes(path);
    // Takes the slash behind the colon away first, so that the next step doesn't double it: C:/a
    // and C:a both end as C:/a.
    path.Replace(L":/", L":");
    path.Replace(L":", L":/");
    return path;
}

std::map<uint32_t, CString> GetUniqueMaterialNames(const C3DScene& scene, CHashTable<CString>& used, int longest) {
    std::map<uint32_t, CString> names;
    for (const C3DMaterial* material : GetMaterials(scene)) {
        const CString name = material->GetName().IsEmpty() ? LoadStringW(TEXT_MATERIAL) : material->GetName();
        names[material->GetMaterialID()] = GetUniqueName(used, name, longest);
    }
    return names;
}

bool SaveChunks(CIffWriter& writer, const CString& fileName, C3DParser& parser, CIoOptions& options) {
    const std::string_view bytes = writer.Finish();
    // Checked before the file is touched, so a scene that is too large leaves an existing file as
    // it was.
    if (writer.HasOverflowed()) {
        parser.GetIoMgr().SetIoError(LoadStringW(TEXT_TOO_LARGE), &options);
        return false;
    }
    SaveBytes(fileName, bytes);
    return true;
}
