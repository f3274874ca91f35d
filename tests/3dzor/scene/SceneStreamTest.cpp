/*
 * Checks that a scene survives being stored and loaded, that its bytes keep a fixed layout, and
 * that damaged bytes are refused. Scenes are compared as text through CSceneDescription, since two
 * equal scenes are still different objects in memory. The damage tests store one full scene,
 * change or shorten a copy of its bytes and load that. A refusal has to arrive as a
 * std::runtime_error; after other changes a scene may load, but must then withstand being used.
 */
#include "tests/3dzor/scene/TestScenes.h"

#include "3dzor/scene/ParserSceneInfo.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>

namespace {

// Copied bytewise since `at` needs no alignment. Four bytes must be left from there on.
void Overwrite(std::vector<std::byte>& bytes, size_t at, uint32_t value) { std::memcpy(&bytes[at], &value, 4); }

/// The place behind the first occurrence of a class's name.
size_t Behind(const std::vector<std::byte>& bytes, std::string_view text) {
    // The text has to occur in the bytes, because the result of the search is used as it comes.
    const auto* first = reinterpret_cast<const char*>(bytes.data());
    return std::string_view(first, bytes.size()).find(text) + text.size();
}

// Writes over the text in place, so later offsets stay valid and the length stored before a
// class's name stays as it was. C3DGroup and C3DSloop, for example, both have eight letters.
void ReplaceText(std::vector<std::byte>& bytes, std::string_view text, std::string_view other) {
    std::memcpy(&bytes[Behind(bytes, text) - text.size()], other.data(), other.size());
}

}

TEST(SceneStream, BringsEverythingBack) {
    const CRef<C3DScene> scene = MakeFullScene();
    // A description lists the nodes from the root's first child on, so a key of the root has no
    // line in it. Only the positions in the world can show that it came back.
    scene->GetRoot()->CreateKey<C3DVectorKey>(0, kScaleKey).SetVector({2.0f, 2.0f, 2.0f});
    const std::string before = CSceneDescription::Of(*scene);
    const CRef<C3DScene> loaded = LoadScene(Stored(*scene));
    EXPECT_EQ(CSceneDescription::Of(*loaded), before);
    // Storing must leave the scene itself untouched, so it is described again and compared with
    // the text from before.
    EXPECT_EQ(CSceneDescription::Of(*scene), before);
    EXPECT_EQ(CSceneDescription::Of(*loaded, true), CSceneDescription::Of(*scene, true));
    // What is made from now on gets ids of its own.
    EXPECT_EQ(loaded->GetObjectByID(CRef(new C3DGroup)->GetObjectID()), nullptr);
    EXPECT_EQ(loaded->GetMaterialByID(C3DMaterial().GetMaterialID()), nullptr);
}

TEST(SceneStream, HasTheLayoutOthersRead) {
    const CRef<C3DScene> scene(new C3DScene);
    AddNode(*scene, nullptr, new C3DDummy, L"A")->SetFlag(NODE_HIDDEN, true);
    // The id is given out at run time, so the expected bytes have to take it from the object.
    const uint32_t id = scene->GetChildNode()->GetBaseObject()->GetObjectID();
    const auto toBytes = [](std::initializer_list<std::variant<uint32_t, uint16_t, uint8_t, const char*>> parts) {
        std::string bytes;
        for (const auto& part : parts)
            std::visit(
                [&](auto value) {
                    // Text goes in without length or terminator, a number with as many bytes as
                    // its type has. The suffixes and casts in the list below therefore decide the
                    // layout: 1u takes four bytes, u16(1) two and u8(1) one.
                    if constexpr (std::is_same_v<decltype(value), const char*>)
                        bytes += value;
                    else
                        bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
                },
                part);
        return bytes;
    };
    using u16 = uint16_t;
    using u8 = uint8_t;
    // An empty record is this tag and a zero of four bytes, eight bytes in all.
    const uint32_t emptyRecord = "CUS5"_4cc;
    // A class appears as 0xFFFF, a number, the length of its name and the name, so CTree follows a
    // 5 and C3DSceneNode a 12.
    const std::string expected = toBytes({
        1u,          0u,          emptyRecord, 0u,       u16(0), // version, no parser data, settings, materials
        u16(0xFFFF), u16(2),      u16(5),      "CTree",  4u,
        1u, // the tree, its root, nodes follow
        3u,          u16(0xFFFF), u16(2),      u16(12),  "C3DSceneNode",
        0u,          1u,          0u,          u8(0xFF), u16(0xFFFE),
        u8(1),       u16('A'),    emptyRecord, 0u, // keys, flags, name, user data
        0u,          u16(0xFFFF), u16(1),      u16(8),   "C3DDummy",
        0u,          id,          emptyRecord, 0u, // the object in full
        2u,          0u,          0u,              // no children, end of both lists
    });
    const auto bytes = Stored(*scene);
    // The length is passed along because the bytes contain zeros, at which a plain C string would
    // end.
    EXPECT_EQ(std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size()), expected);
}

TEST(SceneStream, RefusesDamage) {
    const CRef<C3DScene> scene = MakeFullScene();
    const auto sound = Stored(*scene);
    // Only a std::runtime_error counts as a refusal. Any other exception leaves the lambda and
    // fails the test.
    const auto load = [](std::span<const std::byte> bytes) {
        try {
            LoadScene(bytes);
            return true;
        } catch (const std::runtime_error&) {
            return false;
        }
    };
    // If the unchanged bytes didn't load, the refusals below would prove nothing.
    ASSERT_TRUE(load(sound));
    // Each shorter length is tried, from no bytes at all to all but the last one, so no part at
    // the end may be missing unnoticed.
    for (size_t length = 0; length < sound.size(); length++)
        ASSERT_FALSE(load(std::span(sound).first(length))) << "cut to " << length;

    // Directly behind the name stands the number of the node's keys, which is zero in the layout
    // test above. The first node here has keys, and the class of one is found 12 bytes on.
    const size_t firstNode = Behind(sound, "C3DSceneNode");
    const struct {
        const char* name;
        std::function<void(std::vector<std::byte>&)> damage;
    } cases[] = {
        {"unknown version", [](auto& bytes) { Overwrite(bytes, 0, 2); }},
        {"unknown object class", [](auto& bytes) { ReplaceText(bytes, "C3DGroup", "C3DSloop"); }},
        {"material in place of an object", [](auto& bytes) { ReplaceText(bytes, "C3DCamera", "C3DMaterial"); }},
        {"more keys than bytes", [=](auto& bytes) { Overwrite(bytes, firstNode, 0x10000000); }},
        {"unknown key class", [=](auto& bytes) { Overwrite(bytes, firstNode + 12, "NONE"_4cc); }},
        {"instance of a missing object",
         [&](auto& bytes) {
             // The second node that shows the cube names it by its id.
             const uint32_t reference[] = {1,
                                           scene->GetChildNode(scene->GetChildNode())->GetBaseObject()->GetObjectID()};
             // The id is searched together with the 1 before it, since the id alone also stands
             // where the object itself is stored. Adding 4 skips the 1, so only the id is
             // replaced.
             const auto* first = reinterpret_cast<const std::byte*>(reference);
             const auto found = std::search(bytes.begin(), bytes.end(), first, first + sizeof reference);
             ASSERT_NE(found, bytes.end());
             Overwrite(bytes, size_t(found - bytes.begin()) + 4, 0x12345678);
         }},
    };
    for (const auto& c : cases) {
        // Each case damages a fresh copy, so the changes don't add up.
        auto damaged = sound;
        c.damage(damaged);
        EXPECT_FALSE(load(damaged)) << c.name;
    }

    // Any other change may pass as long as nothing breaks, also when the scene is used.
    for (size_t i = 0; i < sound.size(); i++) {
        // Flips the lowest bit, the highest bit and all bits: a byte of 0x05 becomes 0x04, 0x85
        // and 0xFA.
        for (const int change : {0x01, 0x80, 0xFF}) {
            auto damaged = sound;
            damaged[i] ^= std::byte(change);
            try {
                const CRef<C3DScene> loaded = LoadScene(damaged);
                // A damaged index or reference may only do harm once it is followed, so a scene
                // that did load is converted and walked from end to end. The result isn't compared
                // with anything.
                loaded->ConvertToGlobalCoordinates();
                CSceneDescription::Of(*loaded);
            } catch (const std::runtime_error&) {
            }
        }
    }
}
