/*
 * Times the ways of getting through a million lines of three numbers: line by line, as a whole,
 * with a scan format, and by parsing text already in memory. It also times formatting those lines
 * and sending integers through an archive. The benchmarks that read a file share a fixture, which
 * writes it before the timed loop, and they open it anew in each iteration to start from the
 * beginning.
 */
#include "platform/core/Archive.h"
#include "platform/core/Numbers.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/StdioFileEx.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int kLines = 1'000'000;

/// Points as a text format writes them.
std::string PointLines() {
    std::string text;
    for (int i = 0; i < kLines; i++) {
        text += 'v';
        for (const float x : {i * 0.001f, -i / 7.f, 1.f / (i + 1)}) AppendNumber(text += ' ', x);
        text += '\n';
    }
    return text;
}

// The members depend on their order: `path` is initialized by writing `text` into `folder`, so
// both have to be declared before it.
struct TextFile {
    TemporaryFolder folder;
    std::string text = PointLines();
    CString path = folder.Write("points.txt", text);

    // Meant to be called after the timed loop, when the number of iterations is final.
    void Count(benchmark::State& state) const {
        state.SetItemsProcessed(state.iterations() * kLines);
        state.SetBytesProcessed(state.iterations() * static_cast<int64_t>(text.size()));
    }
};

}

static void ReadLines(benchmark::State& state) {
    const TextFile file;
    for (auto _ : state) {
        CStdioFileEx in(file.path, CFile::modeRead | CStdioFileEx::typeText);
        std::string_view line;
        while (in.ReadLine(line)) benchmark::DoNotOptimize(line);
    }
    file.Count(state);
}
BENCHMARK(ReadLines)->Unit(benchmark::kMillisecond);

static void ReadWholeFile(benchmark::State& state) {
    const TextFile file;
    for (auto _ : state) {
        CStdioFileEx in(file.path, CFile::modeRead | CStdioFileEx::typeText);
        benchmark::DoNotOptimize(in.ReadAll());
    }
    file.Count(state);
}
BENCHMARK(ReadWholeFile)->Unit(benchmark::kMillisecond);

static void ScanFields(benchmark::State& state) {
    const TextFile file;
    for (auto _ : state) {
        CStdioFileEx in(file.path, CFile::modeRead | CStdioFileEx::typeText);
        // The result is the number of fields read, so the loop ends at the first call that doesn't
        // find three numbers, as at the end of the file.
        float x, y, z;
        while (in.FScanfS(" v %f %f %f", x, y, z) == 3) benchmark::DoNotOptimize(z);
    }
    file.Count(state);
}
BENCHMARK(ScanFields)->Unit(benchmark::kMillisecond);

static void ParsePoints(benchmark::State& state) {
    const std::string text = PointLines();
    for (auto _ : state) {
        // Relies on the exact form that PointLines produces. After the numbers `at` stands on the
        // line break, and the step of the loop moves it to the next "v" or to `end`.
        for (const char *at = text.data(), *end = at + text.size(); at != end; at++) {
            at++; // the "v"
            // A space announces another number. Parsing starts behind it and returns the position
            // after the number.
            for (float x; *at == ' ';) benchmark::DoNotOptimize(at = ParseNumber(at + 1, end, x));
        }
    }
    state.SetItemsProcessed(state.iterations() * kLines);
}
BENCHMARK(ParsePoints)->Unit(benchmark::kMillisecond);

static void FormatPoints(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(PointLines());
    state.SetItemsProcessed(state.iterations() * kLines);
}
BENCHMARK(FormatPoints)->Unit(benchmark::kMillisecond);

// Here and in ReadNumbers, kLines is the number of integers.
static void WriteNumbers(benchmark::State& state) {
    for (auto _ : state) {
        CMemFile file;
        CArchive archive(&file, CArchive::store);
        for (int i = 0; i < kLines; i++) archive << i;
        // Flushes the buffer of the archive within the timed part.
        archive.Close();
    }
    state.SetItemsProcessed(state.iterations() * kLines);
}
BENCHMARK(WriteNumbers)->Unit(benchmark::kMillisecond);

static void ReadNumbers(benchmark::State& state) {
    const std::vector<int> numbers(kLines);
    for (auto _ : state) {
        CMemFile file(std::as_bytes(std::span(numbers)));
        CArchive archive(&file, CArchive::load);
        for (int i = 0, number; i < kLines; i++) benchmark::DoNotOptimize((archive >> number, number));
    }
    state.SetItemsProcessed(state.iterations() * kLines);
}
BENCHMARK(ReadNumbers)->Unit(benchmark::kMillisecond);
