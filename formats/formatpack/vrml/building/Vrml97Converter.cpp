/*
 * Walks the node tree of a VRML97 document and builds scene nodes for its groups and shapes.
 * ConvertChild unfolds prototype instances, makes the scene node where one is due, and hands the
 * rest to ConvertGroup or ConvertShape, which lead back to it for children. The name counter, the
 * hidden state and the list of open documents are shared by the whole walk, so the order in which
 * nodes are visited decides the numbers in the names.
 */
#include "formats/formatpack/vrml/building/Vrml97Converter.h"

#include "3dzor/scene/objects/ObjectKinds.h"

namespace {

bool IsNamedGroup(const CVrmlNode& node) {
    return node.IsOneOf({"Anchor", "Billboard", "Collision", "Group", "Inline", "Transform"});
}

/// Whether the node is one of the standard's that are no part of a model.
bool IsSurroundings(const CVrmlNode& node) {
    // clang-format off
    return node.IsOneOf({
        "Background", "ColorInterpolator", "CoordinateInterpolator", "CylinderSensor", "DirectionalLight", "Fog",
        "NavigationInfo", "NormalInterpolator", "OrientationInterpolator", "PlaneSensor", "PointLight",
        "PositionInterpolator", "ProximitySensor", "ScalarInterpolator", "Script", "Sound", "SphereSensor", "SpotLight",
        "TimeSensor", "TouchSensor", "Viewpoint", "VisibilitySensor", "WorldInfo",
    });
    // clang-format on
}

}

// Numbers are kept by place, so asking again for the same place gives the same name.
CString CVrml97Converter::GetName(Place place) {
    if (!place->name.empty()) return GetDefinedName(place.node);
    const auto [entry, isNew] = m_nameNumbers.try_emplace(place);
    if (isNew) entry->second = NextNameNumber();
    return FormatString(L"t%d", entry->second);
}

CString CVrml97Converter::GetDefinedName(const CVrmlNode* named) {
    if (!named) return {};
    m_scene.Spend(named->name.size());
    CString name = FromNarrowText(named->name);
    for (const wchar_t c : {L'-', L':'}) name.Replace(c, L'_');
    return name;
}

// With 1 taken here, the first number left for a nameless group is 2.
void CVrml97Converter::Convert(const CVrml97Document& document) {
    NextNameNumber(); // the root's
    ConvertDocument(nullptr, document, nullptr);
}

// The document stays on the list while its nodes are converted, which is how ConvertGroup notices
// a cycle. The first on the list is the scene's own file, and ChooseTexture relies on that.
void CVrml97Converter::ConvertDocument(C3DSceneNode* parent, const CVrml97Document& document, const CVrmlNode* named) {
    if (document.hasScriptedShapes) m_scene.Warn(VRML_SCRIPTED_SHAPES);
    m_openDocuments.push_back(&document);
    for (const CVrmlNode* root : document.roots) ConvertChild(parent, {root}, false, named);
    m_openDocuments.pop_back();
}

void CVrml97Converter::ConvertChild(C3DSceneNode* parent, Place written, bool isChoice, const CVrmlNode* named) {
    const CVrmlLevel level(m_depth);
    m_scene.SpendVisit();
    const Place child = m_world.Unfold(written);
    if (!child) return;
    // In a Transform "A" that holds a Group "B" with a Shape, the Shape is called after A: B can't
    // replace a Transform.
    if (!written->name.empty() && (child->Is("Transform") || !named || !named->Is("Transform"))) named = written.node;
    const bool isNamed = isChoice || IsNamedGroup(*child.node);
    if (isNamed || child->Is("Shape")) {
        parent = m_scene.AddNode(parent, new C3DGroup, isNamed ? GetName(written) : GetDefinedName(named));
        parent->SetFlag(NODE_HIDDEN, m_isHidden);
    }
    if (!child->Is("Shape")) return ConvertGroup(parent, child, named);
    // A nameless choice of a Switch got its number from GetName just above, so the map contains it
    // and ConvertShape takes no further one.
    ConvertShape(*parent, child, !written->name.empty() || m_nameNumbers.contains(written));
    if (written != child) GetName(written); // an instance takes a number, though its node doesn't show it
}

void CVrml97Converter::ConvertGroup(C3DSceneNode* parent, Place group, const CVrmlNode* named) {
    if (group->Is("Inline")) {
        const CVrmlValue& urls = m_world.Get(group, "url");
        const CVrml97Document* document = m_world.LoadInline(urls);
        // An Inline of a document that is still being converted would recurse without end.
        if (std::ranges::count(m_openDocuments, document) > 0)
            throw CVrmlError{FormatString(VRML_CYCLE, FromNarrowText(urls.strings.front()))};
        if (document) ConvertDocument(parent, *document, named);
    } else if (IsNamedGroup(*group.node)) {
        if (group->Is("Transform")) m_scene.SetMatrix(*parent, GetVrmlMatrix(m_world.GetReals(group)));
        for (const Place child : m_world.GetNodes(group, "children")) ConvertChild(parent, child, false, named);
    } else if (group->Is("Switch")) {
        ConvertSwitch(parent, group, named);
    } else if (group->Is("LOD")) {
        // Only the first level is converted; the others would lie in the same spot.
        if (const auto levels = m_world.GetNodes(group, "level"); !levels.empty())
            ConvertChild(parent, levels.front(), false, named);
        m_scene.PassOver(*group.node);
    } else {
        IsSurroundings(*group.node) ? m_scene.PassOver(*group.node) : m_scene.LeaveOut(*group.node);
    }
}

void CVrml97Converter::ConvertSwitch(C3DSceneNode* parent, Place group, const CVrmlNode* named) {
    const bool wasHidden = m_isHidden;
    int32_t index = 0;
    const int32_t shown = m_world.Get(group, "whichChoice").integers[0];
    for (const Place choice : m_world.GetNodes(group, "choice")) {
        // With whichChoice 1, choices 0 and 2 are hidden; with -1, all are. Below a hidden choice
        // the index no longer advances, which doesn't matter, as everything there stays hidden.
        m_isHidden = wasHidden || index++ != shown;
        ConvertChild(parent, choice, true, named);
    }
    // What follows the Switch must not inherit the state of its last choice.
    m_isHidden = wasHidden;
}
