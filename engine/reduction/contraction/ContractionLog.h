#pragma once

#include "engine/reduction/workmesh/WorkMesh.h"

#include <algorithm>
#include <cassert>
#include <cstddef>
#include <span>

/// A point was merged into another, which may have moved. A point that merely lost its last face is logged as merged
/// into itself.
struct CContraction {
    uint32_t removed, kept;
    float x, y, z;  ///< where the kept point is now, if it moved
    float movement; ///< area times squared distance: what the objects of a scene are compared by
    uint32_t moved : 1;
    uint32_t follows : 1; ///< belongs to the contraction before and never happens without it
    uint32_t facesRemoved : 30;
};

/// The corners that used one channel value took up another, which was given a new value itself.
struct CValueChange {
    uint32_t contraction; ///< index in its step
    uint32_t channel;
    uint32_t from, to;
    CWorkChannel::CValue value;
};

/// Contractions that were done one after the other.
struct CContractionStep {
    CLargeArray<CContraction> contractions;
    CLargeArray<CValueChange> values; ///< in the contractions' order
    CLargeArray<uint64_t> order;      ///< for each contraction, where it belongs among those of other steps
    size_t facesRemoved = 0;
    bool pinches = false; ///< one of them may have made the surface touch itself, or folded it flat

    void Clear(); ///< keeps the memory
};

/// All that happened to a mesh while it was reduced, from which it can be had at any level. The order does not depend
/// on how far the reduction went.
class CContractionLog {
public:
    /// How much of the log is done.
    struct CLevel {
        size_t contractions = 0, facesRemoved = 0;
    };

    /// Adds steps that were done side by side. They are put in one order when that is asked for.
    void Append(std::vector<CContractionStep> steps);
    const CLevel& GetEnd() const { return m_end; }
    /// Whether any contraction may have made the surface touch itself.
    bool HasPinched() const { return m_hasPinched; }
    /// The first level at which so many faces, or points, are gone; the end when there are never so many.
    CLevel FindLevel(size_t removed, bool countPoints);
    /// Puts all of the log in its final order.
    void Sort();

    /// Calls visit(contraction, its value changes) for each contraction up to a level, first to last or last to first.
    template <class Visitor> void ForEach(const CLevel& level, Visitor visit) const;
    template <class Visitor> void ForEachBackwards(const CLevel& level, Visitor visit) const;

private:
    using CRound = std::vector<CContractionStep>; ///< one step once it is sorted
    static void Sort(CRound& round);

    std::vector<CRound> m_rounds;
    CLevel m_end;
    bool m_hasPinched = false;
};

template <class Visitor> void CContractionLog::ForEach(const CLevel& level, Visitor visit) const {
    size_t left = level.contractions;
    for (const CRound& round : m_rounds)
        for (const CContractionStep& step : round) {
            const size_t count = std::min(left, step.contractions.size());
            assert((left == 0 || count == step.contractions.size() || round.size() == 1) &&
                   "FindLevel puts that round in order");
            const CValueChange *value = step.values.data(), *const end = value + step.values.size();
            for (size_t i = 0; i < count; ++i) {
                const CValueChange* const first = value;
                while (value != end && value->contraction == i) ++value;
                visit(step.contractions[i], std::span(first, value));
            }
            left -= count;
        }
}

template <class Visitor> void CContractionLog::ForEachBackwards(const CLevel& level, Visitor visit) const {
    size_t after = m_end.contractions;
    for (auto round = m_rounds.rbegin(); round != m_rounds.rend(); ++round)
        for (auto step = round->rbegin(); step != round->rend(); ++step) {
            const size_t before = after - step->contractions.size();
            const CValueChange *const begin = step->values.data(), *value = begin + step->values.size();
            for (size_t i = step->contractions.size(); i-- > 0;) {
                const CValueChange* const end = value;
                while (value != begin && value[-1].contraction == i) --value;
                if (before + i < level.contractions) visit(step->contractions[i], std::span(value, end));
            }
            after = before;
        }
}
