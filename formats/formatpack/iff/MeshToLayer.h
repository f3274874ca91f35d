#pragma once

#include "3dzor/mesh/faces/FaceList.h"
#include "formats/formatpack/iff/IffLayer.h"
#include "zortools/foundation/containers/InstanciatedObject.h"

class C3DGeomObject;
class C3DMaterial;
class C3DScene;
class CChannel;

/// Fills a layer from an object, which stays as it is: the way back of `CLayerToMesh`, without its mirroring.
class CMeshToLayer {
public:
    /// Faces with more corners than the dialect can hold are cut into triangles, and missing normals computed.
    CMeshToLayer(const C3DGeomObject& object, const C3DScene& scene, IffDialect dialect, IffLayer& layer);
    ~CMeshToLayer();

    /// Of one kind, in their order.
    std::vector<CChannel*> GetChannels(IffMapKind kind) const;
    /// The channel that a material's texture or vertex colours take their values from; null when there is none.
    CChannel* FindChannel(IffMapKind kind, const C3DMaterial& material) const;
    /// The materials of the faces, in the order of their first use.
    std::vector<uint32_t> GetMaterials() const;
    /// That of the first face which has values in the channel; kIffNone when none has.
    uint32_t GetFirstMaterial(const CChannel& channel) const;

    /// Whether none, some or all of its faces are those of a subdivided mesh.
    FLAGRESULT IsSubdivided() const;

    void AddPoints();
    /// Plain faces first, then the subdivided ones as polygons of that type. `tags` has an entry for each of
    /// `GetMaterials`.
    void AddFaces(uint32_t subdividedType, const std::map<uint32_t, uint32_t>& tags);
    /// After the faces. Those of the materials in `exceptions` take their values from other channels; any may be null.
    void AddMap(IffMapKind kind, std::string_view name, const CChannel* channel,
                const std::map<uint32_t, const CChannel*>& exceptions = {});

private:
    CRef<C3DGeomObject> m_copy; // where the object needed a change
    const C3DGeomObject* m_object;
    IffDialect m_dialect;
    IffLayer& m_layer;
    CLargeArray<uint32_t> m_faces; // that the polygons were made of
};
