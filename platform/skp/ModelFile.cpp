#include "platform/skp/ModelFile.h"

#include "platform/core/ByteReader.h"
#include "platform/core/Text.h"
#include "platform/skp/FileForms.h"

namespace skp {
namespace {

constexpr long kOldestVersion = 6;

bool IsSound(const Model& model, const Edge& edge) {
    return edge.start != kNone && edge.end != kNone && IsUsable(model.vertices[edge.start]) &&
           IsUsable(model.vertices[edge.end]);
}

bool IsSound(const Model& model, const Face& face) {
    const size_t outline = face.holeStarts.empty() ? face.corners.size() : face.holeStarts[0];
    return outline >= 3 && std::ranges::all_of(face.corners, [&](const EdgeUse& use) {
               return use.edge != kNone && IsSound(model, model.edges[use.edge]);
           });
}

bool IsSound(const Model&, const Placement& placement) {
    const double divisor = placement.transformation.back();
    return placement.definition != kNone && divisor != 0 &&
           std::ranges::all_of(placement.transformation, [&](double value) { return IsUsable(value / divisor); });
}

size_t RemoveDamaged(const Model& model, Entities& entities) {
    const auto remove = [&](std::vector<Index>& list, const auto& all) {
        return std::erase_if(list, [&](Index i) { return !IsSound(model, all[i]); });
    };
    return remove(entities.edges, model.edges) + remove(entities.faces, model.faces) +
           remove(entities.placements, model.placements);
}

}

std::wstring ReadString(CByteReader& in) {
    if (in.Text(kStringMark.size()) != kStringMark) in.Fail("no text where one belongs");
    uint32_t length = in.U8();
    if (length == UINT8_MAX) length = in.U16();
    if (length == UINT16_MAX) length = in.U32();
    if (!in.CheckCount(length, sizeof(char16_t))) return {};
    std::u16string units(length, 0);
    for (char16_t& unit : units) unit = in.U16();
    return FromUtf16(units);
}

Vector ReadVector(CByteReader& in) { return {in.F64(), in.F64(), in.F64()}; }

ReadResult ReadModel(std::string_view file, Model& model) {
    CByteReader in(file);
    if (ReadString(in) != kFileMark) return {ReadResult::NO_MODEL};
    const std::wstring version = ReadString(in); // "{17.0.1}"
    if (!version.starts_with(L'{')) return {ReadResult::NO_MODEL};
    if (std::wcstol(version.c_str() + 1, nullptr, 10) < kOldestVersion) return {ReadResult::TOO_OLD};

    // The version doesn't tell the form: 21 exists in both.
    if (file.substr(in.Position()).starts_with("VFF"))
        ReadZipForm(in, model);
    else
        ReadArchiveForm(in, model);
    if (in.Failed()) return {ReadResult::DAMAGED, in.Reason(), in.FailedAt()};

    size_t damaged = RemoveDamaged(model, model.entities);
    for (Definition& definition : model.definitions) damaged += RemoveDamaged(model, definition.entities);
    if (!OrderDefinitions(model)) return {ReadResult::ENDLESS_NESTING};
    return {.damagedElements = damaged};
}

}
