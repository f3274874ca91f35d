/*
 * Builds one scene whose nodes show different features, writes it in many formats and reads it
 * back, with the program's own readers or with assimp. Both sides become flat lists of triangles
 * in one global space with Z up, so it does not matter how a file groups, indexes or splits its
 * faces. Compare takes one place inside each triangle of the first list, looks for it in the
 * second and keeps the first difference of each kind under a short key. The tests hold these keys
 * against the logged warnings or against the set that a format is expected to lose.
 */
#include "3dzor/mesh/math/PolygonTriangulator.h"
#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "3dzor/scene/tree/UpAxis.h"
#include "tests/3dzor/scene/TinyScene.h"
#include "tests/formats/FormatTest.h"
#include "zortools/foundation/files/FilePath.h"

#include <assimp/Importer.hpp>
#include <assimp/postprocess.h>
#include <assimp/scene.h>

#include <map>
#include <regex>

namespace {

using Position = C3DTPoint<float>;

// The scene that every format gets

constexpr unsigned kFirstSet = 11, kSecondSet = 12;

// Value has to be the type in which Channel stores its elements, because the values go through a
// raw pointer to element 0; so there must be at least one. The corners in `faces` are indices into
// `values`, not into the points of the object.
template <class Channel, class Value>
void AddChannel(C3DGeomObject& object, uint32_t id, const std::vector<Value>& values, const TinyFaces& faces) {
    auto* channel = new Channel(id);
    channel->GetPointList()->SetSize(int(values.size()));
    std::ranges::copy(values, static_cast<Value*>(channel->GetPointList()->ElementAt(0)));
    channel->GetFaceList()->SetSize(int(faces.size()), 3);
    CFace face;
    // Ends when GetFace refuses an index past the end. The list was sized from `faces`, so
    // `faces[i]` stays in range. SetCorners replaces the three corners of SetSize with the real
    // number, six for a floor.
    for (unsigned i = 0; channel->GetFaceList()->GetFace(i, face); i++) face.SetCorners(faces[i]);
    object.AddChannel(channel);
}

/// A closed block over an L, whose floor and roof are concave.
C3DObject* MakeBlock(const C3DMaterial& material) {
    // Points 0 to 5 go round the L at z = 0, and 6 to 11 repeat them at z = 1, so the point above
    // i is i + 6.
    std::vector<Position> points;
    for (const int z : {0, 1})
        for (const auto& [x, y] : {std::pair(0, 0), {3, 0}, {3, 1}, {1, 1}, {1, 2}, {0, 2}})
            points.push_back({x, y, z});
    // Seen from above the outline runs counterclockwise. The roof keeps that order and the floor
    // reverses it, so both face outwards. They must stay faces 0 and 1, since the makers of
    // coordinates and normals test for `face < 2`.
    TinyFaces faces{{5, 4, 3, 2, 1, 0}, {6, 7, 8, 9, 10, 11}};
    // The remainder closes the ring: wall 5 is {5, 0, 6, 11}.
    for (int i = 0; i < 6; i++) faces.push_back({i, (i + 1) % 6, (i + 1) % 6 + 6, i + 6});
    C3DObject* block = MakeMesh(points, faces);
    std::ranges::fill(block->GetFaceList()->GetMaterials(), material.GetMaterialID());
    return block;
}

/// One value for each corner, made from the place of the corner and the index of its face.
template <class Channel, class Value, class Make> void AddCornerValues(C3DObject& object, uint32_t id, Make make) {
    std::vector<Value> values;
    TinyFaces faces = GetFaces(object);
    for (size_t face = 0; face < faces.size(); face++)
        for (int& corner : faces[face]) {
            // Here `corner` is still the index of a point. The next line overwrites it with the
            // index of the new value, so the point has to be read first. The first corner of a
            // block's floor, point 5, becomes value 0, and the whole block gets 6 + 6 + 6 * 4 = 36
            // values.
            values.push_back(make(*object.GetPointList()->ElementAt(corner), face));
            corner = int(values.size()) - 1;
        }
    AddChannel<Channel>(object, id, values, faces);
}

void AddCoordinates(C3DObject& object, uint32_t id, float scale) {
    // With a scale of 1 the roof corner (3, 1) gets (0.75, 0.333), and the same corner at the top
    // of a wall gets (4 / 5, 0.8). Nothing goes beyond one tile, which the check for "tile"
    // further down relies on.
    AddCornerValues<CUVWChannel, CUVWPoint>(object, id, [&](const Position& p, size_t face) {
        // Not the same in any two directions, and affine on each face
        return face < 2 ? CUVWPoint(scale * p.x / 4, scale * p.y / 3, 0)
                        : CUVWPoint(scale * (p.x + p.y) / 5, scale * p.z * 0.8f, 0);
    });
}

C3DMaterial& AddMaterial(C3DScene& scene, const wchar_t* name, CRGBColor color) {
    C3DMaterial& material = *scene.CreateNewMaterial();
    material.SetName(name);
    material.SetDiffuseColor(0, color);
    return material;
}

// From x = 10 on the blocks stand 10 apart and are 3 wide, so a place that Compare looks up meets
// no block but its own. The node names "Colored" and "Projected" choose keys in Compare, and a
// test finds the material "Black" by its name.
CRef<C3DScene> MakeEverything(const TemporaryFolder& folder) {
    CRef<C3DScene> scene(C3DScene::Create());
    // The maps name their pictures without a folder; the fixture writes those pictures to this
    // same "source".
    scene->SetFilename(CFileNameSpec(folder.File("source/everything.obj"), 0));
    const CRGBColor white{255, 255, 255, 255};

    C3DMaterial& tiled = AddMaterial(*scene, L"Tiled", white);
    CMaterialMap& tiles = *tiled.AddMaterialMap(L"tiles.png", kFirstSet, MAP_DIFFUSE, PROJECTION_UV);
    tiles.SetScale(0, {2, 3, 1});
    tiles.SetTranslation(0, {0.25f, 0.125f, 0});
    tiles.SetRotation(0, CQuaternion({0, 0, 1}, 0.5));
    C3DObject* block = MakeBlock(tiled);
    AddCoordinates(*block, kFirstSet, 1);
    // The negative scale reverses the winding of the faces. If a writer or reader forgets that,
    // Compare reports "side".
    auto* mirrored = AddNode(*scene, L"Mirrored", block);
    mirrored->CreateKey<C3DVectorKey>(0, kScaleKey).SetVector({-1, 1, 1});
    Move(mirrored, -2, 0, 0);
    // The same object hangs under a second node with another transformation, so whatever a writer
    // does to the object for one node must not show in the other.
    auto* stretched = AddNode(*scene, L"Stretched", scene->CreateObjectInstance(block));
    stretched->CreateKey<C3DVectorKey>(0, kScaleKey).SetVector({1, 2, 3});
    stretched->CreateKey<C3DRotateKey>(0, kRotationKey).SetRotation(0.5, {0, 0, 1});

    C3DMaterial& bumpy = AddMaterial(*scene, L"Bumpy", white);
    bumpy.AddMaterialMap(L"tiles.png", kFirstSet, MAP_DIFFUSE, PROJECTION_UV);
    bumpy.AddMaterialMap(L"bumps.png", kSecondSet, MAP_BUMP, PROJECTION_UV);
    C3DObject* twoSets = MakeBlock(bumpy);
    AddCoordinates(*twoSets, kFirstSet, 1);
    // Half the scale keeps the two sets apart: the floor corner at x = 3 has u = 0.75 in the first
    // and 0.375 in the second, so a mix-up shows.
    AddCoordinates(*twoSets, kSecondSet, 0.5f);
    Move(AddNode(*scene, L"Two sets", twoSets), 10, 0, 0);

    C3DMaterial& projected = AddMaterial(*scene, L"Projected", white);
    // No channel belongs to this map. Its coordinates come from the projection, once GetTriangles
    // calls GenerateUVW.
    projected.AddMaterialMap(L"tiles.png", unsigned(-1), MAP_DIFFUSE, PROJECTION_PLANAR)->SetAxis(MAP_AXIS_Z);
    Move(AddNode(*scene, L"Projected", MakeBlock(projected)), 20, 0, 0);

    C3DMaterial& black = AddMaterial(*scene, L"Black", {0, 0, 0, 255});
    C3DObject* smooth = MakeBlock(black);
    AddCornerValues<CSpecNormalChannel, C3DTVector<float>>(
        *smooth, CChannel::kNewID, [](const Position& p, size_t face) {
            C3DTVector<float> normal(p.x - 1, p.y - 1, 0); // round walls, and a hard edge around floor and roof
            // At the inner corner (1, 1) the difference is zero and has no direction, so the walls
            // take (0, 0, 1) there.
            if (face < 2 || normal.Length() == 0) normal = {0, 0, face == 0 ? -1 : 1};
            normal.Normalize();
            return normal;
        });
    auto* hard = AddNode(*scene, L"Hard edge", smooth);
    Move(hard, 30, 0, 0);
    // Unequal scales tell right from wrong handling of normals. The wall normal (2, -1, 0) at
    // corner (3, 0) has to become parallel to (2, -1/3, 0); scaled like a point it would be (2,
    // -3, 0).
    hard->CreateKey<C3DVectorKey>(0, kScaleKey).SetVector({1, 3, 1});

    C3DMaterial& clear = AddMaterial(*scene, L"Half clear", {200, 100, 50, 255});
    clear.SetTransparencyFactor(0, 0.5f);
    Move(AddNode(*scene, L"Half clear", MakeBlock(clear)), 40, 0, 0);

    C3DMaterial& plain = AddMaterial(*scene, L"Plain", white);
    C3DObject* colored = MakeBlock(plain);
    AddCornerValues<CVCChannel, CVCPoint>(*colored, 21, [](const Position&, size_t face) {
        // The face index ends at 7, so 30 * face is at most 210 and fits a byte. Face 3 gets (90,
        // 165, 255).
        return CVCPoint({uint8_t(30 * face), uint8_t(255 - 30 * face), uint8_t(face % 2 * 255), 255});
    });
    // The ID has to be the one under which the colors were just added.
    colored->SetGlobalVCChannel(21, 1);
    Move(AddNode(*scene, L"Colored", colored), 50, 0, 0);

    auto* hidden = AddNode(*scene, L"Hidden", MakeBlock(clear));
    hidden->SetFlag(NODE_HIDDEN, true);
    Move(hidden, 60, 0, 0);
    return scene;
}

// What one sees of a scene

struct CLook {
    Position place{};
    C3DTVector<float> normal{};
    std::array<Position, 2> inPicture{}; ///< of the colour and of the bumps
    std::array<double, 3> color{};
};
// The order of the corners decides where `out` points, so swapping two of them turns the triangle
// round. A picture is an empty string if the material has no such map. `opacity` and `isHidden`
// have no default and must be given at each construction.
struct CTriangle {
    std::array<CLook, 3> corners{};
    std::array<std::string, 2> pictures{};
    double opacity;
    bool isHidden;
    std::string node;
    C3DTVector<float> out{};
};

// `corner` is a position within the face, not the index of a point. The result is null if there is
// no channel or the channel has no valid entry for this face.
template <class Value> const Value* GetValue(const CChannel* channel, size_t face, int corner) {
    if (!channel || !channel->GetFaceList()->IsValid(face)) return nullptr;
    const auto values = std::as_const(*channel->GetFaceList()).GetCorners(face);
    return static_cast<const Value*>(channel->GetPointList()->ElementAt(values[size_t(corner)]));
}

/// Finds the pictures of a material, and where a corner lies in them.
void AddPictures(const C3DScene& scene, const C3DGeomObject& object, const C3DMaterial& material, size_t face,
                 int corner, CLook& look, std::array<std::string, 2>& pictures) {
    for (const size_t which : {0, 1}) {
        const CMaterialMap* map = material.GetMaterialMap(which ? MAP_BUMP : MAP_DIFFUSE);
        if (!map) continue;
        pictures[which] = ToUtf8(fileStripPath(map->GetBitmapPath(&scene)).Left(5)); // the name may have got a number
        const CChannel* channel = object.GetChannelByID(map->GetChannelID(), CHANNEL_UVW);
        // If this finds no channel either, GetValue returns null and the name of the picture gets
        // a suffix, which Compare then reports as a different picture.
        if (!channel) channel = object.GetChannelByIndex(0, CHANNEL_UVW);
        // The coordinates go through the matrix of the map, so a file that has the tiling worked
        // into its coordinates compares equal to one that stores it with the material.
        if (const auto* value = GetValue<CUVWPoint>(channel, face, corner))
            look.inPicture[which] = {Position(value->u, value->v, 0), GetTextureMatrix(*map, 0)};
        else
            pictures[which] += " without coordinates";
    }
}

std::vector<CTriangle> GetTriangles(const C3DScene& scene) {
    std::vector<CTriangle> triangles;
    const CRef<C3DScene> flat(scene.Copy(0, nullptr));
    // Projected maps get their coordinates while the points are still in the space of their node;
    // after the conversion the projection would see moved, turned and scaled points. All of this
    // happens to the copy, so the caller can go on to save its scene.
    flat->GenerateUVW();
    flat->ConvertToGlobalCoordinates(nullptr);
    // Brings scenes with Y up to the same axes as the others, or their places could not be
    // compared.
    if (HasYUp(scene.GetAxesFormat())) flat->SwapCoordinates(SWAP_Y_UP_TO_Z_UP);
    CPolygonTriangulator triangulator;
    for (const auto& [node, object] : WalkGeometry(*flat, OBJECT_POLYGON)) {
        const CChannel* normals = object->GetChannels()->GetSpecNormalChannel();
        if (!normals) normals = object->GetPointNormalChannel();
        const CChannel* colors = object->GetChannelByIndex(0, CHANNEL_VC);
        const C3DFaceList& faces = *object->GetFaceList();
        const auto points = std::as_const(*object->GetPointList()).GetPoints();
        for (size_t face = 0; face < size_t(faces.GetSize()); face++) {
            // A face whose ID finds no material is judged by the values of a newly made one.
            const C3DMaterial defaults, *own = flat->GetMaterialByID(faces.GetMaterials()[face]);
            const C3DMaterial& material = own ? *own : defaults;
            for (const auto& corners : triangulator.Triangulate(faces.GetCorners(face), points)) {
                CTriangle triangle{.opacity = 1 - material.GetTransparencyFactor(),
                                   .isHidden = node->IsFlagSet(NODE_HIDDEN),
                                   .node = ToUtf8(node->GetName())};
                for (size_t i = 0; i < 3; i++) {
                    CLook& look = triangle.corners[i];
                    // Two steps: the triangulator gives positions within the face, and the face
                    // gives the point. In the floor {5, 4, 3, 2, 1, 0} position 0 is point 5.
                    look.place = points[size_t(faces.GetCorners(face)[size_t(corners[i])])];
                    if (const auto* normal = GetValue<C3DTVector<float>>(normals, face, corners[i]))
                        look.normal = *normal;
                    const auto* vertexColor = GetValue<CVCPoint>(colors, face, corners[i]);
                    // Colors at the corners take precedence over the material.
                    const CRGBColor color = vertexColor ? vertexColor->color : material.GetDiffuseColor();
                    look.color = {color.r / 255.0, color.g / 255.0, color.b / 255.0};
                    AddPictures(scene, *object, material, face, corners[i], look, triangle.pictures);
                }
                const auto& [a, b, c] = triangle.corners;
                triangle.out = Cross(b.place - a.place, c.place - a.place);
                triangle.out.Normalize();
                triangles.push_back(triangle);
            }
        }
    }
    return triangles;
}

/// The look of a triangle at a place in its plane, if the place lies within it.
bool GetLookAt(const CTriangle& triangle, const Position& place, CLook& look) {
    const auto& [a, b, c] = triangle.corners;
    const C3DTVector<float> whole = Cross(b.place - a.place, c.place - a.place);
    // This is twice the area of the triangle. The shares below carry the same factor, so it
    // cancels out.
    const double area = whole.Length();
    // Refuses triangles without area, which would divide by zero, and places more than 0.002 off
    // the plane. `out` must already have length 1 for this to be a distance.
    if (area < 1e-9 || std::abs(Dot(place - a.place, triangle.out)) > 2e-3) return false;
    const auto getShare = [&](const Position& from, const Position& to) {
        return Dot(Cross(to - from, place - from), triangle.out) / area;
    };
    // The share of a corner is the part of the area between the place and the opposite edge, and
    // the three add up to 1. They are positive inside for either winding, so a triangle that faces
    // the wrong way is still found and can be reported as "side".
    const double shares[3] = {getShare(b.place, c.place), getShare(c.place, a.place), getShare(a.place, b.place)};
    // The small negative limit lets a place on a shared edge count for both neighbours despite
    // rounding.
    if (std::ranges::any_of(shares, [](double share) { return share < -1e-3; })) return false;
    // `look` stays untouched until all checks have passed.
    look = {};
    for (size_t i = 0; i < 3; i++) {
        const CLook& corner = triangle.corners[i];
        look.normal += corner.normal * shares[i];
        for (const size_t which : {0, 1}) look.inPicture[which] += corner.inPicture[which] * shares[i];
        for (size_t part = 0; part < 3; part++) look.color[part] += corner.color[part] * shares[i];
    }
    look.normal.Normalize();
    return true;
}

bool IsSamePlace(const Position& a, const Position& b) {
    // Places that differ by whole tiles show the same part of a repeated picture: 0.25 and 2.25
    // agree, 0.25 and 0.75 do not.
    const auto isWhole = [](double x) { return std::abs(x - std::round(x)) < 5e-3; };
    return isWhole(a.x - b.x) && isWhole(a.y - b.y);
}

/// Each difference with the first place where it shows.
std::map<std::string, std::string> Compare(const std::vector<CTriangle>& before, const std::vector<CTriangle>& after) {
    std::map<std::string, std::string> differences;
    for (const CTriangle& triangle : before) {
        const auto& [a, b, c] = triangle.corners;
        // The weights are positive and add up to 1, so the place lies inside the triangle. The
        // other list may split the face along another diagonal, as the look is worked out at the
        // place and not at the corners.
        const Position place = (a.place * 0.5 + b.place * 0.3 + c.place * 0.2);
        CLook wanted, look;
        GetLookAt(triangle, place, wanted);
        // The search stops at the first triangle that contains the place, and GetLookAt writes
        // nothing on refusal, so `look` belongs to `found`.
        const auto found =
            std::ranges::find_if(after, [&](const CTriangle& other) { return GetLookAt(other, place, look); });
        const auto tell = [&](const char* what, bool isDifferent, const std::string& details = {}) {
            // try_emplace keeps the first entry of a kind; later ones do not replace it.
            if (isDifferent) differences.try_emplace(what, triangle.node + ' ' + details);
        };
        if (found == after.end()) {
            // A hidden node that was left out counts as lost hiding, not as a lost surface.
            tell(triangle.isHidden ? "hidden" : "surface", true, "is missing");
            continue;
        }
        // 0.99 is the cosine of about 8 degrees.
        tell("side", Dot(triangle.out, found->out) < 0.99);
        tell("normals", Dot(wanted.normal, look.normal) < 0.99);
        tell("hidden", triangle.isHidden != found->isHidden);
        tell("opacity", std::abs(triangle.opacity - found->opacity) > 0.01, std::to_string(found->opacity));
        const char* colors = triangle.node == "Colored" ? "vertex colors" : "colour";
        // 1 / 31 is about 0.032, or 8 steps of 255, which leaves room for colors stored in fewer
        // bits.
        for (size_t part = 0; part < 3; part++)
            tell(colors, std::abs(wanted.color[part] - look.color[part]) > 1.0 / 31, std::to_string(look.color[part]));
        for (const size_t which : {0, 1}) {
            const std::string name = which ? "bumps" : triangle.node == "Projected" ? "projected texture" : "texture";
            const Position &here = look.inPicture[which], &there = wanted.inPicture[which];
            tell(name.c_str(), triangle.pictures[which] != found->pictures[which], '"' + found->pictures[which] + '"');
            tell(name.c_str(), !IsSamePlace(here, there),
                 std::to_string(here.x) + ' ' + std::to_string(here.y) + " not " + std::to_string(there.x) + ' ' +
                     std::to_string(there.y));
        }
    }
    return differences;
}

class EveryFormatTest : public FormatTest {
protected:
    EveryFormatTest() {
        using namespace std::string_literals;
        // The suffix `s` keeps the zero bytes; as a plain C string the picture would end at the
        // first of them.
        const std::string picture = "\x89PNG\r\n\x1A\n\0\0\0\x0DIHDR\0\0\0\1\0\0\0\1\x08\2\0\0\0crc."s; // enough of one
        for (const char* name : {"source/tiles.png", "source/bumps.png"}) folder.Write(name, picture);
        std::filesystem::create_directory(folder.Path() / "result");
    }
};

// TEST_P needs a fixture with a parameter and TEST_F one without, so the common setup stays in the
// base class.
class EveryFormat : public EveryFormatTest, public testing::WithParamInterface<const char*> {};

// What another program sees of a written file

/// A format that assimp reads, and what is lost to it.
struct COutside {
    const char* format;
    std::set<std::string> lost;
    bool isYUp = true;
};

// googletest finds this by its name and prints the format in its messages instead of the bytes of
// the struct.
void PrintTo(const COutside& outside, std::ostream* out) { *out << outside.format; }

class EveryFormatOutside : public EveryFormatTest, public testing::WithParamInterface<COutside> {};

void AddTriangles(const aiScene& scene, const aiNode& node, const aiMatrix4x4& above, bool isYUp,
                  std::vector<CTriangle>& triangles) {
    // Each level multiplies its own matrix onto those above it, so the points of a mesh end up in
    // global space, as in GetTriangles.
    const aiMatrix4x4 matrix = above * node.mTransformation;
    const auto toScene = [&](const aiVector3D& v) {
        // Turns Y up into Z up without mirroring: (1, 2, 3) becomes (1, -3, 2).
        return isYUp ? Position(v.x, -v.z, v.y) : Position(v.x, v.y, v.z);
    };
    aiMatrix3x3 turn(matrix);
    // Normals need the inverse transpose to stay upright on a surface with unequal scales.
    turn.Inverse().Transpose();
    for (const unsigned index : std::span(node.mMeshes, node.mNumMeshes)) {
        const aiMesh& mesh = *scene.mMeshes[index];
        const aiMaterial& material = *scene.mMaterials[mesh.mMaterialIndex];
        aiColor4D color(1, 1, 1, 1);
        material.Get(AI_MATKEY_COLOR_DIFFUSE, color);
        // One triangle serves the whole mesh. Name, picture and opacity hold for all its faces,
        // while corners and `out` are set anew before each copy goes into the list.
        CTriangle triangle{.opacity = 1, .isHidden = false, .node = node.mName.C_Str()};
        // Some files cannot hold spaces in names, so "Half_clear" has to match "Half clear".
        std::ranges::replace(triangle.node, '_', ' ');
        float opacity = 1;
        material.Get(AI_MATKEY_OPACITY, opacity);
        // Transparency may arrive as opacity or as the alpha of the color. Either one stays 1 if
        // the material does not state it, so the product is right in both cases.
        triangle.opacity = opacity * color.a;
        if (aiString file; material.GetTexture(aiTextureType_DIFFUSE, 0, &file) == aiReturn_SUCCESS)
            triangle.pictures[0] = ToUtf8(fileStripPath(FromUtf8(file.C_Str())).Left(5));
        for (const aiFace& face : std::span(mesh.mFaces, mesh.mNumFaces)) {
            // Triangulation leaves points and lines as they are, and those have no surface to
            // compare.
            if (face.mNumIndices != 3) continue;
            for (unsigned i = 0; i < 3; i++) {
                const unsigned point = face.mIndices[i];
                const aiColor4D& shown = mesh.HasVertexColors(0) ? mesh.mColors[0][point] : color;
                // Assigning a whole new look also clears the normal and coordinates of the face
                // before.
                CLook& look = triangle.corners[i] = {toScene(matrix * mesh.mVertices[point])};
                if (mesh.HasNormals()) look.normal = toScene(turn * mesh.mNormals[point]);
                // assimp counts v from the opposite edge of the picture.
                if (mesh.HasTextureCoords(0) && !triangle.pictures[0].empty())
                    look.inPicture[0] = {mesh.mTextureCoords[0][point].x, 1 - mesh.mTextureCoords[0][point].y, 0};
                look.color = {shown.r, shown.g, shown.b};
            }
            // A mirroring matrix reverses the winding, and swapping two corners restores it before
            // `out` is computed.
            if (matrix.Determinant() < 0) std::swap(triangle.corners[1], triangle.corners[2]);
            const auto& [a, b, c] = triangle.corners;
            triangle.out = Cross(b.place - a.place, c.place - a.place);
            triangle.out.Normalize();
            triangles.push_back(triangle);
        }
    }
    for (const aiNode* child : std::span(node.mChildren, node.mNumChildren))
        AddTriangles(scene, *child, matrix, isYUp, triangles);
}

}

TEST_P(EveryFormat, KeepsWhatASceneHasOrSaysWhatIsLost) {
    const CRef<C3DScene> scene = MakeEverything(folder);
    // Taken before two nodes without faces join the scene. They add nothing to compare, but the
    // writers have to cope with them.
    const auto before = GetTriangles(*scene);
    AddNode(*scene, L"Without lists", new C3DObject);
    AddNode(*scene, L"Points", new C3DObject(new C3DPointList, nullptr, nullptr))
        ->GetGeomObject()
        ->GetPointList()
        ->Add({80, 0, 0});

    const CString file = folder.File(std::string("result/model.") + GetParam());
    CSceneExportOptions options(EXPORT_HIDDEN_OBJECTS);
    ASSERT_TRUE(C3DIo(CFileNameSpec(file, 0), FILE_PARSER_SILENT).Save(false, scene.Get(), &options));
    std::string warnings = ToUtf8(options.GetLogText(IoLogInfo::warning));

    // Stands in for a comparison where the file is not read back: warnings about these four kinds
    // are then required. For other formats Compare replaces it.
    std::map<std::string, std::string> lost{{"hidden", ""}, {"normals", ""}, {"opacity", ""}, {"bumps", ""}};
    if (std::string(GetParam()) != "ply") { // which is only written
        const CRef<C3DScene> back = Read(file);
        ASSERT_TRUE(back);
        if (std::string(GetParam()) == "stl") back->SetFilename({L"a.obj", 0}); // keeps the numbers of an OBJ
        warnings += ToUtf8(importLog.GetLogText(IoLogInfo::warning));
        lost = Compare(before, GetTriangles(*back));
    }
    // What a warning has to say for each kind of loss. "surface" and "side" are absent on purpose
    // of the lookup below, which fails for a kind without an entry, whatever was logged.
    const std::map<std::string, std::string> words{
        {"normals", "specified normals"},
        {"hidden", "[Hh]idden"},
        {"opacity", "opacity"},
        {"vertex colors", "vertex colors"},
        {"colour", "exact colors"},
        {"texture", "texture coordinates"},
        {"projected texture", "textures|Faces whose texture coordinates"},
        {"bumps", "bump maps|one colour image|that lie unlike|texture coordinates"},
    };
    // Works in one direction: a loss without its warning fails, while a warning without a loss
    // passes.
    for (const auto& [what, where] : lost) {
        const auto known = words.find(what);
        EXPECT_TRUE(known != words.end() && std::regex_search(warnings, std::regex(known->second)))
            << what << ": " << where << "\nWarnings:\n"
            << warnings;
    }
}

// The format becomes the end of the test's name, so it may consist of letters, digits and
// underscores alone.
INSTANTIATE_TEST_SUITE_P(, EveryFormat,
                         testing::Values("obj", "3ds", "stl", "dxf", "cob", "wrl", "lwo", "skp", "lxo", "x", "xsi",
                                         "c4d", "ply", "ma"),
                         [](const auto& info) { return std::string(info.param); });

TEST_F(EveryFormatTest, IsTurnedOnceHoweverOftenASceneIsSaved) {
    const CRef<C3DScene> scene = MakeEverything(folder);
    const std::vector<CTriangle> before = GetTriangles(*scene);
    // The same scene goes through all the saves and is compared with its state before the first. A
    // turn of the axes that stayed behind in the scene would add up and move the surfaces.
    for (const char* name : {"first.obj", "second.wrl", "third.3ds", "fourth.lxo", "fifth.x", "sixth.obj"}) {
        ASSERT_TRUE(Save(*scene, folder.File(std::string("result/") + name)));
        // Reads from the scene's own file name, so this depends on Save having set it to the file
        // just written.
        const auto differences = Compare(before, GetTriangles(*Read(scene->GetFilename().GetFileName())));
        EXPECT_FALSE(differences.contains("surface")) << name;
    }
}

TEST_F(EveryFormatTest, FindsTheTexturesThatWentAlongWhereverItsFolderIsMoved) {
    for (const std::string format : {"obj", "3ds", "cob", "wrl", "lwo", "lxo", "x", "xsi", "c4d", "ma"}) {
        const CRef<C3DScene> scene = MakeEverything(folder);
        const std::string name = "/model." + format;
        CSceneExportOptions options(EXPORT_MOVE_TEXTURES);
        options.m_textureFolder = L"Textures";
        std::filesystem::create_directory(folder.Path() / format);
        ASSERT_TRUE(C3DIo(CFileNameSpec(folder.File(format + name), 0), 0).Save(false, scene.Get(), &options));
        const std::string place = "result/" + format;
        // Moves the model together with its textures after saving. A path in the file that still
        // leads to the old folder no longer finds anything.
        std::filesystem::rename(folder.Path() / format, folder.Path() / place);

        const CRef<C3DScene> back = Read(folder.File(place + name));
        ASSERT_TRUE(back) << format;
        CStringArray named;
        // Without this the loop below would also pass for a file that names no textures at all.
        EXPECT_GT(back->GetLinkedFiles(named), 0) << format;
        for (const C3DMaterial* material : WalkMaterials(*back)) {
            const CMaterialMap* const map = material->GetDiffuseMaps();
            // Find gives 0 if the path begins with the new folder. Materials without a diffuse map
            // pass, and the message may use `map` because it is put together on failure, when
            // `map` is not null.
            EXPECT_TRUE(!map || map->GetBitmapPath(back.Get()).Find(folder.File(place)) == 0)
                << format << ' ' << ToUtf8(map->GetFileName());
        }
    }
}

TEST_P(EveryFormatOutside, LooksTheSameInAnotherProgram) {
    const CRef<C3DScene> scene = MakeEverything(folder);
    C3DObject* smooth = MakeBlock(*scene->GetMaterialByName(L"Black"));
    smooth->Triangulate(CHANNEL_ALL); // the normals of a larger face change with its diagonal
    smooth->SetSmoothAngle(3);
    Move(AddNode(*scene, L"Smooth", smooth), 70, 0, 0);
    const std::vector<CTriangle> before = GetTriangles(*scene);
    const std::string name = std::string("result/model.") + GetParam().format;
    ASSERT_TRUE(Save(*scene, folder.File(name)));

    Assimp::Importer importer;
    // The importer owns the scene it returns, so it has to outlive all use of `seen`. Where a file
    // brings no normals, assimp makes flat ones, and these show up as a difference on smooth
    // blocks.
    const aiScene* const seen = importer.ReadFile(folder.Path() / name, aiProcess_Triangulate | aiProcess_GenNormals);
    ASSERT_TRUE(seen) << importer.GetErrorString();
    std::vector<CTriangle> triangles;
    AddTriangles(*seen, *seen->mRootNode, aiMatrix4x4(), GetParam().isYUp, triangles);
    std::map<std::string, std::string> differences = Compare(before, triangles);
    // AddTriangles marks nothing as hidden and reads no bump maps, so these two say nothing about
    // the file.
    for (const char* what : {"hidden", "bumps"}) differences.erase(what);
    for (const CTriangle& triangle : before) {
        // A beginning is enough, since names may come back with something appended.
        const auto hasName = [&](const CTriangle& other) { return other.node.starts_with(triangle.node); };
        if (!triangle.isHidden && std::ranges::none_of(triangles, hasName)) differences["names"] = triangle.node;
    }
    // IsSamePlace overlooks a shift by whole tiles, so it is checked here on the block "Two sets"
    // at x = 10 to 13. Its v runs from 0 to 0.8; a distance from 0.5 above 0.501 means v lies
    // below -0.001 or above 1.001.
    for (const CTriangle& triangle : triangles)
        for (const auto& [place, normal, inPicture, color] : triangle.corners)
            if (place.x >= 10 && place.x < 20 && std::abs(inPicture[0].y - 0.5) > 0.501)
                differences["tile"] = std::to_string(inPicture[0].y);
    std::set<std::string> lost;
    std::string details;
    for (const auto& [what, where] : differences) {
        lost.insert(what);
        details += what + ": " + where + '\n';
    }
    // The sets must be equal, so a format that starts to keep more fails too until its entry in
    // kOutside is shortened.
    EXPECT_EQ(lost, GetParam().lost) << details;
}

// The words are the keys of Compare, plus "names" and "tile" from the test above. An empty set
// means that no difference is accepted beyond the two kinds that the test erases.
const COutside kOutside[] = {
    {"obj", {}},
    {"3ds", {"normals", "vertex colors"}},
    {"stl", {"names", "normals", "opacity", "projected texture", "texture"}}, // with the numbers of an OBJ
    {"ply", {"names", "normals", "opacity", "texture"}},
    {"dxf", {"colour", "normals", "opacity", "projected texture", "texture", "vertex colors"}},
    {"cob", {"normals", "opacity", "vertex colors"}, false},
    {"lwo", {"normals", "projected texture"}}, // where it is projected from
    {"x", {}},
};
INSTANTIATE_TEST_SUITE_P(, EveryFormatOutside, testing::ValuesIn(kOutside),
                         [](const auto& info) { return std::string(info.param.format); });
