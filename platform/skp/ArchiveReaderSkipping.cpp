// The way past the objects of which a model keeps nothing.
#include "platform/skp/ArchiveReader.h"

namespace skp {

void CArchiveReader::SkipBehaviour() {
    ReadEntity();
    m_in.Skip(2 + kU32 + 1 + (GetVersion("CComponentBehavior") >= 5 ? kU32 : 0));
}

void CArchiveReader::SkipRendering() {
    ReadEntity();
    switch (GetVersion("CRenderingOptions")) {
    case 32: m_in.Skip(179); break;
    case 35: m_in.Skip(187); break;
    case 36: m_in.Skip(206); break;
    case 37: m_in.Skip(211); break;
    case 38: m_in.Skip(212); break;
    case 39: m_in.Skip(213); break;
    default: m_in.Fail("unknown version of the display options");
    }
}

void CArchiveReader::SkipAnchor() {
    m_in.Skip(kU32);
    const uint32_t version = m_in.U32();
    m_in.Skip(3 * kF64);
    SkipPointer();
    if (version > 0) SkipPointer();
    SkipList();
    if (version > 3) SkipList();
}

void CArchiveReader::SkipAnnotation(Self self) {
    m_objects[self].kind = ANNOTATION;
    ReadElement();
}

void CArchiveReader::SkipDimension(Self self) {
    SkipAnnotation(self);
    SkipStrings(1);
    SkipPointer();
    m_in.Skip(1 + kU32);
}

void CArchiveReader::SkipLayerGroup(Self) {
    ReadEntity();
    SkipStrings(1);
    SkipList();
    SkipList();
    const uint32_t version = GetVersion("CLayerGroup");
    m_in.Skip((version >= 2) + (version >= 3));
}

void CArchiveReader::SkipNamedAttribute(Self) {
    ReadEntity();
    m_in.Skip(kU32);
    SkipStrings(1);
    ReadPairs();
    if (GetVersion("CAttributeNamed") >= 1) m_in.Skip(kU32);
}

void CArchiveReader::SkipTwoPointers(Self) {
    ReadEntity();
    SkipPointer();
    SkipPointer();
}

void CArchiveReader::SkipCamera(Self) {
    m_in.Skip(11 * kF64 + 1 + 6 * kF64 + 2);
    SkipStrings(1);
    m_in.Skip(kF64 + 1 + 3 * kF64);
}

void CArchiveReader::SkipGuidePoint(Self self) {
    SkipAnnotation(self);
    m_in.Skip(6 * kF64 + 1);
}

void CArchiveReader::SkipGuideLine(Self self) {
    SkipAnnotation(self);
    m_in.Skip(8 * kF64 + kU32);
}

void CArchiveReader::SkipText(Self self) {
    SkipAnnotation(self);
    SkipPointer(); // font
    m_in.Skip(2 * kF64);
    SkipAnchor();
    m_in.Skip(6 * kF64 + 2 * kU32 + 2 + kU32 + 1);
    SkipStrings(1);
    m_in.Skip(1 + kU32);
}

void CArchiveReader::SkipLinearDimension(Self self) {
    SkipDimension(self);
    SkipAnchor();
    SkipAnchor();
    m_in.Skip(6 * kF64 + kU32 + 2 * kF64 + kU32);
}

void CArchiveReader::SkipRadialDimension(Self self) {
    SkipDimension(self);
    const bool hasEdge = ReadPointer() != 0;
    m_in.Skip(2 * kF64 + 1 + (hasEdge ? 0 : 14 * kF64));
}

void CArchiveReader::SkipFont(Self) {
    ReadEntity();
    SkipStrings(1);
    m_in.Skip(2 + kU32 + 1 + kF64);
}

void CArchiveReader::SkipLineStyle(Self) {
    const uint32_t version = GetVersion("CCustomLineStyle");
    ReadEntity();
    if (version < 3) ReadEntity();
    SkipStrings(version == 1 ? 1 : 2);
    m_in.Skip(version < 2 ? 2 * version + kF64 : version < 4 ? 3 * kF64 : 2 * kF64 + 5);
}

void CArchiveReader::SkipSectionPlane(Self self) {
    SkipAnnotation(self);
    m_in.Skip(4 * kF64);
    if (GetVersion("CSectionPlane") >= 3) SkipStrings(2);
}

void CArchiveReader::SkipPolyline(Self self) {
    SkipAnnotation(self);
    m_in.Skip(3 * kF64 * m_in.U32());
}

}
