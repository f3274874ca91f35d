#pragma once

#include "3dzor/mesh/math/Matrix.h"

#include <array>
#include <bitset>
#include <optional>
#include <string_view>
#include <vector>

class CDxfGroups;

namespace dxf {

/// The groups from one keyword to the next, as far as readers ask for them.
class CEntity {
public:
    std::string_view keyword;
    std::string_view layer;
    std::string_view name; // or the section's, block's, layer's or table's

    // Of a mesh
    std::vector<C3DTPoint<double>> points;
    std::vector<int> faces; // the number of corners and then the corners, for one face after another

    void Begin(std::string_view newKeyword);
    void Add(const CDxfGroups& group);

    bool Has(int code) const;
    double Get(int code, double missing = 0) const;
    int GetInt(int code) const;
    /// The point whose x has that code; nothing when more than one coordinate is missing.
    std::optional<C3DTPoint<double>> GetPoint(int code) const;
    /// Also kColorOfLayer or kColorOfInsert.
    int GetColor() const;
    /// The plane that a flat entity was drawn in, given by its normal alone.
    C4x4TMatrix<float> GetPlane() const;

private:
    static constexpr int kPlaces = 80;
    static size_t GetPlace(int code);
    void AddToMesh(const CDxfGroups& group);

    bool m_isMesh = false;
    bool m_isInFaces = false;
    std::array<double, kPlaces> m_numbers{};
    std::bitset<kPlaces> m_present;
};

}
