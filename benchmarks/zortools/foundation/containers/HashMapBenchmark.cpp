/*
 * Times insertion, lookup, iteration and removal on the library's integer map, and filling and
 * clearing on its set, against the standard containers. Small adapters give the standard types the
 * same method names, so that one function template per operation serves both. The runs take two
 * arguments, the number of keys and whether to shuffle them, and report their rate as one item per
 * key.
 */
#include "zortools/foundation/containers/HashMap.h"
#include "zortools/foundation/containers/HashTable.h"

#include <benchmark/benchmark.h>
#include <numeric>
#include <random>
#include <unordered_map>
#include <unordered_set>

namespace {

/// The containers of the standard library under the names of ours.
struct StandardMap : std::unordered_map<int, int> {
    // `insert_or_assign` overwrites the value of a key that is already there, where `insert` would
    // keep the old one.
    void Insert(int key, int value) { insert_or_assign(key, value); }
    const int* Find(int key) const {
        const auto found = find(key);
        return found == end() ? nullptr : &found->second;
    }
    void Remove(int key) { erase(key); }
};
struct StandardSet : std::unordered_set<int> {
    void Insert(int key) { insert(key); }
    bool IsFound(int key) const { return contains(key); }
    void Clear() { clear(); }
};

/// Indices in order, as the mesh code counts them, or in no order.
std::vector<int> Keys(const benchmark::State& state) {
    std::vector<int> keys(size_t(state.range(0)));
    std::iota(keys.begin(), keys.end(), 0);
    // The fixed seed gives the same order on every call, so the containers compared meet the same
    // sequence.
    if (state.range(1)) std::ranges::shuffle(keys, std::mt19937(1));
    return keys;
}

template <class Map> Map Filled(const std::vector<int>& keys) {
    Map map;
    for (const int key : keys) map.Insert(key, key);
    return map;
}

void Sizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->ArgNames({"keys", "shuffled"})->ArgsProduct({{8, 1'000, 1'000'000}, {0, 1}});
}

} // namespace

template <class Map> void Insert(benchmark::State& state) {
    const auto keys = Keys(state);
    // No room is reserved, so whatever growth the container does is timed, as is destroying the
    // map at the end of the statement.
    for (auto _ : state) benchmark::DoNotOptimize(Filled<Map>(keys));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Insert<StandardMap>)->Apply(Sizes);
BENCHMARK(Insert<CIntMap>)->Apply(Sizes);

/// Half of the keys asked for are there.
template <class Map> void Find(benchmark::State& state) {
    const auto keys = Keys(state);
    const auto map = Filled<Map>(keys);
    // With 8 keys the loop asks for 0, 2, 4 and 6, which are there, and for 8, 10, 12 and 14,
    // which are not.
    for (auto _ : state)
        for (const int key : keys) benchmark::DoNotOptimize(map.Find(key * 2));
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Find<StandardMap>)->Apply(Sizes);
BENCHMARK(Find<CIntMap>)->Apply(Sizes);

template <class Map> void Walk(benchmark::State& state) {
    const auto map = Filled<Map>(Keys(state));
    for (auto _ : state) {
        // A million keys add up to 499,999,500,000, more than a 32-bit integer holds.
        int64_t sum = 0;
        for (const auto& [key, value] : map) sum += value;
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Walk<StandardMap>)->Apply(Sizes);
BENCHMARK(Walk<CIntMap>)->Apply(Sizes);

template <class Map> void Remove(benchmark::State& state) {
    const auto keys = Keys(state);
    const auto full = Filled<Map>(keys);
    for (auto _ : state) {
        state.PauseTiming();
        // Removal empties the map, so each pass needs a fresh copy; the timer is paused to keep
        // the copying out of the result.
        Map map = full;
        state.ResumeTiming();
        for (const int key : keys) map.Remove(key);
        benchmark::DoNotOptimize(map);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Remove<StandardMap>)->ArgNames({"keys", "shuffled"})->ArgsProduct({{1'000, 1'000'000}, {0, 1}});
BENCHMARK(Remove<CIntMap>)->ArgNames({"keys", "shuffled"})->ArgsProduct({{1'000, 1'000'000}, {0, 1}});

/// A scratch set, as neighbourhood queries use it: some keys in, then emptied.
template <class Set> void Scratch(benchmark::State& state) {
    const auto keys = Keys(state);
    // The set outlives the passes, so whatever storage `Clear` leaves in place serves the next
    // one.
    Set set;
    for (auto _ : state) {
        for (const int key : keys) set.Insert(key);
        // The smallest run has the keys 0 to 5, so 5 is found at each size used.
        benchmark::DoNotOptimize(set.IsFound(5));
        set.Clear();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Scratch<StandardSet>)->ArgNames({"keys", "shuffled"})->ArgsProduct({{6, 30, 1'000}, {1}});
BENCHMARK(Scratch<CHashTable<int>>)->ArgNames({"keys", "shuffled"})->ArgsProduct({{6, 30, 1'000}, {1}});
