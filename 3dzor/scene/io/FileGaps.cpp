/*
 * Stores what a scene lacks of its file as one record in the scene's custom data. NoteIn writes
 * the whole record and Of reads it back; the helpers for readers go through both, so what was
 * noted earlier survives. Whether there is an account of parts is a mark of its own.
 */
#include "3dzor/scene/io/FileGaps.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/tree/SceneStream.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>

namespace {

constexpr unsigned kFiles = "FILE"_4cc, kRemarks = "REMA"_4cc, kFailure = "FAIL"_4cc, kParts = "PART"_4cc,
                   kHasAccount = "ACCO"_4cc;

}

bool CFileGaps::AreOf(const CString& fileName) const {
    return std::ranges::any_of(files, [&](const CString& file) { return fileIsSameFile(fileName, file); });
}

bool CFileGaps::Protect(const CString& fileName) const {
    return !failure.IsEmpty() && !files.IsEmpty() && fileIsSameFile(fileName, files[0]);
}

CFileGaps CFileGaps::Of(const C3DScene& scene) {
    CFileGaps gaps;
    CCustomData record;
    if (!scene.GetCustomData().GetCustomData(kUnstreamedRecord, record)) return gaps;
    record.GetStringArray(kFiles, gaps.files);
    record.GetString(kRemarks, gaps.remarks);
    record.GetString(kFailure, gaps.failure);
    // Without the mark, parts stays without a value, which differs from an empty set: nothing
    // known against nothing left out.
    if (!record.HasData(kHasAccount)) return gaps;
    CStringArray parts; // an empty one is not in the record
    record.GetStringArray(kParts, parts);
    gaps.parts.emplace(parts.begin(), parts.end());
    return gaps;
}

void CFileGaps::NoteIn(C3DScene& scene) const {
    CCustomData record;
    record.SetStringArray(kFiles, files);
    record.SetString(kRemarks, remarks);
    record.SetString(kFailure, failure);
    if (parts) {
        CStringArray texts;
        for (const CString& part : *parts) texts.Add(part);
        record.SetStringArray(kParts, texts);
        record.SetBool(kHasAccount, true);
    }
    scene.GetCustomData().SetCustomData(kUnstreamedRecord, record);
}

void NoteLeftOut(C3DScene& scene, const std::set<CString>& parts) {
    CFileGaps gaps = CFileGaps::Of(scene);
    // Even an empty set of parts starts the account, so a reader with nothing to report says so.
    if (!gaps.parts) gaps.parts.emplace();
    gaps.parts->insert(parts.begin(), parts.end());
    gaps.NoteIn(scene);
}

void NoteNamesLeftOut(C3DScene& scene, std::set<CString> names) {
    // An empty name is no loss to anyone.
    names.erase(CString());
    for (const auto& [node, object] : WalkNodes(scene, OBJECT_ALL & ~OBJECT_GROUP)) names.erase(node->GetName());
    for (const C3DMaterial* material : WalkMaterials(scene)) names.erase(material->GetName());
    // If every name lives on, no account is started here.
    if (!names.empty()) NoteLeftOut(scene, {LoadStringW(TEXT_NAMES)});
}
