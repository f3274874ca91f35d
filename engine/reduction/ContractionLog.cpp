/*
 * Keeps the contractions of a mesh as a list of steps and finds how many of them reach a wanted
 * size. Partial steps are joined together with their order keys and value changes, and Sort later
 * brings a joined step into the order of its keys. FindLevel sorts only the steps it has to look
 * into, so a caller that needs the whole log in order calls Sort first.
 */
#include "engine/reduction/ContractionLog.h"

#include <algorithm>
#include <numeric>

void CContractionStep::Reserve(std::span<const CContractionStep> parts) {
    size_t contractionCount = 0, valueCount = 0;
    for (const CContractionStep& part : parts) {
        contractionCount += part.contractions.size();
        valueCount += part.values.size();
    }
    contractions.reserve(contractionCount);
    order.reserve(contractionCount);
    values.reserve(valueCount);
}

void CContractionStep::Append(const CContractionStep& other) {
    // Value changes name their contraction by index, so the offset is taken before the lists grow:
    // with 10 contractions here, a change of contraction 3 in `other` comes to belong to 13.
    const uint32_t offset = uint32_t(contractions.size());
    contractions.insert(contractions.end(), other.contractions.begin(), other.contractions.end());
    order.insert(order.end(), other.order.begin(), other.order.end());
    facesRemoved += other.facesRemoved;
    for (CValueChange change : other.values) {
        change.contraction += offset;
        values.push_back(change);
    }
}

void CContractionStep::Sort() {
    // The keys are dropped once used, so a second call does nothing. Otherwise there must be one
    // key for each contraction.
    if (order.empty()) return;
    std::vector<uint32_t> sorted(contractions.size()), place(contractions.size());
    std::iota(sorted.begin(), sorted.end(), 0);
    std::stable_sort(sorted.begin(), sorted.end(), [&](uint32_t a, uint32_t b) { return order[a] < order[b]; });
    order.clear();

    CLargeArray<CContraction> inOrder;
    inOrder.reserve(sorted.size());
    for (const uint32_t i : sorted) {
        // Keys 5, 2, 9 give `sorted` 1, 0, 2, so a change of contraction 0 then belongs to
        // place[0] = 1.
        place[i] = uint32_t(inOrder.size());
        inOrder.push_back(contractions[i]);
    }
    contractions = std::move(inOrder);
    for (CValueChange& change : values) change.contraction = place[change.contraction];
    std::stable_sort(values.begin(), values.end(),
                     [](const CValueChange& a, const CValueChange& b) { return a.contraction < b.contraction; });
}

void CContractionLog::Append(CContractionStep step) {
    if (step.contractions.empty()) return;
    m_end.contractions += step.contractions.size();
    m_end.facesRemoved += step.facesRemoved;
    m_steps.push_back(std::move(step));
}

CContractionLog::CLevel CContractionLog::FindLevel(size_t removed, bool countPoints) {
    CLevel level;
    const auto isReached = [&](const CLevel& at) {
        return (countPoints ? at.contractions : at.facesRemoved) >= removed;
    };
    for (CContractionStep& step : m_steps) {
        const CLevel after = {level.contractions + step.contractions.size(), level.facesRemoved + step.facesRemoved};
        if (!isReached(after)) {
            level = after;
            continue;
        }
        step.Sort();
        for (const CContraction& contraction : step.contractions) {
            // A level never ends before a contraction that follows another. If each of three
            // removes 2 faces and 3 are asked for, the level is 2 contractions and 4 faces, or 3
            // and 6 if the third follows.
            if (isReached(level) && !contraction.follows) return level;
            ++level.contractions;
            level.facesRemoved += contraction.facesRemoved;
        }
    }
    return level;
}

void CContractionLog::Sort() {
    for (CContractionStep& step : m_steps) step.Sort();
}
