// Writes the archive form of version 17. Whatever a model has no say in gets the values of an empty file.
#include "platform/core/PictureMark.h"
#include "platform/core/Text.h"
#include "platform/skp/FileForms.h"
#include "platform/skp/ModelFile.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <map>
#include <random>
#include <set>
#include <unordered_map>

namespace skp {
namespace {

static_assert(std::endian::native == std::endian::little);

// clang-format off
constexpr std::pair<std::string_view, uint16_t> kVersions[] = {
    {"CArcCurve", 3}, {"CAttribute", 0}, {"CAttributeContainer", 0}, {"CAttributeNamed", 1}, {"CBackgroundImage", 10},
    {"CCamera", 5}, {"CComponent", 11}, {"CComponentBehavior", 5}, {"CComponentDefinition", 10},
    {"CComponentInstance", 5}, {"CConstructionGeometry", 0}, {"CConstructionLine", 1}, {"CConstructionPoint", 0},
    {"CCurve", 4}, {"CDefinitionList", 0}, {"CDib", 3}, {"CDimension", 1}, {"CDimensionLinear", 6},
    {"CDimensionRadial", 2}, {"CDimensionStyle", 4}, {"CDrawingElement", 9}, {"CEdge", 2}, {"CEdgeUse", 1},
    {"CEntity", 5}, {"CFace", 3}, {"CFaceTextureCoords", 4}, {"CFontManager", 0}, {"CGroup", 1}, {"CImage", 1},
    {"CLayer", 2}, {"CLayerManager", 4}, {"CLoop", 1}, {"CMaterial", 12}, {"CMaterialManager", 4}, {"CPageList", 1},
    {"CPolyline3d", 0}, {"CRelationship", 0}, {"CRelationshipMap", 0}, {"CRenderingOptions", 36}, {"CSchemaFile", 1},
    {"CSchemaFilterFile", 0}, {"CSchemaZipFile", 1}, {"CSectionPlane", 2}, {"CShadowInfo", 7}, {"CSkFont", 1},
    {"CSketchCS", 0}, {"CSketchUpModel", 26}, {"CSketchUpPage", 1}, {"CSkpStyle", 1}, {"CSkpStyleManager", 2},
    {"CText", 9}, {"CTextStyle", 5}, {"CTexture", 6}, {"CThumbnail", 1}, {"CVertex", 0}, {"CViewPage", 12},
    {"CWatermark", 1}, {"CWatermarkManager", 2}, {"End-Of-Version-Map", 0},
};
// clang-format on

/// These classes announce themselves with one more than the table says.
constexpr std::string_view kAheadOfTable[] = {"CLayer", "CComponentDefinition", "CComponentInstance", "CSkpStyle"};

/// Colours and switches of the display, two digits a byte.
constexpr std::string_view kRendering =
    "02000000000100010000000000000000000000ffff00ff808080ff0000000101000000000800000001030000000004000000"
    "0005000000000000000000e1e1c8ff8080c8ff000000000000e83f000000000000e03f0000000000000001000000000000f0"
    "bf000000000000f0bf0100000000000000010101008ca5ffff000000003f933fff00000132000000666e8dffc0c0c0ffff00"
    "00ff040000000300000000000000018844e74a1857d63f01ff0000ff01cdcccccccccce43f0001000000000000f03f019a99"
    "99999999e93f";

/// Bytes, texts and pointers.
class CArchiveOut {
public:
    using Number = uint32_t; // of an object; 0 until it is written

    std::string& GetBytes() { return m_bytes; }

    template <class... Values> void U8(Values... values) { (Put(uint8_t(values)), ...); }
    template <class... Values> void U16(Values... values) { (Put(uint16_t(values)), ...); }
    template <class... Values> void U32(Values... values) { (Put(uint32_t(values)), ...); }
    template <class... Values> void F64(Values... values) { (Put(double(values)), ...); }
    template <class Plain> void Put(const Plain& value) {
        m_bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    void Guid() {
        m_guids.push_back(m_bytes.size());
        m_bytes.append(kGuidSize, '\0');
    }
    /// When all else is written: they come from the content, so that the same model gives the same file.
    void FillGuids() {
        uint64_t hash = 0xCBF29CE484222325;
        for (const char byte : m_bytes) hash = (hash ^ uint8_t(byte)) * 0x100000001B3;
        std::mt19937_64 numbers(hash);
        for (const size_t place : m_guids) {
            const uint64_t guid[] = {numbers(), numbers()};
            static_assert(sizeof guid == kGuidSize);
            std::memcpy(m_bytes.data() + place, guid, kGuidSize);
        }
    }
    void String(std::wstring_view text = {}) {
        const std::u16string units = ToUtf16(text);
        m_bytes += kStringMark;
        U8(std::min<size_t>(units.size(), UINT8_MAX));
        if (units.size() >= UINT8_MAX) U16(std::min<size_t>(units.size(), UINT16_MAX));
        if (units.size() >= UINT16_MAX) U32(units.size());
        for (const char16_t unit : units) U16(unit);
    }

    void Null() { U16(0); }
    void Link(Number object) { object < LONG_POINTER ? U16(object) : (U16(LONG_POINTER), U32(object)); }
    void ClassName(std::string_view name, int version) {
        U16(NEW_CLASS, version, name.size());
        m_bytes += name;
    }
    /// The object's body is to follow.
    Number New(std::string_view className) {
        Number& number = m_classes[className];
        if (number == 0) {
            number = m_next++;
            const int version = std::ranges::find(kVersions, className, [](auto& row) { return row.first; })->second;
            ClassName(className, version + int(std::ranges::count(kAheadOfTable, className)));
        } else {
            number < LONG_POINTER ? U16(NEW_OBJECT | number) : (U16(LONG_POINTER), U32(LONG_NEW_OBJECT | number));
        }
        return m_next++;
    }
    /// Points to the object. True when this is the first time, so that its body is to follow.
    bool Once(Number& object, std::string_view className) {
        if (object != 0) return Link(object), false;
        object = New(className);
        return true;
    }

private:
    std::string m_bytes;
    std::map<std::string_view, Number> m_classes;
    Number m_next = FIRST_INDEX;
    static constexpr size_t kGuidSize = 16;
    std::vector<size_t> m_guids; // their places
};

/// Hands out each name once.
class CNames {
public:
    std::wstring Take(const std::wstring& wanted) {
        std::wstring name = wanted;
        while (name.empty() || !m_used.insert(name).second) name = wanted + L'#' + std::to_wstring(++m_last[wanted]);
        return name;
    }

private:
    std::set<std::wstring> m_used;
    std::map<std::wstring, int> m_last;
};

class CArchiveWriter : private CArchiveOut {
public:
    explicit CArchiveWriter(const Model& model)
        : m_model(model), m_vertices(model.vertices.size()), m_edges(model.edges.size()),
          m_materials(model.materials.size()), m_layers(model.layers.size()), m_definitions(model.definitions.size()) {}

    std::string Write(std::span<const Index> definitions);

private:
    struct Curve {
        Number number = 0;
        uint32_t edges = 0;
    };

    void WriteId();
    void WriteEntity() { U8(0, 0, 0); }
    void WriteEntityWithId() { Null(), WriteId(); }
    void WriteLook(const Element& element);
    void WriteBehaviour();
    void WriteCamera();
    void WriteOptions();
    void WriteMaterialBody(const Material& material, const std::wstring& name, bool ofLayer);
    Number WriteLayer(const Layer& layer);
    void WriteDefinition(Index index);
    void WriteEntities(const Entities& entities);
    void WriteEdge(Index index);
    void WriteFace(const Face& face);
    void WriteMappings(const std::array<Mapping, 2>& sides);
    void WritePlacement(const Placement& placement);
    Number WriteFont(std::wstring_view name);
    void WriteViewsAndStyles();

    const Model& m_model;
    std::vector<Number> m_vertices, m_edges, m_materials, m_layers, m_definitions;
    std::unordered_map<Index, Curve> m_curves; // of the entities that are being written
    std::map<const std::string*, Number> m_pictures;
    CNames m_definitionNames;
    Layer m_firstLayer{L"Layer0"};
    uint64_t m_nextId = 1;
};

std::string CArchiveWriter::Write(std::span<const Index> definitions) {
    String(kFileMark), String(L"{17.0.1}"), Guid(), String(), U32(0);
    ClassName("CVersionMap", 0);
    for (const auto& [name, version] : kVersions) String(FromUtf8(name)), U32(version);

    U32(1, 1200, 0);
    const size_t placeOfNextId = GetBytes().size();
    Put(m_nextId), Null(), U8(true), WriteBehaviour(), String();
    WriteOptions();
    WriteCamera(), WriteEntity();
    for (size_t i = 0; i < kRendering.size(); i += 2) U8(std::stoi(std::string(kRendering.substr(i, 2)), nullptr, 16));
    U32(0, 1);

    WriteEntity(), WriteLook({});
    WriteEntity(), U32(m_materials.size());
    CNames names;
    for (size_t i = 0; i < m_materials.size(); i++) {
        m_materials[i] = New("CMaterial");
        WriteMaterialBody(m_model.materials[i], names.Take(m_model.materials[i].name), false);
    }
    Null();

    const Index first = m_model.firstLayer;
    if (first != kNone) m_firstLayer = m_model.layers[first];
    WriteEntity(), U32(m_layers.size() + (first == kNone));
    const Number activeLayer = WriteLayer(m_firstLayer);
    for (Index i = 0; i < m_layers.size(); i++) m_layers[i] = i == first ? 0 : WriteLayer(m_model.layers[i]);
    Link(activeLayer);

    U32(definitions.size());
    for (const Index definition : definitions) WriteDefinition(definition);
    WriteEntities(m_model.entities);
    WriteViewsAndStyles();
    std::memcpy(GetBytes().data() + placeOfNextId, &m_nextId, sizeof m_nextId);
    FillGuids();
    return std::move(GetBytes());
}

/// A mask of the bytes that are not 0, and those.
void CArchiveWriter::WriteId() {
    const auto bytes = std::bit_cast<std::array<uint8_t, 8>>(m_nextId++);
    unsigned mask = 0;
    for (size_t i = 0; i < bytes.size(); i++) mask |= unsigned(bytes[i] != 0) << i;
    U8(mask);
    for (const uint8_t byte : bytes)
        if (byte != 0) U8(byte);
}

void CArchiveWriter::WriteLook(const Element& element) {
    Link(element.material == kNone ? 0 : m_materials[element.material]);
    U8(element.hidden, true, true, element.smooth, element.smooth, false); // shadows, line, shading, locked
    Link(element.layer == kNone ? 0 : m_layers[element.layer]);
}

void CArchiveWriter::WriteBehaviour() { WriteEntity(), U8(false, false), U32(0), U8(0), U32(0); }

void CArchiveWriter::WriteCamera() {
    New("CCamera");
    F64(0, 0, 500, 0, 0, 0, 0, 1, 0, 1, 1000); // eye, target, up, near, far
    U8(true), F64(30, 133, 0, 0, 0, 0), U8(true, false), String(), F64(0), U8(false), F64(1, 0, 0);
}

void CArchiveWriter::WriteOptions() {
    U32(3, 1), String(L"UnitsOptions");
    String(L"LengthUnit"), U8(VALUE_INTEGER), U32(m_model.unit.value_or(INCHES)), String();
    New("CAttributeContainer"), WriteEntity();
    New("CAttributeNamed"), WriteEntity(), U32(0), String(L"ModelProperties");
    for (const wchar_t* key : {L"IsClassified", L"IsDynamic", L"IsLive"}) String(key), U8(VALUE_BOOL, false);
    String(), U32(0);
    Null(), Null();
}

void CArchiveWriter::WriteMaterialBody(const Material& material, const std::wstring& name, bool ofLayer) {
    WriteEntityWithId(), String(name), U8(material.texture.has_value());
    if (material.texture) {
        const Texture& texture = *material.texture;
        WriteEntity();
        if (!texture.picture) {
            Null();
        } else if (Once(m_pictures[texture.picture.get()], "CDib")) {
            constexpr uint32_t kQuality = 90;
            const bool isJpeg = GetPictureExtension(*texture.picture) == L".jpg";
            U32(isJpeg ? PICTURE_JPEG : PICTURE_PNG, texture.picture->size());
            GetBytes() += *texture.picture;
            if (isJpeg) U32(kQuality);
        }
        F64(texture.width, texture.height), String(texture.fileName), Put(material.color);
    }
    const bool isTransparent = material.opacity < 1;
    U8(ofLayer), Put(material.color), String(), U32(material.type, material.tinting);
    F64(isTransparent ? 1 - material.opacity : 0.5), U8(isTransparent);
}

CArchiveOut::Number CArchiveWriter::WriteLayer(const Layer& layer) {
    const Number number = New("CLayer");
    WriteEntityWithId(), String(layer.name), U8(layer.hidden);
    WriteMaterialBody({{}, {255, 84, 84, 255}}, L"Layer_" + layer.name, true);
    U32(0);
    return number;
}

void CArchiveWriter::WriteDefinition(Index index) {
    const Definition& definition = m_model.definitions[index];
    m_definitions[index] = New("CComponentDefinition");
    WriteEntity(), WriteLook(definition);
    WriteEntity(), U32(0), Null(); // no materials
    WriteEntity(), U32(1), Link(WriteLayer(m_firstLayer));
    U32(0); // no definitions
    WriteEntities(definition.entities);
    Guid(), String(m_definitionNames.Take(definition.name)), String(), String(), U32(0), U8(false), F64(0, 0, 0);
    WriteBehaviour(), U32(definition.kind);
    New("CThumbnail"), WriteEntity(), WriteCamera(), Null();
}

void CArchiveWriter::WriteEntities(const Entities& entities) {
    m_curves = {};
    for (const Index edge : entities.edges)
        if (m_model.edges[edge].curve != kNone) m_curves[m_model.edges[edge].curve].edges++;
    U32(entities.edges.size() + entities.faces.size() + entities.placements.size());
    for (const Index edge : entities.edges) WriteEdge(edge);
    for (const Index face : entities.faces) WriteFace(m_model.faces[face]);
    for (const Index placement : entities.placements) WritePlacement(m_model.placements[placement]);
    U32(0), Null(); // no relationships
}

void CArchiveWriter::WriteEdge(Index index) {
    if (!Once(m_edges[index], "CEdge")) return;
    const Edge& edge = m_model.edges[index];
    WriteEntityWithId(), WriteLook(edge);
    for (const Index vertex : {edge.start, edge.end})
        if (Once(m_vertices[vertex], "CVertex")) WriteEntityWithId(), Put(m_model.vertices[vertex]);
    if (edge.curve == kNone) return Null();
    Curve& curve = m_curves[edge.curve];
    if (Once(curve.number, "CCurve")) WriteEntityWithId(), U8(false), U32(curve.edges);
}

void CArchiveWriter::WriteFace(const Face& face) {
    New("CFace");
    face.mappings == kNone ? Null() : WriteMappings(m_model.mappings[face.mappings]);
    WriteId(), WriteLook(face);
    Put(face.normal), F64(-Dot(face.normal, m_model.vertices[m_model.GetStart(face.corners[0])]));
    U32(face.holeStarts.size() + 1);
    for (size_t loop = 0, corner = 0; loop <= face.holeStarts.size(); loop++) {
        const Number number = New("CLoop");
        WriteEntity(), U8(loop == 0, false); // outline, known to be convex
        for (const size_t end = loop < face.holeStarts.size() ? face.holeStarts[loop] : face.corners.size();
             corner < end; corner++) {
            New("CEdgeUse"), WriteEntity();
            WriteEdge(face.corners[corner].edge), U8(face.corners[corner].reversed), Link(number);
        }
        Null();
    }
    Link(face.backMaterial == kNone ? 0 : m_materials[face.backMaterial]);
}

void CArchiveWriter::WriteMappings(const std::array<Mapping, 2>& sides) {
    New("CAttributeContainer"), WriteEntity();
    New("CFaceTextureCoords"), WriteEntity(), U32(0);
    for (const Mapping& side : sides) Put(side.matrix), Put(side.direction);
    U32(0, 0, sides[FRONT].flags, sides[BACK].flags); // no pins
    Null();
}

void CArchiveWriter::WritePlacement(const Placement& placement) {
    constexpr std::string_view kClassNames[] = {"CComponentInstance", "CGroup", "CImage"};
    New(kClassNames[placement.kind]), WriteEntityWithId(), WriteLook(placement);
    Link(m_definitions[placement.definition]), Put(placement.transformation), String(placement.name), Guid();
}

CArchiveOut::Number CArchiveWriter::WriteFont(std::wstring_view name) {
    const Number number = New("CSkFont");
    WriteEntityWithId(), String(name), U8(false, false), U32(12), U8(false), F64(1);
    return number;
}

void CArchiveWriter::WriteViewsAndStyles() {
    // Shadows, saved views, axes
    WriteEntity(), U32(0), U8(false), String(), String(), F64(0, 0, 0, 0, 1, 0), U8(0, 1, 1, 0), U32(80, 20), U8(false);
    WriteEntity(), U32(0), Null();
    WriteEntity(), WriteLook({}), F64(0, 0, 0, 1, 0, 0, 0, 1, 0, 0, 0, 1);
    GetBytes().append(64, '\0');

    // The looks of dimensions and of texts, and the list of their fonts
    WriteEntity(), U32(0);
    const Number dimensionFont = WriteFont(L"Arial");
    U8(false, true), U32(5, 10, 1, 3, 10), U8(false), Put(Color{255, 0, 0, 255}), U8(true, false), F64(0.6), U8(false);
    F64(10), Put(Color{64, 64, 64, 255}), Put(Color{}), U32(1);
    WriteEntity();
    const Number textFont = WriteFont(L"Tahoma");
    U32(2, 1), U8(false), U32(3), U8(true), Put(Color{0, 0, 0, 255}), Put(Color{0, 0, 0, 255}), Link(textFont);
    WriteEntity(), U32(2), Link(dimensionFont), Link(textFont), Null();

    // Styles, watermarks
    WriteEntity(), U32(1);
    const Number style = New("CSkpStyle");
    WriteEntityWithId(), Guid(), String(), U32(3), String(L"Style"), String(), U32(0);
    Link(style), Null(), U8(false);
    WriteEntity(), U32(0);
    U32(0), U8(true), U32(0);
}

}

std::optional<std::string> WriteModel(const Model& model) {
    const std::optional<std::vector<Index>> definitions = OrderDefinitions(model);
    if (!definitions) return {};
    return CArchiveWriter(model).Write(*definitions);
}

}
