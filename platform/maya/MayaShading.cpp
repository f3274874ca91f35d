/*
 * Follows connections in a Maya node graph to find how a mesh is shaded, without changing the
 * mesh. The path runs from an instance's outputs to its sets, from a set back to its surface
 * shader, and from there to the shader's values and upstream file texture. That texture can then
 * be matched with a UV set of the mesh. The searches charge their work to the graph's budget as
 * they go.
 */
#include "platform/maya/MayaShading.h"

#include "platform/core/Lookup.h"

#include <unordered_set>

std::vector<CMayaMembership> GetMayaSets(CMayaGraph& graph, const CMayaNode& node, const CMayaShape& shape,
                                         size_t instance) {
    const std::string whole = MayaElement("iog", instance);
    const std::vector<MayaRange> all{{0, INT32_MAX}};
    std::vector<CMayaMembership> sets;
    for (const auto& [plug, connection] : WithPrefix(node.outputs, whole)) {
        graph.budget.Spend(10);
        if (!connection->targetPlug.starts_with("dsm")) continue;
        // A group under this id, as filled by a groupParts step and renumbered by later ones, goes
        // before the face list stored on the plug.
        if (const std::vector<int>* group = FindValue(shape.groups, node.GetSource(plug + ".gid"))) {
            graph.budget.Spend(1 + group->size() / 4);
            sets.push_back({connection->target, *group});
            continue;
        }
        const CMayaAttribute* const listed = node.Find(plug + ".gcl");
        if (plug != whole && !listed) continue;
        CMayaMembership& membership = sets.emplace_back(CMayaMembership{connection->target, {}});
        for (const auto& [first, last] : plug == whole ? all : listed->faces) {
            // Ranges include their last face, and adding 1LL keeps INT32_MAX from overflowing.
            // Faces 4 to 9 of a mesh with 8 faces give 4 up to 8, so four faces.
            const int64_t begin = std::max(first, 0), end = std::min<int64_t>(last + 1LL, shape.mesh.GetFaceCount());
            graph.budget.Spend(1 + uint64_t(std::max<int64_t>(end - begin, 0)) / 4);
            for (int64_t face = begin; face < end; face++) membership.faces.push_back(int(face));
        }
    }
    return sets;
}

CMayaNode* GetMayaSurfaceShader(CMayaGraph& graph, const CMayaNode& set) {
    if (set.type != "shadingEngine") return nullptr;
    CMayaNode* const shader = set.GetSource("ss");
    return !shader && set.name.starts_with(':') ? &graph.GetBuiltIn(":lambert1") : shader;
}

std::optional<CMayaLambert> GetMayaLambert(const CMayaNode& shader) {
    const std::string& type = shader.type;
    const bool reflects = type == "phong" || type == "phongE" || type == "blinn" || type == "anisotropic";
    if (!reflects && type != "lambert") return std::nullopt;
    const auto color = [&](const char* attribute, double grey) {
        return shader.GetVector(attribute, {grey, grey, grey}, "rgb");
    };
    // Without a stored value the colour is mid grey, or black when something is connected to it.
    CMayaLambert values{color("c", shader.GetInput("c") ? 0 : 0.5), color("ambc", 0), color("it", 0), {}, {}, {}};
    if (reflects) values.specular = color("sc", 0.5);
    if (type == "phong") values.cosinePower = shader.GetNumber("cp", 20);
    if (type == "blinn") values.eccentricity = shader.GetNumber("ec", 0.3);
    return values;
}

CMayaNode* FindMayaColorTexture(CMayaGraph& graph, const CMayaNode& shader) {
    std::vector<CMayaNode*> queue;
    // Null is marked as seen so that unconnected plugs drop out, and the shader so that a cycle
    // cannot queue it again.
    std::unordered_set<const CMayaNode*> seen{&shader, nullptr};
    const auto add = [&](CMayaNode* node) {
        graph.budget.Spend(1);
        if (seen.insert(node).second) queue.push_back(node);
    };
    for (const char* plug : kMayaColorPlugs) add(shader.GetSource(plug));
    // Goes by index because add() grows the queue. First in, first out makes the first file found
    // the nearest.
    for (size_t i = 0; i < queue.size(); i++) {
        if (queue[i]->type == "file") return queue[i];
        for (const auto& [plug, connection] : queue[i]->inputs) add(connection->source);
    }
    return nullptr;
}

int GetMayaUVSetOfTexture(CMayaGraph& graph, const CMayaNode& texture, const CMayaNode& mesh) {
    const CMayaNode* const placement = texture.GetSource("uv");
    const CMayaNode* const chooser = placement ? placement->GetSource("uv") : nullptr;
    for (const auto& [plug, connection] : WithPrefix(mesh.outputs, "uvst[")) {
        graph.budget.Spend(1);
        if (connection->target == chooser) return int(GetFirstIndex(plug));
    }
    return 0;
}
