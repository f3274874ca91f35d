/*
 * Times reading and writing .obj files of 20,000 and 2,000,000 triangles. The model saves its file
 * once before the timed loop, so reading has its input and writing replaces an existing file.
 */
#include "benchmarks/formats/Model.h"

#include <benchmark/benchmark.h>

namespace {

void BM_ReadObj(benchmark::State& state) {
    const CModel model(state.range(0), "model.obj");
    for (auto _ : state) model.Read();
    state.SetBytesProcessed(state.iterations() * model.GetSize());
}
void BM_WriteObj(benchmark::State& state) {
    CModel model(state.range(0), "model.obj");
    for (auto _ : state) model.Save();
    state.SetBytesProcessed(state.iterations() * model.GetSize());
}

BENCHMARK(BM_ReadObj)->Arg(20000)->Arg(2000000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(BM_WriteObj)->Arg(20000)->Arg(2000000)->Unit(benchmark::kMillisecond)->UseRealTime();

}
