#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/io/SceneImportOptions.h"
#include "3dzor/scene/objects/MeshCheck.h"
#include "3dzor/scene/tree/Scene.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"

#include <map>

namespace {

constexpr unsigned kAllChannels = 0xFFFF;

/// Repairs what came in broken, and says what that was.
void RepairObject(C3DGeomObject& object, const CString& name, CSceneImportOptions& options) {
    const CMeshRepairs repairs = RepairMesh(object);
    const auto report = [&](unsigned text, size_t count) {
        if (count > 0) options.AddLogInfo(IoLogInfo::warning, FormatString(text, name, count));
    };
    report(9146, repairs.coordinates);
    if (repairs.faces > 0)
        options.AddLogInfo(IoLogInfo::warning, FormatString(9147, name, repairs.faces, repairs.firstFace));
    report(9149, repairs.channelFaces + repairs.channelValues);
    report(9150, repairs.channels);
}

void TreatObject(C3DGeomObject& object, const CString& name, CSceneImportOptions& options) {
    const unsigned flags = options.m_flags;
    RepairObject(object, name, options);
    object.SortFaces(FACE_SORT_MATERIAL);
    if (flags & IMPORT_WELD) {
        const int faces = object.GetFaceNbr();
        object.Weld3DPoints(0, true, kAllChannels);
        if (const int lost = faces - object.GetFaceNbr())
            options.AddLogInfo(IoLogInfo::information, FormatString(9152, name, lost));
    }
    if (const size_t doubled = RemoveDoubledFaces(object))
        options.AddLogInfo(IoLogInfo::warning, FormatString(9148, name, doubled));
    if (flags & IMPORT_MERGE_COPLANAR) object.MergeCoplanarFaces(0, kAllChannels);
    if (flags & IMPORT_UNIFY_NORMALS) object.UnifyNormals();
    if (flags & IMPORT_TRIANGULATE) object.Triangulate(kAllChannels);
    object.FreeExtra();
}

}

void C3DScene::CheckoutNode(CSceneImportOptions& options) {
    std::map<unsigned, int> countOfKind;
    C3DBaseObject* object = nullptr;
    for (C3DNodePos pos = GetFirstNode(OBJECT_ALL, WALK_OBJECTS_ONCE); pos;) {
        C3DSceneNode* node = GetNextNode(object, pos);
        const int count = ++countOfKind[object->GetKindOf()];
        if (node->GetName().IsEmpty()) node->SetName(FormatString(L"%s %d", object->GetTypeString(), count));
        if (auto* mesh = ObjectAs<C3DGeomObject>(object)) TreatObject(*mesh, node->GetName(), options);
    }
    Sort(GetRoot(), [](const CTreeNode* a, const CTreeNode* b) {
        return static_cast<const C3DSceneNode*>(a)->GetName().CompareNoCase(
                   static_cast<const C3DSceneNode*>(b)->GetName()) < 0;
    });
}

void C3DScene::CheckoutImport(CSceneImportOptions& options) {
    const unsigned flags = options.m_flags;
    if (flags & IMPORT_NO_CHECK) return;
    if (flags & IMPORT_CLEAN_GROUPS) CleanGroups(true);
    OrientScene(options.m_upAxis, true);
    SwapCoordinates(options.m_swap);
    CheckoutNode(options);
    if (flags & IMPORT_GLOBAL_COORDINATES) ConvertToGlobalCoordinates();
    if (flags & IMPORT_CONCATENATE)
        Concatenate(nullptr, fileStripPath(GetFilename().GetFileName()), nullptr, true, nullptr, false);
    else if (flags & IMPORT_CONCATENATE_BY_MATERIAL)
        ConcatenateByMaterials(nullptr, true, nullptr);
    if (flags & IMPORT_GENERATE_UV) GenerateUVW();

    int number = 0;
    for (unsigned pos = GetFirstMaterial(); pos != CMaterials::kEnd;) {
        C3DMaterial* material = GetNextMaterial(pos);
        number++;
        if (material->GetName().IsEmpty()) material->SetName(FormatString(L"%s %d", LoadStringW(9332), number));
    }
}
