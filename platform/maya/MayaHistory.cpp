/*
 * Works out a mesh's geometry by going back along the input connections to a node that can start
 * the history, and then applying the steps in between in forward order. Follow does both halves
 * and calls Begin for the starting shape, which is a stored mesh, a surface, a primitive or,
 * through Unite, several parts that each go through Follow again. What could not be reproduced
 * gathers in CHistory until Evaluate hands it to the graph as losses.
 */
#include "platform/maya/MayaHistory.h"

#include "platform/core/Lookup.h"
#include "platform/core/Numbers.h"
#include "platform/maya/MayaMeshSteps.h"
#include "platform/maya/MayaPrimitives.h"
#include "platform/maya/MayaSteps.h"
#include "platform/maya/MayaSurfaces.h"

#include <unordered_set>

namespace {

/// Lays the stored elements of an array over `elements`. Gaps get `missing`.
template <class Element, class Convert>
void ReadArray(const CMayaNode& node, const std::string& name, size_t width, std::vector<Element>& elements,
               const Element& missing, CMayaBudget& budget, const Convert& convert) {
    node.ForEachElement(name, width, [&](size_t index, const double* numbers) {
        if (index >= elements.size()) {
            // A single stored index can ask for a huge array, so the gap is paid for before the
            // memory is taken.
            budget.Spend(index - elements.size());
            elements.resize(index + 1, missing);
        }
        elements[index] = convert(numbers);
    });
}

/// The node's attributes name the sets and give their indices; the mesh of a binary file only lists them.
void ReadUVSets(const CMayaNode& node, CMayaMesh& mesh, CMayaBudget& budget) {
    std::map<std::string, int> indices;
    for (const auto& [plug, value] : WithPrefix(node.attributes, "uvst["))
        if (plug.ends_with("].uvsn")) indices.emplace(value.text, int(GetFirstIndex(plug)));
    std::map<int, CMayaUVSet> sets;
    // The position in the mesh's own list need not be the set's index, so the name decides: a set
    // "b" listed at 1 moves to 3 when "uvst[3].uvsn" says "b". A name that the attributes do not
    // know keeps its position.
    for (auto& [index, set] : mesh.uvSets)
        sets.emplace(set.name.empty() ? index : GetValueOr(indices, set.name, index), std::move(set));
    for (const auto& [name, index] : indices) sets[index].name = name;
    for (auto& [index, set] : sets) {
        if (index == 0 && set.name.empty()) set.name = "map1";
        // Set 0 may have its coordinates in "uv", outside the array; that form is read when
        // "uvst[0].uvsp" is missing.
        const bool isOldForm = index == 0 && !node.Find("uvst[0].uvsp");
        ReadArray(node, isOldForm ? "uv" : MayaElement("uvst", index) + ".uvsp", 2, set.values, {}, budget,
                  [](const double* n) {
                      return std::array{float(n[0]), float(n[1])};
                  });
    }
    mesh.uvSets = std::move(sets);
}

void ReadColorSets(const CMayaNode& node, CMayaMesh& mesh, CMayaBudget& budget) {
    constexpr int kAlpha = 1, kRGB = 3, kRGBA = 4; // also the numbers in a colour
    for (auto& [index, set] : mesh.colorSets) {
        const std::string element = MayaElement("clst", index);
        const int kind = ToInt(node.GetNumber(element + ".rprt", kRGBA));
        const size_t width = kind == kAlpha || kind == kRGB ? kind : kRGBA;
        set.name = node.GetText(element + ".clsn");
        ReadArray(node, element + ".clsp", width, set.values, {-1, -1, -1, -1}, budget, [&](const double* numbers) {
            std::array<float, 4> color{1, 1, 1, 1};
            // A lone number is an alpha and goes to the last place, leaving the colour white;
            // three numbers leave the alpha at 1.
            std::copy_n(numbers, width, color.begin() + (width == kAlpha ? 3 : 0));
            return color;
        });
    }
}

std::optional<CMayaMesh> GetStoredMesh(CMayaGraph& graph, const CMayaNode& node) {
    CMayaMesh mesh = node.mesh ? *node.mesh : CMayaMesh();
    CMayaBudget& budget = graph.budget;
    if (!node.hasNewMesh) {
        const auto scaled = [](double unit) {
            return [unit](const double* n) {
                return MayaFloat3{float(n[0] * unit), float(n[1] * unit), float(n[2] * unit)};
            };
        };
        constexpr float kNone = CMayaMesh::kNoNormal;
        ReadArray(node, "vt", 3, mesh.points, {}, budget, scaled(node.lengthUnit));
        ReadArray(node, "ed", 3, mesh.edges, {-1, -1, false}, budget, [](const double* n) {
            return CMayaMesh::Edge{ToInt(n[0]), ToInt(n[1]), n[2] != 0};
        });
        // Normals that came with the mesh win over those in the attributes. They are directions,
        // so the length unit does not apply to them.
        if (mesh.normals.empty()) ReadArray(node, "n", 3, mesh.normals, {kNone, kNone, kNone}, budget, scaled(1));
        ReadUVSets(node, mesh, budget);
        ReadColorSets(node, mesh, budget);
        const bool isBinary = node.Find("o") || node.Find("ci");
        if (isBinary && !WithPrefix(node.attributes, "clst[").empty()) graph.NoteLoss(MayaLoss::colors, node.name);
        // A node that has no mesh, no edges and no sign of a binary file is let through to
        // Complete without faces.
        if (!node.mesh && (isBinary || !mesh.edges.empty())) return std::nullopt; // its faces are missing
    }
    budget.Spend(mesh.GetWeight());
    return mesh.Complete(budget) ? std::optional(std::move(mesh)) : std::nullopt;
}

/// Where a node that moves points by weights, cages and the like takes what it gives to the plug `output`.
const CMayaConnection* GetDeformerInput(const CMayaNode& step, const std::string& output) {
    // Each output has an input of the same number: "og[2]" leads to "ip[2].ig".
    return step.GetInput(MayaElement("ip", GetFirstIndex(output)) + ".ig");
}

/// Whether a deformer leaves the mesh as it is, but for tweaks of its own.
bool IsAtRest(const CMayaNode& deformer) {
    if (deformer.type == "tweak") return true;
    // A connected weight may take other values than the stored one, so it rules out rest. Without
    // connections all stored weights have to be 0, and having none stored will do.
    if (deformer.type != "blendShape" || !WithPrefix(deformer.inputs, "w[").empty()) return false;
    bool isAtRest = true;
    deformer.ForEachElement("w", 1, [&](size_t, const double* weight) { isAtRest = isAtRest && *weight == 0; });
    return isAtRest;
}

bool IsGeometry(const CMayaConnection& connection) {
    const std::string_view plug = std::string_view(connection.sourcePlug).substr(0, connection.sourcePlug.find('['));
    const std::string& type = connection.source->type;
    if (plug == "out" || plug == "og" || plug == "os") return true;
    return type == "mesh" ? plug == "o" || plug == "w" : type == "nurbsSurface" && (plug == "l" || plug == "ws");
}

/// Where a step takes the one mesh or surface from that it gives to the plug `output`; null when it has none or
/// several.
const CMayaConnection* GetGeometryInput(CMayaGraph& graph, const CMayaNode& step, const std::string& output) {
    if (step.type == "mesh") return step.GetInput("i");
    if (step.type == "nurbsSurface" || step.type == "subdiv") return step.GetInput("cr");
    if (step.type == "polyUnite" || output.starts_with("out[")) return nullptr; // several meshes, or a part of one
    // Goes from the definite to the vague: named inputs first, then the deformer input that
    // belongs to the output, and last the single connection that carries geometry. Null makes this
    // step the start of the history in Follow, so Begin has to deal with it.
    for (const char* plug : {"ip", "ig"})
        if (const CMayaConnection* input = step.GetInput(plug)) return input;
    if (const CMayaConnection* input = GetDeformerInput(step, output)) return input;
    const CMayaConnection* only = nullptr;
    for (const auto& [plug, input] : step.inputs) {
        graph.budget.Spend(1);
        if (!IsGeometry(*input)) continue;
        if (only) return nullptr;
        only = input;
    }
    return only;
}

// Holds the state of one evaluation; since Unite calls Follow again, all branches share the open
// steps and the losses.
class CHistory {
public:
    CHistory(CMayaGraph& graph, const CMayaNode& mesh) : m_graph(graph), m_mesh(mesh) {}

    std::optional<CMayaShape> Evaluate();

private:
    /// What `last` gives to its plug `output`.
    std::optional<CMayaShape> Follow(const CMayaNode& last, const std::string& output);
    std::optional<CMayaShape> Begin(const CMayaNode& origin);
    std::optional<CMayaShape> Unite(const CMayaNode& node);
    std::nullopt_t Fail(MayaLoss loss) {
        m_loss = loss;
        return std::nullopt;
    }

    CMayaGraph& m_graph;
    const CMayaNode& m_mesh;
    MayaLoss m_loss{};
    std::unordered_set<const CMayaNode*> m_open; // steps that are being followed
    std::set<std::string> m_leftOut;
    bool m_isDeformed = false;
    int m_depth = 0;
};

std::optional<CMayaShape> CHistory::Evaluate() {
    std::optional<CMayaShape> shape = Follow(m_mesh, {});
    if (!shape) {
        const bool isSurface = m_mesh.type != "mesh" && m_loss == MayaLoss::history;
        m_graph.NoteLoss(isSurface ? MayaLoss::surface : m_loss, m_mesh.name);
        return std::nullopt;
    }
    if (m_isDeformed) m_graph.NoteLoss(MayaLoss::deformation, m_mesh.name);
    for (const std::string& step : m_leftOut) m_graph.NoteLoss(MayaLoss::step, m_mesh.name + " (" + step + ')');
    return shape;
}

std::optional<CMayaShape> CHistory::Follow(const CMayaNode& last, const std::string& output) {
    constexpr int kDeepest = 100;
    // Limits how deep unions nest, since these recurse; a plain chain of steps is followed in a
    // loop and is held by the budget.
    if (m_depth == kDeepest) return Fail(MayaLoss::history);
    std::vector<std::pair<const CMayaNode*, std::string>> steps{{&last, output}}; // against the flow
    while (true) {
        const auto& [step, plug] = steps.back();
        m_graph.budget.Spend(10);
        // A step that is already open leads back to itself, and the chain would have no end.
        if (!m_open.insert(step).second) return Fail(MayaLoss::damagedMesh);
        const CMayaConnection* const input = GetGeometryInput(m_graph, *step, plug);
        if (!input) break;
        steps.emplace_back(input->source, input->sourcePlug);
    }
    m_depth++;
    std::optional<CMayaShape> shape = Begin(*steps.back().first);
    m_depth--;
    // Closed once the start is made, so that another input of a union may come from the same nodes
    // without passing for a circle.
    for (const auto& [step, plug] : steps) m_open.erase(step);
    if (!shape) return std::nullopt;

    // Begin has already done the work of the first node. A mesh stays in the list, since
    // ApplyMayaStep still has to run for it.
    if (steps.back().first->type != "mesh") steps.pop_back();
    for (const auto& [step, plug] : steps | std::views::reverse) {
        const bool isDeformer = GetDeformerInput(*step, plug);
        // A deformer that is not at rest is noted as a deformation, whatever ApplyMayaStep reports
        // for it.
        m_isDeformed = m_isDeformed || (isDeformer && !IsAtRest(*step));
        switch (ApplyMayaStep(m_graph, *step, plug, *shape)) {
        case MayaStepResult::done: break;
        case MayaStepResult::leftOut:
            if (!isDeformer) m_leftOut.insert(step->name);
            break;
        // With nothing left out before, a misfit is let pass and the history goes on with the
        // shape as it stands.
        case MayaStepResult::misfit:
            if (!m_leftOut.empty()) return Fail(MayaLoss::history); // a step that was left out has made those points
        }
    }
    return shape;
}

std::optional<CMayaShape> CHistory::Begin(const CMayaNode& origin) {
    if (origin.type == "mesh" || origin.hasNewMesh) {
        std::optional<CMayaMesh> mesh = GetStoredMesh(m_graph, origin);
        if (!mesh) return Fail(MayaLoss::damagedMesh);
        return CMayaShape{std::move(*mesh), {}};
    }
    if (origin.type == "polyUnite") return Unite(origin);
    if (origin.type == "nurbsSurface" && origin.Find("cc")) {
        std::optional<CMayaMesh> surface = MakeMayaSurface(m_graph, origin);
        if (!surface) return Fail(MayaLoss::damagedMesh);
        return CMayaShape{std::move(*surface), {}};
    }
    std::optional<CMayaPrimitive> primitive = MakeMayaPrimitive(origin, m_graph.budget);
    if (!primitive) return Fail(MayaLoss::history);
    // Listed like a step that was left out, so that a later misfit ends the evaluation: its
    // indices may belong to the exact primitive.
    if (!primitive->isExact) m_leftOut.insert(origin.name);
    return CMayaShape{std::move(primitive->mesh), {}};
}

std::optional<CMayaShape> CHistory::Unite(const CMayaNode& node) {
    // Sorted by number, because the plugs come in the order of their text, where "ip[10]" stands
    // before "ip[2]", and the order of the parts decides the face numbers.
    std::map<size_t, const CMayaConnection*> inputs;
    for (const auto& [plug, input] : WithPrefix(node.inputs, "ip[")) inputs[GetFirstIndex(plug)] = input;
    if (inputs.empty()) return Fail(MayaLoss::history);
    CMayaShape whole;
    for (const auto& [index, input] : inputs) {
        std::optional<CMayaShape> part = Follow(*input->source, input->sourcePlug);
        if (!part) return std::nullopt;
        m_graph.budget.Spend(part->mesh.GetWeight());
        if (const auto matrix = GetMayaMatrix(m_graph, node, MayaElement("im", index)))
            part->mesh.Transform(*matrix);
        else
            m_leftOut.insert(node.name);
        // Taken before the part is appended: behind 6 faces, the part's face 2 becomes face 8.
        const int faces = int(whole.mesh.GetFaceCount());
        for (const auto& [id, members] : part->groups)
            for (const int face : members) whole.groups[id].push_back(faces + face);
        AppendMesh(whole.mesh, std::move(part->mesh));
    }
    return whole;
}

}

std::optional<CMayaShape> EvaluateMayaMesh(CMayaGraph& graph, const CMayaNode& node) {
    return CHistory(graph, node).Evaluate();
}
