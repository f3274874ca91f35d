/*
 * Writes a scene graph as Maya ASCII text. Where the scene was read from text, the stored original
 * is copied piece by piece, leaving out statements whose connection was cut or whose attribute has
 * changed, and a node's new values follow its last statement. Nodes made since then come after
 * that, and new connections last, so that the nodes they name already stand above them. The output
 * gathers in one string that goes to the file in blocks, so the work has to end with a flush.
 */
#include "platform/core/Numbers.h"
#include "platform/core/SafeFile.h"
#include "platform/core/WriterName.h"
#include "platform/maya/MayaFile.h"

#include <cmath>
#include <filesystem>

namespace {

/// Whatever the text holds, it stays one string.
std::string Quote(std::string_view text) {
    std::string quoted = "\"";
    for (const char c : text) {
        // Other control characters are dropped. The comparison is unsigned so that bytes from 0x80
        // up, the parts of UTF-8 characters, pass unchanged.
        if (c == '"' || c == '\\')
            (quoted += '\\') += c;
        else if (c == '\n' || c == '\r' || c == '\t')
            quoted += c == '\n' ? "\\n" : c == '\r' ? "\\r" : "\\t";
        else if (static_cast<unsigned char>(c) >= ' ')
            quoted += c;
    }
    return quoted + '"';
}

template <class Set> bool HasValues(const Set& set, uint32_t first, uint32_t end) {
    // A negative id marks a corner without a value. The ids are either absent or must reach up to
    // `end`, which is itself not looked at.
    return !set.ids.empty() && std::any_of(&set.ids[first], set.ids.data() + end, [](int id) { return id >= 0; });
}

class CAsciiWriter {
public:
    CAsciiWriter(const CMayaGraph& graph, CFile& file) : m_graph(graph), m_file(file) {}

    /// Numbers get a blank in front of them.
    template <class... Part> void Write(const Part&... parts) {
        (Append(parts), ...);
        // The text goes out once 1,048,576 characters have gathered, which keeps memory use low
        // for large meshes.
        constexpr size_t kBlock = 1 << 20;
        if (m_text.size() >= kBlock) Flush();
    }
    void WriteNode(const CMayaNode& node);
    void WriteChanges(const CMayaNode& node);
    void WriteConnection(const CMayaConnection& connection);
    // No destructor does this: whoever uses the writer must call it after the last `Write`.
    void Flush() {
        m_file.Write(m_text.data(), m_text.size());
        m_text.clear();
    }

private:
    void Append(std::string_view text) { m_text += text; }
    template <class Number>
    requires std::is_arithmetic_v<Number>
    void Append(Number value) {
        // This is why the literals before a number end without a blank, as in "-s", and why
        // indices inside brackets go through `std::to_string` instead.
        m_text += ' ';
        // Infinities and NaN become 0.
        AppendNumber(m_text, std::isfinite(value) ? value : 0);
    }
    template <class Elements, class WriteOne>
    void WriteArray(const std::string& name, std::string_view type, const Elements& elements, const WriteOne& one);
    void WriteMesh(const CMayaMesh& mesh, double unit);
    void WriteFaces(const CMayaMesh& mesh);
    std::string GetPlugName(const CMayaNode& node, std::string plug) const;

    const CMayaGraph& m_graph;
    CFile& m_file;
    std::string m_text;
};

template <class Elements, class WriteOne>
void CAsciiWriter::WriteArray(const std::string& name, std::string_view type, const Elements& elements,
                              const WriteOne& one) {
    constexpr size_t kPerLine = 4;
    // For no elements, `size() - 1` below would wrap round to a huge index.
    if (elements.empty()) return;
    // Five edges give `setAttr -s 5 ".ed[0:4]"`, followed by one line of four elements and one
    // with the last.
    Write("\n\tsetAttr -s", elements.size(), " \".", name, "[0:", std::to_string(elements.size() - 1), "]\"");
    if (!type.empty()) Write(" -type ", Quote(type));
    for (size_t i = 0; i < elements.size(); i++) {
        if (i % kPerLine == 0) Write("\n\t\t");
        one(elements[i]);
    }
    Write(";");
}

// Faces come last because their corners refer by index to the edges written before them.
void CAsciiWriter::WriteMesh(const CMayaMesh& mesh, double unit) {
    const auto numbers = [&](const auto& element) {
        for (const float number : element) Write(number);
    };
    const auto text = [&](const std::string& attribute, const std::string& value) {
        Write("\n\tsetAttr \".", attribute, "\" -type \"string\" ", Quote(value), ";");
    };
    // The sets keep their own indices, which may have gaps, since the faces name them by the same
    // index.
    for (const auto& [index, set] : mesh.uvSets) {
        text(MayaElement("uvst", index) + ".uvsn", set.name);
        WriteArray(MayaElement("uvst", index) + ".uvsp", "float2", set.values, numbers);
    }
    for (const auto& [index, set] : mesh.colorSets) {
        text(MayaElement("clst", index) + ".clsn", set.name);
        WriteArray(MayaElement("clst", index) + ".clsp", "", set.values, numbers);
    }
    // Points are stored multiplied by the node's length unit, so they are divided by it here: with
    // a unit of 100, a stored 250 is written as 2.5.
    WriteArray("vt", "", mesh.points,
               [&](const MayaFloat3& p) { Write(float(p[0] / unit), float(p[1] / unit), float(p[2] / unit)); });
    WriteArray("ed", "", mesh.edges,
               [&](const CMayaMesh::Edge& edge) { Write(edge.from, edge.to, int(edge.isSmooth)); });
    WriteArray("n", "float3", mesh.normals, numbers);
    if (mesh.GetFaceCount() > 0) WriteFaces(mesh);
}

void CAsciiWriter::WriteFaces(const CMayaMesh& mesh) {
    // `-ch` announces the number of corners over all faces, those of holes included.
    Write("\n\tsetAttr -s", mesh.GetFaceCount(), " -ch", mesh.GetCornerCount(),
          " \".fc[0:", std::to_string(mesh.GetFaceCount() - 1), "]\" -type \"polyFaces\"");
    // Writes the length and then the values, so corners 10 to 14 (without 14) give a 4 and four
    // numbers.
    const auto list = [&](const std::vector<int>& values, uint32_t first, uint32_t end) {
        Write(end - first);
        for (uint32_t corner = first; corner < end; corner++) Write(values[corner]);
    };
    // Holds the first corner of each loop and, at its end, the corner after the last loop. A quad
    // at corner 10 with a triangular hole has 10, 14, 17: an "f" with 4 edges and an "h" with 3.
    // The vector is shared by the faces to save allocations.
    std::vector<uint32_t> loops;
    for (size_t face = 0; face < mesh.GetFaceCount(); face++) {
        mesh.GetLoops(face, loops);
        for (size_t i = 1; i < loops.size(); i++) {
            Write(i == 1 ? "\n\t\tf" : "\n\t\th");
            // An edge run from its end to its start is stored as its complement, so edge 5
            // backwards appears as -6.
            list(mesh.cornerEdges, loops[i - 1], loops[i]);
        }
        // Unlike the edges, the ids of a face and its holes form one list. A set that gives this
        // face no value is left out.
        const auto ids = [&](const char* kind, const auto& sets) {
            for (const auto& [index, set] : sets)
                if (HasValues(set, loops.front(), loops.back()))
                    Write(kind, index), list(set.ids, loops.front(), loops.back());
        };
        ids("\n\t\tmu", mesh.uvSets);
        ids("\n\t\tmc", mesh.colorSets);
    }
    Write(";");
}

// The attribute names begin with a dot and so apply to the current node. This must therefore
// directly follow a statement that makes or works on the same node.
void CAsciiWriter::WriteChanges(const CMayaNode& node) {
    for (const std::string& name : node.changed) {
        // A changed name without an attribute has been removed. `CMayaFile::Write` drops its old
        // statement, and nothing takes its place.
        const CMayaAttribute* attribute = node.Find(name);
        if (!attribute) continue;
        Write("\n\tsetAttr ", Quote('.' + name));
        if (!attribute->type.empty()) Write(" -type ", Quote(attribute->type));
        if (attribute->type == "string") Write(" ", Quote(attribute->text));
        // The count comes first, then the ranges: 3 to 3 is written as "f[3]", 3 to 7 as "f[3:7]".
        if (attribute->type == "componentList") Write(attribute->faces.size());
        for (const auto& [first, last] : attribute->faces)
            Write(" \"f[", std::to_string(first), last == first ? "" : ':' + std::to_string(last), "]\"");
        for (const CMayaAttribute::Run& run : attribute->runs)
            for (const double number : run.numbers) Write(float(number));
        Write(";");
    }
    // Without a new mesh, the statements copied from the original still describe the shape.
    if (node.hasNewMesh) WriteMesh(*node.mesh, node.lengthUnit);
}

void CAsciiWriter::WriteNode(const CMayaNode& node) {
    Write("\ncreateNode ", node.type, " -n ", Quote(node.name));
    // A parent that has no parent itself stands for the world: the node is then written without
    // `-p`, at the top level.
    if (!node.parents.empty() && !node.parents[0]->parents.empty())
        Write(" -p ", Quote(m_graph.GetUniqueName(*node.parents[0])));
    Write(";");
    WriteChanges(node);
}

// Turns "iog[0].og[1]" into "iog.og[1]"; the three characters erased are the index. `plug` is a
// copy, so the connection itself stays as it is.
std::string CAsciiWriter::GetPlugName(const CMayaNode& node, std::string plug) const {
    if (plug.starts_with("iog[0]")) plug.erase(3, 3); // the node's name stands for its first instance
    return Quote(m_graph.GetUniqueName(node) + '.' + plug);
}

void CAsciiWriter::WriteConnection(const CMayaConnection& connection) {
    const std::string& in = connection.targetPlug;
    // For an appended connection the last index is cut off, "dsm[4]" becoming "dsm", and `-na`
    // makes Maya choose the next free element when it loads the file.
    Write("\nconnectAttr ", GetPlugName(*connection.source, connection.sourcePlug), " ",
          GetPlugName(*connection.target, connection.isAppended ? in.substr(0, in.rfind('[')) : in),
          connection.isAppended ? " -na;" : ";");
}

}

void CMayaFile::Save(const CString& path) const {
    CSafeFile file(path);
    Write(file, std::filesystem::path(ToUtf8(path)).filename());
    // Reached only if `Write` has not thrown, so an unfinished text is not committed.
    file.Commit();
}

void CMayaFile::Write(CFile& file, const std::string& name) const {
    // Both checks come before any output. The text of a binary file is not kept, so without the
    // first one such a scene would pass for a new one below.
    if (m_isBinary) throw CMayaError(CMayaError::binary);
    if (graph.losses.contains(MayaLoss::cutShort)) throw CMayaError(CMayaError::damaged);
    CAsciiWriter out(graph, file);
    const std::string title = Quote(name);
    // No text means that the scene was not read from a file, so it needs a header. Its first six
    // characters are those by which `LoadReference` knows a text scene.
    if (m_text.empty())
        out.Write("//Maya ASCII 2011 scene\n//Name: ", title,
                  "\n//Codeset: UTF-8\n//Created by " WRITER_NAME "\nrequires maya \"2011\";\n",
                  "currentUnit -l centimeter -a degree -t film;");

    // Later statements overwrite earlier ones, which leaves the last for each node. Statements
    // without a node share the null key, which is not looked up below.
    std::unordered_map<const CMayaNode*, const Statement*> lastOfNode;
    for (const Statement& statement : m_statements) lastOfNode[statement.node] = &statement;
    size_t position = 0;
    for (const Statement& statement : m_statements) {
        const bool isOutdated = (statement.connection && statement.connection->isCut) ||
                                (statement.node && statement.node->changed.contains(statement.attribute));
        // The piece copied also holds the blanks and comments before the statement; they go when
        // it goes.
        if (!isOutdated) out.Write(std::string_view(m_text).substr(position, statement.end - position));
        // Done even if this last statement was itself dropped, as the new values still need their
        // place.
        if (statement.node && lastOfNode[statement.node] == &statement) out.WriteChanges(*statement.node);
        position = statement.end;
    }

    // Nodes read from this file are in the copied text, and those of references belong to other
    // files.
    for (const CMayaNode& node : graph.GetNodes())
        if (node.origin == CMayaNode::made) out.WriteNode(node);
    for (const CMayaConnection& connection : graph.GetConnections())
        if (!connection.isFromFile && !connection.isCut) out.WriteConnection(connection);
    // For a text that was read, this is what follows the last statement.
    out.Write(m_text.empty() ? "\n// End of " + title + '\n' : m_text.substr(position));
    out.Flush();
}
