// The bytes that files and other programs rely on.

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gtest/gtest.h>

#include <string_view>

using namespace std::string_view_literals;

namespace {

// Joins the raw bytes of its arguments from left to right, in the byte order of the machine. The
// type of each argument fixes its size, so 0u and 0 take four bytes and uint16_t(2) takes two;
// changing a literal's type changes the expected stream.
struct CBytes : std::vector<std::byte> {
    template <class... Values> explicit CBytes(const Values&... values) { (Add(values), ...); }

private:
    template <class Value> void Add(Value value) {
        // Stops a plain string literal, which would arrive here as a pointer and add its address.
        // Text needs the sv suffix to reach the overload below.
        static_assert(std::is_arithmetic_v<Value>);
        const auto* bytes = reinterpret_cast<const std::byte*>(&value);
        insert(end(), bytes, bytes + sizeof value);
    }
    void Add(const std::vector<std::byte>& bytes) { insert(end(), bytes.begin(), bytes.end()); }
    // Without this overload the template would be a better match for CBytes than the one for its
    // base class, and the assertion would fail.
    void Add(const CBytes& bytes) { insert(end(), bytes.begin(), bytes.end()); }
    // Adds the characters alone, with neither a length nor a closing zero; NewClass writes the
    // length itself.
    void Add(std::string_view text) {
        for (const char c : text) push_back(std::byte(c));
    }
};

/// How a stream names a class the first time.
CBytes NewClass(std::string_view name) { return CBytes(uint16_t(0xFFFF), uint16_t(1), uint16_t(name.size()), name); }

/// A point list without further data.
CBytes PointListOf(std::string_view elementClass, uint16_t count, const CBytes& elements) {
    // The count appears twice, first with 32 bits and then with 16.
    return CBytes(0u, uint32_t(count), ~0u, count, 0, NewClass(elementClass), elements);
}

template <class List, class Value> std::vector<std::byte> StoreOne(Value value) {
    // Flags other than 0 show where they lie in the stream: each expected element starts with
    // 0x14.
    value.SetFlags(0x14);
    const CRef list(new List);
    list->Add(value);
    return Store(*list);
}

}

TEST(StreamLayout, PointLists) {
    // Three different values, so that swapped coordinates are noticed. The three lists below share
    // these bytes and differ only in the class name.
    const CBytes xyz(0x14u, 1.f, -2.f, 0.5f);
    EXPECT_EQ(StoreOne<C3DPointList>(C3DTPoint<float>(1, -2, 0.5)), PointListOf("C3DPointMethods", 1, xyz));
    EXPECT_EQ(StoreOne<C3DVectorList>(C3DTVector<float>(1, -2, 0.5)), PointListOf("C3DVectorMethods", 1, xyz));
    EXPECT_EQ(StoreOne<CUVWPointList>(CUVWPoint(1, -2, 0.5)), PointListOf("CUVWPointMethods", 1, xyz));
    EXPECT_EQ(StoreOne<C2DPointList>(C2DTPoint<float>(1, -2)),
              PointListOf("C2DPointMethods", 1, CBytes(0x14u, 1.f, -2.f)));
    // The four parts 1, 2, 3, 4 are packed with the first in the lowest byte, which gives
    // 0x04030201.
    EXPECT_EQ(StoreOne<CVCPointList>(CVCPoint(CRGBColor{1, 2, 3, 4})),
              PointListOf("CVCPointMethods", 1, CBytes(0x14u, 0x04030201u)));
    EXPECT_EQ(StoreOne<CWeightPointList>(CWeightPoint(0.25f)),
              PointListOf("CWeightPointMethods", 1, CBytes(0x14u, 0.25f)));
}

TEST(StreamLayout, FurtherData) {
    const auto points = MakePoints(2);
    points->SavePointsIndex();
    const CBytes block("IOOP"sv, 1u, 0u, uint16_t(2), 0, NewClass("COriginalIndexMethods"), 0u, 1u);
    // Compared with PointListOf, the first word is 1 instead of 0, and the block stands between
    // ~0u and the 16-bit count.
    EXPECT_EQ(Store(*points), CBytes(1u, 2u, ~0u, block, uint16_t(2), 0, NewClass("C3DPointMethods"), 0u, 0.f, 0.f, 0.f,
                                     0u, 0.f, 0.f, 0.f));
}

TEST(StreamLayout, MeshFaces) {
    // One triangle and one quad, so the records differ in length and the offsets can't be mistaken
    // for multiples of a fixed size.
    const auto faces = MakeFaces<C3DFaceList>({{1, 2, 3}, {4, 5, 6, 7}});
    faces->GetMaterials()[1] = 99;
    faces->SetFaceFlag(0, FACE_BORDER, true);
    const CBytes corners(uint16_t(3), uint16_t(3), 1, 2, 3, uint16_t(4), uint16_t(4), 4, 5, 6, 7);
    // The last two words are byte offsets. The triangle takes 2 + 2 + 3 * 4 = 16 bytes, so the
    // quad starts at 16; its 20 bytes bring the total to the 36 expected below.
    const CBytes offsets(2u, 2u, 0u, 0u, 16u);
    // Each face ends up as two words, flags and then material: the first has the border flag and
    // material 0, the second no flag and material 99.
    const CBytes records("RPCF"sv, 3u, 0u, uint16_t(2), 0, NewClass("C3DFacePropertyMethods"), 0x1000u, 0u, 0u, 99u);
    EXPECT_EQ(Store(*faces), CBytes(2u, 0u, 2u, uint64_t(36), uint64_t(36), corners, offsets, 1u, 2u, ~0u, records));
}

TEST(StreamLayout, Channels) {
    auto* uv = new CUVWChannel(7);
    const CRef set(new CDependentChannels);
    set->AddChannel(new CFaceNormalChannel); // can be computed, so it is left out
    set->AddChannel(uv);
    set->AddChannel(new CWeightChannel(8));
    uv->GetUVWPointList()->Add({1, 2, 3});
    uv->GetFaceList()->SetTriangles(1);

    CCustomData nothing;
    // The bytes of the nested lists come from Store itself, so this test pins down only what the
    // channel puts around them.
    const CBytes uvBytes(1u, 0u, 7u, 1u, Store(*uv->GetFaceList()), 1u, Store(*uv->GetPointList()), Store(nothing));
    EXPECT_EQ(Store(*uv), uvBytes);
    const CBytes weights(8u, 0u, 8u, 0u, 1u, PointListOf("CWeightPointMethods", 0, CBytes()), Store(nothing));
    // The count is 2 although three channels were added, and the two that remain keep the order in
    // which they were added.
    EXPECT_EQ(Store(*set), CBytes(uint16_t(2), NewClass("CUVWChannel"), uvBytes, NewClass("CWeightChannel"), weights));
}
