/*
 * Looks up field types, gives nodes their field values and limits the depth of nesting. A value
 * comes from the node if the file gave one, and otherwise from the class, so callers need not tell
 * these apart.
 */
#include "formats/formatpack/vrml/syntax/VrmlNode.h"

#include "formats/common/ParserFile.h"

const CVrmlType* CVrmlType::Find(std::string_view name) {
    constexpr unsigned kBoth = VRML_1 | VRML_97;
    // Static, so that fields can keep pointers to the rows. SFUShort has no version: files may not
    // declare it, but the built-in DrawStyle uses it.
    static constexpr CVrmlType kTypes[] = {
        {"SFBitMask", BIT_MASK, VRML_1}, {"SFBool", BOOL, kBoth},          {"SFColor", REAL, kBoth, 3},
        {"MFColor", REAL, kBoth, 3},     {"SFEnum", ENUM, VRML_1},         {"SFFloat", REAL, kBoth},
        {"MFFloat", REAL, kBoth},        {"SFImage", IMAGE, kBoth},        {"SFInt32", INTEGER, VRML_97},
        {"MFInt32", INTEGER, kBoth},     {"SFLong", INTEGER, VRML_1},      {"MFLong", INTEGER, VRML_1},
        {"SFMatrix", REAL, VRML_1, 16},  {"SFNode", NODE, VRML_97},        {"MFNode", NODE, VRML_97},
        {"SFRotation", REAL, kBoth, 4},  {"MFRotation", REAL, VRML_97, 4}, {"SFString", STRING, kBoth},
        {"MFString", STRING, kBoth},     {"SFTime", REAL, VRML_97},        {"MFTime", REAL, VRML_97},
        {"SFUShort", UNSIGNED, 0},       {"SFVec2f", REAL, kBoth, 2},      {"MFVec2f", REAL, kBoth, 2},
        {"SFVec3f", REAL, kBoth, 3},     {"MFVec3f", REAL, kBoth, 3},
    };
    const auto found = std::ranges::find(kTypes, name, &CVrmlType::name);
    return found == std::end(kTypes) ? nullptr : found;
}

bool CVrmlNode::IsOneOf(std::initializer_list<std::string_view> classNames) const {
    return std::ranges::find(classNames, std::string_view(nodeClass->name)) != classNames.end();
}

// Values are found by the field's address, so the field has to come from this node's own class.
// One of the same name in another class would give that class's default.
const CVrmlValue& CVrmlNode::Get(const CVrmlField& field) const {
    const CVrmlValue* given = FindValue(values, &field);
    return given ? *given : field.initial;
}

const CVrmlValue& CVrmlNode::Get(std::string_view fieldName) const {
    // Gives the returned reference something lasting to point at. Its lists are empty, so callers
    // must check before they take a first element.
    static const CVrmlValue kNothing;
    const CVrmlField* field = nodeClass->FindField(fieldName);
    return field ? Get(*field) : kNothing;
}

CVrmlLevel::CVrmlLevel(int& depth) : m_depth(depth) {
    constexpr int kDeepest = 1000;
    ThrowIfCancelled();
    // Throws before counting, because the destructor does not run for an object whose constructor
    // threw. The thousandth level is still allowed.
    if (depth == kDeepest) throw CVrmlError{FormatString(VRML_TOO_DEEP, kDeepest), true};
    depth++;
}
