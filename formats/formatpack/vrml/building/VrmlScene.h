#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/Warnings.h"
#include "formats/formatpack/vrml/syntax/VrmlNode.h"

/// Gives the numbers of a node's field by its name; none when the node has no such field.
using GetVrmlReals = std::function<std::span<const float>(std::string_view field)>;

/// The matrix of a Transform of either version, or of a Translation, Rotation, Scale or MatrixTransform.
C4x4TMatrix<float> GetVrmlMatrix(const GetVrmlReals& get);
/// What a TextureTransform or Texture2Transform does to texture coordinates, which point up in files.
C4x4TMatrix<float> GetVrmlTextureMatrix(const GetVrmlReals& get, VrmlVersion version);

inline CRGBColor ToColor(const float* rgb) { return {rgb[0], rgb[1], rgb[2], 255.0f}; }

/// Those that a Cone or Cylinder shows.
struct VrmlParts {
    bool sides = true, top = true, bottom = true;
};

/// The scene that a reader of either version builds. Nodes that are used again and again can make it far larger than
/// its files, so all that goes into it is paid from an allowance that grows with their lengths.
class CVrmlScene {
public:
    explicit CVrmlScene(CIoOptions& log);

    C3DScene& Get() { return *m_scene; }
    C3DScene* Detach() {
        NoteLeftOut(*m_scene, m_passedOver);
        NoteNamesLeftOut(*m_scene, m_otherNames);
        return m_scene.Detach();
    }

    void AllowForFile(uint64_t length);
    /// Throws `CVrmlError` when the allowance is used up.
    void Spend(size_t bytes);
    /// For the time that a look at a node takes.
    void SpendVisit() { Spend(64); }
    /// For that of a search on the disk.
    void SpendSearch() { Spend(4000); }

    template <class... Arguments> void Warn(VrmlText text, const Arguments&... arguments) {
        m_warnings.Add(text, arguments...);
    }
    /// Tells that nodes of this one's class are left out.
    void LeaveOut(const CVrmlNode& node);
    /// The same for what is no part of a model: that is told when the file is to be replaced.
    void PassOver(const CVrmlNode& node);
    void PassOver(const CVrmlNode& node, std::string_view field);
    /// For a group, which will not be written, or a material that looks like another.
    void PassOverName(std::string_view name);

    /// The node takes the object.
    C3DSceneNode* AddNode(C3DSceneNode* parent, C3DBaseObject* object, const CString& name = {});
    void SetMatrix(C3DSceneNode& node, const C4x4TMatrix<float>& matrix);
    C3DMaterial& AddMaterial(std::string_view name);
    CMaterialMap* AddTexture(C3DMaterial& material, const CString& file, unsigned channel);
    /// The mesh of a Box, Cube, Cone, Cylinder or Sphere around the origin, for the caller; null for other nodes. The
    /// materials are one for all or, but for a Sphere, one for each part, as VRML 1.0 counts them.
    C3DBaseObject* CreatePrimitive(const CVrmlNode& node, const GetVrmlReals& get, const VrmlParts& parts,
                                   std::span<const uint32_t> materials);

    /// For meshes: a place for each of `count` values, all -1, as they must be left.
    std::span<int> GetPlaces(size_t count);

private:
    CRef<C3DScene> m_scene;
    CWarnings m_warnings;
    std::set<CString> m_passedOver, m_otherNames;
    uint64_t m_allowance = uint64_t(256) << 20;
    CLargeArray<int> m_places;
};
