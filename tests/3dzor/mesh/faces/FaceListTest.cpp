/*
 * Checks lists of faces, the handles used to edit them, and the blocks of extra data kept beside
 * them. Typically a list is built from nested corner numbers, changed, and compared with the
 * corners read back. GetFace binds a handle to one face, and edits through the handle show up in
 * the list. Later tests add materials, flags and saved positions, and expect reordering, streams
 * and single-face copies to carry them along.
 */
#include "3dzor/mesh/collections/ElementKinds.h"
#include "3dzor/mesh/faces/SingleFace.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;

namespace {

/// Faces of all sizes, in a storage of triangles until the last.
const Corners kMixed = {{0, 1, 2}, {}, {2, 1}, {4, 5, 6}, {3, 2, 1, 0, 7}};

// Adds a material number for each face, so that tests can see this data move with the corners.
class CMaterialFaces : public CFaceList {
public:
    CMaterialFaces() : CFaceList(nullptr, true) {}
};

}

TEST(Face, EditsKeepTheInvalidFlagRight) {
    const auto list = MakeFaces({{5, 6, 7}, {5, 6, 7, 8}, {5, 6, 8}, {1, 2, 1}});
    CFace face;
    int position = 9;
    ASSERT_TRUE(list->GetFace(0, face));
    // The result tells what happened: 0 when both numbers are the same, 1 for a plain replacement,
    // 5 when the corner is dropped because the new number is already there, and 2 when a triangle
    // would lose a corner that way and turns invalid.
    EXPECT_EQ(face.ReplaceIndex(5, 5, position), 0);
    EXPECT_EQ(position, 9);
    EXPECT_EQ(face.ReplaceIndex(5, 7, position), 2);
    EXPECT_TRUE(face.IsFlagSet(FACE_INVALID));
    face.SetTriangle(1, 2, 3);
    EXPECT_FALSE(face.IsFlagSet(FACE_INVALID));

    list->GetFace(1, face);
    EXPECT_EQ(face.ReplaceIndex(5, 7, position), 5);
    EXPECT_THAT(face.GetCorners(), ElementsAre(6, 7, 8));
    list->GetFace(2, face);
    EXPECT_EQ(face.ReplaceIndex(5, 7, position), 1);
    EXPECT_EQ(face.AddIndex(9), 4);
    EXPECT_THAT(face.GetCorners(), ElementsAre(7, 6, 8, 9));
    face.Flip();
    EXPECT_THAT(face.GetCorners(), ElementsAre(9, 8, 6, 7));

    list->GetFace(3, face);
    // From 1, 2, 1, dropping the first match would leave 2, 1 instead. Two corners make the face
    // invalid until AddIndex brings it back to three.
    EXPECT_TRUE(face.RemoveIndex(1)); // the last one
    EXPECT_THAT(face.GetCorners(), ElementsAre(1, 2));
    EXPECT_TRUE(face.IsFlagSet(FACE_INVALID));
    EXPECT_FALSE(face.RemoveIndex(1000));
    EXPECT_EQ(face.AddIndex(4), 3);
    EXPECT_FALSE(face.IsFlagSet(FACE_INVALID));
    EXPECT_FALSE(list->GetFace(4, face));
    EXPECT_THAT(GetCorners(*list),
                ElementsAre(ElementsAre(1, 2, 3), ElementsAre(6, 7, 8), ElementsAre(9, 8, 6, 7), ElementsAre(1, 2, 4)));
}

TEST(Face, ComparesCorners) {
    const auto list = MakeFaces({{1, 2, 3}, {2, 3, 1}, {3, 2, 1}, {}, {1, 2, 3, 4}});
    CFace face, other;
    list->GetFace(0, face);
    const bool same[] = {true, true, false, false, false};
    // The loop ends when GetFace fails past the last face. With true the corners may start
    // anywhere in the cycle, so 2, 3, 1 matches but the reversed 3, 2, 1 does not; with false they
    // must also start alike.
    for (unsigned i = 0; list->GetFace(i, other); i++) {
        EXPECT_EQ(face.CompareIndexes(other, true), same[i]) << i;
        EXPECT_EQ(face.CompareIndexes(other, false), i == 0) << i;
    }
    // An edge is named by the position of its first corner: 3 to 1 closes the face from position
    // 2. With true the direction counts, so 1 to 3 is not found.
    EXPECT_EQ(face.IsFaceEdge(1, 3, false), 2);
    EXPECT_EQ(face.IsFaceEdge(1, 3, true), -1);
    EXPECT_EQ(face.IsFaceEdge(3, 1, true), 2);
}

TEST(Face, AsksItsPoints) {
    const auto points = MakePoints({{0, 0, 0}, {3, 0, 0}, {0, 6, 3}});
    const auto list = MakeFaces({{0, 1, 2}});
    const CGeomInfo info(list.Get(), points.Get());
    CFace face;
    list->GetFace(0, face);
    points->ElementAt(1)->SetFlag(POINT_BORDER, true);
    EXPECT_EQ(face.IsPointFlagSet(&info, POINT_BORDER, true), FLAG_SOME);
    // The last argument is the value looked for: no point has this flag, so all three match false.
    EXPECT_EQ(face.IsPointFlagSet(&info, POINT_NEAR_BORDER, false), FLAG_ALL);
    EXPECT_FALSE(face.IsOnePointFlagSet(&info, POINT_NEAR_BORDER, true));
    C4DPoint center;
    face.GetCenter(&info, center);
    EXPECT_EQ(center.count, 3);
    EXPECT_THAT(center.v, ElementsAre(1, 2, 1, 0));
}

TEST(FaceList, KeepsFacesOfAnySize) {
    const auto list = MakeFaces(kMixed);
    EXPECT_EQ(GetCorners(*list), kMixed);
    EXPECT_FALSE(list->IsTriangular());
    list->FreeExtra();
    EXPECT_EQ(GetCorners(*list), kMixed);
    EXPECT_EQ(list->GetCornerCount(), 13u);
    EXPECT_TRUE(list->AreCornersBelow(8));
    EXPECT_FALSE(list->AreCornersBelow(7));

    // Cutting off the face of five corners lets FreeExtra return to triangle storage, where faces
    // of zero and two corners fit as well.
    list->SetSize(4, 3);
    list->FreeExtra();
    EXPECT_TRUE(list->IsTriangular());
    EXPECT_EQ(GetCorners(*list), Corners(kMixed.begin(), kMixed.end() - 1));
    list->SetSize(6, 3);
    EXPECT_TRUE(list->GetCorners(5).empty());
}

TEST(FaceList, ManyEditsKeepMemoryWithinBounds) {
    const auto list = MakeFaces(Corners(100, {1, 2, 3, 4, 5}));
    CFace face;
    for (int round = 0; round < 1000; round++) {
        for (unsigned i = 0; i < 100; i += 7) {
            list->GetFace(i, face);
            // Sizes run from 4 to 8 and change each round, so these faces keep growing and
            // shrinking among untouched ones. In the last round face 0 gets 4 + 999 % 5 = 8
            // corners.
            face.SetSize(4 + (round + int(i)) % 5);
            face.SetAt(0, int(i));
        }
    }
    for (unsigned i = 0; i < 100; i++) EXPECT_EQ(list->GetCorners(i)[0], i % 7 ? 1 : int(i));
    for (unsigned i = 1; i < 100; i += 7) EXPECT_THAT(list->GetCorners(i), ElementsAre(1, 2, 3, 4, 5));
}

TEST(FaceList, ResizingMakesRoomOnly) {
    const auto other = MakeFaces(kMixed);
    CRef<CFaceList> list(new CFaceList);
    const uint32_t stamp = list->GetChangedStamp();
    EXPECT_FALSE(list->IsFlagSet(FACELIST_CHANGED));
    list->SetSize(*other);
    EXPECT_EQ(GetCorners(*list), Corners(5));
    EXPECT_TRUE(list->IsFlagSet(FACELIST_CHANGED));
    EXPECT_NE(list->GetChangedStamp(), stamp);

    // Five flagged faces are appended to the five empty ones, so 9 is the last valid target and 10
    // is refused.
    list->ExpandSizeAndFlags(*other, FACE_SKIPPED);
    EXPECT_EQ(list->GetNumberOfFaces(FACE_SKIPPED, true), 5);
    EXPECT_TRUE(list->CopyFace(9, 4, *other));
    EXPECT_EQ(GetCorners(*list).back(), kMixed.back());
    EXPECT_FALSE(list->CopyFace(10, 4, *other));

    const uint32_t counts[] = {3, 0, 4};
    list->SetCornerCounts(counts);
    EXPECT_EQ(GetCorners(*list), Corners({{0, 0, 0}, {}, {0, 0, 0, 0}}));
    EXPECT_EQ(list->SetTriangles(2).size(), 6u);
}

TEST(FaceList, ReordersWithAllData) {
    for (const bool polygons : {false, true}) {
        CRef<CMaterialFaces> list = MakeFaces<CMaterialFaces>({{0, 1, 2}, {3, 4, 5}, {6, 7, 8}});
        // A fourth corner takes the list out of triangle storage; both kinds must reorder alike.
        if (polygons) {
            CFace face;
            list->GetFace(2, face);
            face.AddIndex(9);
        }
        for (uint32_t i = 0; i < 3; i++) list->GetMaterials()[i] = 10 * i;
        list->SetFaceFlag(1, FACE_BORDER, true);
        list->SaveFacesIndex();
        // Each entry names the old position of the face that comes to this place, so materials 0,
        // 10, 20 become 20, 0, 10. With true the order is applied the other way and undoes the
        // first call.
        const uint32_t order[] = {2, 0, 1};
        EXPECT_FALSE(list->ReorderFaces(order, 2));
        EXPECT_TRUE(list->ReorderFaces(order, 3));
        EXPECT_EQ(list->GetCorners(0).size(), polygons ? 4u : 3u);
        EXPECT_EQ(list->GetCorners(1)[0], 0);
        EXPECT_THAT(list->GetMaterials(), ElementsAre(20, 0, 10));
        EXPECT_TRUE(list->IsFaceFlagSet(2, FACE_BORDER));
        EXPECT_EQ(list->GetOriginalIndex(0), 2u);
        EXPECT_TRUE(list->ReorderFaces(order, 3, true));
        EXPECT_THAT(list->GetMaterials(), ElementsAre(0, 10, 20));
    }
}

TEST(FaceList, RenumbersCorners) {
    const auto list = MakeFaces({{0, 1, 2}, {2, 3, 9}, {0, 0, 0}});
    list->SetFaceFlag(2, FACE_INVALID, true);
    // Corner 0 becomes 4 and 3 becomes 1. The entry 0xFFFFFFFF leaves corner 1 alone, 9 lies past
    // the map and stays, and the face flagged invalid keeps its zeros.
    CUIntArray map = {4, 0xFFFFFFFF, 2, 1};
    EXPECT_TRUE(list->UpdateIndex(&map, true));
    EXPECT_EQ(GetCorners(*list), Corners({{4, 1, 2}, {2, 1, 9}, {0, 0, 0}}));
    EXPECT_FALSE(list->UpdateIndex(nullptr, 4, true));
    map = {0, 1, 2};
    EXPECT_FALSE(list->UpdateIndex(&map, false));
}

TEST(FaceList, ComesBackFromAStream) {
    for (const Corners& corners : {kMixed, Corners{{0, 1, 2}, {2, 1, 3}}, Corners{}}) {
        CRef<CMaterialFaces> list = MakeFaces<CMaterialFaces>(corners), loaded(new CMaterialFaces);
        for (uint32_t i = 0; i < corners.size(); i++) list->GetMaterials()[i] = 7 + i;
        list->SaveFacesIndex();
        list->SetFlag(FACELIST_KEPT, true);
        const auto bytes = Store(*list);
        Load(*loaded, bytes);
        EXPECT_EQ(GetCorners(*loaded), corners);
        EXPECT_TRUE(std::ranges::equal(loaded->GetMaterials(), list->GetMaterials()));
        EXPECT_TRUE(std::ranges::equal(loaded->GetFlags(), list->GetFlags()));
        EXPECT_EQ(loaded->GetOriginalIndex(1), list->GetOriginalIndex(1));
        EXPECT_TRUE(loaded->IsFlagSet(FACELIST_KEPT));
        // Loading does not count as a change, although the other list flag comes back.
        EXPECT_FALSE(loaded->IsFlagSet(FACELIST_CHANGED));
        EXPECT_EQ(Store(*loaded), bytes);
        LoadDamaged<CMaterialFaces>(bytes);

        CRef<CFaceList> plain(new CFaceList); // takes the flags without the materials
        Load(*plain, bytes);
        EXPECT_EQ(GetCorners(*plain), corners);
    }
}

TEST(FaceList, StreamHasTheDocumentedLayout) {
    const auto list = MakeFaces({{1, 2, 3}, {4, 5, 6, 7}});
    const auto bytes = Store(*list);
    // The corners take 36 bytes: each face has one word in front, so (1 + 3) + (1 + 4) words of
    // four bytes.
    const uint32_t head[] = {2, 0, 2, 36, 0, 36, 0}; // faces, properties, faces, then twice the bytes of the corners
    ASSERT_GT(bytes.size(), 120u);
    EXPECT_EQ(std::memcmp(bytes.data(), head, sizeof head), 0);
    const uint32_t rest[] = {0x00030003, 1, 2,   3,          0x00040004, 4,
                             5,          6, // a count and as much room before the corners
                             7,          2, 2,   0,          0,          16, // two offsets of 32 bits, no growth step
                             1,          2, ~0u, "FCPR"_4cc, 3,          0}; // one block for two faces
    EXPECT_EQ(std::memcmp(bytes.data() + sizeof head, rest, sizeof rest), 0);
}

TEST(FaceList, RefusesToStoreWhatTheFormatCannotHold) {
    // The stream keeps a face's corner count in 16 bits, so 65535 is the most it can hold, while
    // the list in memory takes more.
    const auto list = MakeFaces({std::vector<int>(65536)});
    EXPECT_THROW(Store(*list), CArchiveException);
    CFace face;
    list->GetFace(0, face);
    face.SetSize(65535);
    EXPECT_NO_THROW(Store(*list));
}

TEST(DataChunk, LayoutBlocksGoAlong) {
    CDataChunk source, target;
    source.SetDataSize(3);
    EXPECT_EQ(source.AddDataChunk("AAAA"_4cc, new COriginalIndexMethods, CDataChunk::kLayout), 1u);
    EXPECT_EQ(source.AddDataChunk("BBBB"_4cc, new CMaxFaceMethods2, 0), 2u);
    *static_cast<uint32_t*>(source.GetData("AAAA"_4cc, 2)) = 42;
    EXPECT_EQ(source.GetData("AAAA"_4cc, 3), nullptr);

    target.AddDataChunk("CCCC"_4cc, new CMaxFaceMethods, CDataChunk::kLayout);
    // Only blocks added with kLayout come along, so BBBB stays behind and the result is 1. The
    // target's own CCCC is dropped.
    EXPECT_EQ(target.CopyData(source), 1u);
    EXPECT_FALSE(target.HasDataChunk("CCCC"_4cc));
    EXPECT_EQ(*static_cast<uint32_t*>(target.GetData("AAAA"_4cc, 2)), 42u);

    // This takes over the layout but not the values: five fresh entries of 0xFFFFFFFF. The copies
    // below name the target entry first, and a target past the end copies nothing.
    target.InitDataChunks(source, 5);
    EXPECT_EQ(target.GetChunksNbr(), 1u);
    EXPECT_EQ(*static_cast<uint32_t*>(target.GetData("AAAA"_4cc, 4)), 0xFFFFFFFF);
    EXPECT_EQ(target.CopyData(4, 2, source), 1u);
    EXPECT_EQ(*static_cast<uint32_t*>(target.GetData("AAAA"_4cc, 4)), 42u);
    EXPECT_EQ(target.CopyData(5, 2, source), 0u);
    target.AppendDataChunks(source, false); // never replaces what is there
    EXPECT_EQ(*static_cast<uint32_t*>(target.GetData("AAAA"_4cc, 2)), 0xFFFFFFFF);
    EXPECT_FALSE(target.RemoveDataChunk("BBBB"_4cc));
}

TEST(FaceList, ASingleFaceKeepsAllThatAFaceHas) {
    const auto list = MakeFaces<CMaterialFaces>(kMixed);
    list->SaveFacesIndex();
    list->GetMaterials()[4] = 9;
    // CSingleFace holds a copy of its own: overwriting face 4 in the list leaves its five corners
    // as they were. Copied into the empty face 1, it brings the material and the saved position 4
    // with it.
    CSingleFace face(*list);
    list->CopyTo(4, face);
    list->CopyFace(4, 0);
    EXPECT_THAT(face.GetCorners(), ElementsAre(3, 2, 1, 0, 7));
    list->CopyFrom(1, face);
    EXPECT_EQ(GetCorners(*list)[1], kMixed[4]);
    EXPECT_TRUE(list->IsValid(1));
    EXPECT_EQ(list->GetMaterials()[1], 9u);
    EXPECT_EQ(list->GetOriginalIndex(1), 4u);
    // There is no face 5, so the single face ends up empty rather than keeping its old corners.
    list->CopyTo(5, face);
    EXPECT_EQ(face.GetSize(), 0);
}
