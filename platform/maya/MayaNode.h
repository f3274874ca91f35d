#pragma once

#include "platform/maya/MayaMesh.h"

#include <memory>
#include <ranges>
#include <set>
#include <string_view>

struct CMayaNode;

/// The first and the last of consecutive faces, edges or points.
using MayaRange = std::pair<int, int>;

/// What a file says of one attribute; which member counts depends on the attribute.
struct CMayaAttribute {
    /// The numbers of an array's elements from `first` on, or those of a plain attribute.
    struct Run {
        size_t first = 0;
        std::vector<double> numbers{};
    };
    std::vector<Run> runs{};
    std::string text{};
    std::vector<MayaRange> faces{}, edges{}, points{};
    std::string type{}; ///< as written behind "-type"
};

/// Plugs are attributes by their short names, with every index spelled out: "iog[0].og[2]".
struct CMayaConnection {
    CMayaNode* source;
    std::string sourcePlug;
    CMayaNode* target;
    std::string targetPlug;
    bool isAppended = false; ///< takes the next free element of the target's array, whichever that is
    bool isCut = false;
    bool isFromFile = false;
};

/// A node of the graph, which owns it and alone changes its name, relatives and connections.
struct CMayaNode {
    template <class Value> using ByName = std::map<std::string, Value, std::less<>>;

    bool IsTransform() const;
    bool IsShape() const { return !parents.empty() && !IsTransform(); }
    /// Without the mark of built-in nodes.
    std::string GetName() const { return name.starts_with(':') ? name.substr(1) : name; }

    // Attributes that a file does not set have the default that the caller gives.

    const CMayaAttribute* Find(std::string_view attribute) const;
    double GetNumber(std::string_view attribute, double missing) const;
    /// The components may also be set one by one, under the name with one of these letters behind it.
    MayaVector GetVector(std::string_view attribute, const MayaVector& missing, std::string_view letters = "xyz") const;
    std::optional<CMayaMatrix> GetMatrix(std::string_view attribute, size_t element = 0) const;
    std::string GetText(std::string_view attribute) const;
    /// Calls `body(index, numbers)` for the stored elements of an array.
    template <class Body> void ForEachElement(std::string_view attribute, size_t width, const Body& body) const {
        if (const CMayaAttribute* found = Find(attribute))
            for (const CMayaAttribute::Run& run : found->runs)
                for (size_t i = 0; i < run.numbers.size() / width; i++) body(run.first + i, &run.numbers[i * width]);
    }

    /// For readers: the attribute that "vt[4:7]" or "t" names, with a new run for its numbers.
    CMayaAttribute& Store(std::string_view plug, std::string* key = nullptr);

    void SetNumber(const std::string& attribute, double value) { Set(attribute, {.runs = {{0, {value}}}}); }
    void SetColor(const std::string& attribute, const MayaFloat3& color);
    void SetText(const std::string& attribute, std::string text) { Set(attribute, {.text = text, .type = "string"}); }
    void SetFaces(const std::string& attribute, std::vector<MayaRange> faces);
    /// Removes the attributes whose names begin like this.
    void Erase(std::string_view prefix);
    /// Replaces the geometry, with its tweaks.
    void SetMesh(CMayaMesh geometry);

    /// The connection that ends at a plug; null when there is none.
    CMayaConnection* GetInput(std::string_view plug) const;
    CMayaNode* GetSource(std::string_view plug) const;
    /// From this node to its parent, in centimetres.
    CMayaMatrix GetLocalMatrix() const;

    std::string name, type;
    std::vector<CMayaNode*> parents, children; ///< the top nodes of the DAG have the world as their parent
    ByName<CMayaAttribute> attributes;
    ByName<CMayaConnection*> inputs;                                   ///< by their plug here
    std::multimap<std::string, CMayaConnection*, std::less<>> outputs; ///< the same
    ByName<size_t> arrayEnds;                                          ///< behind the last connected element
    /// As far as the reader put it together, see `EvaluateMayaMesh`; all of it after `SetMesh`.
    std::unique_ptr<CMayaMesh> mesh;
    double lengthUnit = 1; ///< centimetres and radians for each unit of the stored numbers
    double angleUnit = 1;

    enum Origin { made, inFile, inReference } origin = made;
    std::set<std::string, std::less<>> changed; ///< attributes set or erased since the file was read
    bool hasNewMesh = false;

private:
    void Set(const std::string& attribute, CMayaAttribute value);
};

/// The entries of a map whose keys begin with a prefix.
template <class Map> auto WithPrefix(Map& map, std::string_view prefix) {
    return std::ranges::subrange(map.lower_bound(prefix), map.lower_bound(std::string(prefix) + '\xff'));
}

/// "name[index]"
std::string MayaElement(std::string_view name, size_t index);
/// The number in the first brackets of a plug, 0 without one.
size_t GetFirstIndex(std::string_view plug);
