// How texture coordinates, colours and normals follow the contractions of a CContractionBlock.

#include "engine/reduction/contraction/ContractionBlock.h"
#include "engine/reduction/workmesh/SmallVector.h"

#include <algorithm>
#include <cmath>
#include <utility>

/// Notes where a position lies in the plane of a face: its corners' weights there, which are negative outside the face.
void CContractionBlock::LocateInFace(CPair& pair, uint32_t corner) const {
    const auto origin = Position(m_points[m_corners[corner]]);
    const auto a = Position(m_points[m_corners[NextCorner(corner)]]) - origin;
    const auto b = Position(m_points[m_corners[PreviousCorner(corner)]]) - origin;
    const auto offset = TSmallVector<float>{pair.target.x, pair.target.y, pair.target.z} - origin;
    const float aa = Dot(a, a), ab = Dot(a, b), bb = Dot(b, b), oa = Dot(offset, a), ob = Dot(offset, b);
    const float area = aa * bb - ab * ab;
    if (!(area > 1e-8f * aa * bb)) return;
    const float next = (oa * bb - ob * ab) / area, previous = (ob * aa - oa * ab) / area, own = 1 - next - previous;
    pair.located.push_back({corner, std::min({own, next, previous}), {own, next, previous}});
}

/// The corners that move from the removed to the kept point take up the values there; and where the kept point moves,
/// all values there become those that the faces had at its new place.
void CContractionBlock::MoveValues(CPair& pair) {
    const CPlacement& target = pair.target;
    const CWorkPoint& kept = m_points[pair.kept];
    pair.located.clear();
    if (kept.x != target.x || kept.y != target.y || kept.z != target.z) {
        for (const CCollapsingFace& face : pair.collapsing) LocateInFace(pair, face.removedCorner);
        for (const CMovingFace& face : pair.moving) LocateInFace(pair, face.corner);
        // The better a face holds the place, the sooner it is asked.
        std::sort(pair.located.begin(), pair.located.end(), [](const CLocated& a, const CLocated& b) {
            return a.fit != b.fit ? a.fit > b.fit : a.corner < b.corner;
        });
    }
    for (uint32_t c = 0; c < m_mesh.channels.size(); ++c) {
        FindHeirs(pair, m_mesh.channels[c]);
        ChangeValues(pair, c);
    }
}

/// Lists the values at the two points with those that take their place.
void CContractionBlock::FindHeirs(const CPair& pair, CWorkChannel& channel) {
    m_heirs.clear();
    const bool isNormal = channel.kind == CWorkChannel::Normal;
    const auto findAmong = [&](size_t begin, auto matches) -> const CHeir* {
        constexpr size_t kMany = 64; // where more values meet, comparing all would take too long
        for (size_t i = begin; i < std::min(m_heirs.size(), begin + kMany); ++i)
            if (matches(m_heirs[i])) return &m_heirs[i];
        return nullptr;
    };

    // The kept point's values stay. When it moves, those that make no seam become one, or they would drift apart.
    const auto keep = [&](uint32_t corner, bool isSideOfEdge) {
        const uint32_t value = ValueAt(channel, corner);
        if (value == CWorkChannel::kNoValue || FindHeir(channel, value)) return;
        const bool mayBeSeam = isSideOfEdge && channel.kind == CWorkChannel::Texture;
        const CHeir* const same = pair.located.empty() ? nullptr : findAmong(0, [&](const CHeir& other) {
            return mayBeSeam ? channel.AreAlike(other.heir, value) : channel.Match(other.heir, value);
        });
        AddHeir(channel, value, same ? same->heir : value);
    };
    for (const CCollapsingFace& face : pair.collapsing) keep(face.keptCorner, true);
    for (size_t i = pair.changing; i < pair.moving.size(); ++i) keep(pair.moving[i].corner, false);

    // A face that goes tells which value follows which on its side of a seam.
    const size_t ofRemoved = m_heirs.size();
    for (const CCollapsingFace& face : pair.collapsing) {
        const uint32_t value = ValueAt(channel, face.removedCorner);
        const CHeir* const atKept = FindHeir(channel, ValueAt(channel, face.keptCorner));
        if (!atKept || value == CWorkChannel::kNoValue) continue;
        const uint32_t heir = atKept->heir;
        if (isNormal && !channel.AreAlike(value, heir)) {
            // Normals that differ along an edge are curvature, not a crease: the surface stays as smooth as it was.
            // Only the two sides of a crease must not end up with one normal, nor those of a bend that is as good as
            // one.
            const auto isOtherSide = [&](const CHeir& other) {
                return other.heir == heir && !channel.AreAlike(other.value, value);
            };
            if (findAmong(ofRemoved, isOtherSide) || IsNarrowBend(pair, channel, value, atKept->value)) continue;
        }
        AddHeir(channel, value, heir);
    }
    for (size_t i = 0; i < pair.changing; ++i) {
        const uint32_t value = ValueAt(channel, pair.moving[i].corner);
        if (value == CWorkChannel::kNoValue || FindHeir(channel, value)) continue;
        const CHeir* const same =
            findAmong(ofRemoved, [&](const CHeir& other) { return channel.Match(other.value, value); });
        AddHeir(channel, value, same ? same->heir : value);
    }
}

void CContractionBlock::AddHeir(CWorkChannel& channel, uint32_t value, uint32_t heir) {
    if (FindHeir(channel, value)) return;
    const uint32_t place = uint32_t(m_heirs.size());
    uint32_t& first = channel.places[heir].asHeir;
    if (first >= place || m_heirs[first].heir != heir) first = place;
    channel.places[value].asValue = place;
    m_heirs.push_back({value, heir, first});
}

const CContractionBlock::CHeir* CContractionBlock::FindHeir(const CWorkChannel& channel, uint32_t value) const {
    if (value == CWorkChannel::kNoValue) return nullptr;
    const uint32_t place = channel.places[value].asValue;
    return place < m_heirs.size() && m_heirs[place].value == value ? &m_heirs[place] : nullptr;
}

/// Twice the area of a face.
float CContractionBlock::GetArea(uint32_t corner) const {
    const auto origin = Position(m_points[m_corners[corner]]);
    const auto normal = Cross(Position(m_points[m_corners[NextCorner(corner)]]) - origin,
                              Position(m_points[m_corners[PreviousCorner(corner)]]) - origin);
    return std::sqrt(Dot(normal, normal));
}

/// Whether the faces that go are a narrow bend between large surfaces, such as the last strip of a rounded edge: with
/// one normal for both sides, the bend would spread over them.
bool CContractionBlock::IsNarrowBend(const CPair& pair, const CWorkChannel& channel, uint32_t removed,
                                     uint32_t kept) const {
    constexpr float kNarrow = 6; // times smaller than either side
    if (pair.collapsing.size() > 2) return false;
    float going = 0, atRemoved = 0, atKept = IsHub(pair.kept) ? INFINITY : 0;
    for (const CCollapsingFace& face : pair.collapsing) going += GetArea(face.removedCorner);
    for (const CMovingFace& face : pair.moving) {
        const uint32_t value = ValueAt(channel, face.corner);
        if (value == removed) atRemoved += GetArea(face.corner);
        if (value == kept) atKept += GetArea(face.corner);
    }
    return std::min(atRemoved, atKept) > kNarrow * going;
}

/// Where most of the area that will share a normal has the same one already, and all the more where it is shaded flat,
/// that one stays: the change across a rounded edge that goes must not spread over the wall beside it.
void CContractionBlock::KeepPrevailingNormals(const CPair& pair, const CWorkChannel& channel) {
    const auto stays = [&](const CHeir& heir) { return channel.values[heir.value] == m_heirs[heir.first].result; };
    if (std::ranges::all_of(m_heirs, stays)) return;

    constexpr float kSame = 0.99999f; // the cosine of a quarter of a degree
    const auto areSame = [&](uint32_t a, uint32_t b) {
        if (a == b) return true;
        if (a == CWorkChannel::kNoValue || b == CWorkChannel::kNoValue) return false;
        const CWorkChannel::CValue &v = channel.values[a], &w = channel.values[b];
        return v[0] * w[0] + v[1] * w[1] + v[2] * w[2] > kSame;
    };
    m_shaded.clear();
    for (const CMovingFace& face : pair.moving) {
        const CHeir* const own = FindHeir(channel, ValueAt(channel, face.corner));
        if (!own) continue;
        const CShadedFace& shaded =
            m_shaded.emplace_back(CShadedFace{face.corner, own->value, own->first, GetArea(face.corner)});
        if (CHeir& heir = m_heirs[own->first]; shaded.area > heir.largestFace) {
            heir.largestFace = shaded.area;
            heir.prevailing = shaded.value;
        }
    }
    for (const auto& [corner, value, first, area] : m_shaded) {
        constexpr float kSmoothShare = 0.25f;
        CHeir& heir = m_heirs[first];
        if (!areSame(heir.prevailing, value))
            heir.lead -= area;
        else if (areSame(value, ValueAt(channel, NextCorner(corner))) &&
                 areSame(value, ValueAt(channel, PreviousCorner(corner))))
            heir.lead += area;
        else
            heir.lead += kSmoothShare * area;
    }
    // At the end of a strip no other face may speak for the kept point.
    for (const CCollapsingFace& face : pair.collapsing) {
        const CHeir* const own = FindHeir(channel, ValueAt(channel, face.keptCorner));
        if (own && !areSame(m_heirs[own->first].prevailing, own->value))
            m_heirs[own->first].lead -= GetArea(face.keptCorner);
    }
    for (CHeir& heir : m_heirs)
        if (heir.lead > 0) heir.result = channel.values[heir.prevailing];
}

void CContractionBlock::ChangeValues(const CPair& pair, uint32_t index) {
    CWorkChannel& channel = m_mesh.channels[index];
    size_t open = 0;
    for (CHeir& heir : m_heirs) {
        open += &m_heirs[heir.first] == &heir;
        heir.result = channel.values[heir.heir];
    }

    // All are read before any is changed.
    for (const CLocated& face : pair.located) {
        if (open == 0) break;
        const CHeir* const own = FindHeir(channel, ValueAt(channel, face.corner));
        if (!own || std::exchange(m_heirs[own->first].isRead, true)) continue;
        uint32_t values[] = {face.corner, NextCorner(face.corner), PreviousCorner(face.corner)};
        for (uint32_t& value : values) value = ValueAt(channel, value);
        for (uint32_t& value : values) value = value != CWorkChannel::kNoValue ? value : values[0];
        m_heirs[own->first].result = channel.Mix(values, face.weights);
        --open;
    }

    if (channel.kind == CWorkChannel::Normal && !IsHub(pair.kept)) KeepPrevailingNormals(pair, channel);

    // Last to first, so that a value's own entry is left out where another one tells what it has become.
    const uint32_t contraction = uint32_t(m_log.contractions.size());
    for (auto heir = m_heirs.rbegin(); heir != m_heirs.rend(); ++heir) {
        const CWorkChannel::CValue& result = m_heirs[heir->first].result;
        if (heir->value == heir->heir && channel.values[heir->heir] == result) continue;
        m_log.values.push_back({contraction, index, heir->value, heir->heir, result});
        channel.heirs[heir->value] = heir->heir;
        channel.values[heir->heir] = result;
    }
}
