/*
 * Takes one box through a chain of mesh operations and checks after each that every corner still
 * has the right texture coordinates, colour and normal, and every point its weight. The expected
 * values are computed from the position and the face's material, so the check needs no record of
 * how indices were changed. MakeBox() builds the mesh and its channels, and CheckValues() compares
 * them. The steps build on each other: cleaning, merging, extracting, triangulating and a round
 * trip through a stream.
 */
#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gtest/gtest.h>
#include <map>

namespace {

// A box of 4 x 4 fields on each side. Every value of a corner follows from its position and from the material of its
// face: materials 0 to 5 are the sides, 6 is a field in the corner of side 0.

constexpr int kFields = 4;

// Material 6 maps to side 0, so the odd field has the values of the side around it.
int SideOf(unsigned material) { return int(material % 6); }

// Takes the two coordinates that follow the side's axis in cyclic order. On side 4 the axis is 1,
// so the point (1, 4, 2) gives (2, 1, 4).
CUVWPoint TextureAt(const C3DTPoint<float>& p, int side) {
    const int axis = side % 3;
    return {p[(axis + 1) % 3], p[(axis + 2) % 3], float(side)};
}
CRGBColor ColorOf(int side) { return {uint8_t(10 * side), 1, 2, 255}; }
C3DTVector<float> NormalOf(int side) {
    C3DTVector<float> normal;
    normal[side % 3] = side < 3 ? -1.f : 1.f;
    return normal;
}
// Box coordinates run from 0 to 4, so each one fills its own decimal digit and no two points share
// a weight.
float WeightAt(const C3DTPoint<float>& p) { return p.x + 10 * p.y + 100 * p.z; }

CRef<C3DObject> MakeBox() {
    auto* points = new C3DPointList;

    auto *uv = new CUVWChannel, *moreUV = new CUVWChannel;
    auto* colors = new CVCChannel;
    auto* normals = new CSpecNormalChannel;
    auto* weights = new CWeightChannel;
    // Finds the index of a position already added, so that fields and neighbouring sides share
    // their points.
    std::map<std::array<float, 3>, int> pointAt;
    points->Add({9, 9, 9}); // no face uses it

    Corners corners, values, sides;
    std::vector<unsigned> materials;
    for (int side = 0; side < 6; side++) {
        colors->GetVCPointList()->Add(ColorOf(side));
        normals->GetNormalVectorList()->Add(NormalOf(side));
        const int axis = side % 3;
        for (int field = 0; field < kFields * kFields; field++) {
            std::vector<int> face, texture;
            for (const auto& [u, v] : {std::pair(0, 0), std::pair(1, 0), std::pair(1, 1), std::pair(0, 1)}) {
                C3DTPoint<float> p;
                p[axis] = side < 3 ? 0 : kFields;
                p[(axis + 1) % 3] = float(field % kFields + u);
                p[(axis + 2) % 3] = float(field / kFields + v);
                // The present size is the index that Add() will give the point, and it is stored
                // just when the position is new.
                const auto [found, isNew] = pointAt.try_emplace({p.x, p.y, p.z}, points->GetSize());
                if (isNew) points->Add(p);
                face.push_back(found->second);
                // Texture values are not shared: each corner adds its own, even where neighbouring
                // fields have equal ones.
                texture.push_back(uv->GetUVWPointList()->Add(TextureAt(p, side)));
            }
            // The corners run counterclockwise about the positive axis. Sides 0 to 2 face the
            // other way and need the reverse order. Both lists are turned, or corners and values
            // would no longer match.
            if (side < 3) {
                std::ranges::reverse(face);
                std::ranges::reverse(texture);
            }
            corners.push_back(face);
            values.push_back(texture);
            sides.push_back(std::vector<int>(4, side));
            materials.push_back(side == 0 && field == 0 ? 6 : side);
        }
    }
    // A face without area and one that was deleted
    corners.push_back({1, 1, 2, 2});
    // The one face with point 0. As it is marked invalid below, cleaning removes that point too.
    corners.push_back({0, 1, 2});
    // Channel faces are matched to mesh faces by index, so the two extra faces need entries here
    // as well.
    for (Corners* list : {&values, &sides}) {
        list->push_back({0, 0, 1, 1});
        list->push_back({0, 1, 2});
    }
    materials.insert(materials.end(), {3, 3});

    auto* faces = MakeFaces<C3DFaceList>(corners).Detach();
    std::ranges::copy(materials, faces->GetMaterials().begin());
    faces->SetFaceFlag(unsigned(faces->GetSize()) - 1, FACE_INVALID, true);
    uv->SetFaceList(CHANNEL_UVW, MakeFaces<CUVWFaceList>(values).Detach());
    *moreUV->GetPointList() = *uv->GetPointList();
    *moreUV->GetFaceList() = *uv->GetFaceList();
    colors->SetFaceList(CHANNEL_VC, MakeFaces<CVCFaceList>(sides).Detach());
    normals->SetFaceList(CHANNEL_SPEC_NORMAL, MakeFaces<CNormalFaceList>(sides).Detach());
    // Weights go by point and not by corner, so the unused point needs one too.
    for (const auto& p : points->GetPoints()) weights->GetWeightPointList()->Add(CWeightPoint(WeightAt(p)));

    CRef object(new C3DObject(points, faces, new CDependentChannels));
    for (CChannel* channel : std::initializer_list<CChannel*>{uv, colors, normals, weights, moreUV})
        object->AddChannel(channel);
    // Adds a derived channel, which CheckValues() skips and does not count.
    object->GetPointNormalChannel();
    return object;
}

/// Every corner must have the values that belong to its place.
void CheckValues(const C3DGeomObject& object, const char* when) {
    SCOPED_TRACE(when);
    const C3DFaceList& faces = *object.GetFaceList();
    const auto points = std::as_const(*object.GetPointList()).GetPoints();
    // Without any faces the loops below would pass without having compared a corner.
    ASSERT_GT(faces.GetSize(), 0);
    int channels = 0;
    for (CChannel* channel : WalkChannels(object.GetChannels())) {
        if (channel->IsFlagSet(CHANNEL_DERIVED)) continue;
        channels++;
        if (channel->GetType() == CHANNEL_WEIGHT) {
            ASSERT_EQ(channel->GetPointList()->GetSize(), object.GetPointNbr());
            const auto weights = static_cast<CWeightChannel*>(channel)->GetWeightPointList()->GetPoints();
            for (size_t point = 0; point < points.size(); point++)
                ASSERT_EQ(weights[point].weight, WeightAt(points[point]));
            continue;
        }
        ASSERT_EQ(channel->GetFaceList()->GetSize(), faces.GetSize());
        for (int face = 0; face < faces.GetSize(); face++) {
            const int side = SideOf(faces.GetMaterials()[face]);
            const auto corners = faces.GetCorners(face);
            const auto values = std::as_const(*channel->GetFaceList()).GetCorners(face);
            ASSERT_EQ(corners.size(), values.size());
            for (size_t j = 0; j < corners.size(); j++) {
                if (auto* uv = DynamicCast<CUVWChannel>(channel)) {
                    ASSERT_EQ(*uv->GetUVWPointList()->ElementAt(values[j]), TextureAt(points[corners[j]], side));
                } else if (auto* colors = DynamicCast<CVCChannel>(channel)) {
                    ASSERT_EQ(colors->GetVCPointList()->ElementAt(values[j])->color, ColorOf(side));
                } else {
                    auto* normals = DynamicCast<CSpecNormalChannel>(channel);
                    ASSERT_EQ(*normals->GetNormalVectorList()->ElementAt(values[j]), NormalOf(side));
                }
            }
        }
    }
    // Reached only if no assertion above failed, since a fatal one leaves this function. A channel
    // lost on the way shows up here.
    EXPECT_EQ(channels, 5);
}

}

TEST(ChannelStory, CornersKeepTheirValues) {
    const CRef box = MakeBox();
    box->Clean();
    EXPECT_EQ(box->GetFaceNbr(), 6 * kFields * kFields);
    // The 5 x 5 x 5 lattice has 125 points, of which 27 lie inside the box.
    EXPECT_EQ(box->GetPointNbr(), 98);
    CheckValues(*box, "cleaned");

    EXPECT_TRUE(box->MergeCoplanarFaces(0, CDependentChannels::kAllTypes));
    // Six sides, and the field of material 6, which is not merged with the rest of side 0.
    EXPECT_EQ(box->GetFaceNbr(), 7);
    CheckValues(*box, "merged");

    const CRef quads(box->SubObject(4, SUBOBJECT_EQUAL));
    ASSERT_TRUE(quads);
    CheckValues(*quads, "extracted");

    // Works on the merged faces of the box, so the values of their corners have to reach the
    // triangles.
    EXPECT_TRUE(box->Triangulate(CDependentChannels::kAllTypes, 0, true));
    EXPECT_TRUE(box->IsTriangular());
    CheckValues(*box, "triangulated");

    const CRef loaded(new C3DObject);
    Load(*loaded, Store(*box));
    EXPECT_EQ(GetCorners(*loaded->GetFaceList()), GetCorners(*box->GetFaceList()));
    CheckValues(*loaded, "loaded");
}
