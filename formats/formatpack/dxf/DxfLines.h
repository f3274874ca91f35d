#pragma once

#include "formats/formatpack/dxf/DxfDrawing.h"

#include <array>

namespace dxf {

/// Of one block, layer and colour.
struct Lines {
    Block* block;
    Mesh* first; // stroke of the layer in the block, whose look the others take
    int color;
    std::vector<std::array<C3DTPoint<float>, 2>> ends{};
};

/// Draws them in as few strokes as possible, since each becomes an object.
void DrawStrokes(const Lines& lines);

}
