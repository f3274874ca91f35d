#pragma once

#include "3dzor/mesh/channels/Channel.h"
#include "engine/reduction/workmesh/Leeway.h"
#include "engine/reduction/workmesh/SymMatrix.h"
#include "zortools/foundation/containers/LargeArray.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <limits>
#include <span>

/// How firmly a point stays where it is: two points merge at the place of the one with the larger factor, or as near
/// to it as its leeway asks.
enum MOVE_FACTOR : uint32_t {
    MOVE_FACTOR_FREE = 1,
    MOVE_FACTOR_LOW = 2,    ///< on a kept colour boundary or normal break, or a protected border
    MOVE_FACTOR_HIGH = 3,   ///< on a kept material frontier or texture seam, or on the border of a lone face
    MOVE_FACTOR_END = 4,    ///< where a kept line ends at a protected border, which must not be drawn inwards by it
    MOVE_FACTOR_CORNER = 5, ///< where a protected border turns sharply
    MOVE_FACTOR_PLANE = 6,  ///< on the mirror plane
    MOVE_FACTOR_LOCKED = 7  ///< not to be optimised
};

/// What lies at a point that should outlast its neighbours.
enum EPointRank : uint32_t {
    RANK_PLAIN = 0,
    RANK_MARKED = 1, ///< a colour boundary or normal break
    RANK_LINE = 2,   ///< a border, frontier or seam runs through
    RANK_CORNER = 3  ///< where these end or meet
};

/// A point of a mesh that is being reduced.
struct alignas(32) CWorkPoint {
    enum EState : uint32_t {
        Rank = 0x7,
        Factor = 0x38,
        FactorShift = 3,
        Standing = Rank | Factor, ///< of two merged points the one of higher standing is kept
        Optimisable = 0x40,
        Coplanar = 0x80, ///< all faces lie in one plane: the quadric says nothing and gives way to others
        Border = 0x100,  ///< on an open border that must not creep inwards
        Abroad = 0x800,  ///< also used by faces that are not taken up
        Held = 0x200,    ///< must wait: some of its faces lie outside the block at hand, or very many meet there
        Gone = 0x400,
        Leeway = 0xFFFF000,
        LeewayShift = 12,
        Pinching = 0x10000000, ///< an edge waits here that would make the surface touch itself
        AgeShift = 29          ///< the upper three bits: how many contractions led to this point, modulo 8
    };

    float x, y, z;
    uint32_t state;
    CSymMatrix quadric;

    uint32_t GetRank() const { return state & Rank; }
    uint32_t GetFactor() const { return (state & Factor) >> FactorShift; }
    void SetFactor(uint32_t factor) { state = (state & ~Factor) | factor << FactorShift; }
    CLeeway GetLeeway() const { return CLeeway((state & Leeway) >> LeewayShift); }
    void SetLeeway(CLeeway leeway) { state = (state & ~Leeway) | leeway.GetBits() << LeewayShift; }
    uint32_t GetStanding() const { return state & Standing; }
    uint32_t GetAge() const { return state >> AgeShift; }
    void GrowOlder() { state += 1u << AgeShift; }
    bool Is(uint32_t anyOf) const { return (state & anyOf) != 0; }
};

inline TSmallVector<float> Position(const CWorkPoint& p) { return {p.x, p.y, p.z}; }

struct CWorkFace {
    uint32_t point[3];
    uint32_t index; ///< in the face list that the mesh came from
};

/// Values at the corners of faces that follow the contractions.
struct CWorkChannel {
    static constexpr uint32_t kNoValue = ~0u;
    enum EKind { Texture, Colour, Normal };
    using CValue = std::array<float, 4>;

    uint32_t id; ///< of the channel that the values come from
    EKind kind;
    double tolerance;              ///< up to which values count as one: a distance, or the cosine of an angle
    CLargeArray<uint32_t> corners; ///< for each corner of each face, by face index, the index of its first value
    CLargeArray<CValue> values;    ///< no value is used at two points
    CValue lowest, highest;        ///< the range of the values at the start, which none leaves
    CLargeArray<uint32_t> heirs;   ///< the value that took a value's place, itself while it is in use
    CLargeArray<uint32_t> sources; ///< the index that a value had in the channel
    struct CPlaces {
        uint32_t asValue, asHeir;
    };
    CLargeArray<CPlaces> places; ///< of each value in lists made while the mesh is reduced

    _Channel3DType GetType() const {
        return kind == Texture ? CHANNEL_UVW : kind == Colour ? CHANNEL_VC : CHANNEL_SPEC_NORMAL;
    }
    /// The value that a corner of a face uses now.
    uint32_t GetValue(size_t corner) const {
        uint32_t value = corners[corner];
        while (value != kNoValue && heirs[value] != value) value = heirs[value];
        return value;
    }
    /// Whether two values make no seam, within the tolerance. Of colours, alpha doesn't count.
    bool AreAlike(uint32_t a, uint32_t b) const { return a == b || AreClose(a, b); }
    /// Whether one value may stand for the other at a point: they are alike in all they hold, or hardly apart.
    bool Match(uint32_t a, uint32_t b) const;
    /// The sum of three values by weights that make up 1.
    CValue Mix(const uint32_t (&of)[3], std::array<float, 3> weights) const;

private:
    bool AreClose(uint32_t a, uint32_t b) const;
};

/// A triangle mesh in the form that is reduced, in coordinates of about unit size.
struct CWorkMesh {
    CLargeArray<CWorkPoint> points;
    CLargeArray<CWorkFace> faces;    ///< that may change or go
    size_t idleFaces = 0;            ///< number of those that can't, in triangles; they are not here
    bool isClosed = false;           ///< every edge had two faces before the reduction
    bool isTight = false;            ///< or more, as where the surface touched itself
    std::vector<uint32_t> materials; ///< by face index; empty unless frontiers are kept
    std::vector<CWorkChannel> channels;
    std::vector<uint32_t> mirror; ///< each point's mirror image, itself on the plane, ~0 without one; empty if unused
    int mirrorAxis = 0;
    float mirrorPlane = 0;

    C3DTPoint<float> origin; ///< in the coordinates of the model
    double scale = 1;        ///< from those to the ones here
    // Before the reduction:
    double faceArea = 1;    ///< the mean, unless no face has any
    double largestFace = 0; ///< its area
    double spread = 0;      ///< area times mean squared distance from its middle

    /// Whether the reduction may do something to a face with these points.
    bool MayChange(std::span<const int> corners) const {
        return std::ranges::any_of(corners, [&](int p) { return points[size_t(p)].Is(CWorkPoint::Optimisable); });
    }
    C3DTPoint<float> ToModel(float x, float y, float z) const {
        static constexpr double kFarthest = std::numeric_limits<float>::max(); // a point may move out of a huge model
        const auto bound = [](double place) { return std::clamp(place, -kFarthest, kFarthest); };
        return {bound(x / scale + origin.x), bound(y / scale + origin.y), bound(z / scale + origin.z)};
    }
};
