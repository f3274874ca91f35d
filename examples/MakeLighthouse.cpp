// Writes the example model, lighthouse.obj with its materials and its texture, into the current folder.

#include <Magick++.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdio>
#include <fstream>
#include <functional>
#include <map>
#include <numbers>
#include <string>
#include <vector>

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

using Vector = std::array<double, 3>;
/// A place for each (u, v) of the unit square. Seen from outside, u runs to the right and v upwards.
using Surface = std::function<Vector(double u, double v)>;

Vector operator+(const Vector& a, const Vector& b) { return {a[0] + b[0], a[1] + b[1], a[2] + b[2]}; }
Vector operator*(const Vector& a, double factor) { return {a[0] * factor, a[1] * factor, a[2] * factor}; }
Vector operator-(const Vector& a, const Vector& b) { return a + b * -1; }
// Gives a at share 0 and b at share 1, without clamping. The operators must stand above this
// template: Vector is a std::array, so the lookup by argument type searches std and would not find
// them here.
template <class T> T Mix(const T& a, const T& b, double share) { return a + (b - a) * share; }

// Rises from 0 to 1 with level ends. With from 1.6, to 3.3 and x 2.45, t is 0.5 and so is the
// result. The two bounds must differ, as their difference is the divisor.
double Smoothstep(double from, double to, double x) {
    const double t = std::clamp((x - from) / (to - from), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}

// The cross product of the slopes along u and v, each taken from two places around the point. It
// points outwards because u runs to the right and v upwards. At the edges, u goes 0.0001 beyond 0
// or 1, so a surface must accept that.
Vector NormalAt(const Surface& surface, double u, double v) {
    constexpr double kStep = 1e-4;
    // At a pole a whole row falls into one point, the slope along u is zero and the normal would
    // have no length to divide by.
    v = std::clamp(v, 2 * kStep, 1 - 2 * kStep); // off the poles
    const Vector a = surface(u + kStep, v) - surface(u - kStep, v), b = surface(u, v + kStep) - surface(u, v - kStep);
    const Vector normal = {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
    return normal * (1 / std::hypot(normal[0], normal[1], normal[2]));
}

/// Writes surfaces as triangles. Those of one object share their points where they meet, each with its own normals.
class CModelWriter {
public:
    explicit CModelWriter(const std::string& name) : m_out(name + ".obj") { m_out << "mtllib " << name << ".mtl\n"; }

    // Forgetting the points keeps objects from sharing them. The count runs on, because OBJ
    // numbers points through the whole file; normals and texture places stay shared.
    void BeginObject(const char* name) {
        m_out << "o " << name << '\n';
        m_points.known.clear();
    }
    void UseMaterial(const char* name, bool textured = false) {
        m_out << "usemtl " << name << '\n';
        m_textured = textured;
    }
    // Splits the unit square into columns times rows cells of two triangles each, so 128 by 18
    // gives 4608. The corners go against the clock as seen from outside. Making a corner may write
    // its value lines, which thus precede the face that uses them.
    void Add(const Surface& surface, int columns, int rows) {
        for (int row = 0; row < rows; row++)
            for (int column = 0; column < columns; column++) {
                const auto at = [&](int right, int up) {
                    return MakeCorner(surface, double(column + right) / columns, double(row + up) / rows);
                };
                const Corner a = at(0, 0), b = at(1, 0), c = at(1, 1), d = at(0, 1);
                AddTriangle(a, b, c);
                AddTriangle(a, c, d);
            }
    }

private:
    struct Corner {
        int point;
        std::string text;
    };
    /// The values of one kind, each written once.
    struct Values {
        const char* keyword;
        int size, decimals;
        int count = 0;
        std::map<std::string, int> known = {};
    };

    // Returns the number of a value, writing it first if it is new. The rounded line itself is the
    // key, so places that differ by calculation noise become one point; this closes the seam
    // between u = 0 and u = 1 and joins neighbouring surfaces.
    int IndexOf(Values& values, const Vector& value) {
        const double scale = std::pow(10, values.decimals);
        std::string line = values.keyword;
        for (int i = 0; i < values.size; i++) {
            char number[32];
            // Adding 0.4999 sends an exact half down: 0.00005 with four decimals gives 0.9999 and
            // thus 0. Noise around such a half then does not split a point in two.
            std::snprintf(number, sizeof number, " %g", std::floor(value[i] * scale + 0.4999) / scale + 0.0);
            line += number;
        }
        // Numbers start at 1, as OBJ counts. For a known line, try_emplace changes nothing and the
        // count stays.
        const auto [entry, isNew] = values.known.try_emplace(line, values.count + 1);
        if (isNew) {
            values.count++;
            m_out << line << '\n';
        }
        return entry->second;
    }
    Corner MakeCorner(const Surface& surface, double u, double v) {
        const int point = IndexOf(m_points, surface(u, v));
        const int normal = IndexOf(m_normals, NormalAt(surface, u, v));
        // Without a texture the middle stays empty, as in "12//7"; with one it reads "12/5/7".
        const std::string texture = m_textured ? std::to_string(IndexOf(m_texture, {u, v})) : "";
        return {point, std::to_string(point) + '/' + texture + '/' + std::to_string(normal)};
    }
    void AddTriangle(const Corner& a, const Corner& b, const Corner& c) {
        // Equal numbers mean equal rounded places, so the triangle has no area.
        if (a.point == b.point || b.point == c.point || c.point == a.point) return; // at a pole
        m_out << "f " << a.text << ' ' << b.text << ' ' << c.text << '\n';
    }

    std::ofstream m_out;
    Values m_points{"v", 3, 4}, m_normals{"vn", 3, 3}, m_texture{"vt", 2, 4};
    bool m_textured = false;
};

// The shapes; y is up.

constexpr double kPlateau = 1.0; // the height of the island's flat top
constexpr Vector kTowerFoot = {-0.7, kPlateau, 0};

/// A place in the outline of something turned on a lathe.
struct Ring {
    // The height is measured from the tower's foot, so -0.1 lies below the plateau.
    double radius, height;
};

// u = 0 faces +z and u = 0.25 faces +x. The direction of the outline decides which side is
// outside: rising gives an outer wall, going inwards a face that looks up, going outwards one that
// looks down.
Surface Lathe(const std::function<Ring(double v)>& outline) {
    return [=](double u, double v) {
        const Ring ring = outline(v);
        return kTowerFoot + Vector{ring.radius * std::sin(u * kTurn), ring.height, ring.radius * std::cos(u * kTurn)};
    };
}

void AddIsland(CModelWriter& model) {
    model.BeginObject("island");
    const auto height = [](double x, double z) {
        const double angle = std::atan2(x, z);
        // The angle is multiplied by whole numbers, so the coast closes without a step where atan2
        // jumps from one half-turn to the other.
        const double out = std::hypot(x / 1.25, z) * (1 + 0.08 * std::sin(3 * angle + 1) + 0.05 * std::sin(7 * angle));
        const double crags = 0.16 * std::sin(2.9 * x + 2 * std::sin(1.7 * z)) * std::sin(3.3 * z + std::sin(2.1 * x)) +
                             0.05 * std::sin(7.3 * x + 3 * z) * std::sin(6.1 * z - 2 * x);
        // Flat up to 1.6 and at sea level from 3.3 on, apart from the crags, which start at 1.6
        // and have their full height at 2.1.
        return kPlateau * (1 - Smoothstep(1.6, 3.3, out)) + crags * Smoothstep(1.6, 2.1, out);
    };
    // From the shore, which is an open border, to the middle.
    const auto belt = [=](double outer, double inner) -> Surface {
        return [=](double u, double v) {
            const double radius = Mix(outer, inner, v) * (1 + 0.07 * std::sin(5 * u * kTurn + 2));
            const double x = 1.25 * radius * std::sin(u * kTurn), z = radius * std::cos(u * kTurn);
            return Vector{x, height(x, z), z};
        };
    };
    model.UseMaterial("rock");
    // Rock and grass meet at 1.95 with 128 columns each. Their border points thus round to the
    // same lines and are shared, which leaves no gap.
    model.Add(belt(3.2, 1.95), 128, 18);
    model.UseMaterial("grass");
    model.Add(belt(1.95, 0), 128, 10);
}

void AddTower(CModelWriter& model) {
    constexpr int kAround = 48;
    // Each pair of neighbouring rings becomes a surface of its own, so edges stay sharp: points
    // are shared, normals are not. Four rings give three bands.
    const auto addSteps = [&](const std::vector<Ring>& rings) {
        for (size_t i = 1; i < rings.size(); i++) {
            const Ring a = rings[i - 1], b = rings[i];
            model.Add(Lathe([=](double v) {
                          return Ring{Mix(a.radius, b.radius, v), Mix(a.height, b.height, v)};
                      }),
                      kAround, 2);
        }
    };
    model.BeginObject("tower");
    model.UseMaterial("plaster");
    addSteps({{0, -0.1}, {0.95, -0.1}, {0.95, 0.3}, {0.8, 0.3}});
    model.UseMaterial("stripes", true);
    // The radius shrinks from 0.8 at the foot to 0.45 at the top, 0.5375 half-way. Both ends match
    // the rings of the neighbouring parts; change them together.
    model.Add(Lathe([](double v) { return Ring{0.45 + 0.35 * (1 - v) * (1 - v), Mix(0.3, 3.9, v)}; }), kAround, 32);
    model.UseMaterial("plaster");
    // A quarter turn leads from radius 0.45 at height 3.9 to 0.75 at 4.2, where the gallery
    // begins.
    model.Add(Lathe([](double v) {
                  return Ring{0.75 - 0.3 * std::cos(v * kTurn / 4), 3.9 + 0.3 * std::sin(v * kTurn / 4)};
              }),
              kAround, 6);
    addSteps({{0.75, 4.2}, {0.75, 4.45}, {0.68, 4.45}, {0.68, 4.3}, {0.38, 4.3}});
    model.UseMaterial("light");
    addSteps({{0.38, 4.3}, {0.38, 4.95}});
    model.UseMaterial("roof");
    addSteps({{0.38, 4.95}, {0.52, 4.95}});
    // Ends in a pole: the radius falls from 0.52 to 0 while the height goes from 4.95 to 5.75.
    model.Add(Lathe([](double v) {
                  return Ring{0.52 * std::pow(std::cos(v * kTurn / 4), 2), 4.95 + 0.8 * v + 0.06 * std::sin(v * kTurn)};
              }),
              kAround, 14);
}

void AddCottage(CModelWriter& model) {
    // Corners go against the clock as seen from outside, beginning at the lower left.
    const auto addWall = [&](Vector a, Vector b, Vector c, Vector d) {
        model.Add([=](double u, double v) { return Mix(Mix(a, b, u), Mix(d, c, u), v); }, 6, 6);
    };
    // The corners of a rectangle, against the clock from above.
    const auto level = [](double halfLength, double halfWidth, double height) {
        const Vector middle = {1.15, kPlateau + height, 0.1};
        return std::array{middle + Vector{-halfLength, 0, halfWidth}, middle + Vector{halfLength, 0, halfWidth},
                          middle + Vector{halfLength, 0, -halfWidth}, middle + Vector{-halfLength, 0, -halfWidth}};
    };
    const auto join = [&](const std::array<Vector, 4>& low, const std::array<Vector, 4>& high) {
        // The remainder closes the ring: wall 3 runs from corner 3 back to corner 0.
        for (int i = 0; i < 4; i++) addWall(low[i], low[(i + 1) % 4], high[(i + 1) % 4], high[i]);
    };
    const auto floor = level(0.7, 0.5, -0.1), ceiling = level(0.7, 0.5, 0.7), eaves = level(0.82, 0.62, 0.7);
    model.BeginObject("cottage");
    model.UseMaterial("plaster");
    // The reversed order makes the floor face down.
    addWall(floor[3], floor[2], floor[1], floor[0]);
    join(floor, ceiling);
    model.UseMaterial("roof");
    const auto ridge = level(0.4, 0.06, 1.25);
    // Both rectangles have height 0.7, so this is the underside of the overhanging roof.
    join(ceiling, eaves);
    join(eaves, ridge);
    addWall(ridge[0], ridge[1], ridge[2], ridge[3]);
}

// The names must match those given to UseMaterial. Stripes alone has a picture, and so it alone is
// used with texture places.
void WriteMaterials() {
    std::ofstream("lighthouse.mtl") << "newmtl rock\nKd 0.52 0.49 0.46\n\n"
                                       "newmtl grass\nKd 0.42 0.6 0.3\n\n"
                                       "newmtl plaster\nKd 0.93 0.91 0.86\n\n"
                                       "newmtl stripes\nKd 1 1 1\nmap_Kd lighthouse.png\n\n"
                                       "newmtl light\nKd 1 0.82 0.3\n\n"
                                       "newmtl roof\nKd 0.2 0.42 0.45\n";
}

/// Stripes that wind round the tower and meet again at the seam, and a window on each floor.
void WriteTexture() {
    constexpr int kSize = 512;
    std::vector<uint8_t> pixels;
    for (int y = 0; y < kSize; y++)
        for (int x = 0; x < kSize; x++) {
            // Samples the middle of each pixel. Rows go down while v goes up, so row 0 has v close
            // to 1.
            const double u = (x + 0.5) / kSize, v = 1 - (y + 0.5) / kSize;
            // u counts once, so both edges of the picture agree; v counts three times, for three
            // windings over the height.
            const double red = Smoothstep(-0.04, 0.04, std::sin((u + 3 * v) * kTurn));
            // The windows are centred at v = 1/6, 1/2 and 5/6.
            const bool window = std::abs(u - 0.08) < 0.022 && std::abs(std::fmod(v * 3, 1) - 0.5) < 0.11;
            for (const double value :
                 window ? Vector{40, 55, 75} : Mix(Vector{240, 236, 226}, Vector{200, 52, 46}, red))
                pixels.push_back(static_cast<uint8_t>(value));
        }
    Magick::Image image(kSize, kSize, "RGB", Magick::CharPixel, pixels.data());
    image.defineValue("png", "exclude-chunks", "all"); // no date: the same bytes each time
    image.write("lighthouse.png");
}

}

int main(int, char** arguments) {
    Magick::InitializeMagick(arguments[0]);
    CModelWriter model("lighthouse");
    AddIsland(model);
    AddTower(model);
    AddCottage(model);
    WriteMaterials();
    WriteTexture();
}
