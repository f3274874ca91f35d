#pragma once

#include <cmath>
#include <type_traits>

class CArchiveEx;
template <class T> class C4x4TMatrix;

/// Property bits of mesh points and channel values.
enum _POINT_PROPERTIES : unsigned {
    POINT_SELECTED = 0x1,                 // by whoever shows the mesh
    POINT_REMOVED = 0x2,                  // used by no valid face; goes at the next clean-up
    POINT_UNSET = 0x4,                    // a channel value that was never given
    POINT_GENERATED = 0x8,                // a normal computed from the faces
    POINT_BORDER = 0x10,                  // end of an edge with exactly one face
    POINT_SHARED_EDGE = 0x20,             // end of an edge with two or more faces
    POINT_NEAR_BORDER = 0x40,             // joined by an edge to a border point
    POINT_3D_CORNER = 0x100,              // the faces around the point bend sharply
    POINT_2D_CORNER = 0x200,              // the open border turns sharply here
    POINT_UV_SEAM = 0x1000,               // corners use different texture coordinates
    POINT_VC_BOUNDARY = 0x2000,           // corners use different colours
    POINT_NORMAL_BREAK = 0x4000,          // corners use different normals
    POINT_SMOOTH_SPLIT = 0x8000,          // the faces form several smoothing groups
    POINT_UV_SEAM_MULTIPLE = 0x10000,     // three or more texture coordinates meet
    POINT_SHARE_COPLANAR_FACES = 0x20000, // all faces around the point lie in one plane
    POINT_SHARE_SEVERAL_MATERIALS = 0x40000,
};

/// What every point and channel value starts with. Points are plain values: a point list stores them side by side and
/// writes them to streams as they are.
struct CPt {
    unsigned flags = 0;

    unsigned GetFlags() const { return flags; }
    void SetFlags(unsigned all) { flags = all; }
    void SetFlags(unsigned bits, bool on) { flags = on ? flags | bits : flags & ~bits; }
    void SetFlag(_POINT_PROPERTIES bits, bool on) { SetFlags(bits, on); }
    bool IsFlagSet(_POINT_PROPERTIES all) const { return (flags & all) == unsigned(all); }
    bool IsOneFlagSet(unsigned any) const { return (flags & any) != 0; }
    void Serialize(CArchiveEx& ar);
};

/// A value of any kind with up to four components: 3 for positions, 2 for 2D points, 4 for colours.
struct C4DPoint {
    int count = 0;
    double v[4] = {};

    C4DPoint() = default;
    explicit C4DPoint(int n) : count(n) {}
    void Init(int n) { *this = C4DPoint(n); }

    C4DPoint& operator+=(const C4DPoint& p) {
        return Apply(p, [](double a, double b) { return a + b; });
    }
    C4DPoint& operator-=(const C4DPoint& p) {
        return Apply(p, [](double a, double b) { return a - b; });
    }
    C4DPoint& operator*=(const C4DPoint& p) {
        return Apply(p, [](double a, double b) { return a * b; });
    }
    C4DPoint& operator/=(const C4DPoint& p) {
        return Apply(p, [](double a, double b) { return a / b; });
    }
    C4DPoint& operator/=(double s) {
        for (int i = 0; i < count; i++) v[i] /= s;
        return *this;
    }
    friend C4DPoint operator+(C4DPoint a, const C4DPoint& b) { return a += b; }
    friend C4DPoint operator-(C4DPoint a, const C4DPoint& b) { return a -= b; }
    friend C4DPoint operator*(C4DPoint a, const C4DPoint& b) { return a *= b; }
    friend C4DPoint operator/(C4DPoint a, const C4DPoint& b) { return a /= b; }
    friend C4DPoint operator/(C4DPoint a, double s) { return a /= s; }

private:
    template <class Operation> C4DPoint& Apply(const C4DPoint& p, Operation operation) {
        for (int i = 0; i < count; i++) v[i] = operation(v[i], p.v[i]);
        return *this;
    }
};

/// A position or a direction in space. Sums and differences are taken in T, everything else in double and rounded to T
/// when stored. Results of operators have no flags; == compares the coordinates alone.
template <class T> struct C3DTPoint : CPt {
    T x = 0, y = 0, z = 0;

    C3DTPoint() = default;
    template <class A, class B, class C>
    requires(std::is_arithmetic_v<A>&& std::is_arithmetic_v<B>&& std::is_arithmetic_v<C>) C3DTPoint(A ax, B ay, C az)
        : x(T(ax)), y(T(ay)), z(T(az)) {}
    /// The point moved by the matrix, translation included.
    C3DTPoint(const C3DTPoint& p, const C4x4TMatrix<float>& m) : C3DTPoint(p) {
        flags = 0;
        MatrixTransform(m);
    }
    template <class U>
    requires(!std::is_same_v<T, U>) explicit C3DTPoint(const C3DTPoint<U>& p) : x(T(p.x)), y(T(p.y)), z(T(p.z)) {}

    T& operator[](int axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    T operator[](int axis) const { return axis == 0 ? x : axis == 1 ? y : z; }

    C3DTPoint& operator+=(const C3DTPoint& p) { return Set(x + p.x, y + p.y, z + p.z); }
    C3DTPoint& operator-=(const C3DTPoint& p) { return Set(x - p.x, y - p.y, z - p.z); }
    C3DTPoint& operator*=(double s) { return Set(x * s, y * s, z * s); }
    C3DTPoint& operator/=(double s) { return Set(x / s, y / s, z / s); }
    friend C3DTPoint operator+(const C3DTPoint& a, const C3DTPoint& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend C3DTPoint operator-(const C3DTPoint& a, const C3DTPoint& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend C3DTPoint operator-(const C3DTPoint& a) { return {-a.x, -a.y, -a.z}; }
    friend C3DTPoint operator*(const C3DTPoint& a, double s) { return {a.x * s, a.y * s, a.z * s}; }
    friend C3DTPoint operator/(const C3DTPoint& a, double s) { return {a.x / s, a.y / s, a.z / s}; }
    friend bool operator==(const C3DTPoint& a, const C3DTPoint& b) { return a.x == b.x && a.y == b.y && a.z == b.z; }

    double LengthSquared() const { return Dot(*this, *this); }
    double Length() const { return std::sqrt(LengthSquared()); }
    /// Makes the length 1; vectors not longer than 1e-15 stay as they are.
    void Normalize() {
        if (const double length = Length(); length > 1e-15) *this /= length;
    }
    bool IsUnit() const { return std::abs(LengthSquared() - 1) < 0.005; }
    C3DTPoint Reciprocal() const { return {1.0 / x, 1.0 / y, 1.0 / z}; }

    /// x' = m00 x + m01 y + m02 z + m03 and so on; the flags stay.
    void MatrixTransform(const C4x4TMatrix<float>& m);
    /// Exchanges two coordinates, then negates one, by an axis-swap code (see GetXYZSwap); false for an invalid code.
    bool SwapCoordinates(unsigned code);

    void To4DPoint(C4DPoint& p) const {
        p.Init(3);
        p.v[0] = x, p.v[1] = y, p.v[2] = z;
    }
    /// Takes the coordinates; the flags stay.
    C3DTPoint& operator=(const C4DPoint& p) { return Set(p.v[0], p.v[1], p.v[2]); }
    void Serialize(CArchiveEx& ar);

private:
    template <class U> C3DTPoint& Set(U ax, U ay, U az) {
        x = T(ax), y = T(ay), z = T(az);
        return *this;
    }
};

/// A direction: normals, axes, scales. The same value as a position.
template <class T> using C3DTVector = C3DTPoint<T>;

template <class T> double Dot(const C3DTPoint<T>& a, const C3DTPoint<T>& b) {
    return double(a.x) * b.x + double(a.y) * b.y + double(a.z) * b.z;
}
template <class T> C3DTPoint<T> Cross(const C3DTPoint<T>& a, const C3DTPoint<T>& b) {
    return {double(a.y) * b.z - double(a.z) * b.y, double(a.z) * b.x - double(a.x) * b.z,
            double(a.x) * b.y - double(a.y) * b.x};
}
template <class T> double Distance(const C3DTPoint<T>& a, const C3DTPoint<T>& b) { return (a - b).Length(); }

template <class T> struct C2DTPoint : CPt {
    T x = 0, y = 0;

    C2DTPoint() = default;
    C2DTPoint(double ax, double ay) : x(T(ax)), y(T(ay)) {}
    friend bool operator==(const C2DTPoint& a, const C2DTPoint& b) { return a.x == b.x && a.y == b.y; }

    void To4DPoint(C4DPoint& p) const {
        p.Init(2);
        p.v[0] = x, p.v[1] = y;
    }
    C2DTPoint& operator=(const C4DPoint& p) {
        x = T(p.v[0]), y = T(p.v[1]);
        return *this;
    }
    void Serialize(CArchiveEx& ar);
};

/// A plane (unit normal x, y, z and offset w, so that n.p + w = 0 on it) or a homogeneous vector (w = 1).
struct C4DVector {
    double x = 0, y = 0, z = 0, w = 0;

    C4DVector() = default;
    C4DVector(double ax, double ay, double az) : x(ax), y(ay), z(az), w(1) {}
    C4DVector(const C3DTPoint<float>& a, const C3DTPoint<float>& b) { InitFromPoints(a, b); }
    void InitFromPoint(const C3DTPoint<float>& p) { *this = C4DVector(p.x, p.y, p.z); }
    void InitFromPoints(const C3DTPoint<float>& a, const C3DTPoint<float>& b) { InitFromPoint(b - a); }

    double operator*(const C4DVector& v) const { return x * v.x + y * v.y + z * v.z + w * v.w; }
    double Length() const { return std::sqrt(x * x + y * y + z * z); }
    void Normalize();
    /// x, y, z become the cross product a x b; w stays.
    void Normal(const C4DVector& a, const C4DVector& b);
    /// The plane through three points; normal (1, 0, 0) when they lie on one line.
    void GetPlaneVector(const C3DTPoint<float>& p0, const C3DTPoint<float>& p1, const C3DTPoint<float>& p2);
    void Serialize(CArchiveEx& ar);
};

inline C3DTPoint<float> operator+(const C3DTPoint<float>& p, const C4DVector& v) {
    return {p.x + v.x, p.y + v.y, p.z + v.z};
}

static_assert(sizeof(C3DTPoint<float>) == 16 && std::is_trivially_copyable_v<C3DTPoint<float>>);
