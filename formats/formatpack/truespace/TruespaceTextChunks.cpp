/*
 * Reads the text form of the chunks. FindChunk cuts out the next chunk and points m_words at its
 * content, and Read hands it to the method for its type, which takes words until none are left and
 * passes over those it does not know. Groups and shapes go to the maker at once, while materials
 * wait in m_materials for the end chunk, because a later shader chunk may still change their
 * texture. Reading succeeds only if the end chunk is reached.
 */
#include "formats/formatpack/truespace/TruespaceSceneMaker.h"
#include "platform/core/Words.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <algorithm>

namespace truespace {
namespace {

// Brackets and commas count as blanks, so "<0,0> <1,0>" reads as the four numbers 0, 0, 1, 0.
constexpr bool IsBetweenWords(char c) { return IsAsciiSpace(c) || c == ',' || c == '<' || c == '>'; }

/// Chunks as lines of words:
///     PolH V0.06 Id 17 Parent 0 Size 00092450
///     Name Box,1
///     Transform
///     1 0 0 0
///     ...
///     Faces 1368
///     Face verts 3 flags 0 mat 1
///     <0,0> <1,0> <2,0>
class CTextReader {
public:
    CTextReader(std::string_view file, CSceneMaker& maker) : m_text(file.substr(kHeaderSize)), m_maker(maker) {}

    bool Read();

private:
    using Words = CWordReader<IsBetweenWords>;

    bool FindChunk(Chunk& chunk);
    std::string_view NextWord() { return m_words.NextWord(); }
    std::string_view RestOfLine();
    template <class Number> Number ReadNumber() {
        Number value = 0;
        m_words.ReadNumber(value);
        return value;
    }
    float ReadFloat() { return ReadNumber<float>(); }
    int ReadInt() { return ToInt(ReadNumber<double>()); } // ids have more digits than a float
    /// A number of things that take two characters each at least.
    int ReadCount() {
        // Keeps a wrong count from reserving memory for things the chunk cannot hold: with 100
        // characters left, 1000000 becomes 50. Negative counts become 0.
        return static_cast<int>(std::clamp<int64_t>(ReadInt(), 0, int64_t(m_words.GetLengthLeft()) / 2));
    }

    void ReadPlaceWord(std::string_view word, Place& place);
    Place ReadPlace();
    Shape ReadShape();
    Looks ReadLooks();
    /// Newer files name the texture only in this chunk below the material.
    void ReadShaders(Looks& looks);

    std::string_view m_text;
    // FindChunk starts its next search here.
    size_t m_end = 0; // of the chunk
    Words m_words;    // of the chunk
    CSceneMaker& m_maker;
    std::vector<std::pair<Chunk, Looks>> m_materials;
};

// False also when the thread is cancelled or no further chunk is found; the waiting materials are
// then not handed over.
bool CTextReader::Read() {
    Chunk chunk;
    while (!ShouldCancelThread() && FindChunk(chunk)) {
        if (chunk.type == "END ") {
            for (const auto& [material, looks] : m_materials) m_maker.AddMaterial(material, looks);
            return true;
        }
        // Applies just to the material read last. The chunk still goes on to PassOver below, which
        // notes shaders as left out, since only the texture is taken from them.
        if (chunk.type == "SHBX" && !m_materials.empty() && m_materials.back().first.id == chunk.parent)
            ReadShaders(m_materials.back().second);
        if (chunk.type == "GROU")
            m_maker.AddGroup(chunk, ReadPlace());
        else if (chunk.type == "POLH")
            m_maker.AddShape(chunk, ReadShape());
        else if (chunk.type == "MAT1")
            m_materials.emplace_back(chunk, ReadLooks());
        else if (chunk.type == "SCEN")
            m_maker.AddScene(chunk);
        else
            m_maker.PassOver(chunk);
    }
    return false;
}

/// The sizes in the file are of no use once somebody has changed its line ends, so chunks end where the next begins.
bool CTextReader::FindChunk(Chunk& chunk) {
    // A header has a type of four characters, then " V", and " Parent " on the same line within 80
    // characters. Callers make sure that more than six characters are left, as substr(4, 2) would
    // throw on fewer than four.
    const auto isHeader = [this](size_t line) {
        const std::string_view text = m_text.substr(line, 80);
        return text.substr(4, 2) == " V" && text.substr(0, text.find('\n')).find(" Parent ") != text.npos;
    };
    // Goes from line start to line start. The search result is limited to the length of the text,
    // so that a last line without a line end also stops the loop.
    const auto findHeader = [&](size_t line) {
        while (line + 6 < m_text.size() && !isHeader(line)) line = std::min(m_text.find('\n', line), m_text.size()) + 1;
        return std::min(line, m_text.size());
    };
    const size_t start = findHeader(m_end);
    if (start + 6 >= m_text.size()) return false;
    // Starts on the line after the header, as it would otherwise find the same header again.
    m_end = findHeader(std::min(m_text.find('\n', start), m_text.size() - 1) + 1);
    chunk.type = m_text.substr(start, 4);
    // Read and PassOver compare with capitals, so "PolH" from the file has to become "POLH".
    chunk.type.MakeUpper();
    m_words = Words(m_text.substr(start + 5, m_end - start - 5));
    NextWord(); // version
    NextWord(); // "Id"
    chunk.id = ReadInt();
    NextWord(); // "Parent"
    chunk.parent = ReadInt();
    // Drops the size, so that the words of the content start on the next line.
    RestOfLine();
    return true;
}

// A line of blanks gives an empty view: the npos of the search is limited to the length.
std::string_view CTextReader::RestOfLine() {
    const std::string_view line = m_words.RestOfLine();
    return line.substr(std::min(line.find_first_not_of(' '), line.size()));
}

void CTextReader::ReadPlaceWord(std::string_view word, Place& place) {
    if (word == "Name") {
        const std::string_view name = RestOfLine();
        // Cuts at the last comma, so "Box,1" gives "Box" and "Box, small,1" keeps its first comma.
        // Without a comma the whole line is the name.
        place.name = name.substr(0, name.rfind(',')); // a number follows
    } else if (word == "Transform") {
        for (auto& row : place.matrix.m)
            for (float& value : row) value = ReadFloat();
    }
}

Place CTextReader::ReadPlace() {
    Place place;
    for (std::string_view word; !(word = NextWord()).empty();) ReadPlaceWord(word, place);
    return place;
}

// Points and texture coordinates have to come before the faces in the chunk, because AddCorner
// checks each index against what has been read so far and replaces one out of range with 0.
Shape CTextReader::ReadShape() {
    Shape shape;
    for (std::string_view word; !(word = NextWord()).empty();) {
        ReadPlaceWord(word, shape.place);
        if (word == "World") {
            NextWord();
            shape.points.resize(static_cast<size_t>(ReadCount()));
            for (C3DTPoint<float>& point : shape.points)
                for (float* value : {&point.x, &point.y, &point.z}) *value = ReadFloat();
        } else if (word == "Texture") {
            NextWord();
            shape.textures.resize(static_cast<size_t>(ReadCount()));
            for (CUVWPoint& texture : shape.textures) {
                texture.u = ReadFloat();
                texture.v = 1 - ReadFloat();
            }
        } else if (word == "Face") {
            NextWord(); // "verts"
            const int size = ReadCount();
            NextWord(); // "flags"
            ReadInt();
            NextWord(); // "mat"
            shape.AddFace(static_cast<uint32_t>(size), static_cast<uint32_t>(ReadInt()));
            for (int i = 0; i < size; i++) {
                // Read in a statement of its own, as C++ does not fix the order in which arguments
                // are evaluated, and the point comes before the texture coordinate.
                const int point = ReadInt();
                shape.AddCorner(point, ReadInt());
            }
        }
    }
    return shape;
}

Looks CTextReader::ReadLooks() {
    Looks looks;
    for (std::string_view word; !(word = NextWord()).empty();) {
        if (word == "mat#") {
            looks.number = ReadInt();
        } else if (word == "facet:") {
            // "auto32" gives the facet 'a' and 32 degrees: the first letter is the kind, and the
            // number starts at the first digit.
            const std::string_view facet = NextWord(); // "auto32"
            const size_t digits = std::min(facet.find_first_of("0123456789"), facet.size());
            looks.facet = facet.empty() ? '\0' : facet[0];
            ParseLeadingNumber(facet.substr(digits), looks.degrees);
        } else if (word == "rgb") {
            for (float* value : {&looks.red, &looks.green, &looks.blue}) *value = ReadFloat();
        } else if (word == "alpha") {
            looks.opacity = ReadFloat();
        } else if (word == "ka") {
            looks.ambient = ReadFloat();
        } else if (word == "ks") {
            looks.specular = ReadFloat();
        } else if (word == "exp") {
            looks.shininess = ReadFloat();
        } else if (word == "texture:") {
            // Takes the whole line, as a file name may contain blanks or commas, which would split
            // it into words.
            looks.texture = RestOfLine();
        } else if (word == "offset") {
            for (float* value : {&looks.offset.x, &looks.offset.y}) *value = ReadFloat();
        } else if (word == "repeats") {
            for (float* value : {&looks.repeats.x, &looks.repeats.y}) *value = ReadFloat();
        } else if (word == "bump:") {
            break; // has its own offset
        }
    }
    return looks;
}

// A chunk can describe several shaders; "class:" starts one, and what follows counts only while
// that class is "color".
void CTextReader::ReadShaders(Looks& looks) {
    bool isColor = false;
    for (std::string_view word; !(word = NextWord()).empty();) {
        if (word == "class:") isColor = NextWord() == "color";
        if (!isColor) continue;
        if (word == "file") { // name: string "wood.jpg"
            const std::string_view line = RestOfLine();
            // Without a quote the name comes out empty, and the texture from the material's own
            // chunk stays. This holds for an empty line too, where the unsigned arithmetic wraps
            // round to 0.
            const size_t quote = std::min(line.find('"'), line.size() - 1);
            const std::string_view name = line.substr(quote + 1, line.rfind('"') - quote - 1);
            if (!name.empty()) looks.texture = name;
        } else if (word == "S" || word == "T") { // repeat: float 1
            const std::string_view kind = NextWord();
            // Passes over the type, so "S repeat: float 1" sets repeats[0] to 1; T sets index 1.
            NextWord();
            const int axis = word == "T";
            if (kind == "repeat:") looks.repeats[axis] = ReadFloat();
            if (kind == "offset:") looks.offset[axis] = ReadFloat();
        }
    }
}

}

bool ReadTextChunks(std::string_view file, CSceneMaker& maker) { return CTextReader(file, maker).Read(); }

}
