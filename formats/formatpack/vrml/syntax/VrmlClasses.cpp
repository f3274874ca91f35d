/*
 * Builds the tables of built-in node classes, one for VRML 1.0 and one for VRML97, from rows of
 * plain text. Each default stands in its row as a file would write it and goes through the
 * tokenizer and `ReadVrmlValue`, so defaults and file values come out in the same form. Both
 * tables are made at the first call of `FindVrmlClass` and then stay unchanged until the program
 * ends. Nodes rely on that, for they point at their class and use the addresses of its fields as
 * keys of their values.
 */
#include "formats/formatpack/vrml/syntax/VrmlClasses.h"

#include "formats/formatpack/vrml/syntax/VrmlFields.h"

namespace {

// The type must be a name that `CVrmlType::Find` knows. It gives null for others, and the value
// reader follows that pointer without a test.
struct FieldRow {
    std::string_view type, name;
    // "[]" reads as an empty list for the MF types. For node types the reader touches no text at
    // all, so the value stays empty whatever stands here. A row of another single type, such as
    // SFFloat, has to give a default of its own, since a bracket is no value for it.
    std::string_view initial = "[]"; // as a file would give it
    // Needs a blank before the first and after the last name too, as the reader looks for the name
    // with a blank on either side: in " LEFT CENTER RIGHT " it finds " LEFT " but not " EFT ". The
    // built field keeps this as a view, so it has to be a literal or something else that outlives
    // the tables.
    std::string_view names = {};
};
// An initializer_list does not own its elements, so rows are good only during the call in which
// they are written. `MakeClasses` therefore copies or reads at once what it needs from them. The
// class name also becomes the key of the map as a mere view, and so must be a literal.
struct ClassRow {
    std::string_view name;
    std::initializer_list<FieldRow> fields;
};
using CClasses = std::map<std::string_view, CVrmlClass>;

// The version sets the syntax in which the defaults are read, for instance whether list values
// need commas between them. A list with one value may do without brackets: "0 0 0" for an MFVec3f
// gives three reals, which is one point.
CClasses MakeClasses(VrmlVersion version, std::initializer_list<ClassRow> rows) {
    CClasses classes;
    for (const ClassRow& classRow : rows) {
        // Elements of a map keep their address when others are added or the map is moved, so this
        // reference, and later the pointers to classes and fields, stay good. A second row of the
        // same class name would replace the first.
        CVrmlClass& nodeClass = classes[classRow.name] = {.name = std::string(classRow.name), .isBuiltIn = true};
        for (const FieldRow& row : classRow.fields) {
            // Type and names have to be set before the default is read, because the reader chooses
            // by the type how to read and checks enumerations against the names.
            CVrmlField& field = nodeClass.fields[std::string(row.name)] = {CVrmlType::Find(row.type), row.names};
            // A default that does not suit its type throws `CVrmlError` here, and so out of the
            // first `FindVrmlClass`, whatever class was asked for.
            CVrmlTokenizer text(row.initial, version);
            field.initial = ReadVrmlValue(text, field, row.name);
        }
    }
    return classes;
}

// Children of VRML 1.0 groups are no fields but stand in `CVrmlNode::children`, which is why Group
// and TransformSeparator have no rows of fields.
CClasses MakeVrml1Classes() {
    // Shared by the bindings of materials, normals and texture coordinates, so all three accept
    // the same names.
    constexpr FieldRow kBinding{
        "SFEnum", "value", "DEFAULT",
        " DEFAULT OVERALL PER_PART PER_PART_INDEXED PER_FACE PER_FACE_INDEXED PER_VERTEX PER_VERTEX_INDEXED "};
    // Without brackets these defaults are lists of one number, not empty lists. When a file leaves
    // out materialIndex, its value is the single entry -1, and code that uses it has to expect
    // that.
    constexpr FieldRow kCoordIndex{"MFLong", "coordIndex", "0"}, kMaterialIndex{"MFLong", "materialIndex", "-1"},
        kNormalIndex{"MFLong", "normalIndex", "-1"}, kTextureIndex{"MFLong", "textureCoordIndex", "-1"};
    constexpr FieldRow kOn{"SFBool", "on", "TRUE"}, kIntensity{"SFFloat", "intensity", "1"},
        kColor{"SFColor", "color", "1 1 1"}, kLocation{"SFVec3f", "location", "0 0 1"},
        kDirection{"SFVec3f", "direction", "0 0 -1"};
    // A rotation is four numbers, the axis and then the angle in radians: "0 0 1 0" is a turn by
    // nothing about z.
    constexpr FieldRow kPosition{"SFVec3f", "position", "0 0 1"}, kOrientation{"SFRotation", "orientation", "0 0 1 0"},
        kFocalDistance{"SFFloat", "focalDistance", "5"};
    // These defaults change nothing: no shift, no turn, and a scale of one. Transform, Rotation,
    // Scale and Translation share them.
    constexpr FieldRow kTranslation{"SFVec3f", "translation", "0 0 0"}, kRotation{"SFRotation", "rotation", "0 0 1 0"},
        kScale{"SFVec3f", "scaleFactor", "1 1 1"}, kCenter{"SFVec3f", "center", "0 0 0"};
    // The height serves Cone and Cylinder but also OrthographicCamera, so a change here reaches
    // the camera as well.
    constexpr FieldRow kHeight{"SFFloat", "height", "2"}, kRadius{"SFFloat", "radius", "1"};
    // The quotes belong to the text that is read. An unquoted VRML 1.0 string needs at least one
    // character, so a row without them would fail. For an MFString this gives a list of one empty
    // string.
    constexpr std::string_view kNoText = "\"\"";
    // clang-format off
    return MakeClasses(VRML_1, {
        // Shapes
        {"AsciiText", {{"MFString", "string", kNoText}, {"SFFloat", "spacing", "1"},
                       {"SFEnum", "justification", "LEFT", " LEFT CENTER RIGHT "}, {"MFFloat", "width", "0"}}},
        {"Cone", {{"SFBitMask", "parts", "ALL", " SIDES BOTTOM ALL "}, {"SFFloat", "bottomRadius", "1"}, kHeight}},
        {"Cube", {{"SFFloat", "width", "2"}, kHeight, {"SFFloat", "depth", "2"}}},
        {"Cylinder", {{"SFBitMask", "parts", "ALL", " SIDES TOP BOTTOM ALL "}, kRadius, kHeight}},
        {"IndexedFaceSet", {kCoordIndex, kMaterialIndex, kNormalIndex, kTextureIndex}},
        {"IndexedLineSet", {kCoordIndex, kMaterialIndex, kNormalIndex, kTextureIndex}},
        {"PointSet", {{"SFLong", "startIndex", "0"}, {"SFLong", "numPoints", "-1"}}},
        {"Sphere", {kRadius}},

        // Properties
        {"BaseColor", {{"MFColor", "rgb", "1 1 1"}}},
        {"Coordinate3", {{"MFVec3f", "point", "0 0 0"}}},
        {"DrawStyle", {{"SFEnum", "style", "FILLED", " FILLED LINES POINTS INVISIBLE "}, {"SFFloat", "pointSize", "1"},
                       {"SFFloat", "lineWidth", "1"}, {"SFUShort", "linePattern", "0xffff"}}},
        {"FontStyle", {{"SFFloat", "size", "10"}, {"SFEnum", "family", "SERIF", " SERIF SANS TYPEWRITER "},
                       {"SFBitMask", "style", "NONE", " NONE BOLD ITALIC "}}},
        {"Info", {{"SFString", "string", "\"<Undefined info>\""}}},
        {"LightModel", {{"SFEnum", "model", "BASE_COLOR", " BASE_COLOR PHONG "}}},
        {"Material", {{"MFColor", "ambientColor", "0.2 0.2 0.2"}, {"MFColor", "diffuseColor", "0.8 0.8 0.8"},
                      {"MFColor", "specularColor", "0 0 0"}, {"MFColor", "emissiveColor", "0 0 0"},
                      {"MFFloat", "shininess", "0.2"}, {"MFFloat", "transparency", "0"}}},
        {"MaterialBinding", {kBinding}},
        {"Normal", {{"MFVec3f", "vector", "0 0 1"}}},
        {"NormalBinding", {kBinding}},
        {"ShapeHints", {{"SFEnum", "vertexOrdering", "UNKNOWN_ORDERING",
                         " UNKNOWN_ORDERING CLOCKWISE COUNTERCLOCKWISE "},
                        {"SFEnum", "shapeType", "UNKNOWN_SHAPE_TYPE", " UNKNOWN_SHAPE_TYPE SOLID "},
                        {"SFEnum", "faceType", "CONVEX", " UNKNOWN_FACE_TYPE CONVEX "},
                        {"SFFloat", "creaseAngle", "0.5"}}},
        {"Texture2", {{"SFString", "filename", kNoText}, {"SFImage", "image", "0 0 0"},
                      {"SFEnum", "wrapS", "REPEAT", " REPEAT CLAMP "}, {"SFEnum", "wrapT", "REPEAT", " REPEAT CLAMP "},
                      {"MFColor", "blendColor", "1 1 1"},
                      {"SFEnum", "model", "MODULATE", " MODULATE DECAL BLEND REPLACE "}}},
        {"Texture2Transform", {{"SFVec2f", "translation", "0 0"}, {"SFFloat", "rotation", "0"},
                               {"SFVec2f", "scaleFactor", "1 1"}, {"SFVec2f", "center", "0 0"}}},
        {"TextureCoordinate2", {{"MFVec2f", "point", "0 0"}}},
        {"TextureCoordinateBinding", {kBinding}},

        // Lights and cameras
        {"DirectionalLight", {kOn, kIntensity, kColor, kDirection}},
        {"PointLight", {kOn, kIntensity, kColor, kLocation}},
        {"SpotLight", {kOn, kIntensity, kColor, kLocation, kDirection, {"SFFloat", "dropOffRate", "0"},
                       {"SFFloat", "cutOffAngle", "0.7853982"}}},
        {"OrthographicCamera", {kPosition, kOrientation, kFocalDistance, kHeight}},
        {"PerspectiveCamera", {kPosition, kOrientation, kFocalDistance, {"SFFloat", "heightAngle", "0.7853982"}}},

        // Transformations
        {"MatrixTransform", {{"SFMatrix", "matrix", "1 0 0 0  0 1 0 0  0 0 1 0  0 0 0 1"}}},
        {"Rotation", {kRotation}},
        {"Scale", {kScale}},
        {"Transform", {kTranslation, kRotation, kScale, {"SFRotation", "scaleOrientation", "0 0 1 0"}, kCenter}},
        {"Translation", {kTranslation}},

        // Groups
        {"Group", {}},
        {"LOD", {{"MFFloat", "range"}, kCenter}},
        {"Separator", {{"SFEnum", "renderCulling", "AUTO", " ON OFF AUTO "}}},
        {"Switch", {{"SFLong", "whichChild", "-1"}}},
        {"TransformSeparator", {}},
        {"WWWAnchor", {{"SFString", "name", kNoText}, {"SFString", "description", kNoText},
                       {"SFEnum", "map", "NONE", " NONE POINT "}}},
        {"WWWInline", {{"SFString", "name", kNoText}, {"SFVec3f", "bboxSize", "0 0 0"},
                       {"SFVec3f", "bboxCenter", "0 0 0"}}},
    });
    // clang-format on
}

// Here children are ordinary fields of node type. Many rows give no default, so lists such as
// coordIndex or url start out empty, unlike the index lists of VRML 1.0 with their single -1.
CClasses MakeVrml97Classes() {
    constexpr FieldRow kChildren{"MFNode", "children"}, kUrl{"MFString", "url"};
    constexpr FieldRow kHeight{"SFFloat", "height", "2"}, kRadius{"SFFloat", "radius", "1"};
    // Each part of a cone or cylinder has a truth value of its own, where VRML 1.0 names the parts
    // in one bit mask.
    constexpr FieldRow kSide{"SFBool", "side", "TRUE"}, kTop{"SFBool", "top", "TRUE"},
        kBottom{"SFBool", "bottom", "TRUE"};
    // clang-format off
    return MakeClasses(VRML_97, {
        // Groups
        {"Anchor", {kChildren}},
        {"Billboard", {kChildren}},
        {"Collision", {kChildren}},
        {"Group", {kChildren}},
        {"Inline", {kUrl}},
        {"LOD", {{"MFNode", "level"}}},
        {"Switch", {{"MFNode", "choice"}, {"SFInt32", "whichChoice", "-1"}}},
        {"Transform", {kChildren, {"SFVec3f", "translation", "0 0 0"}, {"SFRotation", "rotation", "0 0 1 0"},
                       {"SFVec3f", "scale", "1 1 1"}, {"SFRotation", "scaleOrientation", "0 0 1 0"},
                       {"SFVec3f", "center", "0 0 0"}}},

        // Shapes and their looks
        {"Shape", {{"SFNode", "appearance"}, {"SFNode", "geometry"}}},
        {"Appearance", {{"SFNode", "material"}, {"SFNode", "texture"}, {"SFNode", "textureTransform"}}},
        {"ImageTexture", {kUrl, {"SFBool", "repeatS", "TRUE"}, {"SFBool", "repeatT", "TRUE"}}},
        {"Material", {{"SFColor", "diffuseColor", "0.8 0.8 0.8"}, {"SFColor", "specularColor", "0 0 0"},
                      {"SFColor", "emissiveColor", "0 0 0"},
                      {"SFFloat", "shininess", "0.2"}, {"SFFloat", "transparency", "0"}}},
        {"TextureTransform", {{"SFVec2f", "center", "0 0"}, {"SFFloat", "rotation", "0"},
                              {"SFVec2f", "scale", "1 1"}, {"SFVec2f", "translation", "0 0"}}},

        // Geometry
        {"Box", {{"SFVec3f", "size", "2 2 2"}}},
        {"Cone", {{"SFFloat", "bottomRadius", "1"}, kHeight, kSide, kBottom}},
        {"Cylinder", {kRadius, kHeight, kSide, kTop, kBottom}},
        {"Sphere", {kRadius}},
        {"IndexedFaceSet", {{"SFNode", "coord"}, {"SFNode", "color"}, {"SFNode", "normal"}, {"SFNode", "texCoord"},
                            {"MFInt32", "coordIndex"}, {"MFInt32", "colorIndex"}, {"MFInt32", "normalIndex"},
                            {"MFInt32", "texCoordIndex"}, {"SFBool", "colorPerVertex", "TRUE"},
                            {"SFBool", "normalPerVertex", "TRUE"}, {"SFBool", "ccw", "TRUE"},
                            {"SFFloat", "creaseAngle", "0"}}},
        {"Color", {{"MFColor", "color"}}},
        {"Coordinate", {{"MFVec3f", "point"}}},
        {"Normal", {{"MFVec3f", "vector"}}},
        {"TextureCoordinate", {{"MFVec2f", "point"}}},
    });
    // clang-format on
}

}

// The same name and version give the same pointer at every call, so classes may be compared by
// address.
const CVrmlClass* FindVrmlClass(std::string_view name, VrmlVersion version) {
    // Both tables are built together, whichever version is asked for first. The language runs this
    // once even with several threads, and tries again at the next call if it threw.
    static const CClasses kVrml1 = MakeVrml1Classes(), kVrml97 = MakeVrml97Classes();
    return FindValue(version == VRML_1 ? kVrml1 : kVrml97, name);
}
