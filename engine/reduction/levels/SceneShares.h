#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "engine/reduction/contraction/ContractionLog.h"

#include <tuple>
#include <vector>

/// Faces and points of a mesh: those it has, or those that are gone.
struct CElementCount {
    size_t faces = 0, points = 0;

    size_t Get(bool countsPoints) const { return countsPoints ? points : faces; }
};

/// How the surface of one object moves as its reduction goes on, in stages that are each had at one price. A longer
/// reduction only makes the last stage longer and adds others.
struct CMovementCurve {
    struct CStage {
        uint32_t faces, points; ///< that it takes
        double price;           ///< movement for each face, in the object's own coordinates; rises from stage to stage
        double sparing;         ///< raises the price, the more so the larger a share the scene keeps; never falls
    };

    /// Takes the stages from the log of `mesh` up to a level, and sorts the log for that.
    void SetStages(CContractionLog& log, const CContractionLog::CLevel& level, const CWorkMesh& mesh);
    /// About the ratio that the object must be reduced to, for its stages to reach down to the given one.
    double GetRatioToPrice(double ratio) const;

    CElementCount all, removable; ///< with those that were merged before
    CElementCount merged;         ///< the first stage, if there are any
    bool isComplete = true;       ///< no stage will follow
    std::vector<CStage> stages;
};

/// An object as it stands in a scene.
struct CSceneMember {
    /// By how much a node that places the object like this multiplies its movement.
    static double GetWeight(const C4x4TMatrix<float>& placement);

    CMovementCurve curve;
    int instances = 0;
    double weight = 0; ///< of all instances together
};

/// Shares out what a scene has to lose among its objects, so that its surface moves least: the stages of all objects
/// stand in one order, by the movement they bring for each face they save. But the more of its own shape an object has
/// lost, the more it should keep of the share that the scene keeps, and its price rises steeply with what it lacks.
class CSceneShares {
public:
    explicit CSceneShares(std::vector<CSceneMember> members);

    /// What the scene has to lose to come down to a share of what may go, or to a number (_SIZE_MODE).
    static size_t GetNumberToRemove(const std::vector<CSceneMember>& members, double size, unsigned sizeMode);
    const std::vector<CSceneMember>& GetMembers() const { return m_members; }
    std::vector<CSceneMember> TakeMembers() && { return std::move(m_members); }

    struct CShare {
        size_t removed = 0; ///< faces or points, of one instance
        /// The curve is too short to tell whether the object should lose more. If no object's is, the shares are those
        /// that complete curves would give.
        bool isOpen = false;
    };
    /// For each member; together at least so many faces or points, or all there are to lose, and hardly more.
    std::vector<CShare> Share(size_t toRemove, bool countsPoints);

private:
    struct CTurn {
        double price; ///< at the level asked for
        uint32_t member, stage;
        uint32_t faces, points; ///< of one instance
        double leastPrice, sparing;

        bool operator<(const CTurn& other) const { return GetKey() < other.GetKey(); }
        std::tuple<double, uint32_t, uint32_t> GetKey() const { return {price, member, stage}; }
    };

    void GiveBack(size_t tooMuch, std::span<CTurn> turns, uint32_t member, bool countsPoints,
                  std::vector<CShare>& shares) const;

    std::vector<CSceneMember> m_members;
    std::vector<CTurn> m_turns; ///< put in order only as far as a share needs it
};
