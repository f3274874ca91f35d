/*
 * Walks an archive from front to back and fills the model. Classes and objects are numbered in
 * m_objects in the order in which they are met, and links use these numbers. For a new object
 * ReadPointer calls the reader that kClasses names, whose body may hold pointers again, so reading
 * is recursive. One value too many or too few would shift whatever follows, so the order of the
 * reads is fixed and unneeded parts are read by the same functions. Errors are kept in the byte
 * reader, which the loops check.
 */
#include "platform/skp/ArchiveReader.h"

#include "platform/core/Lookup.h"
#include "platform/core/Text.h"

#include <algorithm>
#include <bit>
#include <utility>

namespace skp {

// ReadPointer looks a name up here and keeps the row number in the class's entry of m_objects. A
// class without a row fails the read, since nothing tells how long its objects are; so classes
// that the model has no use for need one too.
const CArchiveReader::Class CArchiveReader::kClasses[] = {
    {"CVertex", &CArchiveReader::ReadVertex},
    {"CEdge", &CArchiveReader::ReadEdge},
    {"CEdgeUse", &CArchiveReader::ReadEdgeUse},
    {"CLoop", &CArchiveReader::ReadLoop},
    {"CFace", &CArchiveReader::ReadFace},
    {"CCurve", &CArchiveReader::ReadCurve},
    {"CArcCurve", &CArchiveReader::ReadArcCurve},
    {"CComponentDefinition", &CArchiveReader::ReadDefinition},
    {"CComponentInstance", &CArchiveReader::ReadPlacement<Placement::INSTANCE>},
    {"CGroup", &CArchiveReader::ReadPlacement<Placement::GROUP>},
    {"CImage", &CArchiveReader::ReadPlacement<Placement::IMAGE>},
    {"CMaterial", &CArchiveReader::ReadMaterial},
    {"CDib", &CArchiveReader::ReadPicture},
    {"CLayer", &CArchiveReader::ReadLayer},
    {"CLayerGroup", &CArchiveReader::SkipLayerGroup},
    {"CAttributeContainer", &CArchiveReader::ReadAttributes},
    {"CAttributeNamed", &CArchiveReader::SkipNamedAttribute},
    {"CFaceTextureCoords", &CArchiveReader::ReadMappings},
    {"CThumbnail", &CArchiveReader::SkipTwoPointers},
    {"CRelationship", &CArchiveReader::SkipTwoPointers},
    {"CCamera", &CArchiveReader::SkipCamera},
    {"CConstructionPoint", &CArchiveReader::SkipGuidePoint},
    {"CConstructionLine", &CArchiveReader::SkipGuideLine},
    {"CText", &CArchiveReader::SkipText},
    {"CDimensionLinear", &CArchiveReader::SkipLinearDimension},
    {"CDimensionRadial", &CArchiveReader::SkipRadialDimension},
    {"CSkFont", &CArchiveReader::SkipFont},
    {"CCustomLineStyle", &CArchiveReader::SkipLineStyle},
    {"CSectionPlane", &CArchiveReader::SkipSectionPlane},
    {"CPolyline3d", &CArchiveReader::SkipPolyline},
};

/// One step into an object or an array; fails the read before the stack runs out.
class CArchiveReader::CLevel {
public:
    explicit CLevel(CArchiveReader& reader) : m_depth(reader.m_depth) {
        // This only marks the reader as failed; ReadNewObject checks for that before it reads a
        // body. A component inside another can take two levels, one for its placement and one for
        // its definition.
        if (++m_depth > 2 * kDeepestNesting + 20) reader.m_in.Fail("objects nested too deeply");
    }
    ~CLevel() { m_depth--; }

private:
    int& m_depth;
};

/// The number of the object; 0 for null and after a failure.
size_t CArchiveReader::ReadPointer() {
    // The tag brings a new class with its first object, a new object of a known class, or the
    // number of an earlier object. Classes take numbers as well: with 10 entries in m_objects, a
    // new class becomes 10 and its object 11, and a later NEW_OBJECT tag with 10 makes another
    // object of that class.
    const uint32_t tag = m_in.U16();
    if (tag == NEW_CLASS) {
        m_in.Skip(2);
        const std::string_view name = m_in.Text(m_in.U16());
        const Class* found = std::ranges::find(kClasses, name, &Class::name);
        if (found == std::end(kClasses)) {
            // Only a short name of printable characters goes into the message, as damaged data may
            // hold anything.
            const bool isPlain =
                name.size() < 40 && std::ranges::all_of(name, [](char c) { return c > ' ' && c < 127; });
            return m_in.Fail("unknown kind of object" + (isPlain ? " " + std::string(name) : ""));
        }
        m_objects.push_back({CLASS, false, Index(found - kClasses)});
        return ReadNewObject(m_objects.size() - 1);
    }
    // After LONG_POINTER the number follows in 32 bits, with a flag of its own for new objects.
    const uint32_t value = tag == LONG_POINTER ? m_in.U32() : tag;
    const uint32_t newObject = tag == LONG_POINTER ? LONG_NEW_OBJECT : NEW_OBJECT;
    if (value & newObject) return ReadNewObject(value & ~newObject);
    return value < m_objects.size() ? value : m_in.Fail("link to a missing object");
}

size_t CArchiveReader::ReadNewObject(size_t classNumber) {
    const CLevel level(*this);
    if (classNumber >= m_objects.size() || m_objects[classNumber].kind != CLASS) m_in.Fail("object without a class");
    if (m_in.Failed()) return 0;
    // The number is given before the body is read, so the objects inside get higher ones and can
    // link back to this one. m_objects may grow meanwhile, which is why readers get the number and
    // not a reference.
    const Self self = m_objects.size();
    m_objects.emplace_back();
    (this->*kClasses[m_objects[classNumber].index].read)(self);
    return self;
}

// Null and objects of another kind both give kNone without failing the read. A new object behind
// the pointer is read whole first.
Index CArchiveReader::ReadLink(Kind kind) {
    const size_t number = ReadPointer();
    return m_objects[number].kind == kind ? m_objects[number].index : kNone;
}

uint32_t CArchiveReader::ReadListSize() {
    const uint32_t size = m_in.U32();
    // A count that CheckCount refuses becomes 0, so that callers don't loop over it.
    return m_in.CheckCount(size, 1) ? size : 0;
}

void CArchiveReader::SkipList() {
    // The pointers are still followed: new objects in the list get their numbers and may enter the
    // model.
    for (uint32_t left = ReadListSize(); left > 0 && !m_in.Failed(); left--) SkipPointer();
}

void CArchiveReader::SkipStrings(int count) {
    while (count-- > 0) ReadString(m_in);
}

void CArchiveReader::ReadVersions() {
    m_in.Skip(kGuid);
    SkipStrings(1);
    m_in.Skip(kU32 + 4);
    if (m_in.Text(m_in.U16()) != "CVersionMap") m_in.Fail("no table of versions");
    // The closing name has a number behind it too, which is read before the loop ends.
    for (std::string name; !m_in.Failed() && name != "End-Of-Version-Map";) {
        name = ToUtf8(ReadString(m_in));
        m_versions[name] = m_in.U32();
    }
    m_entityVersion = GetVersion("CEntity");
}

// A class missing from the table counts as version 0, so the tests for later versions leave out
// the fields that came with them.
uint32_t CArchiveReader::GetVersion(std::string_view name) const { return GetValueOr(m_versions, name, 0); }

/// Returns the mappings among its attributes.
Index CArchiveReader::ReadEntity() {
    // The pointer may lead to an attribute container, whose entry ReadAttributes has replaced by
    // that of the mappings in it.
    const Index mappings = m_entityVersion >= 3 ? ReadLink(MAPPINGS) : kNone;
    if (m_entityVersion == 4) m_in.Skip(8);
    // A mask of 0x05 has two bits set, so two bytes are skipped.
    if (m_entityVersion >= 5) m_in.Skip(size_t(std::popcount(m_in.U8()))); // the bytes of the id that are not 0
    return mappings;
}

Element CArchiveReader::ReadElement(Index* mappings) {
    const Index found = ReadEntity();
    if (mappings) *mappings = found;
    Element element;
    element.material = ReadLink(MATERIAL);
    element.hidden = m_in.U8();
    m_in.Skip(2); // casts and receives shadows
    element.smooth = m_in.U8();
    m_in.Skip(2); // also its shading, locked
    element.layer = ReadLink(LAYER);
    return element;
}

/// Returns its first layer.
Index CArchiveReader::ReadComponent(Element& element, Entities& entities) {
    element = ReadElement();
    ReadEntity();
    SkipList(); // materials
    SkipPointer();

    ReadEntity();
    const uint32_t layers = ReadListSize();
    const Index firstLayer = layers > 0 ? ReadLink(LAYER) : kNone;
    // The first layer is already read, so with 3 layers these are the 2 others and the active one.
    for (uint32_t i = 0; i < layers && !m_in.Failed(); i++) SkipPointer(); // the others, and the active one
    const uint32_t layerVersion = GetVersion("CLayerManager");
    if (layerVersion == 6) SkipList();
    // The group stands here without a pointer, so its reader is called directly and there is no
    // object number to give it.
    if (layerVersion >= 7) SkipLayerGroup(0);

    SkipList(); // definitions
    for (uint32_t left = ReadListSize(); left > 0 && !m_in.Failed(); left--) {
        // Only what this list names joins the entities; objects that are met through other
        // pointers just enter the model's arrays.
        const size_t number = ReadPointer();
        AddEntity(m_objects[number], entities);
    }
    SkipList(); // relationships
    SkipPointer();
    return firstLayer;
}

void CArchiveReader::AddEntity(Object& object, Entities& entities) {
    // An object that is listed twice counts once, for the entities that name it first.
    if (std::exchange(object.isListed, true)) return;
    if (object.kind == EDGE) entities.edges.push_back(object.index);
    if (object.kind == FACE) entities.faces.push_back(object.index);
    if (object.kind == PLACEMENT) entities.placements.push_back(object.index);
    if (object.kind == ANNOTATION) entities.annotations++;
}

Material CArchiveReader::ReadMaterialBody() {
    ReadEntity();
    Material material{ReadString(m_in)};
    if (m_in.U8()) {
        ReadEntity();
        Texture& texture = material.texture.emplace();
        // Textures with the same picture share its bytes.
        if (const Index picture = ReadLink(PICTURE); picture != kNone) texture.picture = m_pictures[picture];
        texture.width = m_in.F64();
        texture.height = m_in.F64();
        texture.fileName = ReadString(m_in);
        ReadColor(); // the material's once more
    }
    m_in.Skip(1); // belongs to a layer
    material.color = ReadColor();
    SkipStrings(1);
    material.type = MaterialType(m_in.U32());
    material.tinting = m_in.U32();
    const double transparency = m_in.F64();
    // The flag has to come first in the condition; the other way round, its byte would stay unread
    // when the number is unusable. A transparency of 0.3 gives an opacity of 0.7.
    if (m_in.U8() && IsUsable(transparency)) material.opacity = 1 - transparency;
    return material;
}

/// Returns it if it is an integer.
std::optional<int> CArchiveReader::ReadValue() {
    constexpr int kUnknown = -1;
    // Bytes to skip, by kind of value: kind 20 takes 128. Integers, strings and arrays are dealt
    // with before the table is asked.
    constexpr int kSizes[] = {0, kUnknown, 1, 2, 4, 4, 8, 1, 4, 4, 0, 0, 8, 8, 8, 8, 8, 24, 24, 24, 128};
    const uint8_t kind = m_in.U8();
    if (kind == VALUE_INTEGER) return m_in.I32();
    if (kind == VALUE_STRING) {
        SkipStrings(1);
    } else if (kind == VALUE_ARRAY) {
        // Arrays can hold arrays, so they count towards the depth just as objects do.
        const CLevel level(*this);
        for (uint32_t left = ReadListSize(); left > 0 && !m_in.Failed(); left--) ReadValue();
    } else if (kind < std::size(kSizes) && kSizes[kind] != kUnknown) {
        m_in.Skip(size_t(kSizes[kind]));
    } else {
        m_in.Fail("unknown kind of value");
    }
    return {};
}

std::optional<int> CArchiveReader::ReadPairs(std::wstring_view wanted) {
    std::optional<int> found;
    // An empty key ends the pairs. The value is read whatever the key, because the next key stands
    // behind it. If the wanted key comes twice, the last one counts.
    for (std::wstring key; !(key = ReadString(m_in)).empty();)
        if (const std::optional<int> value = ReadValue(); key == wanted) found = value;
    return found;
}

void CArchiveReader::ReadOptions() {
    m_in.Skip(kU32);
    for (uint32_t left = ReadListSize(); left > 0 && !m_in.Failed(); left--) {
        const bool isUnits = ReadString(m_in) == L"UnitsOptions";
        // The pairs must be read in any section to get past them, but a unit is used only from the
        // one for units.
        const std::optional<int> unit = ReadPairs(L"LengthUnit");
        if (isUnits && unit && !m_in.Failed()) m_model.unit = Unit(*unit);
    }
}

/// Old files keep them behind the model. What goes wrong there costs no more than the unit.
void CArchiveReader::ReadLateOptions() {
    // Copied back at the end, which returns m_in to this place and drops a failure met on the way.
    // A unit found by then is already in the model.
    const CByteReader behindModel = m_in;
    ReadEntity(); // shadows
    m_in.Skip(kU32 + 1);
    SkipStrings(2);
    m_in.Skip(6 * kF64 + 4 + 2 * kU32 + 1);
    ReadEntity();
    if (m_in.U32() == 0) { // saved views can't be passed
        SkipPointer();
        ReadElement(); // axes
        m_in.Skip(12 * kF64 + 64);
        ReadOptions();
    }
    m_in = behindModel;
}

void CArchiveReader::ReadVertex(Self self) {
    const Index index = Reserve(self, VERTEX, m_model.vertices);
    ReadEntity();
    m_model.vertices[index] = ReadVector(m_in);
}

void CArchiveReader::ReadEdge(Self self) {
    const Index index = Reserve(self, EDGE, m_model.edges);
    // The braces matter: they make the calls run from left to right, in the order of the archive.
    // Arguments in parentheses could be read in another order.
    const Edge edge{ReadElement(), ReadLink(VERTEX), ReadLink(VERTEX), ReadLink(CURVE)};
    m_model.edges[index] = edge;
}

void CArchiveReader::ReadEdgeUse(Self) {
    ReadEntity();
    const EdgeUse use{ReadLink(EDGE), m_in.U8() != 0};
    // The corner goes to the face whose loops are being read; outside a face it is read and
    // dropped.
    if (m_face) m_face->corners.push_back(use);
    SkipPointer(); // the loop
}

void CArchiveReader::ReadLoop(Self) {
    ReadEntity();
    m_in.Skip(2); // outline, convex
    // The first loop finds no corners and so adds no start. If it has 4 corners, the second loop
    // starts a hole at 4.
    if (m_face && !m_face->corners.empty()) m_face->holeStarts.push_back(uint32_t(m_face->corners.size()));
    // The edge uses add themselves to m_face. The list ends with a null pointer, and a failure
    // gives 0 as well.
    while (ReadPointer()) {
    }
}

void CArchiveReader::ReadFace(Self self) {
    const Index index = Reserve(self, FACE, m_model.faces);
    Index mappings = kNone;
    Face face{ReadElement(&mappings)};
    face.mappings = mappings;
    face.normal = ReadVector(m_in);
    m_in.Skip(kF64);
    // The loops in the list find this face through m_face. The former value must come back
    // afterwards, because this face may itself be read in the middle of another one, and because
    // the local variable doesn't outlive the call.
    Face* const outer = std::exchange(m_face, &face);
    SkipList();
    m_face = outer;
    face.backMaterial = ReadLink(MATERIAL);
    // Stored by index only now, since the reads above may have added more faces to the array.
    m_model.faces[index] = std::move(face);
}

void CArchiveReader::ReadCurve(Self self) {
    // Curves have no array in the model, so the object's number serves as the index: edges on the
    // same curve get the same value.
    m_objects[self] = {CURVE, false, Index(self)};
    ReadEntity();
    m_in.Skip(1 + kU32);
}

void CArchiveReader::ReadArcCurve(Self self) {
    ReadCurve(self);
    m_in.Skip(14 * kF64);
}

void CArchiveReader::ReadDefinition(Self self) {
    const Index index = Reserve(self, DEFINITION, m_model.definitions);
    Definition& definition = m_model.definitions[index];
    ReadComponent(definition, definition.entities);
    m_in.Skip(kGuid);
    definition.name = ReadString(m_in);
    SkipStrings(2);
    m_in.Skip(kU32 + 1 + 3 * kF64);
    SkipBehaviour();
    definition.kind = Placement::Kind(m_in.U32());
    SkipPointer(); // thumbnail
}

// Instances, groups and images share one layout; the row in kClasses sets the kind.
template <Placement::Kind kind> void CArchiveReader::ReadPlacement(Self self) {
    const Index index = Reserve(self, PLACEMENT, m_model.placements);
    Placement placement{ReadElement(), kind, ReadLink(DEFINITION)};
    for (double& value : placement.transformation) value = m_in.F64();
    placement.name = ReadString(m_in);
    if (GetVersion("CComponentInstance") >= 5) m_in.Skip(kGuid);
    m_model.placements[index] = std::move(placement);
}

void CArchiveReader::ReadMaterial(Self self) {
    const Index index = Reserve(self, MATERIAL, m_model.materials);
    Material material = ReadMaterialBody();
    m_model.materials[index] = std::move(material);
}

void CArchiveReader::ReadPicture(Self self) {
    Reserve(self, PICTURE, m_pictures);
    const uint32_t kind = m_in.U32();
    // Nothing read since Reserve can add another picture, so the last one is still this one.
    m_pictures.back() = std::make_shared<const std::string>(m_in.Text(m_in.U32()));
    if (kind == PICTURE_JPEG) m_in.Skip(kU32); // quality
}

void CArchiveReader::ReadLayer(Self self) {
    const Index index = Reserve(self, LAYER, m_model.layers);
    ReadEntity();
    m_model.layers[index] = {ReadString(m_in), m_in.U8() != 0};
    // The layer's own material is read only to get past it.
    ReadMaterialBody();
    m_in.Skip(kU32);
    if (GetVersion("CLayer") >= 3) SkipPointer();
}

/// A container stands for the mappings in it.
void CArchiveReader::ReadAttributes(Self self) {
    ReadEntity();
    // Ends at a null pointer. The container takes over the whole entry of the mappings, so
    // ReadLink finds them under the container's number; if there are several, the last one stays.
    while (const size_t attribute = ReadPointer())
        if (m_objects[attribute].kind == MAPPINGS) m_objects[self] = m_objects[attribute];
}

void CArchiveReader::ReadMappings(Self self) {
    const Index index = Reserve(self, MAPPINGS, m_model.mappings);
    ReadEntity();
    m_in.Skip(kU32);
    // Taken only after ReadEntity, which can follow pointers and so add more mappings to the
    // array.
    std::array<Mapping, 2>& sides = m_model.mappings[index];
    for (Mapping& side : sides) {
        for (Vector& row : side.matrix) row = ReadVector(m_in);
        side.direction = ReadVector(m_in);
    }
    // A side with 3 pins takes 4 * 8 * 3 = 96 bytes. Matrices, pins and flags each come for both
    // sides before the next part starts, so the three loops can't be merged.
    for (size_t side = 0; side < sides.size(); side++) m_in.Skip(4 * kF64 * m_in.U32()); // pins
    for (Mapping& side : sides) side.flags = m_in.U32();
}

void CArchiveReader::Read() {
    ReadVersions();
    const uint32_t version = GetVersion("CSketchUpModel");
    // From version 21 on the options stand before the model's content, in older files behind it.
    const bool hasEarlyOptions = version >= 21;
    // 12 bytes, or 20 from version 26 on.
    m_in.Skip(3 * kU32 + (version >= 26 ? 8 : 0));
    SkipPointer(); // preview
    m_in.Skip(1);
    SkipBehaviour();
    SkipStrings(1);
    if (hasEarlyOptions) {
        ReadOptions();
        SkipPointer(); // attributes
        SkipPointer();
    }
    SkipPointer(); // camera
    SkipRendering();
    m_in.Skip(2 * kU32);
    Element element;
    // The model itself is laid out like a component; its element has to be read but isn't kept.
    m_model.firstLayer = ReadComponent(element, m_model.entities);
    if (!hasEarlyOptions) ReadLateOptions();
}

// A failure shows only in the reader; the model then holds what was read up to there.
void ReadArchiveForm(CByteReader& in, Model& model) { CArchiveReader(in, model).Read(); }

}
