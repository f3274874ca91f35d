/*
 * Gives tests of chunked files their tools: helpers that lay out big-endian chunks as strings,
 * builders of small scenes with textures, projections and curves, and descriptions of scenes as
 * text. The fixture joins them: ExpectSameWorldAfterSaving saves a scene, reads it back and
 * compares the two through DescribeWorld, which finds a change in where faces lie or how they are
 * textured, but not in their order. ReadPlain takes bytes made by hand instead.
 */
#pragma once

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/scene/materials/TextureProjection.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"

#include <gmock/gmock.h>

// Files of chunks put together by hand, and scenes in words that can be compared.
namespace iff {

inline std::string U2(unsigned value) { return {char(value >> 8), char(value)}; }
inline std::string U4(unsigned value) { return U2(value >> 16) + U2(value); }
inline std::string U2s(std::initializer_list<unsigned> values) {
    std::string bytes;
    for (const unsigned value : values) bytes += U2(value);
    return bytes;
}
inline std::string F4(std::initializer_list<double> values) {
    std::string bytes;
    for (const double value : values) bytes += U4(std::bit_cast<uint32_t>(float(value)));
    return bytes;
}
// One zero or two, to end the text and make its length even: ab and abc both take 4 bytes.
inline std::string S0(const std::string& text) { return text + std::string(2 - text.size() % 2, '\0'); }
// The size leaves out the 8 bytes of the header. No padding is added, so a body should have an
// even length.
inline std::string Chunk(const char* id, const std::string& body) { return id + U4(unsigned(body.size())) + body; }
inline std::string Sub(const char* id, const std::string& body) { return id + U2(unsigned(body.size())) + body; }
// The type counts as part of the body, so the size is 4 more than that of the chunks.
inline std::string Form(const char* type, const std::string& chunks) { return Chunk("FORM", type + chunks); }

/// The corners of a unit square, and a point above it.
inline const std::string kPoints = Chunk("PNTS", F4({0, 0, 0, 1, 0, 0, 1, 1, 0, 0, 1, 0, 0, 0, 2}));

/// The chunks of a file, each with its header.
inline std::vector<std::string> SplitChunks(const std::string& file) {
    std::vector<std::string> chunks;
    // The first 12 bytes are FORM, the size and the type. The step is the length of the chunk just
    // added, header included, so chunks have to lie end to end.
    for (size_t at = 12; at < file.size(); at += chunks.back().size()) {
        size_t size = 0;
        for (size_t i = 4; i < 8; i++) size = size << 8 | uint8_t(file[at + i]);
        chunks.push_back(file.substr(at, 8 + size));
    }
    return chunks;
}

inline std::string InWords(std::initializer_list<double> values) {
    std::string text;
    // Whole hundredths hide rounding: 0.4999999 and 0.5 both give 50.
    for (const double value : values) text += (text.empty() ? "" : ",") + std::to_string(std::lround(value * 100));
    return text;
}

inline C3DSceneNode* FindNode(const C3DScene& scene, const wchar_t* name, unsigned kinds = OBJECT_GEOMETRY) {
    for (const auto& [node, object] : WalkNodes(scene, kinds))
        if (node->GetName() == name) return node;
    // Throws rather than returning null, so a test can use the result at once.
    throw std::runtime_error("no node " + ToUtf8(name));
}

/// Each face as its corners in the world, in hundredths, in the order that shows its front and with the texture
/// coordinates that its material uses; each curve as its segments.
inline std::multiset<std::string> DescribeWorld(const C3DScene& scene) {
    // In a multiset the order of nodes and faces plays no part, but a face that comes twice counts
    // twice.
    std::multiset<std::string> world;
    for (const auto& [node, object] : WalkGeometry(scene)) {
        C4x4TMatrix<float> matrix;
        node->GetNodeTM(0, matrix);
        const auto place = [&](int index) {
            const C3DTPoint<float> point(object->GetPointList()->GetPoints()[index], matrix);
            return InWords({point.x, point.y, point.z});
        };
        if (object->GetKindOf() == OBJECT_CURVE)
            for (int i = 1; i < object->GetPointNbr(); i++) world.insert(place(i - 1) + " to " + place(i));
        const TinyFaces faces = GetFaces(*object);
        for (size_t face = 0; face < faces.size(); face++) {
            const C3DMaterial* material = scene.GetMaterialByID(object->GetFaceList()->GetMaterials()[face]);
            const CMaterialMap* map = material ? material->GetDiffuseMaps() : nullptr;
            CUVWFaceList* uvFaces = nullptr;
            CUVWPointList* uvs = nullptr;
            if (map) object->GetChannels()->GetUVWChannelByID(map->GetChannelID(), uvFaces, uvs);
            std::vector<std::string> corners;
            for (size_t i = 0; i < faces[face].size(); i++) {
                std::optional<CUVWPoint> uv;
                // Projected from the mesh's own point, before the node's matrix; otherwise the
                // coordinates come from the map's channel.
                if (map && CTextureProjection::IsGenerated(map->GetProjection()))
                    uv = CTextureProjection(*map).Project(object->GetPointList()->GetPoints()[faces[face][i]],
                                                          map->GetAxis());
                else if (uvs && uvFaces->IsValid(face))
                    uv = uvs->GetPoints()[uvFaces->GetCorners(face)[i]];
                corners.push_back(place(faces[face][i]) + (uv ? "/" + InWords({uv->u, uv->v}) : ""));
            }
            // A matrix that mirrors turns the front of a face to the back, so its corners are read
            // the other way round.
            if (matrix.Determinant() < 0) std::ranges::reverse(corners);
            // Begins at the smallest corner, so b c a and a b c are the same face, while a c b
            // still shows the other side.
            std::ranges::rotate(corners, std::ranges::min_element(corners));
            std::string text;
            for (const std::string& corner : corners) text += (text.empty() ? "" : " ") + corner;
            world.insert(text);
        }
    }
    return world;
}

/// Coordinates that differ at every point, and with the channel's `shift`.
inline void AddUV(C3DGeomObject& mesh, unsigned id, float shift) {
    // The channel's faces are a copy of the mesh's, so a corner's index finds the coordinates of
    // its own point, added in the same order. With shift 1, the point (1, 1, 0) gets (1.5, 0.25).
    auto* channel = new CUVWChannel(id);
    *channel->GetFaceList() = *mesh.GetFaceList();
    for (const auto& point : mesh.GetPointList()->GetPoints())
        channel->GetUVWPointList()->Add({point.x / 2 + shift, point.y / 4, 0});
    mesh.AddChannel(channel);
}

inline C3DMaterial* AddMaterial(C3DScene& scene, const wchar_t* name, MapProjection projection, unsigned channel) {
    C3DMaterial* material = scene.CreateNewMaterial();
    material->SetName(name);
    material->AddMaterialMap(L"./Images/wood.png", channel, MAP_DIFFUSE, projection);
    return material;
}

inline C3DObject* Paint(C3DObject* mesh, std::initializer_list<const C3DMaterial*> materials) {
    // One material per face from the first on; the mesh needs at least as many faces as there are
    // materials.
    uint32_t* id = mesh->GetFaceList()->GetMaterials().data();
    for (const C3DMaterial* material : materials) *id++ = material->GetMaterialID();
    return mesh;
}

inline C3DCurve* MakeCurve(int points) {
    auto* curve = new C3DCurve;
    curve->SetPointList(new C3DPointList);
    for (int i = 0; i < points; i++) curve->GetPointList()->Add({i, i % 2, 3});
    return curve;
}

/// Two squares that share two textured materials, whose channels have the same ids and other values.
inline CRef<C3DScene> MakeTexturedScene() {
    CRef<C3DScene> scene(C3DScene::Create());
    const C3DMaterial* wood = AddMaterial(*scene, L"Wood", PROJECTION_UV, 1);
    // Both are called Wood and differ in their channel alone, so a writer that goes by name would
    // mix them up.
    const C3DMaterial* other = AddMaterial(*scene, L"Wood", PROJECTION_UV, 2);
    C3DObject* first = Paint(MakeSquare(), {wood, other});
    AddUV(*first, 1, 0);
    AddNode(*scene, L"First", first);
    AddUV(*first, 2, 1);
    // Materials and channels come in the other order than on the first square, and the shifts 0 to
    // 3 tell the four channels apart.
    C3DObject* second = Paint(MakeSquare(), {other, wood});
    AddUV(*second, 2, 2);
    AddUV(*second, 1, 3);
    Move(AddNode(*scene, L"Second", second), 0, 0, 5);
    return scene;
}

/// A square with a texture projected from an odd place.
inline CRef<C3DScene> MakeProjectedScene(MapProjection projection) {
    CRef<C3DScene> scene(C3DScene::Create());
    const C3DMaterial* material = AddMaterial(*scene, L"Map", projection, unsigned(-1));
    CMaterialMap& map = *material->GetDiffuseMaps();
    map.SetAxis(MAP_AXIS_Y);
    // The three axes get different values, so that one taken for another shows in the coordinates.
    map.SetTile(0, {2, 1, 0});
    map.SetScale(0, {2, 4, 0.5});
    map.SetTranslation(0, {0.3, -0.2, 0.7});
    map.SetRotation(0, CQuaternion(0.4, -0.9, 2.1));
    AddNode(*scene, L"Square", Paint(MakeSquare(), {material, material}));
    return scene;
}

class Test : public FormatTest {
protected:
    std::string GetWarnings() const { return ToUtf8(importLog.GetLogText(IoLogInfo::warning | IoLogInfo::error)); }

    /// As the reader makes it, in the file's axes.
    CRef<C3DScene> ReadPlain(const char* name, const std::string& bytes, unsigned flags = IMPORT_NO_CHECK) {
        importLog = CSceneImportOptions(flags);
        C3DIo io(CFileNameSpec(folder.Write(name, bytes), 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        CRef<C3DScene> scene(io.Read(false, &importLog));
        result = io.GetIoError();
        return scene;
    }
    CRef<C3DScene> ExpectSameWorldAfterSaving(C3DScene& scene, const char* name) {
        EXPECT_TRUE(Save(scene, folder.File(name)));
        CRef<C3DScene> again = Read(folder.File(name));
        // An exception, since the ASSERT macros of gtest need a function that returns void.
        if (!again) throw std::runtime_error("can't read back: " + GetWarnings());
        EXPECT_EQ(DescribeWorld(*again), DescribeWorld(scene));
        return again;
    }
};

}
