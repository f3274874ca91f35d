#pragma once

#include "engine/reduction/contraction/ContractionBlock.h"
#include "engine/reduction/contraction/SpaceSplit.h"

#include <functional>
#include <memory>
#include <mutex>

/// Reduces a mesh, cheapest contractions first, as far as it is asked to. Large meshes are reduced in blocks side by
/// side; neither the number of cores nor the asked size changes what is done in which order.
class CMeshReduction {
public:
    /// Told the number of faces or points gone so far; returns false to stop everything.
    using CProgress = std::function<bool(size_t removed)>;

    /// The points must be prepared.
    CMeshReduction(CWorkMesh mesh, const CContractionRules& rules) : m_mesh(std::move(mesh)), m_rules(rules) {}

    /// Makes the log long enough for so many faces, or points, to be gone, or as long as it gets. False when stopped:
    /// the reduction must not be used any more.
    bool Reduce(size_t toRemove, bool countPoints, const CProgress& progress);

    /// Whether it has been found that nothing else may go.
    bool IsFinished() const { return m_isFinished; }
    CContractionLog& GetLog() { return m_log; }
    const CWorkMesh& GetMesh() const { return m_mesh; }

private:
    bool ReduceInBlocks(const CProgress& progress, bool countPoints);
    std::unique_ptr<CContractionBlock> TakeSpareBlock();
    C3DTPoint<float> GetPlace(uint32_t point) const;
    CSpaceSplit DivideSpace();
    std::vector<uint32_t> SortFacesByBlock(const CSpaceSplit& split);
    float FindCostLimit() const;

    CWorkMesh m_mesh;
    CContractionRules m_rules;
    CContractionLog m_log;
    std::unique_ptr<CContractionBlock> m_whole; ///< all that is left, once it is small
    std::vector<std::unique_ptr<CContractionBlock>> m_spareBlocks;
    std::mutex m_spareLock;
    CLargeArray<CWorkFace> m_sorted; ///< by block
    CLargeArray<uint32_t> m_places;
    unsigned m_turn = 0;
    bool m_isStuck = false, m_isFinished = false;
};
