/*
 * Writes and reads a whole scene: settings with the root's keys, then materials, then the tree,
 * whose nodes hand their objects to the stream context attached to the archive. The context's
 * table turns repeated objects into references by id. After loading, the same table and the new
 * material ids repair what objects refer to, and only then do the nodes get their closing call.
 */
#include "3dzor/scene/tree/SceneStream.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/ParserSceneInfo.h"
#include "3dzor/scene/tree/SceneWalks.h"

#include <utility>

namespace {

// Written after knownObject for a node without an object, so no real object may have this id.
constexpr uint32_t kNoObject = 0xFFFFFFFF;

enum : uint32_t { objectFollows = 0, knownObject = 1 };

/// The tree's record has no place for what the root carries: its keys travel with the settings.
constexpr uint32_t kRootKeys = "ROOT"_4cc;

void StoreRootKeys(C3DSceneNode& root, CCustomData& settings) {
    if (root.GetKeyNbr() == 0) return;
    CMemFile file;
    CArchiveEx archive(&file, CArchive::store);
    root.SerializeKeys(archive);
    // Closing flushes what the archive still buffers; the bytes would be incomplete before that.
    archive.Close();
    const auto bytes = file.GetBytes();
    settings.SetBinary(kRootKeys, bytes.data(), uint32_t(bytes.size()));
}

void LoadRootKeys(C3DSceneNode& root, CCustomData& settings) {
    uint32_t size;
    const auto* bytes = static_cast<const std::byte*>(settings.GetCustomPtr(kRootKeys, size));
    if (!bytes) return;
    CMemFile file(std::span(bytes, size));
    CArchiveEx archive(&file, CArchive::load);
    root.SerializeKeys(archive);
    // This waits until the keys are read, since the bytes belong to this record. Afterwards the
    // keys live in the root alone.
    settings.RemoveCustom(kRootKeys);
}

/// Kinds of objects that a program adds to polygon meshes are known to that program only.
const CRuntimeClass* GetStoredClass(const C3DBaseObject* object) {
    return ObjectAs<C3DObject>(object) ? RUNTIME_CLASS(C3DObject) : object->GetRuntimeClass();
}

}

CSceneStream::CSceneStream(CArchiveEx& archive, C3DScene& scene)
    : m_archive(archive), m_scene(scene), m_formerData(archive.GetData()) {
    // Nodes get nothing but the archive, so they reach the context through its data pointer. The
    // destructor puts the former value back.
    archive.SetData(this);
}

CSceneStream::~CSceneStream() { m_archive.SetData(m_formerData); }

CSceneStream& CSceneStream::Get(CArchiveEx& archive) {
    // Only null is caught here; the cast relies on the data pointer having been set by a
    // CSceneStream.
    if (!archive.GetData()) throw CArchiveException(CArchiveException::genericException);
    return *static_cast<CSceneStream*>(archive.GetData());
}

void CSceneStream::WriteObject(CArchiveEx& archive, C3DBaseObject* object) {
    const uint32_t id = object ? object->GetObjectID() : kNoObject;
    C3DBaseObject* const* known = m_objects.Find(id);
    // Both id and pointer must match. For two nodes that show object 7, the first writes
    // objectFollows, the class and the object, the second just knownObject and 7.
    if (!object || (known && *known == object)) {
        archive << uint32_t(knownObject) << id;
        return;
    }
    m_objects.Insert(id, object); // a stream that was read twice brings two objects of one id
    archive << uint32_t(objectFollows);
    archive.WriteClass(GetStoredClass(object));
    object->Serialize(archive);
}

C3DBaseObject* CSceneStream::ReadObject(CArchiveEx& archive) {
    uint32_t kind;
    archive >> kind;
    if (kind == knownObject) {
        uint32_t id;
        archive >> id;
        if (id == kNoObject) return nullptr;
        C3DBaseObject* const* known = m_objects.Find(id);
        if (!known) throw CArchiveException(CArchiveException::badIndex);
        return (*known)->Copy(COPY_INSTANCE);
    }
    if (kind != objectFollows) throw CArchiveException(CArchiveException::badIndex);
    // The reference is held here so that it is released if reading the object throws; Detach then
    // passes it to the caller.
    CRef<C3DBaseObject> object(
        static_cast<C3DBaseObject*>(archive.ReadClass(RUNTIME_CLASS(C3DBaseObject))->CreateObject()));
    object->Serialize(archive);
    // Later nodes name the object by the id in the stream, so it is entered after Serialize has
    // read that id and before the object gets a new one.
    m_objects.Insert(object->GetObjectID(), object.Get());
    object->RenewObjectID();
    return object.Detach();
}

void CSceneStream::RenewReferences() {
    CHashMap<uint32_t, uint32_t> materials = m_scene.GetMaterialTable().RenewIDs();
    const auto renew = [&](uint32_t& id) {
        if (id == 0 || id == C3DFaceList::kNoMaterial) return;
        // The new id is remembered, so that faces sharing a missing material still share one id.
        if (!materials.IsFound(id)) materials.Insert(id, C3DMaterial::CreateID()); // one that the table lacks
        id = *materials.Find(id);
    };
    // Each object must be met once: a second pass would take the new ids for old ones and replace
    // them again.
    for (const auto& [node, object] : WalkNodes(m_scene, OBJECT_ALL, WALK_OBJECTS_ONCE)) {
        if (auto* const camera = ObjectAs<C3DCamera>(object)) {
            // The camera still holds the stream's id for its target, which may have been read
            // after the camera itself, so this can't be done while reading.
            C3DBaseObject* const* const target = m_objects.Find(camera->GetTargetID());
            camera->SetTarget(target ? *target : nullptr);
        }
        if (auto* const curve = ObjectAs<C3DCurve>(object)) {
            uint32_t id = curve->GetMaterialID();
            renew(id);
            curve->SetMaterialID(id);
        }
        const auto* const geom = ObjectAs<C3DGeomObject>(object);
        C3DFaceList* const faces = geom ? geom->GetFaceList() : nullptr;
        if (!faces) continue;
        for (uint32_t& id : faces->GetMaterials()) renew(id);
        for (int face = 0; faces->HasBackFaceMaterials() && face < faces->GetSize(); face++) {
            uint32_t id = faces->GetBackFaceMaterial(unsigned(face));
            renew(id);
            faces->SetBackFaceMaterial(unsigned(face), id);
        }
        // The table is keyed by material id, so it is out of date once the ids have changed.
        faces->DeleteMaterialsHashMap();
    }
}

void C3DScene::Serialize(CArchiveEx& archive) {
    constexpr uint32_t kVersion = 1;
    CSceneStream context(archive, *this);
    if (archive.IsStoring()) {
        for (CTreeNode* node = GetChildNode(); node; node = CTree::GetNextNode(node))
            static_cast<C3DSceneNode*>(node)->PreSerialize(archive, node == GetChildNode());
        archive << kVersion << uint32_t(m_parserData.Get() != nullptr);
        if (m_parserData) archive << uint64_t(0) << m_parserData->m_parserClass << uint8_t(m_parserData->m_loading);
        // A copy is changed, so the scene's own settings keep the unstreamed record and don't gain
        // the root's keys.
        CCustomData settings = m_settings;
        settings.RemoveCustom(kUnstreamedRecord);
        StoreRootKeys(*GetRoot(), settings);
        settings.Serialize(archive);
    } else {
        uint32_t version, hasParserData;
        archive >> version >> hasParserData;
        if (version != kVersion) throw CArchiveException(CArchiveException::badSchema);
        if (hasParserData) {
            uint64_t handle; // meant something to the writer alone
            uint32_t parserClass;
            uint8_t loading;
            archive >> handle >> parserClass >> loading;
            m_parserData = CRef(new CParserSceneInfo(loading != 0, parserClass, nullptr));
        }
        m_settings.Serialize(archive);
        LoadRootKeys(*GetRoot(), m_settings);
    }
    m_materials.Serialize(archive);
    CTree::Serialize(archive);
    // The tree has to be complete, and this comes before PostSerialize so that objects see their
    // final ids there.
    if (archive.IsLoading()) context.RenewReferences();
    for (CTreeNode* next = GetChildNode(); next;) {
        // The next node is fetched first, which also tells whether this one is the last.
        auto* const node = dynamic_cast<C3DSceneNode*>(std::exchange(next, CTree::GetNextNode(next)));
        if (!node) throw CArchiveException(CArchiveException::badClass);
        node->PostSerialize(archive, !next);
    }
}
