#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "engine/reduction/contraction/ContractionLog.h"

#include <vector>

/// Faces and points of a mesh: those it has, or those that are gone.
struct CElementCount {
    size_t faces = 0, points = 0;

    size_t Get(bool countsPoints) const { return countsPoints ? points : faces; }
};

/// How the surface of one object moves as its reduction goes on, in stages that each take a small share of the faces
/// that are left. A longer reduction only adds stages.
struct CMovementCurve {
    struct CStage { ///< all up to its end
        uint32_t faces, points;
        double movement; ///< in the object's own coordinates
    };

    /// Takes the stages from the log of `mesh` up to a level, and sorts the log for that.
    void SetStages(CContractionLog& log, const CContractionLog::CLevel& level, const CWorkMesh& mesh);

    CElementCount all, removable;
    bool isComplete = true; ///< no stage will follow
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
/// stand in one order, by the movement they bring for each face they save.
class CSceneShares {
public:
    explicit CSceneShares(std::vector<CSceneMember> members);

    /// What the scene has to lose to come down to a share of what may go, or to a number (_SIZE_MODE).
    static size_t GetNumberToRemove(const std::vector<CSceneMember>& members, double size, unsigned sizeMode);
    const std::vector<CSceneMember>& GetMembers() const { return m_members; }

    struct CShare {
        size_t removed = 0; ///< faces or points, of one instance
        /// The curve is too short to tell whether the object should lose more. If no object's is, the shares are those
        /// that complete curves would give.
        bool isOpen = false;
    };
    /// For each member; together at least so many faces or points, or all there are to lose.
    std::vector<CShare> Share(size_t toRemove, bool countsPoints) const;

private:
    struct CTurn {
        double price;
        uint32_t member, stage;
        auto operator<=>(const CTurn&) const = default;
    };

    std::vector<CSceneMember> m_members;
    std::vector<CTurn> m_turns;
};
