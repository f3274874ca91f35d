#pragma once

#include "platform/skp/Model.h"

namespace skp {

/// A place in a texture, in tiles; v = 0 is the bottom of the picture.
struct UV {
    double u = 0, v = 0;
};

/// Works out the texture coordinates on one side of a face, since files store none.
class CUVHelper {
public:
    /// `texture` is the one that the side shows, its own or an inherited one.
    CUVHelper(const Vector& normal, const Mapping& mapping, const Texture& texture);
    CUVHelper(const Model& model, const Face& face, Side side, const Texture& texture);

    /// Of a point in the coordinates of the face's own definition; nothing where the mapping gives no finite ones.
    std::optional<UV> GetUV(const Vector& point) const;

private:
    Vector m_xAxis, m_yAxis;
    Matrix3 m_toTexture;
    double m_width, m_height;
};

/// The mapping that gives all corners of a flat face these coordinates to less than a pixel, if there is one.
std::optional<Mapping> FitMapping(const Vector& normal, std::span<const Vector> corners, std::span<const UV> uvs,
                                  const Texture& texture);

}
