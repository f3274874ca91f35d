#pragma once

#include "engine/reduction/contraction/ContractionLog.h"
#include "engine/reduction/contraction/ContractionQueue.h"
#include "engine/reduction/contraction/PairPlacement.h"

#include <span>

struct CContractionRules {
    bool lockPosition = false;  ///< merged points take one of the two places
    bool compactFaces = true;   ///< refuse to make faces thin
    bool preventFlip = true;    ///< refuse to turn faces over
    bool autoStop = false;      ///< keep refusing when nothing else is left
    float highestError = 3e38f; ///< contract nothing that brings more, see GetError
    size_t manyFaces = 0;       ///< while the mesh has more, it holds out longer against pinches
    size_t leastFaces = 1;      ///< that have to stay

    /// Above this cost no edge can stay within the highest error.
    float GetHighestCost() const { return highestError + CPlacement::kHighestSurcharge; }
};

/// A part of a mesh that is reduced on its own: again and again the edge that costs least is contracted to a point.
class CContractionBlock {
public:
    CContractionBlock(CWorkMesh& mesh, const CContractionRules& rules);

    /// Takes up faces and their points, to contract what costs less than the limit. Held points stay as they are;
    /// those whose mirror image lies in another block must be held.
    /// `places` has room for every point of the mesh; blocks without common points may share it.
    void Load(std::span<const CWorkFace> faces, CLargeArray<uint32_t>& places, float costLimit);
    static constexpr float kNoLimit =
        CPlacement::kForbidden; ///< contracts what was refused, too, when all else is done

    /// Contracts until so many faces or points are gone; may be called again to go on.
    void Contract(size_t facesToRemove, size_t pointsToRemove);

    /// Gives the points back to the mesh, writes the faces that are left over the first of those loaded and returns
    /// their number.
    size_t Store(std::span<CWorkFace> faces) const;

    /// What has been done since the last call.
    CContractionStep TakeLog();

private:
    static constexpr uint32_t kNone = ~0u;

    struct CNode {
        uint32_t firstCorner;            ///< of the list of face corners at this point
        uint32_t edges, edgeCount, room; ///< the edges this point takes care of, in m_edges; of a hub see IsHub
        uint32_t changed;                ///< number of the contraction that last kept this point
        uint32_t index;                  ///< in the whole mesh
    };
    /// A point at which so many faces meet that no contraction may look at all of them. While it is one, it stays where
    /// it is, and only its neighbours know of edges to it.
    struct CHub {
        uint32_t point;
        bool isOnBorder;
        CWorkPoint released; ///< what it becomes when it may move again
    };
    struct CMovingFace { ///< keeps its corners in a contraction, of which one moves
        uint32_t corner, next, previous;
    };
    struct CCollapsingFace { ///< has both points of a contraction
        uint32_t removedCorner, keptCorner;
        uint32_t GetThirdCorner() const { return (removedCorner | 3) - (removedCorner & 3) - (keptCorner & 3); }
    };
    struct CLocated { ///< where the kept point's new place lies in a face
        uint32_t corner;
        float fit; ///< the smallest weight: 0 or more inside the face
        std::array<float, 3> weights;
    };
    /// Two points that are to become one. On the way to that, each step finds out what the next ones need.
    struct CPair {
        uint32_t removed = kNone, kept = kNone;
        CPlacement target{};

        // From GatherFaces:
        std::vector<CMovingFace> moving; ///< first those that change from the removed to the kept point, if that is
                                         ///< a hub no others
        size_t changing = 0;             ///< number of these
        std::vector<CCollapsingFace> collapsing;

        // From JudgeFaces:
        float area = 0;       ///< twice that of all these faces
        float areaChange = 0; ///< twice that by which the surface grows or shrinks, times sizeFactor
        float sizeFactor = 1; ///< by which that counts for more where faces are large

        // From Admit:
        float costAmongObjects = 0;    ///< without sizeFactor, which is for the order within a mesh
        float movement = 0;            ///< see CContraction
        bool pinches = false;          ///< see CContractionStep
        std::vector<CLocated> located; ///< where the kept point moves; from MoveValues
    };
    struct CHeir { ///< a channel value at one of the two points, and what takes its place
        uint32_t value, heir;
        uint32_t first; ///< in the list, of those with the same heir

        // Only in that first entry:
        bool isRead = false;
        CWorkChannel::CValue result = {};             ///< what the heir becomes
        uint32_t prevailing = CWorkChannel::kNoValue; ///< the normal of the largest face among those that take the heir
        float largestFace = 0;
        float lead = 0; ///< the area of the faces with that normal, less that of the others
    };
    struct CShadedFace { ///< a moving face that takes a normal of `first`, an entry of the list of heirs
        uint32_t corner, value, first;
        float area; ///< twice that
    };
    enum class EMirror { None, Image, Itself, Missing };

    void LoadMirrorImages(const CLargeArray<uint32_t>& places);
    void FindHubs();
    /// Then its edges are kNone, and room is its place in m_hubs.
    bool IsHub(uint32_t point) const { return m_nodes[point].edges == kNone; }
    CHub& GetHub(uint32_t point) { return m_hubs[m_nodes[point].room]; }
    void Release(const CHub& hub);
    bool ReleaseHubs();
    void DropGoneFaces(uint32_t point);
    void TakeCareOfEdges(uint32_t point);
    void RenewEdges(uint32_t point);
    void CollectNeighbours(uint32_t point, uint32_t first);
    CQueueEntry FindFirstEdge(uint32_t point);
    void Enqueue(uint32_t point) { m_queue.Change(point, FindFirstEdge(point)); }

    uint32_t FindFirst();

    bool Admit(CPair& pair, EMirror mirror, CPair& image, CEdge& edge);
    size_t CountGoingFaces(const CPair& pair, const CPair* image) const;
    void PutOffEdges(uint32_t point, CEdge judged);
    void GatherFaces(CPair& pair) const;
    bool CanFeaturesFollow(const CPair& pair) const;
    bool LeavesFlatPyramid(const CPair& pair) const;
    bool MakesSpike(const CPair& pair) const;
    size_t CountFaces(uint32_t point, size_t atMost) const;
    bool PutOffPinch(CEdge& edge, const CPair& pair);
    float GetSquaredLength(const CPair& pair) const;
    float GetMovement(const CPair& pair, bool pinches, bool isSpoilt) const;
    bool Pinches(const CPair& pair);
    bool AreJoined(uint32_t hub, uint32_t point) const;
    void KeepVolume(CPair& pair) const;
    EVerdict JudgeFaces(CPair& pair) const;
    bool IsEndOfPart(const CPair& pair) const;
    bool IsTurnedOver(const CPair& pair, size_t movingFace) const;

    EMirror FindMirrorImage(const CPair& pair, CPair& image) const;
    void ContractPair(CPair& pair, bool follows);
    void MoveValues(CPair& pair);
    void LocateInFace(CPair& pair, uint32_t corner) const;
    void FindHeirs(const CPair& pair, CWorkChannel& channel);
    void AddHeir(CWorkChannel& channel, uint32_t value, uint32_t heir);
    const CHeir* FindHeir(const CWorkChannel& channel, uint32_t value) const;
    float GetArea(uint32_t corner) const;
    bool IsNarrowBend(const CPair& pair, const CWorkChannel& channel, uint32_t removed, uint32_t kept) const;
    void KeepPrevailingNormals(const CPair& pair, const CWorkChannel& channel);
    void ChangeValues(const CPair& pair, uint32_t channel);
    void RemoveLonelyPoints(const CPair& pair);

    float& MirroredCoordinate(CPlacement& p) const {
        return m_mesh.mirrorAxis == 0 ? p.x : m_mesh.mirrorAxis == 1 ? p.y : p.z;
    }
    // Without a branch: no processor could foresee which corner of a face it is.
    static uint32_t NextCorner(uint32_t corner) { return corner + 1 - 3 * (corner >> 1 & 1); }
    static uint32_t PreviousCorner(uint32_t corner) { return corner - 1 + 3 * uint32_t((corner & 3) == 0); }
    uint32_t FaceOf(uint32_t corner) const { return m_corners[corner | 3]; }
    uint32_t ValueAt(const CWorkChannel& channel, uint32_t corner) const {
        return channel.GetValue(size_t(FaceOf(corner)) * 3 + (corner & 3));
    }

    CWorkMesh& m_mesh;
    CContractionRules m_rules;

    std::vector<CWorkPoint> m_points;
    std::vector<CNode> m_nodes;
    std::vector<uint32_t> m_corners; ///< four for each face: its points and its index
    std::vector<uint32_t> m_links;   ///< for each corner, the next one at the same point
    std::vector<CEdge> m_edges;
    CContractionQueue m_queue;
    std::vector<uint32_t> m_mirror;
    std::vector<CHub> m_hubs;
    CEdge m_end; ///< edges from here on are not queued
    uint32_t m_clock = 0, m_look = 0;
    size_t m_facesLeft = 0, m_facesElsewhere = 0;
    uint32_t m_waitingPinches = 0; ///< number of points that are Pinching
    float m_highestCost = 0;       ///< so far

    // Lists that are made for each contraction, in the same memory.
    std::vector<uint32_t> m_neighbours, m_seen, m_opposite;
    std::vector<float> m_costs;
    std::vector<CHeir> m_heirs;
    std::vector<CShadedFace> m_shaded;

    CContractionStep m_log;
};
