/*
 * Keeps the numbers, texts and ranges stored on one node of the graph, and turns them into values,
 * vectors and matrices. Readers put data in through `Store`; the setters replace a whole attribute
 * through `Set`, which also notes its name in `changed`, as `Store` does not. The attribute
 * getters go through `Find` and give the caller's default or an empty result where nothing is
 * stored. `GetLocalMatrix` builds on them and turns stored units into centimetres and radians.
 */
#include "platform/maya/MayaNode.h"

#include "platform/core/Lookup.h"
#include "platform/core/Numbers.h"

std::string MayaElement(std::string_view name, size_t index) {
    return std::string(name) + '[' + std::to_string(index) + ']';
}

size_t GetFirstIndex(std::string_view plug) {
    int32_t index = 0;
    if (const size_t open = plug.find('['); open != plug.npos)
        ParseNumber(plug.data() + open + 1, plug.data() + plug.size(), index);
    // The cast would make a negative index huge, so it counts as 0.
    return size_t(std::max(index, 0));
}

bool CMayaNode::IsTransform() const {
    return type == "transform" || type == "joint" || type == "ikHandle" || type == "ikEffector" ||
           type.ends_with("Constraint") || (!children.empty() && type != "mesh");
}

const CMayaAttribute* CMayaNode::Find(std::string_view attribute) const { return FindValue(attributes, attribute); }

double CMayaNode::GetNumber(std::string_view attribute, double missing) const {
    ForEachElement(attribute, 1, [&](size_t index, const double* number) {
        if (index == 0) missing = *number;
    });
    return missing;
}

// A triple under the plain name is read first and single components override it: "t" = (1, 2, 3)
// with "ty" = 5 gives (1, 5, 3).
MayaVector CMayaNode::GetVector(std::string_view attribute, const MayaVector& missing, std::string_view letters) const {
    MayaVector value = missing;
    ForEachElement(attribute, 3, [&](size_t, const double* numbers) { value = {numbers[0], numbers[1], numbers[2]}; });
    for (size_t i = 0; i < letters.size(); i++) value[i] = GetNumber(std::string(attribute) + letters[i], value[i]);
    return value;
}

std::optional<CMayaMatrix> CMayaNode::GetMatrix(std::string_view attribute, size_t element) const {
    const CMayaAttribute* found = Find(attribute);
    if (!found) return std::nullopt;
    // The run has to begin exactly at the element and hold 16 numbers; the last number of each row
    // is dropped.
    const auto run = std::ranges::find(found->runs, element, &CMayaAttribute::Run::first);
    if (run == found->runs.end() || run->numbers.size() != 16) return std::nullopt;
    CMayaMatrix matrix;
    for (int row = 0; row < 4; row++) std::copy_n(&run->numbers[row * 4], 3, matrix.m[row]);
    return matrix;
}

std::string CMayaNode::GetText(std::string_view attribute) const {
    const CMayaAttribute* found = Find(attribute);
    return found ? found->text : std::string();
}

CMayaAttribute& CMayaNode::Store(std::string_view plug, std::string* key) {
    // The last brackets hold the index and what stands before them is the key: "iog[0].og[2]" is
    // kept under "iog[0].og" with a run from 2. A plain name replaces earlier numbers, an indexed
    // one adds a run to them.
    const size_t open = plug.ends_with(']') ? plug.rfind('[') : plug.npos;
    const auto place = attributes.try_emplace(std::string(plug.substr(0, open))).first;
    if (key) *key = place->first;
    if (open == plug.npos) place->second.runs.clear();
    place->second.runs.push_back({open == plug.npos ? 0 : GetFirstIndex(plug.substr(open))});
    return place->second;
}

void CMayaNode::Set(const std::string& attribute, CMayaAttribute value) {
    attributes[attribute] = std::move(value);
    changed.insert(attribute);
}

void CMayaNode::SetColor(const std::string& attribute, const MayaFloat3& color) {
    Set(attribute, {.runs = {{0, {color[0], color[1], color[2]}}}, .type = "float3"});
}

void CMayaNode::SetFaces(const std::string& attribute, std::vector<MayaRange> faces) {
    Set(attribute, {.faces = std::move(faces), .type = "componentList"});
}

void CMayaNode::Erase(std::string_view prefix) {
    const auto range = WithPrefix(attributes, prefix);
    // The names are noted first, as they are gone after the erasing.
    for (const auto& [attribute, value] : range) changed.insert(attribute);
    attributes.erase(range.begin(), range.end());
}

void CMayaNode::SetMesh(CMayaMesh geometry) {
    for (const char* whole : {"vt", "ed", "fc", "n", "pt", "uvst", "clst", "cuvs", "ccls", "cd", "cvd", "pd", "hfd"}) {
        // The plain name and its bracketed forms are removed separately, since `Erase("n")` would
        // take every attribute that begins with n.
        attributes.erase(whole);
        changed.insert(whole);
        Erase(std::string(whole) + '[');
    }
    mesh = std::make_unique<CMayaMesh>(std::move(geometry));
    hasNewMesh = true;
}

CMayaConnection* CMayaNode::GetInput(std::string_view plug) const { return GetValueOr(inputs, plug, nullptr); }

CMayaNode* CMayaNode::GetSource(std::string_view plug) const {
    const CMayaConnection* input = GetInput(plug);
    return input ? input->source : nullptr;
}

CMayaMatrix CMayaNode::GetLocalMatrix() const {
    const auto shift = [&](const char* attribute, double sign = 1) {
        return CMayaMatrix::Shift(GetVector(attribute, {}) * (sign * lengthUnit));
    };
    const auto turn = [&](const char* attribute, int order = 0) {
        return CMayaMatrix::Turn(GetVector(attribute, {}) * angleUnit, order);
    };
    // The factors act from left to right: scale and shear around "sp", then the turns around "rp",
    // and "t" last. Only "r" heeds the order in "ro".
    return shift("sp", -1) * CMayaMatrix::Scale(GetVector("s", {1, 1, 1})) *
           CMayaMatrix::Shear(GetVector("sh", {}, "")) * shift("sp") * shift("spt") * shift("rp", -1) * turn("ra") *
           turn("r", ToInt(GetNumber("ro", 0))) * turn("jo") * shift("rp") * shift("rpt") * shift("t");
}
