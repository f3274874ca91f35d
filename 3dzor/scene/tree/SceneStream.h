#pragma once

#include "3dzor/scene/objects/BaseObject.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/containers/HashMap.h"

/// A record among a scene's settings that streams leave out.
constexpr uint32_t kUnstreamedRecord = "SNFG"_4cc;

/// What the nodes of a scene share while they are written or read: each object stands in the stream once, at the first
/// node that shows it, and the others name it by its id. The ids may be those of another process, where they mean other
/// objects and materials than here: what is read gets new ones.
class CSceneStream {
public:
    /// For as long as it lives, the archive's nodes find it.
    CSceneStream(CArchiveEx& archive, C3DScene& scene);
    ~CSceneStream();
    CSceneStream(const CSceneStream&) = delete;
    CSceneStream& operator=(const CSceneStream&) = delete;

    /// Throws when no scene is being written or read.
    static CSceneStream& Get(CArchiveEx& archive);

    C3DScene& GetScene() const { return m_scene; }
    void WriteObject(CArchiveEx& archive, C3DBaseObject* object);
    /// The caller owns the reference; null for a node without an object.
    C3DBaseObject* ReadObject(CArchiveEx& archive);
    /// Once all is read: gives the materials new ids, and faces, curves and cameras those of what they name.
    void RenewReferences();

private:
    CArchiveEx& m_archive;
    C3DScene& m_scene;
    void* m_formerData;
    CHashMap<uint32_t, C3DBaseObject*> m_objects; // by the id that the stream knows them by
};
