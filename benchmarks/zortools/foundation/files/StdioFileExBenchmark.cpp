/*
 * Times an `IoFile` on a large text file: reading it whole, by lines, by wide lines and by small
 * binary values, and writing it. The reading benchmarks go through `Measure`, which makes the file
 * before the timed loop, opens it anew in each pass and removes it at the end. They all use one
 * path, so they must run one after another.
 */
#include "zortools/foundation/files/IoFile.h"

#include "platform/core/Numbers.h"

#include <benchmark/benchmark.h>
#include <filesystem>

namespace {

const CString kPath = FromUtf8((std::filesystem::temp_directory_path() / "benchmark-lines.txt").native());

/// A text file of `range(0)` lines as point formats have them, written once.
uint64_t MakeLines(int64_t count) {
    IoFile file;
    file.OpenFile(kPath, false);
    std::string line;
    for (int64_t i = 0; i < count; i++) {
        line = "v ";
        for (const double value : {i * 0.001, i * -0.37, 1.0 / double(i + 1)})
            AppendNumber(line, float(value)), line += ' ';
        // Each number leaves a space behind it; the last space becomes the line end.
        line.back() = '\n';
        file.FileWrite(line.data(), line.size());
    }
    file.CloseFile();
    // The size is asked for after closing, since bytes still in a buffer would not count.
    return std::filesystem::file_size(ToUtf8(kPath));
}

template <class Read> void Measure(benchmark::State& state, Read read) {
    const uint64_t size = MakeLines(state.range(0));
    for (auto _ : state) {
        // A new object in each pass starts at the beginning of the file; opening and closing it
        // are timed too.
        IoFile file;
        file.OpenFile(kPath, true);
        read(file);
    }
    state.SetBytesProcessed(static_cast<int64_t>(size) * state.iterations());
    std::filesystem::remove(ToUtf8(kPath));
}

void ReadAtOnce(benchmark::State& state) {
    Measure(state, [](IoFile& file) { benchmark::DoNotOptimize(file.GetText().size()); });
}
void ReadLines(benchmark::State& state) {
    Measure(state, [](IoFile& file) {
        for (std::string_view line; file.GetTextFile().ReadLine(line);) benchmark::DoNotOptimize(line.data());
    });
}
void ReadWideLines(benchmark::State& state) {
    Measure(state, [](IoFile& file) {
        for (CString line; file.ReadString(line);) benchmark::DoNotOptimize(line.GetLength());
    });
}
void ReadValues(benchmark::State& state) {
    Measure(state, [](IoFile& file) {
        for (float value; file.FileRead(&value, sizeof value);) benchmark::DoNotOptimize(value);
    });
}
void WriteLines(benchmark::State& state) {
    uint64_t size = 0;
    // Each pass returns the size that it wrote, so the sum needs no multiplication by the
    // iterations.
    for (auto _ : state) size += MakeLines(state.range(0));
    state.SetBytesProcessed(static_cast<int64_t>(size));
    std::filesystem::remove(ToUtf8(kPath));
}

BENCHMARK(ReadAtOnce)->Arg(4'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(ReadLines)->Arg(4'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(ReadWideLines)->Arg(4'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(ReadValues)->Arg(4'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(WriteLines)->Arg(4'000'000)->Unit(benchmark::kMillisecond)->UseRealTime();

}
