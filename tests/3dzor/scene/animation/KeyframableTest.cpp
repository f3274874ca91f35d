/*
 * Tests the list of keys that drives an animated item. Keys of several classes share one list,
 * sorted by time, and a search or an evaluation picks those of one class by its id. The tests
 * cover the order, the search beside a time, the values between keys, the exchange of axes and the
 * copying of keys. Set and Get wrap the typed keys, so that a test can work with plain values.
 */
#include "3dzor/scene/animation/Keyframable.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

// An id joins a tag for the value's type with a name. The type given to Set or Get has to fit that
// tag: float for this one, int and CRGBColor for the next two.
constexpr uint64_t kSize = KeyId("FLOA"_4cc, "SIZE"_4cc);
constexpr uint64_t kCount = KeyId(" INT"_4cc, "CONT"_4cc);
constexpr uint64_t kColor = KeyId("COLO"_4cc, "PANT"_4cc);

// T comes from the argument, so a size has to be passed as 1.0f; a plain 1 would make an int key
// under a float's id.
template <class T> void Set(C3DKeyframable& keys, int t, uint64_t id, T value) {
    keys.CreateKey<C3DTypeKey<T>>(t, id).SetValue(value);
}

// Evaluate writes its result into the key it is given. Without any key of this id it returns
// false, which becomes an empty optional.
template <class T> std::optional<T> Get(const C3DKeyframable& keys, int t, uint64_t id) {
    C3DTypeKey<T> key(id);
    return keys.Evaluate(t, key) ? std::optional(key.GetValue()) : std::nullopt;
}

}

TEST(Keys, StandInTheOrderOfTheirTimes) {
    C3DKeyframable keys;
    for (const int t : {10, 0, 5}) Set(keys, t, kSize, float(t));
    Set(keys, 5, kCount, 1);
    // A time holds one key of a class, so this replaces the value and returns the place in the
    // list, 1, behind the key at time 0. The list keeps its four keys.
    EXPECT_EQ(keys.AddKey(5, C3DTypeKey<float>(kSize, 7)), 1); // in place of the present one
    EXPECT_EQ(keys.AddKey(5, nullptr), -1);
    EXPECT_EQ(keys.CreateKey(0, KeyId("NONE"_4cc)), nullptr);
    std::string order;
    for (int i = 0, time; i < keys.GetKeyNbr(); i++)
        order += keys.GetKeyByIndex(i, &time)->GetClassID() == kSize ? 's' : 'c', order += std::to_string(time) + ' ';
    EXPECT_EQ(order, "s0 s5 c5 s10 ");
    // With an id the range covers that class alone, here the single time 5; without one it spans
    // all keys.
    EXPECT_EQ(keys.GetTimeRange(kCount), CTimeRange(5, 5));
    EXPECT_EQ(keys.GetTimeRange(), CTimeRange(0, 10));
    // No class is given, so both keys at time 5 go, and the count says so.
    EXPECT_EQ(keys.DeleteKey(5), 2);
}

TEST(Keys, AreFoundBesideATime) {
    C3DKeyframable keys;
    for (const int t : {0, 5, 10}) Set(keys, t, kSize, 0.0f);
    Set(keys, 7, kCount, 0);
    // `found` is the time of the expected key, with -1 for none. An id of 0 accepts any class, so
    // at 8 it finds the count at 7 where the size would be at 5. If both sides are allowed, the
    // later key wins: 10 for a search around 5.
    const struct {
        int t;
        unsigned query;
        uint64_t id;
        int found;
    } cases[] = {
        {5, KEY_AT, kSize, 5},
        {6, KEY_AT, kSize, -1},
        {5, KEY_BEFORE, kSize, 0},
        {0, KEY_BEFORE, kSize, -1},
        {5, KEY_AFTER, kSize, 10},
        {10, KEY_AFTER, kSize, -1},
        {8, KEY_AT_OR_BEFORE, kSize, 5},
        {8, KEY_AT_OR_BEFORE, 0, 7},
        {10, KEY_AT | KEY_AFTER, kSize, 10},
        {5, KEY_AFTER | KEY_BEFORE, kSize, 10},
    };
    for (const auto& c : cases) {
        int time;
        EXPECT_EQ(keys.GetKey(c.t, c.query, c.id, &time) != nullptr, c.found >= 0);
        EXPECT_EQ(time, c.found) << c.t << " " << c.query;
        // GetKeyTime has no way to say that nothing was found; it returns the time it was asked
        // for.
        EXPECT_EQ(keys.GetKeyTime(c.t, c.query, c.id), c.found < 0 ? c.t : c.found);
    }
}

TEST(Keys, GiveValuesBetweenThem) {
    C3DKeyframable keys;
    EXPECT_FALSE(Get<float>(keys, 0, kSize));
    Set(keys, 0, kSize, 1.0f), Set(keys, 10, kSize, 3.0f);
    // Values this large lose their last digits in a float, where neighbours lie 128 apart. Halfway
    // between the two, 2.5 is added and cut to 2.
    Set(keys, 0, kCount, 1 << 30), Set(keys, 2, kCount, (1 << 30) + 5);
    Set(keys, 0, kColor, CRGBColor{0, 255, 9, 128}), Set(keys, 10, kColor, CRGBColor{255, 0, 9, 128});
    // Before the first key and after the last one the nearest value holds; nothing is extended
    // beyond them.
    EXPECT_EQ(Get<float>(keys, -4, kSize), 1);
    EXPECT_EQ(Get<float>(keys, 5, kSize), 2);
    EXPECT_EQ(Get<float>(keys, 12, kSize), 3);
    EXPECT_EQ(Get<int>(keys, 1, kCount), (1 << 30) + 2);
    // Halfway between 0 and 255 lies 127.5, which is cut to 127 whether the channel rises or
    // falls.
    EXPECT_EQ(Get<CRGBColor>(keys, 5, kColor), (CRGBColor{127, 127, 9, 128}));
    // A key created between others starts with the value that was in effect there: 1 + 0.3 * 2 =
    // 1.6.
    EXPECT_FLOAT_EQ(keys.CreateKey<C3DTypeKey<float>>(3, kSize).GetValue(), 1.6f);

    // Times at the ends of their range
    C3DKeyframable wide;
    // The distance between these times doesn't fit into an int, so it has to be calculated in a
    // wider type.
    Set(wide, INT_MIN, kSize, 0.0f), Set(wide, INT_MAX, kSize, 1.0f);
    EXPECT_FLOAT_EQ(*Get<float>(wide, 0, kSize), 0.5f);
}

TEST(Keys, TurnAndMoveBetweenThem) {
    C3DKeyframable keys;
    const C3DTVector<float> z(0, 0, 1);
    keys.CreateKey<C3DRotateKey>(0, kRotationKey).SetRotation(0, z);
    keys.CreateKey<C3DRotateKey>(10, kRotationKey).SetRotation(std::numbers::pi / 2, z);
    C3DRotateKey rotation;
    // Halfway between no turn and a quarter turn lies an eighth, pi / 4, about the same axis.
    ASSERT_TRUE(keys.Evaluate(5, rotation));
    double angle;
    EXPECT_LT(Distance(rotation.GetRotation(angle), z), 1e-6);
    EXPECT_NEAR(angle, std::numbers::pi / 4, 1e-6);
    C4x4TMatrix<float> expected;
    expected.SetRotation(angle, z);
    EXPECT_LT(Distance(rotation.ToMatrix().GetColumn(0), expected.GetColumn(0)), 1e-6);

    // Matrices hold until the next.
    for (const int t : {0, 10}) {
        C4x4TMatrix<float> matrix;
        matrix.SetTranslation(t + 1, 0, 0);
        keys.CreateKey<C3DMatrixKey>(t, kMatrixKey).SetMatrix(matrix);
    }
    C3DMatrixKey matrix;
    // A matrix isn't blended: at 9 the shift is still 1, and it jumps to 11 at 10. Before the
    // first key, at -1, the first matrix already holds.
    for (const auto& [t, x] : {std::pair(-1, 1.0f), {0, 1.0f}, {9, 1.0f}, {10, 11.0f}}) {
        ASSERT_TRUE(keys.Evaluate(t, matrix));
        EXPECT_EQ(matrix.ToMatrix()[0][3], x) << t;
    }
}

TEST(Keys, FollowAnExchangeOfAxes) {
    // A turned point with exchanged axes is the exchanged point turned by the exchanged key.
    for (const unsigned code : {0x1u, 0x2u, 0x4u, 0x10u, 0x20u, 0x40u, 0x24u}) {
        // The axis has length 1, since 0.36 + 0.64 = 1, and the point's coordinates all differ, so
        // a wrong exchange can't go unnoticed.
        C3DRotateKey rotation(0.7f, {0.6f, 0.0f, 0.8f});
        const C3DTPoint<float> point(1, 2, 3);
        // `turned` has to be calculated here, while the key still has its old axes.
        C3DTPoint<float> turned(point, rotation.ToMatrix()), exchanged = point;
        turned.SwapCoordinates(code);
        exchanged.SwapCoordinates(code);
        rotation.SwapCoordinates(code);
        EXPECT_LT(Distance(C3DTPoint<float>(exchanged, rotation.ToMatrix()), turned), 1e-5) << code;
    }
}

TEST(Keys, AreCopiedWithTheirCurves) {
    C3DVectorKey key(kPivotKey, {1.0f, 2.0f, 3.0f});
    C3DTCBCurve curve;
    curve.bias = 0.5f;
    key.SetKeyCurve(curve);
    key.GetCustomData().SetInt("NOTE"_4cc, 1);
    const auto copy = key.Copy();
    // The copy takes the value and the curve but not the custom data. The two still count as
    // equal, so the comparison doesn't look at custom data.
    EXPECT_TRUE(*copy == key);
    EXPECT_EQ(copy->GetKeyCurve()->bias, 0.5f);
    EXPECT_FALSE(copy->GetCustomData().HasData());
    // A key of another class is refused, even though both hold a vector.
    EXPECT_FALSE(C3DTranslateKey().Assign(key));
}
