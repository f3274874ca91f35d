/*
 * Joins loose lines into continuous strokes. CStrokes notes for each place which lines end there
 * and whether their number is odd; Draw first starts strokes at the odd places, where one has to
 * begin or end, and then picks up the closed loops that are left. Each line is drawn once.
 */
#include "formats/formatpack/dxf/DxfLines.h"

#include <bit>

namespace dxf {
namespace {

class CStrokes {
public:
    explicit CStrokes(const Lines& lines);
    void Draw();

private:
    using Place = std::array<uint32_t, 3>;
    struct Corner {
        std::vector<size_t> lines{}; // that meet here
        size_t next = 0;             // those before it are drawn
        bool isOdd = false;          // the number of those to be drawn: a stroke must begin or end here
    };

    // Ends meet only if their coordinates are equal bit for bit; there is no tolerance.
    static Place GetPlace(const C3DTPoint<float>& point) {
        const auto getBits = [](float value) { return std::bit_cast<uint32_t>(value + 0.0f); }; // -0 is 0
        return {getBits(point.x), getBits(point.y), getBits(point.z)};
    }
    void DrawFrom(C3DTPoint<float> point);
    Mesh& AddStroke();

    const Lines& m_lines;
    std::map<Place, Corner> m_corners;
    std::vector<bool> m_isDrawn;
};

CStrokes::CStrokes(const Lines& lines) : m_lines(lines), m_isDrawn(lines.ends.size()) {
    for (size_t line = 0; line < lines.ends.size(); line++)
        for (const C3DTPoint<float>& end : lines.ends[line]) {
            Corner& corner = m_corners[GetPlace(end)];
            corner.lines.push_back(line);
            corner.isOdd = !corner.isOdd;
        }
}

// For lines A-B and B-C, A and C are odd, so the first round draws A, B, C in one go. Starting at
// B would take two strokes. In the second round, a start with nothing left to draw adds no stroke.
void CStrokes::Draw() {
    for (const bool closed : {false, true})
        for (const auto& ends : m_lines.ends)
            for (const C3DTPoint<float>& end : ends)
                if (closed || m_corners[GetPlace(end)].isOdd) DrawFrom(end);
}

void CStrokes::DrawFrom(C3DTPoint<float> point) {
    for (Mesh* stroke = nullptr;;) {
        Corner& corner = m_corners[GetPlace(point)];
        while (corner.next < corner.lines.size() && m_isDrawn[corner.lines[corner.next]]) corner.next++;
        if (corner.next == corner.lines.size()) return;
        const size_t line = corner.lines[corner.next];
        m_isDrawn[line] = true;
        corner.isOdd = !corner.isOdd;
        // The stroke is created with its first line, so a call that finds none leaves no empty
        // mesh.
        if (!stroke) (stroke = &AddStroke())->points.push_back(point);
        const auto& [start, end] = m_lines.ends[line];
        // Lines may be walked from either end, so the next point is the one not reached yet.
        point = GetPlace(start) == GetPlace(point) ? end : start;
        stroke->points.push_back(point);
        Corner& reached = m_corners[GetPlace(point)];
        reached.isOdd = !reached.isOdd;
    }
}

Mesh& CStrokes::AddStroke() {
    const Mesh& first = *m_lines.first;
    Mesh& stroke = first.points.empty() ? *m_lines.first : m_lines.block->meshes.emplace_back();
    stroke.name = first.name;
    stroke.look = first.look;
    stroke.look.color = m_lines.color;
    stroke.isHidden = first.isHidden;
    return stroke;
}

}

void DrawStrokes(const Lines& lines) { CStrokes(lines).Draw(); }

}
