#include "engine/reduction/levels/SceneShares.h"

#include "engine/reduction/levels/SizeMode.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr size_t kStageShare = 64; ///< a stage takes one in so many of the faces that are left
/// A dear stage may open the way to cheap ones: it is priced together with up to so many that follow.
constexpr size_t kLookAhead = 8;

/// What a movement grows by when lengths grow by `scale`.
double ScaleMovement(double scale) { return scale * scale * scale * scale; }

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
        if (!contraction.follows && now.faces - start.faces > (removable.faces - start.faces) / kStageShare)
            stages.push_back(start = now);
        now.faces += contraction.facesRemoved;
        now.points += 1;
        now.movement += contraction.movement * toModel;
    });
    if (isComplete && now.faces > start.faces) stages.push_back(now);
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
    for (const CSceneMember& member : m_members) turns += CountPricedStages(member.curve);
    m_turns.reserve(turns);
    for (uint32_t m = 0; m < m_members.size(); ++m) {
        const CMovementCurve& curve = m_members[m].curve;
        double price = 0; // never falls, since stages can only be had in their order
        for (uint32_t stage = 0; stage < CountPricedStages(curve); ++stage) {
            const CMovementCurve::CStage start = GetStart(curve, stage);
            double best = INFINITY;
            for (size_t end = stage; end <= stage + kLookAhead && end < curve.stages.size(); ++end)
                best = std::min(best, (curve.stages[end].movement - start.movement) /
                                          (curve.stages[end].faces - start.faces));
            price = std::max(price, best * m_members[m].weight / m_members[m].instances);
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
        const size_t size = (countsPoints ? end.points : end.faces) - share.removed;
        if (size * instances >= toRemove) {
            share.removed += (toRemove + instances - 1) / instances;
            break;
        }
        share.removed += size;
        share.isOpen = !member.curve.isComplete && turn.stage + 1 == CountPricedStages(member.curve);
        toRemove -= size * instances;
    }
    return shares;
}
