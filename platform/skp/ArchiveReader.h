#pragma once

#include "platform/core/ByteReader.h"
#include "platform/skp/FileForms.h"

#include <functional>
#include <map>
#include <string_view>

namespace skp {

/// Reads the archive form: objects without lengths, which point to one another. Whatever isn't needed must be read all
/// the same, and any pointer may hold the whole object that it points to.
class CArchiveReader {
public:
    CArchiveReader(CByteReader& in, Model& model) : m_in(in), m_model(model), m_objects(FIRST_INDEX) {}
    void Read();

private:
    static constexpr size_t kU32 = 4, kF64 = 8, kGuid = 16;

    /// What an object became in the model.
    enum Kind : uint8_t {
        OTHER,
        CLASS,
        VERTEX,
        EDGE,
        CURVE,
        FACE,
        PLACEMENT,
        ANNOTATION,
        DEFINITION,
        MATERIAL,
        LAYER,
        PICTURE,
        MAPPINGS
    };

    struct Object {
        Kind kind = OTHER;
        bool isListed = false; // among some entities
        Index index = kNone;   // in the model's array of its kind
    };

    using Self = size_t; // the number of the object that is being read
    struct Class {
        std::string_view name;
        void (CArchiveReader::*read)(Self);
    };
    static const Class kClasses[];
    class CLevel;

    // Pointers
    size_t ReadPointer();
    size_t ReadNewObject(size_t classNumber);
    Index ReadLink(Kind kind);
    void SkipPointer() { ReadPointer(); }
    void SkipList();
    void SkipStrings(int count);
    uint32_t ReadListSize();
    /// Gives the object its place in the model, before anything in its body can point to it.
    template <class Array> Index Reserve(Self self, Kind kind, Array& array) {
        m_objects[self] = {kind, false, Index(array.size())};
        array.emplace_back();
        return m_objects[self].index;
    }

    // Parts of bodies
    void ReadVersions();
    uint32_t GetVersion(std::string_view name) const;
    Index ReadEntity();
    Element ReadElement(Index* mappings = nullptr);
    Index ReadComponent(Element& element, Entities& entities);
    void AddEntity(Object& object, Entities& entities);
    Material ReadMaterialBody();
    Color ReadColor() { return {m_in.U8(), m_in.U8(), m_in.U8(), m_in.U8()}; }
    std::optional<int> ReadValue();
    std::optional<int> ReadPairs(std::wstring_view wanted = {});
    void ReadOptions();
    void ReadLateOptions();

    // Classes
    void ReadVertex(Self self);
    void ReadEdge(Self self);
    void ReadEdgeUse(Self);
    void ReadLoop(Self);
    void ReadFace(Self self);
    void ReadCurve(Self self);
    void ReadArcCurve(Self self);
    void ReadDefinition(Self self);
    template <Placement::Kind kind> void ReadPlacement(Self self);
    void ReadMaterial(Self self);
    void ReadPicture(Self self);
    void ReadLayer(Self self);
    void ReadAttributes(Self self);
    void ReadMappings(Self self);

    // What models keep nothing of
    void SkipBehaviour();
    void SkipRendering();
    void SkipAnchor();
    void SkipAnnotation(Self self);
    void SkipDimension(Self self);
    void SkipLayerGroup(Self);
    void SkipNamedAttribute(Self);
    void SkipTwoPointers(Self);
    void SkipCamera(Self);
    void SkipGuidePoint(Self self);
    void SkipGuideLine(Self self);
    void SkipText(Self self);
    void SkipLinearDimension(Self self);
    void SkipRadialDimension(Self self);
    void SkipFont(Self);
    void SkipLineStyle(Self);
    void SkipSectionPlane(Self self);
    void SkipPolyline(Self self);

    CByteReader& m_in;
    Model& m_model;
    std::map<std::string, uint32_t, std::less<>> m_versions; // by class
    uint32_t m_entityVersion = 0;
    std::vector<Object> m_objects;
    std::vector<std::shared_ptr<const std::string>> m_pictures;
    Face* m_face = nullptr; // takes the loops and edge uses that are met
    int m_depth = 0;
};

}
