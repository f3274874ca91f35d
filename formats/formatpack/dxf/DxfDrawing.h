#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "platform/core/Text.h"
#include "zortools/foundation/text/Units.h"

#include <cstdint>
#include <deque>
#include <map>
#include <set>
#include <vector>

class IoFile;

/// What a file holds, before it becomes a scene.
namespace dxf {

constexpr int kColorOfLayer = 0, kColorOfInsert = -1;

/// Where an entity takes its colour from.
struct Look {
    int color = kColorOfLayer;
    int layerColor = 0;      // 0: nobody has said it
    bool isOnLayer0 = false; // within a block, that is the layer of the insert
};

/// What becomes an object: faces, or without them a line through the points.
struct Mesh {
    CString name;
    Look look;
    bool isHidden = false;
    bool sharesNoPoints = false;
    std::vector<C3DTPoint<float>> points;
    std::vector<int> corners;    // of all faces
    std::vector<uint32_t> sizes; // of each face
    std::vector<int> faceColors; // kColorOfLayer: the mesh's
};

struct Insert {
    CString block;
    Look look;
    std::vector<C4x4TMatrix<float>> places;
};

/// The drawing itself, or a block that it places.
struct Block {
    C3DTPoint<double> base;
    C3DTVector<float> origin; // that its points and inserts are counted from; see FarOrigin.h
    std::deque<Mesh> meshes;
    std::vector<Insert> inserts;
};

/// The block that stands for the printed sheet.
constexpr const wchar_t* kPaperSpace = L"*Paper_Space";

struct Drawing {
    Block content;
    std::map<CString, Block> blocks;
    _UNIT_MODE unit = UNIT_UNDEFINED;
    std::set<std::string_view> leftOut; ///< kinds of entities; valid as long as the file
    double lostDecimals = 0;            ///< see GetLostDecimals
    /// How many more nodes inserts may make; the file's length sets the limit.
    size_t nodesLeft = 0;
    /// Throws when there are fewer left.
    void SpendNodes(size_t count);
    bool isCutShort = false;
};

/// Stops early when the thread is asked to. Of `known`, a drawing of the same file, only the origins matter.
Drawing ReadDrawing(IoFile& file, const Drawing& known = {});
/// Gives the origins to a drawing that lies around this place, and to those of its blocks that lie far out themselves.
void ChooseOrigins(Drawing& drawing, const C3DTVector<float>& place);

C4x4TMatrix<float> MakeMove(double x, double y, double z);

}
