/*
 * Writes a scene as a text .x file by walking its frames recursively and passing lambdas to the
 * block writer, which fill each nested block. Frames hold an optional mesh and then their
 * children; a mesh holds points, faces and optional blocks for normals, texture coordinates and
 * colours. Faces go out sorted by material rather than in memory order, so the blocks for faces,
 * normals and materials must all use that order. Templates for DeclData precede the frames if a
 * mesh has more than one texture set.
 */
#include "platform/core/Text.h"
#include "platform/xfile/XFile.h"
#include "platform/xfile/XVertexData.h"

#include <algorithm>
#include <bit>
#include <iterator>
#include <numeric>

namespace {

/// An array whose elements `add(i)` writes: a comma between them, a semicolon at the end.
void WriteElements(CBlockWriter& out, size_t count, auto add) {
    for (size_t i = 0; i < count; i++) {
        out.BeginLine();
        add(i);
        out.Add(i + 1 < count ? "," : ";");
        out.EndLine();
    }
}

// The count comes first, on a line of its own. A count of 0 gives just "0;", as the loop then
// writes neither an element nor a closing semicolon.
void WriteArray(CBlockWriter& out, size_t count, auto add) {
    out.Line(count, ";");
    WriteElements(out, count, add);
}

void AddMembers(CBlockWriter& out, const auto& values) {
    for (const float value : values) out.Add(value, ";");
}

void WriteMaterial(CBlockWriter& out, const XMaterial& material) {
    const auto writeColor = [&out](const auto& color) {
        // A colour is written as an array of one element: each member ends in a semicolon, and
        // WriteElements adds one more to close the colour.
        WriteElements(out, 1, [&](size_t) { AddMembers(out, color); });
    };
    writeColor(material.diffuse);
    out.Line(material.power, ";");
    writeColor(material.specular);
    writeColor(material.emissive);
    if (material.texture.empty()) return;
    CStringA texture = material.texture;
    // A single backslash in the path becomes two in the quoted text. The work is done on a copy
    // because the material is const.
    texture.Replace("\\", "\\\\");
    out.Block("TextureFilename", [&] { out.Line(CBlockWriter::Quoted{texture}, ";"); });
}

/// The other types that are written are known to every reader.
void WriteDeclTemplates(CBlockWriter& out) {
    out.Block("template VertexElement", [&] {
        out.Line("<f752461c-1e23-48f6-b9f8-8350850f336f>");
        for (const char* member : {"Type", "Method", "Usage", "UsageIndex"}) out.Line("DWORD ", member, ";");
    });
    out.Block("template DeclData", [&] {
        out.Line("<bf22e553-292c-4781-9fea-62bd554bdd93>");
        out.Line("DWORD nElements;");
        out.Line("array VertexElement Elements[nElements];");
        out.Line("DWORD nDWords;");
        out.Line("array DWORD data[nDWords];");
    });
}

// Needs at least two texture sets, or the subtraction gives zero or wraps around; WriteMesh checks
// this before the call. Set 0 is left to MeshTextureCoords.
void WriteFurtherSets(CBlockWriter& out, const XMesh& mesh) {
    const size_t sets = mesh.textureSets.size() - 1;
    // The values follow the member order of the VertexElement template. The first further set
    // gives 1;0;5;1; for two floats, method 0, texture set, index 1.
    WriteArray(out, sets,
               [&](size_t i) { out.Add(uint32_t(X_FLOAT2), ";0;", uint32_t(X_TEXTURE_SET), ";", i + 1, ";"); });
    // The words run point by point, then set by set, then u before v. With two further sets, i = 7
    // has i / 2 = 3, so it is set 1 + 3 % 2 = 2 of point 3 / 2 = 1, and i % 2 = 1 picks v. The
    // data is declared as DWORD, so the bits of each float are written as an integer.
    WriteArray(out, mesh.points.size() * sets * 2, [&](size_t i) {
        out.Add(std::bit_cast<uint32_t>(mesh.textureSets[1 + i / 2 % sets].values[i / 2 / sets][i % 2]));
    });
}

/// With the materials of the faces in full, even if other meshes have them too: not all programs follow references.
void WriteMaterialList(CBlockWriter& out, const XMesh& mesh, const std::vector<XMaterial>& materials) {
    // Sorting gives the same sequence as the faces in WriteMesh. Attributes {5, 2, 5} become
    // sorted {2, 5, 5} and used {2, 5}, so the list holds the indices 0, 1, 1 into the materials
    // written below.
    std::vector<uint32_t> sorted = mesh.attributes, used;
    std::ranges::sort(sorted);
    std::ranges::unique_copy(sorted, std::back_inserter(used));
    out.Line(used.size(), ";");
    WriteArray(out, sorted.size(),
               [&](size_t i) { out.Add(std::ranges::lower_bound(used, sorted[i]) - used.begin()); });
    // Materials follow in the order of `used`, which the indices above count in. Each attribute
    // must be a valid index into `materials`.
    for (const uint32_t i : used) out.Block("Material " + materials[i].name, [&] { WriteMaterial(out, materials[i]); });
}

void WriteMesh(CBlockWriter& out, const XMesh& mesh, const std::vector<XMaterial>& materials) {
    const size_t points = mesh.points.size(), faces = mesh.sizes.size();
    std::vector<size_t> starts(faces), order(faces);
    // Gives the place of each face's first corner: sizes {3, 4, 3} give starts {0, 3, 7}.
    std::exclusive_scan(mesh.sizes.begin(), mesh.sizes.end(), starts.begin(), size_t(0));
    std::iota(order.begin(), order.end(), 0);
    // Sorts face numbers, not the faces, so sizes and corners can still be looked up by the old
    // number. Attributes {1, 0, 1} give the order {1, 0, 2}; faces with the same material keep
    // their sequence.
    std::ranges::stable_sort(order, {}, [&](size_t face) { return mesh.attributes[face]; });

    WriteArray(out, points, [&](size_t i) { AddMembers(out, mesh.points[i]); });
    // Serves both corners and normal corners, which share sizes and starts. A triangle becomes
    // 3;0,1,2; and WriteElements then adds its own separator.
    const auto writeFaces = [&](const std::vector<int>& corners) {
        WriteArray(out, faces, [&](size_t i) {
            const uint32_t size = mesh.sizes[order[i]];
            out.Add(size, ";");
            for (size_t k = 0; k < size; k++) out.Add(corners[starts[order[i]] + k], k + 1 < size ? "," : ";");
        });
    };
    writeFaces(mesh.corners);
    if (!mesh.normalCorners.empty())
        out.Block("MeshNormals", [&] {
            WriteArray(out, mesh.normals.size(), [&](size_t i) { AddMembers(out, mesh.normals[i]); });
            writeFaces(mesh.normalCorners);
        });
    if (!mesh.textureSets.empty())
        out.Block("MeshTextureCoords", [&] {
            const std::vector<XVector>& values = mesh.textureSets[0].values;
            // The third coordinate is dropped. The count is that of the points, so the set must
            // have a value for each one.
            WriteArray(out, points, [&](size_t i) { out.Add(values[i][0], ";", values[i][1], ";"); });
        });
    if (!mesh.colors.empty())
        out.Block("MeshVertexColors", [&] {
            WriteArray(out, points, [&](size_t i) {
                // Colours carry the index of their point. The extra semicolon after the members
                // closes the colour inside the indexed element.
                out.Add(i, ";");
                AddMembers(out, mesh.colors[i]);
                out.Add(";");
            });
        });
    out.Block("MeshMaterialList", [&] { WriteMaterialList(out, mesh, materials); });
    if (mesh.textureSets.size() > 1) out.Block("DeclData", [&] { WriteFurtherSets(out, mesh); });
}

void WriteFrames(CBlockWriter& out, const std::vector<XFrame>& frames, const std::vector<XMaterial>& materials) {
    for (const XFrame& frame : frames)
        out.Block("Frame " + frame.name, [&] {
            if (!frame.mesh.points.empty()) out.Block("Mesh", [&] { WriteMesh(out, frame.mesh, materials); });
            WriteFrames(out, frame.children, materials);
        });
}

// Uses the same limit as WriteMesh, so a DeclData block is not written without its templates.
bool HasFurtherSets(const XFrame& frame) {
    return frame.mesh.textureSets.size() > 1 || std::ranges::any_of(frame.children, HasFurtherSets);
}

}

void SaveXScene(const XScene& scene, const BlockSink& sink) {
    CBlockWriter out(sink, "xof 0303txt 0032");
    if (std::ranges::any_of(scene.frames, HasFurtherSets)) WriteDeclTemplates(out);
    WriteFrames(out, scene.frames, scene.materials);
    out.Finish();
}
