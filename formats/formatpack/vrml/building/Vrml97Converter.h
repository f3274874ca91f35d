#pragma once

#include "formats/formatpack/vrml/building/Vrml97World.h"

#include <optional>

/// Mirrors the grouping nodes of a world in the scene, and gives each Shape a node. Throws `CVrmlError`.
class CVrml97Converter {
public:
    CVrml97Converter(CVrml97World& world, CVrmlScene& scene) : m_world(world), m_scene(scene) {}

    void Convert(const CVrml97Document& document);

private:
    using Place = CVrml97Place;

    /// Groups without a name are called "t" and a number that no other of the file has.
    int NextNameNumber() { return ++m_lastNameNumber; }
    CString GetName(Place place);
    /// Empty for null.
    CString GetDefinedName(const CVrmlNode* named);

    // `named` is what a Shape is called after: the innermost Transform with a name or, without any, another such node.
    void ConvertDocument(C3DSceneNode* parent, const CVrml97Document& document, const CVrmlNode* named);
    /// The choice of a Switch has a named node whatever it is.
    void ConvertChild(C3DSceneNode* parent, Place written, bool isChoice, const CVrmlNode* named);
    void ConvertGroup(C3DSceneNode* parent, Place group, const CVrmlNode* named);
    /// Hides what is below the choices that the Switch doesn't show.
    void ConvertSwitch(C3DSceneNode* parent, Place group, const CVrmlNode* named);

    void ConvertShape(C3DSceneNode& node, Place shape, bool isNamed);
    /// Returns the id of the material.
    uint32_t ConvertAppearance(Place appearance);
    C3DMaterial* ConvertMaterial(Place source);
    CMaterialMap* ConvertTexture(C3DMaterial& material, Place texture);
    /// The first of the pictures that is there; without any, the first.
    const CString& ChooseTexture(const CVrmlValue& urls);
    /// None when the picture is missing.
    std::optional<bool> IsGrey(const CMaterialMap& texture);
    void ConvertTextureTransform(CMaterialMap& map, Place transform);
    /// Null without faces.
    C3DBaseObject* ConvertFaceSet(Place faceSet, uint32_t material);
    /// The node in a field if it is of that class. One of another is left out.
    Place GetPart(Place owner, std::string_view field, std::string_view className);

    CVrml97World& m_world;
    CVrmlScene& m_scene;
    std::map<Place, int> m_nameNumbers;
    std::map<const CVrmlValue*, CString> m_textures; // those chosen so far
    std::map<CString, std::optional<bool>> m_greys;  // whether these are
    std::vector<const CVrml97Document*> m_openDocuments;
    int m_lastNameNumber = 0;
    bool m_isHidden = false;
    int m_depth = 0;
};
