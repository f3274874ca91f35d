/*
 * Times a million integers passing one by one through an archive, into a file in memory and back
 * out of one.
 */
#include "platform/core/Archive.h"

#include <benchmark/benchmark.h>

constexpr int kNumbers = 1'000'000;

static void WriteNumbers(benchmark::State& state) {
    for (auto _ : state) {
        CMemFile file;
        CArchive archive(&file, CArchive::store);
        for (int i = 0; i < kNumbers; i++) archive << i;
        // Closing writes out what the archive still buffers, so that work is timed too.
        archive.Close();
    }
    state.SetItemsProcessed(state.iterations() * kNumbers);
}
BENCHMARK(WriteNumbers)->Unit(benchmark::kMillisecond);

static void ReadNumbers(benchmark::State& state) {
    const std::vector<int> numbers(kNumbers);
    for (auto _ : state) {
        CMemFile file(std::as_bytes(std::span(numbers)));
        CArchive archive(&file, CArchive::load);
        // The comma expression yields the number just read, which keeps the compiler from dropping
        // the read.
        for (int i = 0, number; i < kNumbers; i++) benchmark::DoNotOptimize((archive >> number, number));
    }
    state.SetItemsProcessed(state.iterations() * kNumbers);
}
BENCHMARK(ReadNumbers)->Unit(benchmark::kMillisecond);
