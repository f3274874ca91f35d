/*
 * Finds triangle corners whose normal leans far off the face and gives them a normal made from the
 * face itself. Replace searches in parallel without touching the channel, then redirects the
 * corners one by one and appends the new normals to the list. It remembers what it replaced, so
 * that Restore can undo it on the same channel.
 */
#include "engine/reduction/levels/LeaningNormals.h"

#include "3dzor/mesh/faces/FetchAhead.h"
#include "3dzor/mesh/math/Geometry.h"
#include "zortools/foundation/threads/Parallel.h"

namespace {

/// The corners of one triangle and what a channel has there.
class CTriangle {
public:
    CTriangle(const CFaceList& mesh, const C3DPointList& points, const CSpecNormalChannel& normals, size_t face)
        : m_values(normals.GetNormalVectorList()->GetPoints()),
          m_normals(normals.GetNormalFaceList()->GetCorners(face)) {
        const std::span<const int> corners = mesh.GetCorners(face);
        const std::span<const C3DTPoint<float>> places = points.GetPoints();
        const C3DTPoint<float>& first = places[size_t(corners[0])];
        // The length is left as it is; m_square makes up for it in the comparison.
        m_own = Cross(places[size_t(corners[1])] - first, places[size_t(corners[2])] - first);
        m_square = Dot(m_own, m_own);
    }
    /// Whether the normal at the corner is further off that of the face than by the angle of that cosine, which is not
    /// negative. Asked for every corner of large meshes, so without a root. Without an area none is.
    bool IsFurtherOff(double cosine, size_t corner) const {
        const double along = Dot(m_own, m_values[size_t(m_normals[corner])]);
        // Squaring both sides is valid only once a negative product is dealt with. With a face
        // vector of length 2 and a product of 0.5, 0.25 is less than 0.34 * 0.34 * 4, about 0.46,
        // so the normal leans too far.
        return along < 0 || along * along < cosine * cosine * m_square;
    }

private:
    std::span<const C3DTVector<float>> m_values;
    std::span<const int> m_normals;
    C3DTPoint<float> m_own;
    double m_square;
};

}

bool CLeaningNormals::IsUpright(const CFaceList& mesh, const C3DPointList& points, const CSpecNormalChannel& normals,
                                size_t face, size_t corner) {
    constexpr double kUpright = 0.7; // 45 degrees
    return !CTriangle(mesh, points, normals, face).IsFurtherOff(kUpright, corner);
}

void CLeaningNormals::Replace(const CFaceList& mesh, const C3DPointList& points, CSpecNormalChannel& normals,
                              const CUprightTest& wasUpright) {
    constexpr double kLeaning = 0.34; // 70 degrees
    constexpr size_t kPiece = 1 << 14;
    CNormalFaceList& faces = *normals.GetNormalFaceList();
    const C3DTVector<float>* const values = normals.GetNormalVectorList()->GetPoints().data();
    // Each piece of 16384 faces has a list of its own, so threads need no lock, and reading the
    // lists in order gives the same result however the work was shared out.
    std::vector<std::vector<CReplaced>> pieces(size_t(mesh.GetSize()) / kPiece + 1);
    ParallelFor(pieces.size(), 1, [&](size_t begin, size_t end) {
        for (size_t face = begin * kPiece; face < std::min(end * kPiece, size_t(mesh.GetSize())); face++) {
            FetchAhead(mesh, face, points.GetPoints().data());
            FetchAhead(faces, face, values);
            if (!mesh.IsValid(face) || !faces.IsValid(face) || mesh.GetCorners(face).size() != 3) continue;
            const CTriangle triangle(mesh, points, normals, face);
            for (size_t corner = 0; corner < 3; corner++)
                if (triangle.IsFurtherOff(kLeaning, corner) && wasUpright(face, corner))
                    pieces[face / kPiece].push_back({face, corner, faces.GetCorners(face)[corner]});
        }
    });

    // Forgets earlier replacements, so Restore must come first if they are to be undone.
    m_replaced.clear();
    m_size = normals.GetNormalVectorList()->GetSize();
    std::vector<C3DTVector<float>> own;
    for (const std::vector<CReplaced>& piece : pieces)
        for (const CReplaced& replaced : piece) {
            // Corners of one face follow each other and share a normal. With 100 normals before,
            // two corners of the first face both get index 100, and the next face gets 101.
            if (m_replaced.empty() || m_replaced.back().face != replaced.face)
                own.push_back(GetPolygonNormal(mesh.GetCorners(replaced.face), points.GetPoints(), true));
            m_replaced.push_back(replaced);
            faces.GetCorners(replaced.face)[replaced.corner] = m_size + int(own.size()) - 1;
        }
    if (own.empty()) return;
    normals.GetNormalVectorList()->SetSize(m_size + int(own.size()));
    std::ranges::copy(own, normals.GetNormalVectorList()->GetPoints().begin() + m_size);
}

void CLeaningNormals::Restore(CSpecNormalChannel& normals) {
    if (m_replaced.empty()) return;
    for (const CReplaced& replaced : m_replaced)
        normals.GetNormalFaceList()->GetCorners(replaced.face)[replaced.corner] = replaced.normal;
    // The corners are back by now, so none of them refers to the normals that are cut off.
    normals.GetNormalVectorList()->SetSize(m_size);
    m_replaced.clear();
}
