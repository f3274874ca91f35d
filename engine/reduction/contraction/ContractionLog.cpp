/*
 * Gathers contractions in rounds of steps and puts a round in one order only on demand. Append
 * keeps running totals and stores the steps as they come, and sorting merges a round into a single
 * step. FindLevel passes over whole rounds by their totals and sorts those it has to walk through,
 * so asking for a level can change the log.
 */
#include "engine/reduction/contraction/ContractionLog.h"

void CContractionStep::Clear() {
    contractions.clear();
    values.clear();
    order.clear();
    facesRemoved = 0;
    pinches = false;
}

void CContractionLog::Append(std::vector<CContractionStep> steps) {
    for (const CContractionStep& step : steps) {
        m_end.contractions += step.contractions.size();
        m_end.facesRemoved += step.facesRemoved;
        m_hasPinched |= step.pinches;
    }
    if (steps.size() == 1) steps[0].order = CLargeArray<uint64_t>(); // it is in order
    m_rounds.push_back(std::move(steps));
}

void CContractionLog::Sort(CRound& round) {
    // A single step has no order keys left, so merging it would lose its contractions.
    if (round.size() < 2) return;
    struct CPlace {
        uint64_t order;
        uint32_t step, contraction;
    };
    std::vector<CPlace> places;
    CContractionStep sorted;
    size_t valueCount = 0;
    for (uint32_t s = 0; s < round.size(); ++s) {
        for (uint32_t i = 0; i < round[s].order.size(); ++i) places.push_back({round[s].order[i], s, i});
        valueCount += round[s].values.size();
        sorted.facesRemoved += round[s].facesRemoved;
    }
    // Equal keys stay in the order of their steps, and of their contractions within a step.
    std::stable_sort(places.begin(), places.end(), [](const CPlace& a, const CPlace& b) { return a.order < b.order; });

    // The contractions of each step come up in their order, and so do its values.
    sorted.contractions.reserve(places.size());
    sorted.values.reserve(valueCount);
    std::vector<size_t> nextValue(round.size());
    for (const CPlace& place : places) {
        const CContractionStep& step = round[place.step];
        size_t& next = nextValue[place.step];
        // Values point to their contraction by index, so they are renumbered: those of a
        // contraction that comes up third get index 2.
        for (; next < step.values.size() && step.values[next].contraction == place.contraction; ++next) {
            sorted.values.push_back(step.values[next]);
            sorted.values.back().contraction = uint32_t(sorted.contractions.size());
        }
        sorted.contractions.push_back(step.contractions[place.contraction]);
    }
    round.clear();
    round.push_back(std::move(sorted));
}

CContractionLog::CLevel CContractionLog::FindLevel(size_t removed, bool countPoints) {
    CLevel level;
    const auto isReached = [&](const CLevel& at) {
        return (countPoints ? at.contractions : at.facesRemoved) >= removed;
    };
    for (CRound& round : m_rounds) {
        CLevel after = level;
        for (const CContractionStep& step : round) {
            after.contractions += step.contractions.size();
            after.facesRemoved += step.facesRemoved;
        }
        // Totals don't depend on the order, so a round that falls short can stay unsorted.
        if (!isReached(after)) {
            level = after;
            continue;
        }
        Sort(round);
        for (const CContractionStep& step : round)
            for (const CContraction& contraction : step.contractions) {
                // With 3 faces asked for and contractions removing 2, 2 and 1, the level ends at
                // 4, or at 5 if the last one follows.
                if (isReached(level) && !contraction.follows) return level;
                ++level.contractions;
                level.facesRemoved += contraction.facesRemoved;
            }
    }
    return level;
}

void CContractionLog::Sort() {
    for (CRound& round : m_rounds) Sort(round);
}
