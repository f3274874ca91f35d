/*
 * Replays one node of a mesh's construction history on a shape. ApplyMayaStep picks a CStep method
 * by the node's type, and the method reads the node's attributes and edits the mesh in place.
 * Steps that replace faces get back the old face behind each new one, which FollowFaces uses to
 * keep the shape's groups in line with the new numbering. A step that answers leftOut does so
 * before it changes the shape, while misfit means that the tweaks that did fit were applied. Work
 * is charged to the graph's budget.
 */
#include "platform/maya/MayaSteps.h"

#include "platform/core/Lookup.h"
#include "platform/core/Numbers.h"
#include "platform/maya/MayaMeshSteps.h"

#include <numbers>
#include <unordered_map>
#include <utility>

namespace {

using Result = MayaStepResult;

constexpr int kWholePoint = -1; // in place of a face: all corners at a point

/// One step and the mesh that it changes.
class CStep {
public:
    CStep(CMayaGraph& graph, const CMayaNode& node, CMayaShape& shape)
        : m_graph(graph), m_node(node), m_shape(shape), m_mesh(shape.mesh) {}

    Result Group();
    Result Transform();
    Result Tweak() { return AddTweaks("tk"); }
    Result TweakUVs();
    Result Delete();
    Result Reverse();
    Result Smooth();
    Result SetNormals();
    Result Paint();
    Result Extrude();
    Result Divide();
    Result Round();
    Result AddTweaks(const std::string& array);

private:
    /// For work on what is there. Even on an empty mesh it costs something: a file may ask for any number of steps.
    void Pay() { m_graph.budget.Spend(10 + m_mesh.GetWeight() / 4); }
    /// For up to four new faces in place of each.
    void PayForGrowth() { m_graph.budget.Spend(10 + 5 * m_mesh.GetWeight()); }
    /// The faces or edges, of which the mesh has `count`, that an attribute lists.
    MayaChoice Choose(const char* attribute, std::vector<MayaRange> CMayaAttribute::*kind, size_t count);
    // Most face steps list their faces in "ics"; groupParts uses "ic" and deleteComponent "dc".
    MayaChoice ChooseFaces(const char* attribute = "ics") {
        return Choose(attribute, &CMayaAttribute::faces, m_mesh.GetFaceCount());
    }
    /// Groups take the faces that were made of theirs.
    Result FollowFaces(const std::vector<int>& origins);
    /// Values are by point and face. Calls `body(corner, value)` for the corners at whole points first, so that those
    /// with a value of their own can override it.
    template <class Value, class Body>
    void ForCorners(const std::map<std::pair<size_t, int>, Value>& values, const Body& body);
    /// Up to which edges are smooth.
    double GetSmoothAngle(const char* attribute) const {
        // 30 degrees in radians. A stored angle is multiplied by the node's unit, the usual one is
        // not.
        constexpr double kUsual = std::numbers::pi / 6;
        return m_node.Find(attribute) ? m_node.GetNumber(attribute, 0) * m_node.angleUnit : kUsual;
    }

    // All references, so a CStep must not outlive the call that made it. m_mesh is the mesh inside
    // m_shape, so changes to either show in both.
    CMayaGraph& m_graph;
    const CMayaNode& m_node;
    CMayaShape& m_shape;
    CMayaMesh& m_mesh;
};

// Gives one flag for each face, edge or point. When the attribute is missing, nothing is chosen.
MayaChoice CStep::Choose(const char* attribute, std::vector<MayaRange> CMayaAttribute::*kind, size_t count) {
    MayaChoice chosen(count);
    if (const CMayaAttribute* listed = m_node.Find(attribute)) {
        for (const auto& [first, last] : listed->*kind) {
            // Ranges include their last element and are cut to what the mesh has: 2 to INT_MAX out
            // of 10 gives 2 up to 10. A negative last gives an end of 0, so nothing is chosen.
            const size_t begin = size_t(std::max(first, 0)), end = std::min(size_t(std::max(last, -1) + 1LL), count);
            m_graph.budget.Spend(1 + (end > begin ? (end - begin) / 16 : 0));
            for (size_t i = begin; i < end; i++) chosen[i] = true;
        }
    }
    return chosen;
}

// origins[i] is the old face that new face i came from. With origins {0, 1, 1, 2}, a group holding
// face 1 then holds faces 1 and 2. The answer is always done, so that callers can return it
// directly.
Result CStep::FollowFaces(const std::vector<int>& origins) {
    for (auto& [id, faces] : m_shape.groups) {
        m_graph.budget.Spend(1 + origins.size() / 8);
        std::vector<bool> isMember;
        // The old list is moved out and turned into flags by old face, so that the same vector can
        // be refilled and each new face needs only one lookup.
        for (const int face : std::exchange(faces, {})) {
            if (size_t(face) >= isMember.size()) isMember.resize(size_t(face) + 1);
            isMember[size_t(face)] = true;
        }
        for (size_t face = 0; face < origins.size(); face++)
            if (size_t(origins[face]) < isMember.size() && isMember[size_t(origins[face])]) faces.push_back(int(face));
    }
    return Result::done;
}

Result CStep::Group() {
    const CMayaNode* const id = m_node.GetSource("gi");
    // Groups are found by their id node, so without one there is no key to store the faces under.
    if (!id) return Result::done;
    const MayaChoice chosen = ChooseFaces("ic");
    std::vector<int>& faces = m_shape.groups[id];
    // A later step with the same id replaces the group instead of adding to it.
    faces.clear();
    for (size_t face = 0; face < chosen.size(); face++)
        if (chosen[face]) faces.push_back(int(face));
    return Result::done;
}

Result CStep::Transform() {
    m_graph.budget.Spend(m_mesh.points.size() + m_mesh.normals.size());
    const std::optional<CMayaMatrix> matrix = GetMayaMatrix(m_graph, m_node, "txf");
    // The matrix comes from a connection that GetMayaMatrix cannot work out.
    if (!matrix) return Result::leftOut;
    m_mesh.Transform(*matrix);
    return Result::done;
}

// Moves points by the offsets stored under an array, given as triples or as single axes, and
// converts them by the node's length unit. Offsets for points that the mesh lacks are skipped and
// make the result a misfit, but the others still count.
Result CStep::AddTweaks(const std::string& array) {
    bool fits = true;
    const auto add = [&](size_t point, int axis, double by) {
        m_graph.budget.Spend(1);
        if (point < m_mesh.points.size())
            m_mesh.points[point][axis] += float(by * m_node.lengthUnit);
        else
            fits = false;
    };
    m_node.ForEachElement(array, 3, [&](size_t point, const double* by) {
        for (int axis = 0; axis < 3; axis++) add(point, axis, by[axis]);
    });
    // The last letter gives the axis, so "pt[4].py" moves point 4 along axis 1. The array's name
    // is cut off first because it can have an index of its own: in "vl[0].vt[5].vy" the point is
    // 5, not 0.
    for (const auto& [plug, value] : WithPrefix(m_node.attributes, array + '[')) // "pt[4].px"
        if (plug.back() >= 'x' && plug.back() <= 'z')
            add(GetFirstIndex(std::string_view(plug).substr(array.size())), plug.back() - 'x',
                m_node.GetNumber(plug, 0));
    return fits ? Result::done : Result::misfit;
}

Result CStep::TweakUVs() {
    const std::string name = m_node.GetText("uvs");
    // A step that names no UV set gets the first one.
    const auto isMeant = [&](const auto& entry) { return name.empty() || entry.second.name == name; };
    const auto set = std::ranges::find_if(m_mesh.uvSets, isMeant);
    size_t end = 0;
    // A first pass only finds the highest index, so that a step that does not fit is refused
    // before any UV has moved. With 8 values, index 8 makes end 9 and the step is left out.
    m_node.ForEachElement("uvtk", 2, [&](size_t index, const double*) { end = std::max(end, index + 1); });
    if (set == m_mesh.uvSets.end() || end > set->second.values.size()) return Result::leftOut;
    m_node.ForEachElement("uvtk", 2, [&](size_t index, const double* by) {
        for (size_t i = 0; i < 2; i++) set->second.values[index][i] += float(by[i]);
    });
    return Result::done;
}

Result CStep::Delete() {
    const CMayaAttribute* const listed = m_node.Find("dc");
    const bool hasEdges = listed && !listed->edges.empty(), hasPoints = listed && !listed->points.empty();
    Pay();
    // With neither edges nor points listed this is a deletion of faces, even if that list is empty
    // too.
    if (!hasEdges && !hasPoints) return FollowFaces(DeleteFaces(m_mesh, ChooseFaces("dc")));
    if (!listed->faces.empty() || !m_mesh.holeStarts.empty()) return Result::leftOut;

    MayaChoice edges = Choose("dc", &CMayaAttribute::edges, m_mesh.edges.size());
    const MayaChoice points = Choose("dc", &CMayaAttribute::points, m_mesh.points.size());
    // Deleting a point is treated as deleting all edges that end at it, so these are marked along
    // with the listed ones. The count covers every edge at a point, chosen or not: a cube's corner
    // has three and passes the check below, a point in the middle of a split edge has two and does
    // not.
    std::vector<int> edgesAtPoint(m_mesh.points.size());
    for (size_t i = 0; i < edges.size(); i++) {
        for (const int end : {m_mesh.edges[i].from, m_mesh.edges[i].to}) {
            edgesAtPoint[size_t(end)]++;
            if (points[size_t(end)]) edges[i] = true;
        }
    }
    for (size_t i = 0; i < points.size(); i++) // where only two edges meet, they would have to become one
        if (points[i] && edgesAtPoint[i] < 3) return Result::leftOut;
    return FollowFaces(DeleteEdges(m_mesh, edges));
}

Result CStep::Reverse() {
    constexpr int kReverse = 0;
    // A missing mode counts as plain reversal; other modes are left out.
    if (m_node.GetNumber("nm", kReverse) != kReverse) return Result::leftOut;
    Pay();
    ReverseFaces(m_mesh, ChooseFaces());
    return Result::done;
}

Result CStep::Smooth() {
    Pay();
    // Here "ics" lists edges, not faces as in the other steps.
    SmoothEdges(m_mesh, Choose("ics", &CMayaAttribute::edges, m_mesh.edges.size()), GetSmoothAngle("a"));
    return Result::done;
}

template <class Value, class Body>
void CStep::ForCorners(const std::map<std::pair<size_t, int>, Value>& values, const Body& body) {
    // Covers the walk over all corners; the second loop charges for the faces it visits.
    Pay();
    for (size_t corner = 0; corner < m_mesh.GetCornerCount(); corner++)
        if (const Value* value = FindValue(values, std::pair(size_t(m_mesh.GetPoint(corner)), kWholePoint)))
            body(corner, *value);
    // Runs second so that it wins. With one value for point 3 and another for point 3 in face 7,
    // all corners at the point get the first, then the corner in face 7 gets the second. Faces
    // that the mesh lacks are skipped, and a point that is not in its face matches no corner.
    for (const auto& [place, value] : values) {
        const auto& [point, face] = place;
        if (face == kWholePoint || size_t(face) >= m_mesh.GetFaceCount()) continue;
        const auto corners = m_mesh.GetCorners(size_t(face));
        m_graph.budget.Spend(corners.size());
        for (const uint32_t corner : corners)
            if (size_t(m_mesh.GetPoint(corner)) == point) body(corner, value);
    }
}

Result CStep::SetNormals() {
    std::map<std::pair<size_t, int>, MayaVector> values;
    for (const auto& [plug, value] : WithPrefix(m_node.attributes, "vn[")) {
        // What follows the first index: "vn[3].nxyz" leaves "nxyz" and belongs to point 3 as a
        // whole. In the longer form, which ends in ".fnxy", the first index of the rest is the
        // face. The minimum keeps substr from starting past the end.
        const std::string_view part = std::string_view(plug).substr(std::min(plug.find("].") + 2, plug.size()));
        if (part == "nxyz" || part.ends_with(".fnxy"))
            values[{GetFirstIndex(plug), part == "nxyz" ? kWholePoint : int(GetFirstIndex(part))}] =
                m_node.GetVector(plug, {}, "");
    }
    m_mesh.SpreadNormals();
    constexpr float kNone = CMayaMesh::kNoNormal;
    // Gives every corner an entry, so that the writes by corner below stay in range. Corners that
    // get no value keep what they had, or kNoNormal if they are new.
    m_mesh.normals.resize(m_mesh.GetCornerCount(), {kNone, kNone, kNone});
    ForCorners(values, [&](size_t corner, const MayaVector& normal) { m_mesh.normals[corner] = Normalized(normal); });
    return Result::done;
}

Result CStep::Paint() {
    // "vclr[3].vrgb" colours a point, "vclr[3].vfcl[7].frgb" its corner in a face. Binary files tell channels apart.
    std::map<std::pair<size_t, int>, std::array<float, 4>> colors;
    for (const auto& [plug, value] : WithPrefix(m_node.attributes, "vclr[")) {
        const std::string_view part = std::string_view(plug).substr(std::min(plug.find("].") + 2, plug.size()));
        const std::string_view name = part.substr(part.rfind('.') + 1);
        const bool isOfFace = part.starts_with("vfcl[");
        if (!isOfFace && name != "vrgb") continue;
        const std::pair place(GetFirstIndex(plug), isOfFace ? int(GetFirstIndex(part)) : kWholePoint);
        // Channels can arrive one at a time, so a place keeps the colour it has so far. It starts
        // as opaque black.
        std::array<float, 4>& color = colors.try_emplace(place, std::array{0.f, 0.f, 0.f, 1.f}).first->second;
        if (name == "frgb" || name == "vrgb") {
            // A triple has no alpha, so the one already gathered is kept.
            const auto [r, g, b] = m_node.GetVector(plug, {}, "");
            color = {float(r), float(g), float(b), color[3]};
        } else if (const size_t channel = std::string_view("rgbl").find(name.back()); channel != name.npos) {
            // The name's last letter picks the channel by its position in "rgbl": "vfcg" gives 1
            // and "vfal" gives 3.
            color[channel] = float(m_node.GetNumber(plug, 0)); // "vfcr" to "vfcb", and "vfal"
        }
    }
    const std::string name = m_node.GetText("cn");
    auto& sets = m_mesh.colorSets;
    // An unnamed step paints the first set there is. If none fits, a new one is added under the
    // key after the last.
    auto set = std::ranges::find_if(sets, [&](const auto& entry) { return name.empty() || entry.second.name == name; });
    if (set == sets.end())
        set = sets.emplace(sets.empty() ? 0 : sets.rbegin()->first + 1,
                           CMayaColorSet{name.empty() ? "colorSet1" : name, {}, {}})
                  .first;
    CMayaColorSet& painted = set->second;
    // New corners start at -1, without a colour. Those already in the set keep theirs unless
    // painted below.
    painted.ids.resize(m_mesh.GetCornerCount(), -1);
    ForCorners(colors, [&](size_t corner, const std::array<float, 4>& color) {
        // The id is the position that the next push_back fills, so it has to be taken first. A
        // corner that is painted twice ends up with the later value, and the earlier one stays in
        // the list.
        painted.ids[corner] = int(painted.values.size());
        painted.values.push_back(color);
    });
    return Result::done;
}

Result CStep::Extrude() {
    // True when an attribute is missing or has the same plain value on all axes, so that it would
    // change nothing.
    const auto isPlain = [&](const char* attribute, double plain) {
        const MayaVector value = m_node.GetVector(attribute, {plain, plain, plain});
        return value == MayaVector{plain, plain, plain};
    };
    // What these do exactly is not known.
    if (!m_mesh.holeStarts.empty() || m_node.GetNumber("d", 1) > 1 || m_node.GetNumber("off", 0) != 0 ||
        m_node.GetNumber("tk", 0) != 0 || !isPlain("t", 0) || !isPlain("r", 0) || !isPlain("s", 1))
        return Result::leftOut;
    PayForGrowth();
    // The local shift is a length and takes the length unit, while the local scale is a ratio and
    // does not. Faces stay together unless "kft" is stored as 0.
    return FollowFaces(ExtrudeFaces(m_mesh, ChooseFaces(),
                                    {.scale = m_node.GetVector("ls", {1, 1, 1}),
                                     .shift = m_node.GetVector("lt", {}) * m_node.lengthUnit,
                                     .keepsTogether = m_node.GetNumber("kft", 1) != 0,
                                     .smoothAngle = GetSmoothAngle("sma")}));
}

Result CStep::Divide() {
    if (!m_mesh.holeStarts.empty()) return Result::leftOut;
    const bool isRounding = m_node.type == "polySmoothFace";
    MayaChoice faces = ChooseFaces();
    // A count of zero or less leaves the mesh as it is, and the step still counts as done.
    for (int times = ToInt(m_node.GetNumber("dv", 1)); times > 0; times--) {
        // Paid on every pass, because the mesh grows: at four faces for one, 6 faces become 24 and
        // then 96.
        PayForGrowth();
        const std::vector<int> origins = DivideFaces(m_mesh, faces, isRounding);
        // Carries the choice over to the new numbering, so that the next pass divides only what
        // came from chosen faces. With the first of two faces chosen, origins {0, 0, 0, 0, 1}
        // choose the first four new faces.
        MayaChoice divided(origins.size());
        for (size_t face = 0; face < origins.size(); face++) divided[face] = faces[size_t(origins[face])];
        faces = std::move(divided);
        // Has to happen on each pass, since origins only lead back to the faces of the pass
        // before.
        FollowFaces(origins);
    }
    return Result::done;
}

/// A subdivision surface is shown by the polygons of its first level.
Result CStep::Round() {
    if (!m_mesh.holeStarts.empty()) return Result::leftOut;
    PayForGrowth();
    // Unlike Divide, this takes every face, whatever the node lists, and does one pass with
    // rounding.
    return FollowFaces(DivideFaces(m_mesh, MayaChoice(m_mesh.GetFaceCount(), true), true));
}

}

// A connection goes before a stored value. Local and world matrices of the source node can be
// worked out; any other output gives nothing, which tells the caller that the matrix is unknown.
std::optional<CMayaMatrix> GetMayaMatrix(CMayaGraph& graph, const CMayaNode& node, const std::string& plug) {
    if (const CMayaConnection* input = node.GetInput(plug)) {
        const std::string& source = input->sourcePlug;
        if (source == "m") return input->source->GetLocalMatrix();
        if (!source.starts_with("wm")) return std::nullopt;
        const CMayaPath path = graph.GetPathTo(*input->source);
        graph.budget.Spend(path.nodes.size());
        return path.GetWorldMatrix();
    }
    // Splits a plug such as "name[2]" into the attribute's name and element 2; a plug without a
    // bracket is a name as a whole.
    const std::string_view attribute = std::string_view(plug).substr(0, plug.find('['));
    const size_t element = GetFirstIndex(plug);
    const CMayaAttribute* const stored = node.Find(attribute);
    // The element is read only if a stored run starts at it. Otherwise the result is a default
    // matrix, not nullopt, because a value that was never set is not an unknown one.
    const bool isStored = stored && std::ranges::count(stored->runs, element, &CMayaAttribute::Run::first) > 0;
    return isStored ? node.GetMatrix(attribute, element) : CMayaMatrix();
}

MayaStepResult ApplyMayaStep(CMayaGraph& graph, const CMayaNode& step, const std::string& output, CMayaShape& shape) {
    // The keys are views of string literals, which live as long as the program, so the static
    // table can hold them.
    static const std::unordered_map<std::string_view, Result (CStep::*)()> kSteps = {
        {"groupParts", &CStep::Group},         {"transformGeometry", &CStep::Transform},
        {"polyTweak", &CStep::Tweak},          {"polyTweakUV", &CStep::TweakUVs},
        {"deleteComponent", &CStep::Delete},   {"polyNormal", &CStep::Reverse},
        {"polySoftEdge", &CStep::Smooth},      {"polyNormalPerVertex", &CStep::SetNormals},
        {"polyColorPerVertex", &CStep::Paint}, {"polyExtrudeFace", &CStep::Extrude},
        {"polySmoothFace", &CStep::Divide},    {"polySubdFace", &CStep::Divide},
        {"polyToSubd", &CStep::Round}};
    CStep work(graph, step, shape);
    // A mesh node has tweaks of its own, which go on top of the mesh it is given.
    if (step.type == "mesh") return work.AddTweaks("pt");
    // These have no change to make here, so the shape passes through and counts as done.
    if (step.type == "nurbsSurface" || step.type == "subdiv") return Result::done;
    // A tweak node can serve several shapes, and the index in the output tells which list is
    // meant: index 1 reads "vl[1].vt".
    if (step.type == "tweak") return work.AddTweaks(MayaElement("vl", GetFirstIndex(output)) + ".vt");
    // A type that is not in the table gives null, and the shape stays as it was.
    const auto apply = GetValueOr(kSteps, step.type, nullptr);
    return apply ? (work.*apply)() : Result::leftOut;
}
