/*
 * Turns a DirectX mesh file into a new scene. LoadXScene parses the text into plain structs, then
 * the materials are created, because faces need their ids, and last a recursion builds an object
 * or group for each frame. Within a mesh CutFaces comes first: its list of corner places drives
 * the points, normals, texture coordinates and colours of the triangles alike, which keeps them in
 * step. What can't be taken over gathers in one set of names, reported through the options.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/PolygonTriangulator.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/BlockFormats.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "formats/directxport/DirectXIo.h"
#include "platform/xfile/XFile.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"

#include <cmath>

namespace {

// Entry i of `corners` belongs to triangle i / 3, whose material number is attributes[i / 3].
// Places are kept rather than points because mesh.normalCorners is looked up by the same places.
struct Triangles {
    std::vector<size_t> corners; // places among the mesh's, in the scene's direction
    std::vector<uint32_t> attributes;
};

// `first` is where the current face begins in mesh.corners. It moves on by the size of the face
// even when that is left out, or all later faces would read the wrong corners.
Triangles CutFaces(const XMesh& mesh, std::span<const C3DTPoint<float>> points, std::set<std::string>& leftOut) {
    const auto isFinite = [&](int i) {
        return std::ranges::all_of(mesh.points[size_t(i)], [](float value) { return std::isfinite(value); });
    };
    Triangles triangles;
    CPolygonTriangulator triangulator;
    size_t first = 0;
    for (size_t face = 0; face < mesh.sizes.size(); first += mesh.sizes[face++]) {
        const std::span corners(mesh.corners.data() + first, mesh.sizes[face]);
        const auto add = [&](size_t a, size_t b, size_t c) {
            // a, b and c count from the start of the face, so `first` is added, and c before a
            // reverses the direction. For a face that begins at 4, the triangle 0, 1, 2 becomes 6,
            // 5, 4.
            triangles.corners.insert(triangles.corners.end(), {first + c, first + b, first + a});
            triangles.attributes.push_back(mesh.attributes[face]);
        };
        // Triangles need no cutting, and polygons with an infinite or NaN point are kept from the
        // triangulator. Both take the fan, which looks at no coordinates: five corners give 0 1 2,
        // 0 2 3 and 0 3 4.
        if (corners.size() < 3)
            leftOut.insert("MeshFace");
        else if (corners.size() > 3 && std::ranges::all_of(corners, isFinite))
            for (const auto& [a, b, c] : triangulator.Triangulate(corners, points)) add(a, b, c);
        else
            for (size_t i = 2; i < corners.size(); i++) add(0, i - 1, i);
    }
    return triangles;
}

// Serves the mesh, its texture coordinates and its colours, since the file gives the latter two by
// point and their faces therefore have the same corners.
void SetTriangles(CFaceList& faces, const XMesh& mesh, const Triangles& triangles) {
    std::ranges::transform(triangles.corners, faces.SetTriangles(triangles.attributes.size()).begin(),
                           [&](size_t corner) { return mesh.corners[corner]; });
}

void AddNormals(C3DGeomObject& object, const XMesh& mesh, const Triangles& triangles) {
    if (mesh.normalCorners.empty()) return;
    CRef<CSpecNormalChannel> channel(new CSpecNormalChannel);
    SetValues(*channel->GetNormalVectorList(), mesh.normals,
              [](const XVector& n) { return C3DTVector<float>(n[0], n[1], n[2]); });
    std::vector<uint32_t> sizes(triangles.attributes.size(), 0);
    std::vector<int> corners;
    for (size_t i = 0; i < triangles.corners.size(); i++) {
        const int normal = mesh.normalCorners[triangles.corners[i]];
        // A negative number means that the corner has no normal. It enters neither list: with one
        // missing in triangle 2, which has places 6 to 8, sizes[2] is 2.
        if (normal < 0) continue;
        sizes[i / 3]++;
        corners.push_back(normal);
    }
    SetFaces(*channel->GetNormalFaceList(), sizes, corners, FACE_SKIPPED);
    if (channel->Normalize()) object.AddChannel(channel.Detach());
}

void AddChannels(C3DGeomObject& object, const XMesh& mesh, const Triangles& triangles) {
    AddNormals(object, mesh, triangles);
    const auto add = [&](CChannel* channel) {
        object.AddChannel(channel);
        SetTriangles(*channel->GetFaceList(), mesh, triangles);
    };
    for (const XTextureSet& set : mesh.textureSets) {
        if (set.width < 2) continue;
        auto* channel = new CUVWChannel;
        add(channel);
        SetValues(*channel->GetUVWPointList(), set.values,
                  [](const XVector& value) { return CUVWPoint(value[0], value[1], value[2]); });
    }
    // This is the first set that was kept, which isn't the file's first if that had fewer than two
    // coordinates.
    if (const CChannel* first = object.GetChannelByIndex(0, CHANNEL_UVW))
        object.SetGlobalUVWChannel(first->GetChannelID());
    if (mesh.colors.empty()) return;
    auto* channel = new CVCChannel;
    add(channel);
    // Files give about six decimals, which must come back as the bytes they were.
    SetValues(*channel->GetVCPointList(), mesh.colors, [](const XColor& c) {
        return CRGBColor(c[0] * 255 + 0.5f, c[1] * 255 + 0.5f, c[2] * 255 + 0.5f, c[3] * 255 + 0.5f, 1.f);
    });
    object.SetGlobalVCChannel(channel->GetChannelID(), 1);
}

uint32_t AddMaterial(C3DScene& scene, const XMaterial& from, const CStdioFileEx& file) {
    C3DMaterial& material = *scene.CreateNewMaterial();
    material.SetName(file.Decode(from.name));
    material.SetDiffuseColor(0, {from.diffuse[0], from.diffuse[1], from.diffuse[2], 255.f});
    material.SetAmbientColor(0, CRGBColor());
    material.SetSpecularColor(0, {from.specular[0], from.specular[1], from.specular[2], 255.f});
    SetOpacity(material, from.diffuse[3]);
    // The writer multiplies by the same kFullShininess, so both must change together.
    material.SetSpecularFactor(0, std::isnan(from.power) ? 0 : from.power / kFullShininess);
    material.AddMaterialMap(file.Decode(from.texture), unsigned(-1), MAP_DIFFUSE, PROJECTION_UV);
    // Ids are the scene's own and may differ from the places in the file's table, so Read collects
    // them in the file's order for MakeObject to look up.
    return material.GetMaterialID();
}

CRef<C3DGeomObject> MakeObject(const XMesh& mesh, std::span<const uint32_t> materials, std::set<std::string>& leftOut) {
    CRef points(MakePointList(mesh.points, [](const XVector& p) { return C3DTPoint<float>(p[0], p[1], p[2]); }));
    const Triangles triangles = CutFaces(mesh, points->GetPoints(), leftOut);
    // A mesh without a single triangle still keeps its points, as a curve.
    if (triangles.corners.empty()) return CRef<C3DGeomObject>(MakeCurve(points.Detach()));

    auto* faces = new C3DFaceList;
    CRef<C3DGeomObject> object(new C3DObject(points.Detach(), faces, nullptr));
    SetTriangles(*faces, mesh, triangles);
    // Triangles without a material in the file keep what the new face list has for them.
    for (size_t face = 0; face < triangles.attributes.size(); face++)
        if (const uint32_t attribute = triangles.attributes[face]; attribute != XMesh::kNoMaterial)
            faces->GetMaterials()[face] = materials[attribute];
    AddChannels(*object, mesh, triangles);
    return object;
}

}

C3DScene* CDirectXIo::Read(const CString& fileName, CSceneImportOptions& options) {
    CParserFile file(fileName, CParserFile::READ, IoFile::TEXT);
    std::set<std::string> leftOut;
    XScene read;
    try {
        read = LoadXScene(file.GetText(), leftOut);
    } catch (const CBlockError& error) {
        return Fail(IO_BAD_FORMAT, options, FromUtf8(error.what()));
    }
    ThrowIfCancelled();
    // The list is reported before failing too, since what was left out may explain why no frame
    // was found.
    if (read.frames.empty()) {
        ReportLeftOut(leftOut, options);
        return Fail(IO_NO_INFORMATION, options);
    }

    CRef<C3DScene> scene(C3DScene::Create());
    SetScene(scene.Get());
    std::vector<uint32_t> materials;
    for (const XMaterial& material : read.materials)
        materials.push_back(AddMaterial(*scene, material, file.GetTextFile()));
    // A lambda can't call itself by name, so it is passed along as `self`. Each node is made
    // before its children, which need it as their parent. Frames without points become groups, and
    // unnamed ones take the name of the file.
    const auto addFrames = [&](const auto& self, C3DSceneNode* parent, const std::vector<XFrame>& frames) -> void {
        for (const XFrame& frame : frames) {
            C3DBaseObject* object = frame.mesh.points.empty() ? static_cast<C3DBaseObject*>(new C3DGroup)
                                                              : MakeObject(frame.mesh, materials, leftOut).Detach();
            const CString name = file.GetTextFile().Decode(frame.name);
            self(self, AddNamedNode(*scene, parent, object, name.IsEmpty() ? fileStripPath(fileName, false) : name),
                 frame.children);
        }
    };
    addFrames(addFrames, nullptr, read.frames);
    // AddMaterial doesn't take over the emissive colour, so one that isn't black counts as left
    // out.
    const auto glows = [](const XMaterial& material) { return material.emissive != XVector{}; };
    if (std::ranges::any_of(read.materials, glows)) leftOut.insert(ToUtf8(LoadStringW(TEXT_GLOW)));
    ReportLeftOut(leftOut, options);

    std::set<CString> lost; // when it is written again
    for (const std::string& type : read.skipped) lost.insert(FromUtf8(type));
    if (read.hasPivots) lost.insert(LoadStringW(TEXT_PIVOTS));
    NoteLeftOut(*scene, lost);
    return scene.Detach();
}
