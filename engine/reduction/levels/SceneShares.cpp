#include "engine/reduction/levels/SceneShares.h"

#include "engine/reduction/levels/SizeMode.h"

#include <algorithm>
#include <cmath>
#include <ranges>
#include <set>

namespace {

constexpr size_t kStepShare = 64; ///< a step takes one in so many of the faces that are left
/// A dear step may open the way to cheap ones: it is priced together with up to so many that follow.
constexpr size_t kLookAhead = 8;
constexpr double kAlreadyGone = -1; ///< as a price, below all others
/// An object has lost its shape at this share of the movement that would draw all of it into its middle.
constexpr double kShapeLost = 0.012;
/// Then it should keep the scene's share to this power: nearly all of it, and less where hardly any shape can be kept.
constexpr double kSparingPower = 1.25;
/// With n times too few faces for that, the next ones cost n to this power as much: a small figure holds out against a
/// large ground, but rafters don't cost the roof above them its shape.
constexpr double kSparingRise = 10;
constexpr uint32_t kFacesOfContraction = 2;
constexpr double kNothingLeft = 1e-9; ///< stands for a share of 0, so that prices stay finite

/// All that a reduction has taken and moved up to some contraction.
struct CStep {
    uint32_t faces = 0, points = 0;
    double movement = 0;
};

/// What a movement grows by when lengths grow by `scale`.
double ScaleMovement(double scale) { return scale * scale * scale * scale; }

}

void CMovementCurve::SetStages(CContractionLog& log, const CContractionLog::CLevel& level, const CWorkMesh& mesh) {
    log.Sort();
    const double toModel = ScaleMovement(1 / mesh.scale), allShape = kShapeLost * mesh.spread * toModel;
    CStep now{uint32_t(merged.faces), uint32_t(merged.points)};
    std::vector<CStep> steps{now};
    steps.reserve(std::min(level.contractions + 2, kStepShare));
    log.ForEach(level, [&](const CContraction& contraction, std::span<const CValueChange>) {
        const uint32_t start = steps.back().faces;
        if (!contraction.follows && now.faces - start > (removable.faces - start) / kStepShare) steps.push_back(now);
        now.faces += contraction.facesRemoved;
        now.points += 1;
        now.movement += contraction.movement * toModel;
    });
    if (isComplete && now.faces > steps.back().faces) steps.push_back(now);

    stages.clear();
    if (merged.faces + merged.points > 0) stages.push_back({steps[0].faces, steps[0].points, kAlreadyGone, 0});
    for (size_t i = 1; i + (isComplete ? 0 : kLookAhead) < steps.size(); ++i) {
        const CStep& start = steps[i - 1];
        const double before = stages.empty() ? -1 : stages.back().price; // steps can only be had in their order
        double price = INFINITY;
        for (size_t end = i; end <= i + kLookAhead && end < steps.size() && price > before; ++end)
            price = std::min(price, (steps[end].movement - start.movement) / (steps[end].faces - start.faces));
        // What the object should keep grows with the movement so far, in equal measure.
        const double lost = steps[i].movement < allShape ? steps[i].movement / allShape : 1;
        const double left = std::max(1 - double(steps[i].faces) / double(removable.faces), kNothingLeft);
        const double sparing = std::pow(lost / left, kSparingRise);
        if (price > before || sparing > 1) stages.push_back({0, 0, std::max(price, before), sparing});
        stages.back().faces += steps[i].faces - start.faces;
        stages.back().points += steps[i].points - start.points;
    }
}

double CMovementCurve::GetRatioToPrice(double ratio) const {
    const double step = std::max(ratio / kStepShare, kFacesOfContraction / double(removable.faces + 1));
    ratio -= (kLookAhead + 1) * step;
    constexpr double kFewFaces = 40; // to finish these, which frees the working memory, costs less than to come back
    return ratio * double(removable.faces) > kFewFaces ? ratio : 0;
}

double CSceneMember::GetWeight(const C4x4TMatrix<float>& placement) {
    double squares = 0;
    for (int axis = 0; axis < 3; ++axis) squares += placement.GetColumn(axis).LengthSquared();
    return std::isfinite(squares) ? ScaleMovement(std::sqrt(squares / 3)) : 1;
}

size_t CSceneShares::GetNumberToRemove(const std::vector<CSceneMember>& members, double size, unsigned sizeMode) {
    size_t from = 0;
    for (const CSceneMember& member : members)
        from += (sizeMode & SIZE_BY_RATIO ? member.curve.removable : member.curve.all).Get(sizeMode & SIZE_POINTS) *
                size_t(member.instances);
    return CountToRemove(from, size, sizeMode);
}

CSceneShares::CSceneShares(std::vector<CSceneMember> members) : m_members(std::move(members)) {
    size_t turns = 0;
    for (const CSceneMember& member : m_members) turns += member.curve.stages.size();
    m_turns.reserve(turns);
    for (uint32_t m = 0; m < m_members.size(); ++m) {
        const double weight = m_members[m].weight / m_members[m].instances;
        uint32_t number = 0;
        for (const auto& [faces, points, price, sparing] : m_members[m].curve.stages)
            m_turns.push_back({0, m, number++, faces, points, weight > 0 ? price * weight : 0, sparing});
    }
}

std::vector<CSceneShares::CShare> CSceneShares::Share(size_t toRemove, bool countsPoints) {
    std::vector<CShare> shares(m_members.size());
    if (toRemove == 0) return shares;
    const auto getSize = [&](const CTurn& turn) { return size_t(countsPoints ? turn.points : turn.faces); };
    const auto getInstances = [&](const CTurn& turn) { return size_t(m_members[turn.member].instances); };
    const auto endsOpenCurve = [&](const CTurn& turn) {
        const CMovementCurve& curve = m_members[turn.member].curve;
        return !curve.isComplete && turn.stage + size_t(1) == curve.stages.size();
    };

    size_t removable = 0, removableFaces = 0;
    for (const CSceneMember& member : m_members) {
        removable += member.curve.removable.Get(countsPoints) * size_t(member.instances);
        removableFaces += member.curve.removable.faces * size_t(member.instances);
    }
    for (size_t m = 0; m < shares.size(); ++m)
        shares[m].isOpen = !m_members[m].curve.isComplete && m_members[m].curve.stages.empty();
    double share = std::max(1 - double(toRemove) / double(removable), 0.0);
    auto last = m_turns.begin();
    size_t left = toRemove;
    for (int corrections = countsPoints ? 2 : 0;; --corrections) {
        const double sparing = std::pow(share, kSparingPower * kSparingRise);
        for (CTurn& turn : m_turns) turn.price = turn.leastPrice * std::max(turn.sparing * sparing, 1.0);

        // Closes in on the turn that reaches the number, with all cheaper ones before it.
        last = m_turns.begin();
        left = toRemove;
        for (auto end = m_turns.end(); last != end;) {
            const auto middle = last + (end - last) / 2;
            std::nth_element(last, middle, end);
            size_t removed = 0;
            for (auto turn = last; turn <= middle; ++turn) removed += getSize(*turn) * getInstances(*turn);
            if (removed >= left) {
                end = middle;
            } else {
                left -= removed;
                last = middle + 1;
            }
        }
        for (const CTurn& turn : std::span(m_turns.begin(), last)) shares[turn.member].isOpen |= endsOpenCurve(turn);
        if (corrections == 0 || last == m_turns.end()) break;

        // Objects are spared by the share of faces, and only a choice tells how many go with so many points.
        shares[last->member].isOpen |= endsOpenCurve(*last);
        size_t faces = last->faces * left / getSize(*last);
        for (const CTurn& turn : std::span(m_turns.begin(), last)) faces += turn.faces * getInstances(turn);
        share = std::max(1 - double(faces) / double(std::max(removableFaces, size_t(1))), 0.0);
    }
    for (const CTurn& turn : std::span(m_turns.begin(), last)) shares[turn.member].removed += getSize(turn);
    if (last == m_turns.end()) return shares;

    // One contraction takes two faces, of all copies at once, so that may be more than is wanted.
    const bool isWhole = last->faces <= kFacesOfContraction;
    const size_t taken = isWhole ? getSize(*last) : (left - 1) / getInstances(*last) + 1;
    shares[last->member].removed += taken;
    shares[last->member].isOpen |= isWhole && endsOpenCurve(*last);
    const size_t tooMuch = taken * getInstances(*last) - left;
    if (tooMuch > 0) GiveBack(tooMuch, {m_turns.begin(), last}, last->member, countsPoints, shares);
    return shares;
}

/// Lets others than that member keep what the turns took too much, the dearest first.
void CSceneShares::GiveBack(size_t tooMuch, std::span<CTurn> turns, uint32_t member, bool countsPoints,
                            std::vector<CShare>& shares) const {
    constexpr size_t kEnough = 1000; // turns to look at, since sliders wait for this
    const auto dearest = turns.end() - ptrdiff_t(std::min(turns.size(), kEnough));
    std::nth_element(turns.begin(), dearest, turns.end());
    std::sort(dearest, turns.end());
    std::set<uint32_t> done{member};
    for (const CTurn& turn : std::span(dearest, turns.end()) | std::views::reverse) {
        const size_t instances = size_t(m_members[turn.member].instances);
        const size_t size = countsPoints ? turn.points : turn.faces;
        if (instances == 0 || turn.leastPrice < 0 || done.contains(turn.member)) continue;
        const size_t fitting = std::min(size, tooMuch / instances);
        if (fitting < size) done.insert(turn.member);
        if (fitting < size && turn.faces <= kFacesOfContraction) continue;
        shares[turn.member].removed -= fitting;
        tooMuch -= fitting * instances;
    }
}
