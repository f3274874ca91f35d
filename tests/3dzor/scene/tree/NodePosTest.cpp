/*
 * Checks the walks over a scene's nodes, materials, maps and channels, including walks during
 * which the scene changes. The fixture builds one small tree whose nodes have one-letter names, so
 * that a walk can be written down as a string and compared. A C3DNodePos carries the state of a
 * walk: GetFirstNode makes it, GetNextNode returns the current node and moves it on, and it turns
 * false at the end. The range-based walks do the same for plain loops.
 */
#include "3dzor/scene/tree/SceneWalks.h"
#include "tests/3dzor/scene/TestScenes.h"

#include <gtest/gtest.h>

namespace {

/// a(b(c), d), e, f(g): groups, but for the meshes c, e and g, of which c and g are one.
class Walk : public testing::Test {
protected:
    Walk() {
        C3DObject* shared = MakeMesh({{0, 0, 0}, {1, 0, 0}, {0, 1, 0}}, {{0, 1, 2}});
        C3DSceneNode* a = Add(nullptr, new C3DGroup, L"a");
        C3DSceneNode* b = Add(a, new C3DGroup, L"b");
        Add(b, shared, L"c");
        Add(a, new C3DGroup, L"d");
        Add(nullptr, MakeMesh({}, {}), L"e")->SetFlag(NODE_HIDDEN, true);
        C3DSceneNode* f = Add(nullptr, nullptr, L"f"); // carries nothing
        // An instance refers to the same mesh as c, so a change made through one node shows in the
        // other.
        Add(f, scene->CreateObjectInstance(shared), L"g");
    }
    C3DSceneNode* Add(C3DSceneNode* parent, C3DBaseObject* object, const wchar_t* name) {
        // The first letter of the name is the key in the map, so names must differ in it.
        return nodes[char(name[0])] = AddNode(*scene, parent, object, name);
    }
    // The position is taken by value, so the caller's own stays where it was.
    std::string Names(C3DNodePos position) const {
        std::string names;
        C3DBaseObject* object;
        while (position) names += char(scene->GetNextNode(object, position)->GetName()[0]);
        return names;
    }

    const CRef<C3DScene> scene{new C3DScene};
    // Key 0 stands for no start node, which makes a walk begin at the top of the scene.
    std::map<char, C3DSceneNode*> nodes{{0, nullptr}};
};

}

TEST_F(Walk, MeetsWhatItIsAskedFor) {
    const struct {
        const char* name;
        unsigned kinds;
        unsigned flags;
        char node;
        std::string met;
    } cases[] = {
        {"all", OBJECT_ALL, 0, 0, "abcdeg"},
        {"meshes", OBJECT_POLYGON, 0, 0, "ceg"},
        {"each object once", OBJECT_ALL, WALK_OBJECTS_ONCE, 0, "abcde"},
        {"from a node on", OBJECT_ALL, 0, 'a', "bcdeg"},
        {"with the node", OBJECT_ALL, WALK_WITH_START, 'b', "bcdeg"},
        {"a subtree", OBJECT_ALL, WALK_SUBTREE, 'a', "bcd"},
        {"a subtree with its top", OBJECT_ALL, WALK_SUBTREE | WALK_WITH_START, 'a', "abcd"},
        {"a leaf", OBJECT_ALL, WALK_SUBTREE | WALK_WITH_START, 'd', "d"},
        {"below a leaf", OBJECT_ALL, WALK_SUBTREE, 'd', ""},
        {"lights", OBJECT_LIGHT, 0, 0, ""},
    };
    // Node f carries no object and is absent from every result. The start node is left out unless
    // WALK_WITH_START is given, and without WALK_SUBTREE the walk runs on past its subtree: from a
    // it yields bcdeg.
    for (const auto& c : cases) EXPECT_EQ(Names(scene->GetFirstNode(c.kinds, c.flags, nodes[c.node])), c.met) << c.name;
    EXPECT_EQ(scene->GetNodeNbr(nodes['a'], OBJECT_GROUP), 2);
    EXPECT_FALSE(CRef(new C3DScene)->GetFirstNode(OBJECT_ALL));
}

TEST_F(Walk, FollowsFilters) {
    const auto filtered = [&](const C3DFilter& filter) {
        C3DNodePos position = scene->GetFirstNode(OBJECT_ALL);
        // The position already stands on a when the filter arrives, so setting it must also skip a
        // first node that doesn't pass. The filter has to outlive the walk, as it does here until
        // Names returns.
        position.SetFilter(&filter);
        return Names(position);
    };
    // Selects a with everything below it, then takes back a alone, which leaves b, c and d.
    scene->Select(nodes['a'], false, true);
    scene->Unselect(nodes['a']);
    nodes['g']->GetGeomObject()->GetFaceList()->GetMaterials()[0] = 7;
    EXPECT_EQ(filtered(C3DFilter(FILTER_SKIP_HIDDEN)), "abcdg");
    EXPECT_EQ(filtered(C3DFilter(FILTER_ONLY_SELECTED)), "bcd");
    EXPECT_EQ(filtered(C3DFilterByMaterial(7)), "cg");
    EXPECT_EQ(filtered(C3DFilterByMaterial(8)), "");
    CArray<C3DSceneNode*> found;
    EXPECT_EQ(scene->GetSelectedNodes(found), 3u);
    EXPECT_EQ(scene->GetNodesByMaterial(nullptr, 7, found), 2);
    // The search is limited to the subtree of a, where c shows the mesh; g lies outside.
    EXPECT_EQ(scene->GetInstancesByID(nodes['a'], nodes['g']->GetBaseObject()->GetObjectID(), found), 1u);
}

TEST_F(Walk, GoesOnBehindRemovedNodes) {
    for (const auto& [removed, met] : {std::pair('a', "aeg"), {'b', "abdeg"}, {'e', "abcdeg"}, {'g', "abcdeg"}}) {
        // A new copy for each round, so that one removal doesn't affect the next.
        const CRef<C3DScene> copy(scene->Copy());
        std::string names;
        C3DBaseObject* object;
        for (C3DNodePos position = copy->GetFirstNode(OBJECT_ALL); position;) {
            C3DSceneNode* node = copy->GetNextNode(object, position);
            names += char(node->GetName()[0]);
            // GetNextNode has already moved the position on, perhaps into the subtree that is
            // about to go: after a it stands on b. Passing it along lets the removal move it to a
            // node that stays, here e. The name is read beforehand, while the node exists.
            if (names.back() == removed) copy->RemoveNode(node, position);
        }
        EXPECT_EQ(names, met) << removed;
    }
}

TEST_F(Walk, LetsALoopChangeWhatItWalksOver) {
    std::string met;
    for (const auto& [node, mesh] : WalkGeometry(*scene)) {
        met += char(node->GetName()[0]);
        EXPECT_EQ(mesh, node->GetBaseObject());
        // Comes last in the body, because node and mesh are still needed above it. Groups stay, so
        // a, b and d remain to be walked.
        scene->RemoveNode(node);
    }
    EXPECT_EQ(met, "ceg");
    EXPECT_EQ(Names(scene->GetFirstNode(OBJECT_ALL)), "abd");

    // The bump map is added first, yet the diffuse map is expected first, so WalkMaps doesn't go
    // by the order of adding.
    scene->CreateNewMaterial(7)->AddMaterialMap(L"bump.png", 0, MAP_BUMP, PROJECTION_UV);
    scene->GetMaterialByID(7)->AddMaterialMap(L"color.png", 0, MAP_DIFFUSE, PROJECTION_UV);
    scene->GetMaterialByID(7)->SetName(L"first");
    scene->CreateNewMaterial(8)->SetName(L"second");
    std::vector<CString> parts;
    for (const C3DMaterial* material : WalkMaterials(*scene)) {
        for (const CMaterialMap* map : WalkMaps(*material)) parts.push_back(map->GetFileName());
        parts.push_back(material->GetName());
        scene->GetMaterialTable().RemoveMaterial(material->GetMaterialID());
    }
    EXPECT_EQ(parts, (std::vector<CString>{L"color.png", L"bump.png", L"first", L"second"}));

    const CRef<CDependentChannels> channels(CDependentChannels::Create());
    channels->AddChannel(new CUVWChannel);
    channels->AddChannel(new CVCChannel);
    int count = 0;
    // Asking for the point normals while at the first channel adds a third one, and the walk has
    // to reach it too.
    for (const CChannel* channel : WalkChannels(channels.Get()))
        if (count++, channel->GetType() == CHANNEL_UVW) channels->GetPointNormalChannel();
    EXPECT_EQ(count, 3);
    for (const CChannel* channel : WalkChannels(channels.Get(), CHANNEL_VC)) EXPECT_EQ(channel, channels->GetAt(1));
    // A null list counts as empty; the body would fail the test if it ran.
    for (const CChannel* channel : WalkChannels(nullptr)) ADD_FAILURE() << channel;
}

TEST_F(Walk, KnowsWhoShowsAnObject) {
    EXPECT_TRUE(scene->IsChildNode(nodes['a'], nodes['g'])); // c shows it too
    EXPECT_FALSE(scene->IsChildNode(nodes['a'], nodes['e']));
    EXPECT_EQ(scene->GetNodeDepth(nodes['c']), 2);
    // Removal returns the previous sibling, or the parent if there is none. Since d goes first, b
    // is then an only child and its removal yields a.
    EXPECT_EQ(scene->RemoveNode(nodes['d']), nodes['b']);
    EXPECT_EQ(scene->RemoveNode(nodes['b']), nodes['a']);
    // Node c went together with b, so g is the last one to show the mesh.
    EXPECT_FALSE(nodes['g']->GetBaseObject()->IsInstanciated());
}
