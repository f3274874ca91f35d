/*
 * Checks who owns the face lists handed to CGeomInfo, and the order in which an association map
 * keeps its entries.
 */
#include "3dzor/mesh/faces/3DFaceList.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

TEST(GeomInfo, ReleasesWhatItOwns) {
    const auto source = MakeFaces<C3DFaceList>({}), destination = MakeFaces<C3DFaceList>({});
    source->AddRef();
    // This extra reference is the one the CGeomInfo releases, so the list outlives it and its
    // count can still be read.
    destination->AddRef();
    {
        CGeomInfo info;
        info.SetFaceList(source.Get(), destination.Get(), CGeomInfo::OWN_DESTINATION);
        EXPECT_EQ(info.GetSrcFaceList(), source.Get());
        EXPECT_EQ(info.GetChannelSize(), 0);
        CFaceList *from, *to;
        EXPECT_THROW(info.GetChannelFaceList(0, from, to), std::out_of_range);
    }
    EXPECT_EQ(source->GetRefCount(), 2);
    EXPECT_EQ(destination->GetRefCount(), 1);

    destination->AddRef();
    {
        CGeomInfo info;
        info.SetFaceList(nullptr, destination.Get(), CGeomInfo::OWN_DESTINATION);
        // Asking with true hands the owned list out: the info forgets it and its destructor no
        // longer releases it, so the count stays 2.
        info.GetDst3DFaceList(true); // the caller's now
        EXPECT_EQ(info.GetDst3DFaceList(), nullptr);
    }
    EXPECT_EQ(destination->GetRefCount(), 2);
    DeleteMe(source.Get());
    DeleteMe(destination.Get());
}

TEST(AssociationMap, KeepsTheOrderOfKeysAndValues) {
    const std::pair<int, int> pairs[] = {{5, 10}, {2, 20}, {5, 30}, {-1, 40}, {5, 10}};
    CAssociationMap<int, int> built, added;
    CAssociationCollector<int, int> collector(5);
    for (const auto& [key, value] : pairs) {
        collector.Add(key, value);
        added.Add(key, value);
    }
    built.Build(collector);
    for (const auto* map : {&built, &added}) {
        std::vector<int> keys;
        for (const auto& [key, values] : *map) keys.push_back(key);
        // Keys stay in the order they first came, not sorted, and a repeated pair is kept twice,
        // whether the map is filled at once or pair by pair.
        EXPECT_THAT(keys, testing::ElementsAre(5, 2, -1));
        EXPECT_THAT(map->GetValues(5), testing::ElementsAre(10, 30, 10));
        EXPECT_THAT(map->GetValues(7), testing::IsEmpty());
    }
    EXPECT_TRUE(built.RemoveKey(5));
    EXPECT_FALSE(built.IsFound(5));
    EXPECT_EQ(built.GetCount(), 2u);
}
