#include "platform/maya/MayaHistory.h"

#include "platform/core/Numbers.h"
#include "platform/maya/MayaPrimitives.h"

#include <unordered_set>

namespace {

/// Lays the stored elements of an array over `elements`. Gaps get `missing`.
template <class Element, class Convert>
void ReadArray(const CMayaNode& node, const std::string& name, size_t width, std::vector<Element>& elements,
               const Element& missing, CMayaBudget& budget, const Convert& convert) {
    node.ForEachElement(name, width, [&](size_t index, const double* numbers) {
        if (index >= elements.size()) {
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
    for (auto& [index, set] : mesh.uvSets) {
        const auto named = set.name.empty() ? indices.end() : indices.find(set.name);
        sets.emplace(named == indices.end() ? index : named->second, std::move(set));
    }
    for (const auto& [name, index] : indices) sets[index].name = name;
    for (auto& [index, set] : sets) {
        if (index == 0 && set.name.empty()) set.name = "map1";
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
        if (mesh.normals.empty()) ReadArray(node, "n", 3, mesh.normals, {kNone, kNone, kNone}, budget, scaled(1));
        ReadUVSets(node, mesh, budget);
        ReadColorSets(node, mesh, budget);
        const bool isBinary = node.Find("o") || node.Find("ci");
        if (isBinary && !WithPrefix(node.attributes, "clst[").empty()) graph.NoteLoss(MayaLoss::colors, node.name);
        if (!node.mesh && (isBinary || !mesh.edges.empty())) return std::nullopt; // its faces are missing
    }
    budget.Spend(mesh.GetWeight());
    return mesh.Complete(budget) ? std::optional(std::move(mesh)) : std::nullopt;
}

void AddTweaks(const CMayaNode& node, const std::string& array, CMayaMesh& mesh, CMayaBudget& budget) {
    const auto add = [&](size_t point, int axis, double by) {
        budget.Spend(1);
        if (point < mesh.points.size()) mesh.points[point][axis] += float(by * node.lengthUnit);
    };
    node.ForEachElement(array, 3, [&](size_t point, const double* by) {
        for (int axis = 0; axis < 3; axis++) add(point, axis, by[axis]);
    });
    for (const auto& [plug, value] : WithPrefix(node.attributes, array + '[')) // "pt[4].px"
        if (plug.back() >= 'x' && plug.back() <= 'z')
            add(GetFirstIndex(plug), plug.back() - 'x', node.GetNumber(plug, 0));
}

bool IsDeformer(const CMayaNode& node) {
    return node.type == "skinCluster" || node.type == "blendShape" || node.type == "tweak";
}

/// Where a step takes the geometry from that it gives to the plug `output`; null for steps that are not known.
const CMayaConnection* GetGeometryInput(const CMayaNode& step, const std::string& output) {
    if (step.type == "mesh") return step.GetInput("i");
    if (step.type == "polyTweak") return step.GetInput("ip");
    if (step.type == "groupParts") return step.GetInput("ig");
    if (step.type == "transformGeometry" && (!step.Find("txf") || step.GetMatrix("txf"))) return step.GetInput("ig");
    return IsDeformer(step) ? step.GetInput(MayaElement("ip", GetFirstIndex(output)) + ".ig") : nullptr;
}

}

std::optional<CMayaShape> EvaluateMayaMesh(CMayaGraph& graph, const CMayaNode& node) {
    const auto lose = [&](MayaLoss kind) { return graph.NoteLoss(kind, node.name), std::nullopt; };
    std::vector<const CMayaNode*> steps{&node}; // against the flow
    std::unordered_set<const CMayaNode*> seen{&node};
    for (const CMayaConnection* input = node.GetInput("i"); input;
         input = GetGeometryInput(*input->source, input->sourcePlug)) {
        graph.budget.Spend(10);
        if (!seen.insert(input->source).second) return lose(MayaLoss::damagedMesh);
        steps.push_back(input->source);
    }

    const CMayaNode& origin = *steps.back();
    const bool isStored = origin.type == "mesh" || origin.hasNewMesh;
    std::optional<CMayaMesh> mesh = isStored ? GetStoredMesh(graph, origin) : MakeMayaPrimitive(origin, graph.budget);
    if (!mesh) return lose(isStored ? MayaLoss::damagedMesh : MayaLoss::history);

    CMayaShape shape{std::move(*mesh), {}};
    for (auto step = steps.rbegin(); step != steps.rend(); ++step) {
        const CMayaNode& at = **step;
        if (at.type == "mesh" || at.type == "polyTweak") {
            AddTweaks(at, at.type == "mesh" ? "pt" : "tk", shape.mesh, graph.budget);
        } else if (at.type == "groupParts") {
            shape.groupParts[at.GetSource("gi")] = &at;
        } else if (at.type == "transformGeometry") {
            graph.budget.Spend(shape.mesh.points.size() + shape.mesh.normals.size());
            shape.mesh.Transform(at.GetMatrix("txf").value_or(CMayaMatrix()));
        } else if (IsDeformer(at)) {
            graph.NoteLoss(MayaLoss::deformation, node.name);
        }
    }
    return shape;
}
