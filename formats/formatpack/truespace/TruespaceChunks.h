#pragma once

#include "3dzor/mesh/channels/UVWChannel.h"
#include "3dzor/mesh/math/Matrix.h"
#include "platform/core/Text.h"

#include <cstdint>
#include <string_view>
#include <vector>

class CIoOptions;

/// What the chunks of a file say, in the binary form or as text.
namespace truespace {

constexpr std::string_view kMark = "Caligari V00.01";
constexpr size_t kHeaderSize = 32;
constexpr uint16_t kHidden = 8; // in the chunk "Hidn"

struct Chunk {
    CStringA type; // in capitals
    int id = 0;
    int parent = 0;
};

/// What a group or an object says about its node.
struct Place {
    std::string_view name;
    C4x4TMatrix<float> matrix; // from the object to the scene
};

struct Shape {
    Place place;
    std::vector<C3DTPoint<float>> points;
    std::vector<CUVWPoint> textures;
    // Faces, and the corners of all of them
    std::vector<uint32_t> sizes, materials;
    std::vector<int> corners, textureCorners;

    void AddFace(uint32_t size, uint32_t material) {
        sizes.push_back(size);
        materials.push_back(material);
    }
    void AddCorner(int64_t point, int64_t texture) {
        const auto check = [](int64_t i, size_t size) { return i >= 0 && i < int64_t(size) ? static_cast<int>(i) : 0; };
        corners.push_back(check(point, points.size()));
        textureCorners.push_back(check(texture, textures.size()));
    }
};

struct Looks {
    int number = 0;
    char facet = 0; // 'f': flat, 'a': smooth up to an angle, 's': smooth
    int degrees = 0;
    float red = 1, green = 1, blue = 1, opacity = 1, ambient = 0, specular = 0, shininess = 0;
    std::string_view texture;
    C3DTVector<float> offset{0.0f, 0.0f, 0.0f}, repeats{1.0f, 1.0f, 0.0f};
};

class CSceneMaker;

/// Both hand the chunks of a whole file to the maker. False when the file ends too early, or the user cancelled.
bool ReadBinaryChunks(std::string_view file, CSceneMaker& maker, CIoOptions& log);
bool ReadTextChunks(std::string_view file, CSceneMaker& maker);

}
