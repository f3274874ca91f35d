/*
 * Times reading VRML text in versions 1.0 and 97, with the faces in a single large shape or in
 * thousands of small ones. The text is generated and written to a temporary file before the timed
 * loop. A failed read throws.
 */
#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/tree/Scene.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

constexpr int kSize = 1000, kRow = kSize + 1; // of the grid

/// A wavy square whose first cells, two triangles each, are dealt out to shapes that all share its points.
std::string MakeGrid(bool is97, int shapes, int cellsOfShape) {
    // Version 97 names the points once and refers to them from each shape with USE. In version 1.0
    // a Coordinate3 node applies to the face sets that follow it, so the shapes need no reference.
    std::string text =
        is97 ? "#VRML V2.0 utf8\nDEF Points Coordinate { point [\n" : "#VRML V1.0 ascii\nCoordinate3 { point [\n";
    for (int i = 0; i < kRow * kRow; i++) {
        const float x = float(i % kRow) / kSize, y = float(i / kRow) / kSize;
        text += FormatNumber(x) + ' ' + FormatNumber(y) + ' ' + FormatNumber(std::sin(20 * x) * std::cos(17 * y) / 10) +
                ",\n";
    }
    text += "] }\n";
    for (int shape = 0; shape < shapes; shape++) {
        text += is97 ? "Shape { geometry IndexedFaceSet { coord USE Points coordIndex [\n"
                     : "IndexedFaceSet { coordIndex [\n";
        // Shapes take successive runs of cells: with 10 cells each, shape 3 gets cells 30 to 39.
        // The product of shapes and cells must not exceed the kSize * kSize cells of the grid.
        for (int cell = shape * cellsOfShape; cell < (shape + 1) * cellsOfShape; cell++) {
            const int first = cell / kSize * kRow + cell % kSize;
            // The -1 ends a face, so a cell becomes two triangles.
            for (const int index : {first, first + 1, first + kRow + 1, -1, first, first + kRow + 1, first + kRow, -1})
                text += FormatNumber(index) + (index < 0 ? ",\n" : ", ");
        }
        text += is97 ? "] } }\n" : "] }\n";
    }
    return text;
}

/// With the check of the scene.
void BM_ReadVrml(benchmark::State& state) {
    const TemporaryFolder folder;
    SetUserPreferencesPath(folder.File(""));
    Init3DZor(0);
    const CString file =
        folder.Write("grid.wrl", MakeGrid(state.range(0) == 97, int(state.range(1)), int(state.range(2))));
    for (auto _ : state) {
        C3DIo io(CFileNameSpec(file, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        if (!CRef(io.Read(false, nullptr))) throw std::runtime_error("can't read the file");
    }
    state.SetBytesProcessed(state.iterations() * int64_t(std::filesystem::file_size(ToUtf8(file))));
    Close3DZor(0);
}

// The two products add up to six cases: the whole grid in one shape, then 10000 or 40000 shapes of
// 20 triangles, in both versions.
BENCHMARK(BM_ReadVrml)
    ->ArgNames({"version", "shapes", "cells"})
    ->ArgsProduct({{1, 97}, {1}, {kSize * kSize}})
    ->ArgsProduct({{1, 97}, {10000, 40000}, {10}})
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime();

}
