/*
 * Times reading and writing a mesh of two million triangles as .lwo and as .lxo. The model and its
 * first file are made before the timed loop, which then reads or overwrites that one file. The
 * rate is in bytes of the file.
 */
#include "benchmarks/formats/Model.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int64_t kTriangles = 2000000;

void BM_ReadChunks(benchmark::State& state, const char* file) {
    const CModel model(kTriangles, file);
    for (auto _ : state) model.Read();
    state.SetBytesProcessed(state.iterations() * model.GetSize());
}
void BM_WriteChunks(benchmark::State& state, const char* file) {
    CModel model(kTriangles, file);
    for (auto _ : state) model.Save();
    state.SetBytesProcessed(state.iterations() * model.GetSize());
}

BENCHMARK_CAPTURE(BM_ReadChunks, lwo, "model.lwo")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(BM_ReadChunks, lxo, "model.lxo")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(BM_WriteChunks, lwo, "model.lwo")->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_CAPTURE(BM_WriteChunks, lxo, "model.lxo")->Unit(benchmark::kMillisecond)->UseRealTime();

}
