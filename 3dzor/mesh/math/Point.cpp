/*
 * Implements the streaming of points and vectors, coordinate swaps and the plane arithmetic of
 * C4DVector. Every Serialize passes its fields through SerializeAll.
 */
#include "3dzor/mesh/math/Point.h"

#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/math/Matrix.h"
#include "zortools/foundation/containers/ArchiveEx.h"

#include <utility>

namespace {

// One argument list serves both directions, so reading follows the order of writing. Changing the
// order at a call changes the stream format.
template <class... Values> void SerializeAll(CArchiveEx& ar, Values&... values) {
    if (ar.IsStoring())
        (ar << ... << values);
    else
        (ar >> ... >> values);
}

}

void CPt::Serialize(CArchiveEx& ar) { SerializeAll(ar, flags); }

template <class T> void C3DTPoint<T>::Serialize(CArchiveEx& ar) { SerializeAll(ar, flags, x, y, z); }

template <class T> void C2DTPoint<T>::Serialize(CArchiveEx& ar) { SerializeAll(ar, flags, x, y); }

template <class T> bool C3DTPoint<T>::SwapCoordinates(unsigned code) {
    int first, second, negated;
    if (!GetXYZSwap(code, first, second, negated)) return false;
    // A negative index means no swap or no negation. `negated` names the axis after the swap:
    // swapping 0 and 1 and negating 2 turns (1, 2, 3) into (2, 1, -3).
    if (first >= 0) std::swap((*this)[first], (*this)[second]);
    if (negated >= 0) (*this)[negated] = -(*this)[negated];
    return true;
}

template struct C3DTPoint<float>;
template struct C3DTPoint<double>;
template struct C2DTPoint<float>;

void C4DVector::Normalize() {
    const double length = Length();
    if (length == 0) return;
    x /= length, y /= length, z /= length;
}

void C4DVector::Normal(const C4DVector& a, const C4DVector& b) {
    // Computed in full first, so a or b may be this vector.
    const C4DVector product(a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x);
    x = product.x, y = product.y, z = product.z;
}

void C4DVector::GetPlaneVector(const C3DTPoint<float>& p0, const C3DTPoint<float>& p1, const C3DTPoint<float>& p2) {
    const C4DVector u(p0, p1), v(p0, p2);
    Normal(u, v);
    // Compares the sine of the angle at p0 with 1e-12, whatever the size; coinciding points fail
    // too.
    if (Length() > 1e-12 * u.Length() * v.Length())
        Normalize();
    else
        x = 1, y = 0, z = 0;
    w = -(p0.x * x + p0.y * y + p0.z * z);
}

void C4DVector::Serialize(CArchiveEx& ar) { SerializeAll(ar, x, y, z, w); }
