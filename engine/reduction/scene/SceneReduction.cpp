// How a CSceneOptimizer brings its scene down to a size.

#include "engine/reduction/Texts.h"
#include "engine/reduction/scene/SceneOptimizer.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/threads/Parallel.h"

#include <algorithm>
#include <atomic>
#include <thread>

namespace {

constexpr int kLargeObject = 50000; ///< faces from which on an object keeps all cores busy alone
constexpr double kWorkAhead = 0.8;  ///< share of the time that several objects take together

int GetRemovable(C3DExtObject& object, bool points) {
    return points ? object.GetInitialRemovablePointsNumber() : object.GetInitialRemovableFacesNumber();
}

int GetRemoved(const C3DExtObject& object, bool points) {
    return points ? object.GetRemovedPointsNumber() : object.GetRemovedFacesNumber();
}

}

int CSceneOptimizer::Optimize(double size, bool& cancelled, unsigned sizeMode) {
    BeginMeshes(PROGRESS_OP_OPTIMIZE);
    const std::vector<CEntry> objects = GetObjects();
    // A single object has nobody to share with, and a size of 0 or less needs no shares, so both
    // go by the rule.
    const bool isShared = IsFlagSet(SCENEOPTIMIZER_LEAST_MOVEMENT) && size > 0 && objects.size() > 1;
    if (IsFlagSet(SCENEOPTIMIZER_LEAST_MOVEMENT)) sizeMode |= SIZE_OF_SCENE;
    // The order matters: a cancel during Prepare means that no reduction is begun.
    cancelled = !Prepare() ||
                !(isShared ? OptimizeByMovement(objects, size, sizeMode) : OptimizeByRule(objects, size, sizeMode));
    if (cancelled) m_ratio = 1;
    Send(PROGRESS_CHANNEL_DIALOG | PROGRESS_END);
    return cancelled ? 0 : GetRemovedElementNumber(!(sizeMode & SIZE_POINTS));
}

/// Objects are reduced only as far as it takes to know their shares: first a little further than the scene as a whole,
/// then those that may have to lose more, each time by a somewhat larger step.
bool CSceneOptimizer::OptimizeByMovement(const std::vector<CEntry>& objects, double size, unsigned sizeMode) {
    // Works in rounds: share out the removal by the curves known so far, reduce further the
    // objects whose share is still open, read their curves again. The final reductions come at the
    // end, so a cancel in the rounds leaves before any of them.
    const bool countsPoints = sizeMode & SIZE_POINTS;
    std::vector<CSceneMember> members = FindMembers<C3DExtObject>(m_scene, IsFlagSet(SCENEOPTIMIZER_HIDDEN_NODES));
    const auto readCurves = [&](const std::vector<double>& ratios) {
        ParallelFor(objects.size(), 1, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (ratios[i] != kAsItIs) members[i].curve = objects[i].object->GetMovementCurve();
        });
    };
    // A ratio of 1 differs from kAsItIs for each object, so this first call reads all curves.
    readCurves(std::vector<double>(objects.size(), 1));
    double removable = 0;
    for (const CSceneMember& member : members)
        removable += double(member.curve.removable.Get(countsPoints)) * member.instances;
    const size_t toRemove = CSceneShares::GetNumberToRemove(members, size, sizeMode);
    // The part of the removable elements that stays, counted at all nodes: 3000 to go out of 10000
    // give 0.7. If all or more must go it is 0, and 1 if nothing must, even when nothing is
    // removable.
    const double ratio = double(toRemove) < removable ? 1 - double(toRemove) / removable : toRemove == 0;

    std::vector<CSceneShares::CShare> shares;
    double done = 0;
    constexpr double kFirstReach = 0.95, kFirstStep = 0.8, kStepGrowth = 0.9;
    // Each round reaches lower, by a growing step. From a ratio of 0.7 the reach goes 0.665,
    // 0.532, then about 0.383.
    for (double step = kFirstStep, reach = ratio * kFirstReach;; reach *= step, step *= kStepGrowth) {
        // The members are moved in and taken back, which saves copying the curves. Until
        // TakeMembers, `members` must not be used.
        CSceneShares order(std::move(members));
        shares = order.Share(toRemove, countsPoints);
        members = std::move(order).TakeMembers();
        if (std::ranges::none_of(shares, &CSceneShares::CShare::isOpen)) break;
        std::vector<double> ratios;
        // Closed shares get kAsItIs, so OptimizeAhead and readCurves pass over their objects.
        for (size_t i = 0; i < shares.size(); ++i)
            ratios.push_back(shares[i].isOpen ? members[i].curve.GetRatioToPrice(reach) : kAsItIs);
        // The number of rounds isn't known beforehand, so each takes 80% of the progress still
        // left below 0.8: up to 0.64, then 0.768, then 0.7936.
        const double before = std::exchange(done, std::lerp(done, kWorkAhead, kWorkAhead));
        const CProgressPart part(*this, before, done);
        if (!OptimizeAhead(objects, ratios, AsRatio(sizeMode))) return false;
        readCurves(ratios);
    }
    const CProgressPart part(*this, done, 1);
    m_ratio = sizeMode & SIZE_BY_RATIO ? size : ratio;
    return OptimizeEach(objects, countsPoints, [&](size_t i, bool& cancelled) {
        // A share says what goes, Optimize wants what stays: 1200 faces with 500 removed ask for
        // 700. The mode is turned into a count for that, even if the user gave a ratio.
        const size_t left = members[i].curve.all.Get(countsPoints) - shares[i].removed;
        objects[i].object->Optimize(double(left), cancelled, AsCount(sizeMode));
    });
}

bool CSceneOptimizer::OptimizeByRule(std::vector<CEntry> objects, double size, unsigned sizeMode) {
    // A count of 0 or less is no count here and goes on as a ratio. `objects` is a copy because it
    // may be sorted below.
    const bool countsPoints = sizeMode & SIZE_POINTS, isCount = !(sizeMode & SIZE_BY_RATIO) && size > 0;
    // The same number for every object needs no ratios and no balancing between them.
    if (isCount && !(sizeMode & SIZE_OF_SCENE)) {
        m_ratio = size;
        return OptimizeEach(objects, countsPoints,
                            [&](size_t i, bool& cancelled) { objects[i].object->Optimize(size, cancelled, sizeMode); });
    }
    const bool isProgressive = IsProgressiveRatioEnabled() && !IsFlagSet(SCENEOPTIMIZER_OBJECT_RATIO);
    const auto getRatio = [&](const C3DExtObject& object, double ofScene) {
        return GetObjectRatioFromGlobalRatio(isProgressive, ofScene, object.GetProgressiveThreshold());
    };
    const auto getSize = [&](C3DExtObject& object, double ofScene) {
        return object.GetShareSize(getRatio(object, ofScene), countsPoints);
    };
    m_ratio = size;
    if (isCount) {
        // The larger an object, the better it makes up for others.
        std::ranges::stable_sort(objects, {}, [&](const CEntry& entry) {
            // In 64 bits, as the product can exceed an int: 3 million points at 1000 nodes make 3
            // billion.
            return int64_t(entry.object->GetElementNumber(countsPoints)) * entry.instances;
        });
        m_ratio = FindRatio(size, [&](double tried) {
            double sum = 0;
            for (const CEntry& entry : objects) sum += getSize(*entry.object, tried) * entry.instances;
            return sum;
        });
    }
    // Filled after the sorting, so that the indices match those of `objects`.
    std::vector<double> ratios;
    for (const CEntry& entry : objects) ratios.push_back(getRatio(*entry.object, m_ratio));
    // Working ahead pays when objects can run side by side; a single one gets the whole progress
    // range below.
    const double ahead = objects.size() > 1 ? kWorkAhead : 0;
    if (ahead > 0) {
        const CProgressPart part(*this, 0, ahead);
        if (!OptimizeAhead(objects, ratios, AsRatio(sizeMode))) return false;
    }

    const CProgressPart part(*this, ahead, 1);
    double over = 0; // what the objects so far have too many
    return OptimizeEach(objects, countsPoints, [&](size_t i, bool& cancelled) {
        const auto& [object, node, instances] = objects[i];
        if (!isCount) {
            object->Optimize(ratios[i], cancelled, AsRatio(sizeMode));
            return;
        }
        constexpr double kRounding = 1e-3; // of sums of shares
        // Say an object with a share of 100 can't go below 130: `over` is 30, and the next, with a
        // share of 200, is asked for 170. Shown at two nodes it would be asked for 185, since each
        // face saved counts twice. Objects without instances divide by 1 and add nothing to
        // `over`.
        const double share = getSize(*object, m_ratio);
        const bool isLast = i + 1 == objects.size(); // others take no more than half of it on themselves
        const double wanted = std::max(share - over / std::max(instances, 1), isLast ? 1 : share / 2);
        object->Optimize(std::max(wanted + kRounding, 1.0), cancelled, sizeMode);
        // Measured against the share, not against `wanted`, so what an object made up for is
        // settled: 170 left of a share of 200 brings 30 back to 0.
        over += (object->GetElementNumber(countsPoints) - GetRemoved(*object, countsPoints) - share) * instances;
    });
}

// Halves the interval, so getSize must not fall as the ratio grows. For 300 of 1000 in proportion,
// 0.5 is too much and 0.25 is not, and so on towards 0.3. It returns the lower end, which keeps to
// the size unless even the smallest ratio exceeds it.
double CSceneOptimizer::FindRatio(double size, const std::function<double(double ratio)>& getSize) {
    if (size >= getSize(1)) return 1;
    double low = 1e-9, high = 1; // 0 would ask for as little as possible
    for (int i = 0; i < 40; ++i) {
        const double middle = (low + high) / 2;
        (getSize(middle) > size ? high : low) = middle;
    }
    return low;
}

/// Works out the reductions of the objects to their ratios, so that little is left to be done for each: small ones side
/// by side, then the large ones in turn. Shows as one piece of work.
bool CSceneOptimizer::OptimizeAhead(const std::vector<CEntry>& objects, const std::vector<double>& ratios,
                                    unsigned sizeMode) {
    // Estimates the elements to go, as a measure for the progress: 1000 removable at a ratio of
    // 0.3 make 700.
    const auto getWork = [&](size_t i) {
        return size_t(GetRemovable(*objects[i].object, sizeMode & SIZE_POINTS) * (1 - std::clamp(ratios[i], 0.0, 1.0)));
    };
    std::vector<size_t> small, large;
    size_t work = 0;
    for (size_t i = 0; i < objects.size(); ++i) {
        if (ratios[i] == kAsItIs) continue;
        (objects[i].object->GetElementNumber(false) < kLargeObject ? small : large).push_back(i);
        work += getWork(i);
    }
    // Kept to be put back at the end, also after a cancel, since OptimizeEach goes on to count
    // mesh by mesh.
    const unsigned meshes = unsigned(m_progress.meshCount);
    SetProgressMeshRange(1);
    SetProgressRange(0, unsigned(work));

    std::atomic<size_t> done = 0;
    std::atomic<bool> isCancelled = false;
    const std::thread::id caller = std::this_thread::get_id();
    const auto reduce = [&](size_t i) {
        const size_t own = getWork(i);
        // Called during a reduction, possibly in several threads; false stops it. The calling
        // thread alone moves the progress and asks the cancel button. The minimum keeps an object
        // from showing more than its estimate.
        const auto goOn = [&](size_t removed) {
            if (isCancelled || std::this_thread::get_id() != caller) return !isCancelled;
            SetProgressPos(unsigned(done + std::min(removed, own)));
            if (CheckCancelButton()) isCancelled = true;
            return !isCancelled;
        };
        if (!isCancelled) objects[i].object->OptimizeAhead(ratios[i], sizeMode, goOn);
        // Adds the whole estimate, whatever was really removed, so that the sum ends at `work`.
        done += own;
    };
    ParallelFor(small.size(), 1, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) reduce(small[i]);
    });
    for (const size_t i : large) reduce(i);
    SetProgressMeshRange(meshes);
    return !isCancelled;
}

/// Calls optimize(index, cancelled) for one object after the other. After a cancel all are as they were.
bool CSceneOptimizer::OptimizeEach(const std::vector<CEntry>& objects, bool countsPoints,
                                   const std::function<void(size_t, bool&)>& optimize) {
    // Holds results for just the objects begun, each taken before its reduction; after a cancel
    // exactly these are put back, including the one that was interrupted.
    std::vector<C3DExtObject::CResult> before;
    int total = 0;
    bool cancelled = false;
    for (size_t i = 0; i < objects.size() && !cancelled; ++i) {
        const auto& [object, node, instances] = objects[i];
        CString status = FormatString(TEXT_OPTIMIZING_OBJECT, node->GetName());
        if (i > 0) status += L"\n" + FormatString(countsPoints ? TEXT_POINTS_REMOVED : TEXT_FACES_REMOVED, total);
        SetProgressStatus(status);
        before.push_back(object->GetResult());
        optimize(i, cancelled);
        // Shown with the next object's name, and counted at each node as the scene's totals are.
        total += GetRemoved(*object, countsPoints) * instances;
        NextMesh();
    }
    for (size_t i = 0; i < before.size() && cancelled; ++i) objects[i].object->SetResult(before[i]);
    return !cancelled;
}
