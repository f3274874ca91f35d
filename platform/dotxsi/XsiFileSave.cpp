/*
 * Writes a scene as dotXSI text into a sink. SaveXsiScene puts out the blocks from the top down:
 * file information, settings, the material library, then the models with their meshes. The body of
 * a block is a callback run inside CBlockWriter::Block, so the nesting of the text follows the
 * nesting of the calls. Values carry no labels and are told apart by their place, which makes the
 * order of the lines part of the format. Finish comes after the last block.
 */
#include "platform/dotxsi/XsiFile.h"

#include <span>

namespace {

using Quoted = CBlockWriter::Quoted;

// Puts a group of values on one line, each with a comma behind it, the last one too. The span
// takes vectors of three and colours of four alike.
void WriteRow(CBlockWriter& out, std::span<const float> values) {
    out.BeginLine();
    for (const float value : values) out.Add(value, ",");
    out.EndLine();
}

void WriteTexture(CBlockWriter& out, const std::string& file) {
    out.Line(Quoted{file}, ",");
    out.Line("3,");               // mapped by texture coordinates
    out.Line("1,1,");             // size of the picture, which readers find in it
    out.Line("0,0,0,0,");         // cropping
    out.Line("0,");               // u and v are not exchanged
    out.Line("1,1,0,0,");         // repeats, and their alternation
    out.Line("1.0,1.0,0.0,0.0,"); // scale and offset
    out.Line("1.0,0.0,0.0,0.0,0.0,1.0,0.0,0.0,0.0,0.0,1.0,0.0,0.0,0.0,0.0,1.0,"); // projection
    out.Line("3,1.0,");                                                           // blending without a mask
    out.Line("0.0,1.0,0.0,0.0,0.0,0.0,"); // of the shares of ambient, diffuse and so on only the diffuse one
}

// The order is fixed: four floats of diffuse, the decay, three each of specular and emissive, the
// shading model, then ambient. The texture is a nested block and is left out when no file is
// named.
void WriteMaterial(CBlockWriter& out, const XsiMaterial& material) {
    const XsiPlainMaterial& plain = material.plain;
    WriteRow(out, plain.diffuse);
    out.Line(plain.specularDecay, ",");
    WriteRow(out, plain.specular);
    WriteRow(out, XsiVector{}); // emissive
    out.Line("2,");             // Phong shading
    WriteRow(out, plain.ambient);
    if (!plain.texture.empty()) out.Block("SI_Texture2D", [&] { WriteTexture(out, plain.texture); });
}

// The floats are written in rows of `width`, and the count is that of rows: 12 floats of width 3
// give "FLOAT3", a count of 4 and four lines. The floats must fill whole rows, as the last row is
// taken at full width too.
void WriteValues(CBlockWriter& out, std::string_view kind, size_t width, const XsiValues& values) {
    out.Block("XSI_SubComponentAttributeList " + values.name, [&] {
        out.Line(Quoted{kind}, ",");
        out.Line("\"FLOAT", width, "\",");
        out.Line(values.floats.size() / width, ",");
        for (size_t i = 0; i < values.floats.size(); i += width) WriteRow(out, {&values.floats[i], width});
    });
}

// Points and attribute indices are flat arrays with one entry per corner, so each attribute needs
// as many indices as there are points, and the sizes must not add up to more than that.
void WriteFaces(CBlockWriter& out, const XsiFaceList& list) {
    const bool areTriangles = list.kind == XsiFaceList::TRIANGLES;
    out.Line(list.attributes.size(), ",");
    for (const XsiAttribute& attribute : list.attributes) out.Line(Quoted{attribute.name}, ",");
    out.Line(Quoted{list.materialName}, ",");
    // Triangles have a fixed size, so both this total of corners and the size before each face are
    // left out for them.
    if (!areTriangles) out.Line(list.points.size(), ",");
    out.Line(list.sizes.size(), ",");
    // Runs on from face to face and is not reset: with sizes 3 and 4 the first face takes corners
    // 0 to 2, the second 3 to 6.
    size_t corner = 0;
    for (const uint32_t size : list.sizes) {
        out.BeginLine();
        if (!areTriangles) out.Add(size, ",");
        for (const size_t end = corner + size; corner < end; corner++) {
            // Indices are interleaved by corner: the point, then one index for each attribute in
            // the order of the names above.
            out.Add(list.points[corner], ",");
            for (const XsiAttribute& attribute : list.attributes) out.Add(attribute.indices[corner], ",");
        }
        out.EndLine();
    }
}

void WriteMesh(CBlockWriter& out, const std::string& name, const XsiMesh& mesh) {
    const size_t points = mesh.positions.floats.size() / 3;
    // The shape comes first, since the vertex list and the face lists refer to its arrays by name.
    // Without positions it is still written, but neither a POSITION array nor a vertex list is.
    out.Block("XSI_Shape SHP-" + name, [&] {
        out.Line("\"ORDERED\",");
        if (points > 0) WriteValues(out, "POSITION", 3, mesh.positions);
        for (const XsiValues& values : mesh.normals) WriteValues(out, "NORMAL", 3, values);
        for (const XsiValues& values : mesh.colors) WriteValues(out, "COLOR", 4, values);
        for (const XsiValues& values : mesh.textureSets) WriteValues(out, "TEXCOORD", 2, values);
    });
    if (points > 0)
        out.Block("XSI_VertexList", [&] {
            out.Line("1,");
            out.Line(Quoted{mesh.positions.name}, ",");
            out.Line(points, ",");
            // The vertex list maps each vertex to the position of the same number, so the point
            // indices of the faces can be written unchanged.
            for (size_t i = 0; i < points; i++) out.Line(i, ",");
        });
    // Indexed by XsiFaceList::Kind, so the order must match that enum. The blank at the end parts
    // the type from the name.
    constexpr const char* kTypes[] = {"XSI_TriangleList ", "XSI_TriangleStripList ", "XSI_PolygonList "};
    for (const XsiFaceList& list : mesh.faceLists)
        out.Block(kTypes[list.kind] + list.name, [&] { WriteFaces(out, list); });
}

void WriteNeutralTransform(CBlockWriter& out) {
    constexpr std::string_view kZeros = "0.0,0.0,0.0,", kOnes = "1.0,1.0,1.0,";
    out.Line(kZeros, kZeros, "\"XYZ\",", kOnes); // shift, rotation and its order, scale
    out.Line("1,", kZeros);                      // hierarchical scaling, shear
    out.Line(kZeros, kZeros, kOnes);             // pivot
    out.Line(kZeros, kZeros, kOnes);             // its compensation
    out.Line(kOnes, kZeros, kZeros, kZeros);     // neutral pose
}

// Children are written inside the block of their parent, which is how the text keeps the
// hierarchy. The mesh shares the model's name behind another prefix.
void WriteModel(CBlockWriter& out, const XsiModel& model) {
    out.Block("SI_Model MDL-" + model.name, [&] {
        out.Block("XSI_Transform", [&] { WriteNeutralTransform(out); });
        out.Block("SI_Visibility", [&] { out.Line(model.isVisible ? "1," : "0,"); });
        if (model.mesh) out.Block("XSI_Mesh MSH-" + model.name, [&] { WriteMesh(out, model.name, *model.mesh); });
        for (const XsiModel& child : model.children) WriteModel(out, child);
    });
}

}

void SaveXsiScene(const XsiScene& scene, const BlockSink& sink) {
    CBlockWriter out(sink, "xsi 0500txt 0032");
    out.Block("SI_FileInfo", [&] { out.Line(R"("","","",)", Quoted{scene.originator}, ","); });
    out.Block("SI_Scene", [&] { out.Line("\"FRAMES\",", scene.start, ",", scene.end, ",", scene.frameRate, ","); });
    out.Block("SI_CoordinateSystem", [&] { out.Line("1,0,1,0,2,5,"); }); // right-handed, y up
    out.Block("SI_Angle", [&] { out.Line("0,"); });                      // degrees
    if (!scene.materials.empty())
        out.Block("SI_MaterialLibrary MATLIB-Scene", [&] {
            out.Line(scene.materials.size(), ",");
            // The names go out without a prefix, just as WriteFaces writes the material name of a
            // list, so the two match.
            for (const XsiMaterial& material : scene.materials)
                out.Block("SI_Material " + material.name, [&] { WriteMaterial(out, material); });
        });
    for (const XsiModel& model : scene.models) WriteModel(out, model);
    out.Finish();
}
