/*
 * Compares CElementArray, which learns about its elements through an object with virtual methods,
 * with std::vector. The same templates run for both: adding one by one, sizing and filling, and
 * copying. An adapter gives the vector the method names they call, and a factory hides that the
 * two arrays are constructed differently.
 */
#include "zortools/foundation/containers/ElementArray.h"

#include <benchmark/benchmark.h>
#include <vector>

namespace {

struct Point {
    uint32_t flags = 0;
    float x = 0, y = 0, z = 0;
};

class CPlainPointMethods : public CElementMethods {
public:
    size_t GetSizeof() const override { return sizeof(Point); }
    uint32_t GetType() const override { return 1; }
    uint32_t GetBaseType() const override { return 1; }
    // Constructs in memory supplied by the caller, so a new element starts with its fields at 0,
    // as a Point in the vector does.
    void ConstructElement(void* element) const override { new (element) Point; }
};

/// std::vector under the names of CElementArray.
struct StandardArray : std::vector<Point> {
    void SetSize(int size) { resize(size_t(size)); }
    void Add(const Point* point) { push_back(*point); }
    // The type parameter is there so that both arrays can be called as Elements<Point>(); the
    // vector converts to a span of its own element type.
    template <class T> std::span<T> Elements() { return *this; }
    void Copy(const StandardArray& other) { *this = other; }
};

template <class Array> Array Make() { return Array(); }
// This array can't use the plain factory, as it is given the methods for its elements on
// construction.
template <> CElementArray Make() { return CElementArray(new CPlainPointMethods); }

void Sizes(benchmark::internal::Benchmark* benchmark) { benchmark->Arg(1'000)->Arg(1'000'000); }

} // namespace

template <class Array> void Add(benchmark::State& state) {
    const Point point;
    for (auto _ : state) {
        Array array = Make<Array>();
        // Nothing is reserved beforehand, so the cost of growing is part of the result.
        for (int64_t i = 0; i < state.range(0); ++i) array.Add(&point);
        benchmark::DoNotOptimize(array);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(Add<StandardArray>)->Apply(Sizes);
BENCHMARK(Add<CElementArray>)->Apply(Sizes);

template <class Array> void SizeAndFill(benchmark::State& state) {
    for (auto _ : state) {
        Array array = Make<Array>();
        array.SetSize(int(state.range(0)));
        // `template` is needed because the type of `array` depends on the parameter. Writing a
        // field makes the loop touch each element.
        for (Point& point : array.template Elements<Point>()) point.x = 1;
        benchmark::DoNotOptimize(array);
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(SizeAndFill<StandardArray>)->Apply(Sizes);
BENCHMARK(SizeAndFill<CElementArray>)->Apply(Sizes);

template <class Array> void CopyAll(benchmark::State& state) {
    // `copy` lives across the iterations, so from the second one on the vector reuses its storage
    // and the time is that of copying the elements.
    Array source = Make<Array>(), copy = Make<Array>();
    source.SetSize(int(state.range(0)));
    for (auto _ : state) {
        copy.Copy(source);
        // Makes the compiler treat the copied memory as read, so the copy can't be left out.
        benchmark::ClobberMemory();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(CopyAll<StandardArray>)->Apply(Sizes);
BENCHMARK(CopyAll<CElementArray>)->Apply(Sizes);
