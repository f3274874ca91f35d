/*
 * Decodes normals, colours and texture coordinates that are stored as one flat run of 32-bit
 * words, the same number for each point. Both readers first turn the block's description into
 * offsets and a stride, then read all words and compare their number with the points, and only
 * then change the mesh. The points must therefore be read before these blocks, and the corners too
 * if normals are to be used.
 */
#include "platform/xfile/XVertexData.h"

#include "platform/blocks/BlockReader.h"

#include <bit>

namespace {

/// Where a value lies among the words of one point.
struct Field {
    size_t offset, width;
};

class CVertexWords {
public:
    // Takes the count and all the words from the reader at once, so the block's data is consumed
    // even if it turns out not to fit.
    CVertexWords(CBlockReader& in, size_t points, size_t stride)
        : m_words(in.Count()), m_points(points), m_stride(stride) {
        for (uint32_t& word : m_words) word = in.Word();
    }

    // The stride is in words: 8 points with a stride of 6 need exactly 48.
    bool Fits() const { return m_words.size() == m_points * m_stride; }

    XTextureSet GetTextureSet(Field field) const {
        XTextureSet set{field.width, std::vector<XVector>(m_points)};
        // Of four floats only the first two are kept. Values that are not kept stay 0, while the
        // set still records the full width.
        const size_t kept = field.width == 4 ? 2 : field.width;
        for (size_t point = 0; point < m_points; point++)
            for (size_t i = 0; i < kept; i++) set.values[point][i] = GetFloat(point, field.offset + i);
        return set;
    }

    /// Those of faces count more.
    void SetNormals(Field field, XMesh& mesh) const {
        // Normals that the mesh already has are left alone.
        if (!mesh.normalCorners.empty()) return;
        // A normal is three floats, just like a texture set of width 3. With one normal for each
        // point, the corners serve as normal indices unchanged.
        mesh.normals = GetTextureSet(field).values;
        mesh.normalCorners = mesh.corners;
    }

    /// A colour of one word has alpha, red, green and blue from the top byte down.
    std::vector<XColor> GetColors(Field field) const {
        // Starting from 1 leaves alpha opaque when the field has only three floats.
        std::vector<XColor> colors(m_points, {1, 1, 1, 1});
        for (size_t point = 0; point < m_points; point++) {
            const uint32_t word = m_words[point * m_stride + field.offset];
            // The word 0x80FF0000 gives red 1, green 0, blue 0 and alpha 128 / 255, about 0.5.
            const auto part = [word](int shift) { return static_cast<float>(word >> shift & 0xFF) / 255; };
            if (field.width == 1)
                colors[point] = {part(16), part(8), part(0), part(24)};
            else
                for (size_t i = 0; i < field.width; i++) colors[point][i] = GetFloat(point, field.offset + i);
        }
        return colors;
    }

private:
    float GetFloat(size_t point, size_t offset) const {
        return std::bit_cast<float>(m_words[point * m_stride + offset]);
    }

    std::vector<uint32_t> m_words;
    size_t m_points, m_stride;
};

}

bool ReadFvfData(CBlockReader& in, XMesh& mesh, std::vector<XTextureSet>& furtherSets) {
    constexpr uint32_t kNormal = 0x10, kPointSize = 0x20, kDiffuse = 0x40, kSpecular = 0x80;
    // Indexed by the two-bit code of a set: code 0 means two floats, 1 three, 2 four and 3 one.
    constexpr size_t kWidths[] = {2, 3, 4, 1};
    const uint32_t format = in.Word(); // its position bits bring no position

    // Words lie in the order normal, point size, diffuse, specular, texture sets. Format 0x152 has
    // a normal at 0, diffuse at 3 and one set of two floats at 4, so its stride is 6.
    size_t stride = (format & kNormal ? 3 : 0) + (format & kPointSize ? 1 : 0);
    const Field diffuse{stride, 1};
    stride += static_cast<size_t>(std::popcount(format & (kDiffuse | kSpecular)));
    // The field can say up to 15, but the codes from bit 16 upwards have room for just eight sets;
    // the limit also keeps the shift below 32.
    std::vector<Field> sets(std::min<size_t>(format >> 8 & 0xF, XMesh::kMostTextureSets));
    for (size_t i = 0; i < sets.size(); i++) {
        sets[i] = {stride, kWidths[format >> (16 + 2 * i) & 3]};
        stride += sets[i].width;
    }
    // Point size and specular are not kept, so with nothing else present the words are left
    // unread.
    if (sets.empty() && !(format & (kNormal | kDiffuse))) return true;

    const CVertexWords words(in, mesh.points.size(), stride);
    if (!words.Fits()) return false;
    if (format & kNormal) words.SetNormals({0, 3}, mesh);
    if (format & kDiffuse) mesh.colors = words.GetColors(diffuse);
    for (const Field& field : sets) furtherSets.push_back(words.GetTextureSet(field));
    return true;
}

bool ReadDeclData(CBlockReader& in, XMesh& mesh) {
    // Words taken by each element type, indexed by the type. A type beyond the table counts as 0
    // words, and Fits then decides whether the data still adds up.
    constexpr size_t kWordsOfType[] = {1, 2, 3, 4, 1, 1, 1, 1, 1, 1, 2, 1, 2, 1, 1, 1, 2};
    std::vector<std::pair<size_t, Field>> sets;
    std::optional<Field> color, normal;
    size_t stride = 0;
    for (uint32_t left = in.Count(4); left > 0; left--) {
        const uint32_t type = in.Word();
        in.Word(); // method
        // Declarators are evaluated from left to right, so usage is read before index.
        const uint32_t usage = in.Word(), index = in.Word();
        const Field field{stride, type < std::size(kWordsOfType) ? kWordsOfType[type] : 0};
        // Grows for elements that are not used as well, or the offsets of those behind them would
        // be wrong.
        stride += field.width;
        if (usage == X_TEXTURE_SET && type <= X_FLOAT4 && index < XMesh::kMostTextureSets)
            sets.emplace_back(index, field);
        if (usage == X_NORMAL && index == 0 && type == X_FLOAT3) normal = field;
        // Lets through widths 3, 4 and 1. GetColors takes width 1 for a packed colour, so a single
        // float must not get here.
        if (usage == X_COLOR && index == 0 && type >= X_FLOAT3 && type <= X_PACKED_COLOR) color = field;
    }
    if (sets.empty() && !color && !normal) return true;

    const CVertexWords words(in, mesh.points.size(), stride);
    if (!words.Fits()) return false;
    if (normal) words.SetNormals(*normal, mesh);
    if (color) mesh.colors = words.GetColors(*color);
    for (const auto& [index, field] : sets) {
        // Indices may leave gaps: index 2 with one set present makes three, and set 1 keeps width
        // 0. A set already there under the same index is replaced.
        if (index >= mesh.textureSets.size()) mesh.textureSets.resize(index + 1);
        mesh.textureSets[index] = words.GetTextureSet(field);
    }
    return true;
}
