#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "platform/core/Text.h"
#include "zortools/foundation/text/Units.h"

#include <cstdint>
#include <deque>
#include <map>
#include <vector>

class IoFile;

/// What a file holds, before it becomes a scene.
namespace dxf {

/// What becomes an object: faces, or without them a line through the points.
struct Mesh {
    CString name;
    int color = 0;
    bool sharesNoPoints = false;
    std::vector<C3DTPoint<float>> points;
    std::vector<int> corners;    // of all faces
    std::vector<uint32_t> sizes; // of each face
    std::vector<int> faceColors; // 0: the mesh's
};

struct Insert {
    CString block;
    std::vector<C4x4TMatrix<float>> places;
};

/// The drawing itself, or a block that it places.
struct Block {
    C3DTPoint<float> base;
    std::deque<Mesh> meshes;
    std::vector<Insert> inserts;
};

struct Drawing {
    Block content;
    std::map<CString, Block> blocks;
    _UNIT_MODE unit = UNIT_UNDEFINED;
    /// How many more nodes inserts may make; the file's length sets the limit.
    size_t nodesLeft = 0;
    bool lacksCopies = false; ///< because of that limit
    bool isCutShort = false;
};

/// Stops early when the thread is asked to.
Drawing ReadDrawing(IoFile& file);

C4x4TMatrix<float> MakeMove(double x, double y, double z);

}
