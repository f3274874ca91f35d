#include "engine/reduction/contraction/MeshReduction.h"

#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <thread>
#include <utility>

namespace {

constexpr size_t kPointsInBlock = 4096;
constexpr size_t kFacesInWhole = 20000; ///< from here on a mesh is reduced in one piece
constexpr size_t kSampleStep = 61;

}

bool CMeshReduction::Reduce(size_t toRemove, bool countPoints, const CProgress& progress) {
    if (m_isFinished) return true;
    const auto removed = [&] { return countPoints ? m_log.GetEnd().contractions : m_log.GetEnd().facesRemoved; };
    while (removed() < toRemove && !m_whole && !m_isStuck && m_mesh.faces.size() > kFacesInWhole)
        if (!ReduceInBlocks(progress, countPoints)) return false;

    if (!m_whole && removed() < toRemove) {
        m_places.assign(m_mesh.points.size(), 0);
        for (CWorkPoint& point : m_mesh.points) point.state &= ~CWorkPoint::Held;
        std::unique_ptr<CContractionBlock> whole = TakeSpareBlock();
        m_spareBlocks.clear();
        whole->Load(m_mesh.faces, m_places, CContractionBlock::kNoLimit); // may refuse
        m_whole = std::move(whole);
        m_mesh.faces = CLargeArray<CWorkFace>(); // which live on in the block
        m_sorted = CLargeArray<CWorkFace>();
        m_places = CLargeArray<uint32_t>();
    }
    while (removed() < toRemove && !m_isFinished) {
        constexpr size_t kBetweenReports = 500;
        m_whole->Contract(countPoints ? SIZE_MAX : toRemove - removed(),
                          countPoints ? std::min(toRemove - removed(), kBetweenReports) : kBetweenReports);
        const size_t before = removed();
        std::vector<CContractionStep> round;
        round.push_back(m_whole->TakeLog());
        m_log.Append(std::move(round));
        m_isFinished = removed() == before;
        if (m_isFinished) m_whole.reset();
        if (!progress(removed())) return false;
    }
    return true;
}

/// One round over all of a large mesh: contracts the cheaper edges, block by block. What lies across the blocks'
/// borders waits for the next round, whose blocks have other borders.
bool CMeshReduction::ReduceInBlocks(const CProgress& progress, bool countPoints) {
    const std::vector<uint32_t> starts = SortFacesByBlock(DivideSpace());
    const float limit = FindCostLimit();
    const size_t blocks = starts.size() - 2; // behind them come the faces that lie in several
    std::vector<CContractionStep> steps(blocks);
    std::vector<size_t> left(blocks + 1, starts[blocks + 1] - starts[blocks]);
    std::atomic<size_t> removed = countPoints ? m_log.GetEnd().contractions : m_log.GetEnd().facesRemoved;
    std::atomic<bool> isStopped = false;
    const std::thread::id caller = std::this_thread::get_id();
    ParallelFor(blocks, 1, [&](size_t begin, size_t end) {
        std::unique_ptr<CContractionBlock> spare = TakeSpareBlock();
        CContractionBlock& block = *spare;
        for (size_t b = begin; b < end && !isStopped; ++b) {
            const std::span<CWorkFace> own(&m_sorted[starts[b]], starts[b + 1] - starts[b]);
            block.Load(own, m_places, limit);
            block.Contract(own.size() / 2, SIZE_MAX);
            left[b] = block.Store(own);
            steps[b] = block.TakeLog();
            removed += countPoints ? steps[b].contractions.size() : steps[b].facesRemoved;
            if (std::this_thread::get_id() == caller && !progress(removed)) isStopped = true;
        }
        const std::lock_guard lock(m_spareLock);
        m_spareBlocks.push_back(std::move(spare));
    });
    if (isStopped) return false;

    size_t count = 0;
    for (size_t b = 0; b <= blocks; ++b) {
        std::copy_n(m_sorted.begin() + starts[b], left[b], m_mesh.faces.begin() + ptrdiff_t(count));
        count += left[b];
    }
    m_isStuck = count > m_mesh.faces.size() / 32 * 31;
    m_mesh.faces.resize(count);
    m_log.Append(std::move(steps));
    return true;
}

/// Blocks are used again, since their memory costs more than most of what is done in it.
std::unique_ptr<CContractionBlock> CMeshReduction::TakeSpareBlock() {
    const std::lock_guard lock(m_spareLock);
    if (m_spareBlocks.empty()) return std::make_unique<CContractionBlock>(m_mesh, m_rules);
    std::unique_ptr<CContractionBlock> block = std::move(m_spareBlocks.back());
    m_spareBlocks.pop_back();
    return block;
}

/// Where a point belongs: a mirrored one to its image.
C3DTPoint<float> CMeshReduction::GetPlace(uint32_t index) const {
    const CWorkPoint& point = m_mesh.points[index];
    C3DTPoint<float> place{point.x, point.y, point.z};
    if (!m_mesh.mirror.empty()) place[m_mesh.mirrorAxis] = std::abs(place[m_mesh.mirrorAxis] - m_mesh.mirrorPlane);
    return place;
}

CSpaceSplit CMeshReduction::DivideSpace() {
    std::vector<C3DTPoint<float>> sample;
    for (size_t f = 0; f < m_mesh.faces.size(); f += kSampleStep) sample.push_back(GetPlace(m_mesh.faces[f].point[0]));
    unsigned levels = 0;
    while (m_mesh.faces.size() / 2 >> levels > kPointsInBlock) ++levels;
    return {std::move(sample), levels, m_turn++};
}

/// Fills m_sorted and returns where the faces of each block start, then those that lie in several, and the end. The
/// points of the latter are held, and so are mirrored ones that a border parts from their images.
std::vector<uint32_t> CMeshReduction::SortFacesByBlock(const CSpaceSplit& split) {
    CLargeArray<CWorkPoint>& points = m_mesh.points;
    const CLargeArray<CWorkFace>& faces = m_mesh.faces;
    m_places.resize(points.size());
    ParallelFor(points.size(), 4096, [&](size_t begin, size_t end) {
        for (size_t p = begin; p < end; ++p) {
            points[p].state &= ~CWorkPoint::Held;
            if (!points[p].Is(CWorkPoint::Gone)) m_places[p] = split.FindBlock(GetPlace(uint32_t(p)));
        }
    });

    for (size_t p = 0; p < m_mesh.mirror.size(); ++p) {
        const uint32_t image = m_mesh.mirror[p];
        if (image < points.size() && !points[image].Is(CWorkPoint::Gone) && m_places[image] != m_places[p])
            points[p].state |= CWorkPoint::Held;
    }

    // Count what each chunk of the faces has for each group, turn the counts into places, and put the faces there.
    constexpr size_t kChunk = 1 << 15;
    const uint32_t several = split.GetBlockCount();
    const size_t chunks = (faces.size() - 1) / kChunk + 1, groups = several + 1;
    std::vector<uint32_t> places(chunks * groups), starts;
    const auto forEachFace = [&](auto visit) {
        ParallelFor(chunks, 1, [&](size_t begin, size_t end) {
            for (size_t f = begin * kChunk; f < std::min(end * kChunk, faces.size()); ++f) {
                const auto [a, b, c] = faces[f].point;
                const uint32_t block = m_places[a];
                const uint32_t group = m_places[b] == block && m_places[c] == block ? block : several;
                visit(faces[f], group, places[f / kChunk * groups + group]);
            }
        });
    };
    forEachFace([&](const CWorkFace& face, uint32_t group, uint32_t& count) {
        ++count;
        if (group != several) return;
        for (const uint32_t p : face.point)
            std::atomic_ref(points[p].state).fetch_or(CWorkPoint::Held, std::memory_order_relaxed);
    });
    uint32_t start = 0;
    for (size_t group = 0; group < groups; ++group) {
        starts.push_back(start);
        for (size_t chunk = 0; chunk < chunks; ++chunk) start += std::exchange(places[chunk * groups + group], start);
    }
    starts.push_back(start);
    m_sorted.resize(faces.size());
    forEachFace([&](const CWorkFace& face, uint32_t, uint32_t& place) { m_sorted[place++] = face; });
    return starts;
}

/// The cost of which nine in twenty edges stay below, before some turn out dearer.
float CMeshReduction::FindCostLimit() const {
    std::vector<float> costs;
    for (size_t f = 0; f < m_mesh.faces.size(); f += kSampleStep) {
        const uint32_t* point = m_mesh.faces[f].point;
        const float cost = PlacePair(m_mesh.points[point[0]], m_mesh.points[point[1]], m_rules.lockPosition).cost;
        if (cost < CPlacement::kForbidden) costs.push_back(cost);
    }
    if (costs.empty()) return 0;
    const auto limit = costs.begin() + ptrdiff_t(costs.size() * 9 / 20);
    std::nth_element(costs.begin(), limit, costs.end());
    // On flat ground most edges may cost the same: the limit must let them in.
    return std::min(std::nextafter(*limit, CPlacement::kForbidden), m_rules.GetHighestCost());
}
