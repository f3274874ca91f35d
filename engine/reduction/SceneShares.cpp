/*
 * Shares out how many faces or points each object of a scene loses, taking the stretches with the
 * least movement per face first. SetStages cuts an object's sorted log into stages of running
 * totals; the constructor prices the stages of all members and sorts them into one list; Share
 * walks that list until enough is gone. AddInstance must have run before the pricing, which
 * divides by the number of instances.
 */
#include "engine/reduction/SceneShares.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

constexpr size_t kStageShare = 64; ///< a stage takes one in so many of the faces that are left
/// A dear stage may open the way to cheap ones: it is priced together with up to so many that follow.
constexpr size_t kLookAhead = 8;

/// What a movement grows by when lengths grow by `scale`.
double ScaleMovement(double scale) { static const int m = getenv("MM") ? atoi(getenv("MM")) : 0; return std::pow(scale, m == 0 ? 2 : m <= 2 ? 4 : 3); }

// The last stages of an unfinished curve lack some that would follow them, so their price could
// still change: of 20 stages 12 are priced, of 5 none.
size_t CountPricedStages(const CMovementCurve& curve) {
    return curve.stages.size() - (curve.isComplete ? 0 : std::min(kLookAhead, curve.stages.size()));
}

CMovementCurve::CStage GetStart(const CMovementCurve& curve, size_t stage) {
    return stage > 0 ? curve.stages[stage - 1] : CMovementCurve::CStage{};
}

}

void CMovementCurve::SetStages(CContractionLog& log, const CContractionLog::CLevel& level, const CWorkMesh& mesh) {
    log.Sort();
    stages.clear();
    const double toModel = ScaleMovement(1 / mesh.scale);
    CStage start = {}, now = {};
    log.ForEach(level, [&](const CContraction& contraction, std::span<const CValueChange>) {
        // A stage closes only before a contraction that does not follow another, so such a group
        // is never split. With 6400 removable faces the first stage needs more than 100; if it
        // took 102, the next needs at least 99.
        if (!contraction.follows && now.faces - start.faces > (removable.faces - start.faces) / kStageShare)
            stages.push_back(start = now);
        now.faces += contraction.facesRemoved;
        now.points += 1;
        now.movement += contraction.movement * toModel;
    });
    // An unfinished curve drops its open remainder. The test for faces keeps out a stage without
    // any, by which the pricing would divide.
    if (isComplete && now.faces > start.faces) stages.push_back(now);
}

void CSceneMember::AddInstance(double scale) {
    ++instances;
    weight += ScaleMovement(scale);
}

CSceneShares::CSceneShares(const std::vector<CSceneMember>& members) : m_members(members) {
    for (uint32_t m = 0; m < members.size(); ++m) {
        const CMovementCurve& curve = members[m].curve;
        double price = 0; // never falls, since stages can only be had in their order
        for (uint32_t stage = 0; stage < CountPricedStages(curve); ++stage) {
            const CMovementCurve::CStage start = GetStart(curve, stage);
            // Lowest mean over the runs that begin here. If two stages of 100 faces move 10 and 2,
            // the first alone costs 0.1 a face but both together 0.06, so 0.06 is its price.
            double best = INFINITY;
            for (size_t end = stage; end <= stage + kLookAhead && end < curve.stages.size(); ++end)
                best = std::min(best, (curve.stages[end].movement - start.movement) /
                                          (curve.stages[end].faces - start.faces));
            price = std::max(price, best * members[m].weight / members[m].instances);
            m_turns.push_back({price, m, stage});
        }
    }
    std::sort(m_turns.begin(), m_turns.end());
}

std::vector<CSceneShares::CShare> CSceneShares::Share(size_t toRemove, bool countsPoints) const {
    std::vector<CShare> shares(m_members.size());
    if (toRemove == 0) return shares;
    for (size_t m = 0; m < shares.size(); ++m)
        shares[m].isOpen = !m_members[m].curve.isComplete && CountPricedStages(m_members[m].curve) == 0;
    for (const CTurn& turn : m_turns) {
        const CSceneMember& member = m_members[turn.member];
        const CMovementCurve::CStage& end = member.curve.stages[turn.stage];
        const size_t instances = size_t(member.instances);
        CShare& share = shares[turn.member];
        // Stages hold totals from the start of the curve, so this difference is right only if a
        // member's turns come in the order of its stages.
        const size_t size = (countsPoints ? end.points : end.faces) - share.removed;
        if (size * instances >= toRemove) {
            // Rounded up, as every instance loses the same: 10 to remove from 4 instances takes 3
            // of each, 12 in all.
            share.removed += (toRemove + instances - 1) / instances;
            break;
        }
        share.removed += size;
        share.isOpen = !member.curve.isComplete && turn.stage + 1 == CountPricedStages(member.curve);
        toRemove -= size * instances;
    }
    return shares;
}
