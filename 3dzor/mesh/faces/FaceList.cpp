#include "3dzor/mesh/faces/FaceList.h"

#include "zortools/foundation/containers/ParallelFill.h"

IMPLEMENT_SERIAL(CFaceList, CObjectEx, 1)

CFaceList::CFaceList(const CFaceList* layoutFrom, bool withMaterials) : m_withMaterials(withMaterials) {
    if (layoutFrom) m_data.InitDataChunks(layoutFrom->m_data, 0);
}

bool CFaceList::GetFace(unsigned i, CFace& face) {
    if (i >= m_flagsOfFaces.size()) return false;
    face.m_list = this;
    face.m_index = i;
    face.m_flags = &m_flagsOfFaces[i];
    face.Bind(m_corners[i]);
    return true;
}

const int* CFaceList::GetIndexes(unsigned i, int& count) const {
    const std::span<const int> corners = i < m_flagsOfFaces.size() ? m_corners[i] : std::span<const int>();
    count = int(corners.size());
    return count ? corners.data() : nullptr;
}

bool CFaceList::AreCornersBelow(int points) const {
    for (size_t i = 0; i < m_flagsOfFaces.size(); i++) {
        if (!IsValid(i)) continue;
        for (int corner : m_corners[i])
            if (unsigned(corner) >= unsigned(points)) return false;
    }
    return true;
}

// Sizing

void CFaceList::MarkChanged() {
    m_flags |= FACELIST_CHANGED;
    m_changeStamp++;
}

void CFaceList::ResizeFlat(size_t faces) {
    ParallelResize(m_flagsOfFaces, faces, 0u);
    if (m_withMaterials) ParallelResize(m_materials, faces, uint32_t(0));
}

void CFaceList::SetSize(int faces, int room) {
    if (faces != GetSize()) MarkChanged();
    m_corners.SetSize(size_t(faces), size_t(std::max(room, 0)));
    ResizeFlat(size_t(faces));
    m_data.SetDataSize(uint32_t(faces));
}

void CFaceList::SetSize(const CFaceList& other) {
    const int faces = other.GetSize();
    const size_t room = other.IsTriangular() || faces == 0 ? 3 : other.GetCornerCount() / size_t(faces) + 1;
    RemoveAll();
    SetSize(faces, int(room));
}

void CFaceList::SetCornerCounts(std::span<const uint32_t> counts) {
    RemoveAll();
    m_corners.SetCornerCounts(counts);
    ResizeFlat(counts.size());
    m_data.SetDataSize(uint32_t(counts.size()));
}

std::span<int> CFaceList::SetTriangles(size_t faces) {
    RemoveAll();
    m_corners.SetTriangles(faces);
    ResizeFlat(faces);
    m_data.SetDataSize(uint32_t(faces));
    return m_corners.GetTriangles();
}

void CFaceList::SetSizeAndFlags(const CFaceList& other, unsigned flags) {
    SetSize(other);
    SetFacesFlags(flags, true);
}

void CFaceList::SetSizeAndFlags(int faces, unsigned flags) {
    const int old = GetSize();
    SetSize(faces, 3);
    SetFacesFlags(unsigned(old), unsigned(faces), flags, true);
}

void CFaceList::ExpandSizeAndFlags(const CFaceList& other, unsigned flags) {
    SetSizeAndFlags(GetSize() + other.GetSize(), flags);
    MarkChanged();
}

void CFaceList::SetFacesSize(unsigned corners) {
    CFace face;
    for (unsigned i = 0; GetFace(i, face); i++) face.SetSize(int(corners));
}

void CFaceList::PreAllocate(int faces, int corners) {
    RemoveAll();
    m_flagsOfFaces.reserve(size_t(faces));
    if (m_withMaterials) m_materials.reserve(size_t(faces));
    m_corners.Reserve(size_t(faces), size_t(corners));
    m_data.PreAllocate(faces);
}

void CFaceList::RemoveAll() {
    FreeGraphs();
    m_corners = {};
    m_flagsOfFaces = {};
    m_materials = {};
    m_data.RemoveAll();
    m_flags = 0;
    MarkChanged();
}

void CFaceList::FreeExtra() {
    m_corners.FreeExtra();
    m_flagsOfFaces.shrink_to_fit();
    m_materials.shrink_to_fit();
    m_data.FreeExtra();
}

// Copying

void CFaceList::Inherit(const CFaceList& other) {
    m_flags = 0;
    m_data.InitDataChunks(other.m_data, uint32_t(GetSize()));
}

CFaceList& CFaceList::operator=(const CFaceList& other) {
    if (&other == this) return *this;
    Inherit(other);
    FreeGraphs();
    m_corners = other.m_corners;
    m_flagsOfFaces = other.m_flagsOfFaces;
    m_materials = m_withMaterials ? other.m_materials : CLargeArray<uint32_t>();
    ResizeFlat(other.m_flagsOfFaces.size());
    m_data.CopyData(other.m_data);
    MarkChanged();
    return *this;
}

void CFaceList::CopyProperties(unsigned to, unsigned from, const CFaceList& other) {
    m_flagsOfFaces[to] = other.m_flagsOfFaces[from];
    if (m_withMaterials && other.m_withMaterials) m_materials[to] = other.m_materials[from];
    if (m_data.GetChunksNbr()) m_data.CopyData(to, from, other.m_data);
}

bool CFaceList::CopyFace(unsigned to, const CFace& from, bool dataOnly) {
    return CopyFace(to, from.GetFaceIndex(), *from.GetList(), dataOnly);
}

bool CFaceList::CopyFace(unsigned to, unsigned from, const CFaceList& other, bool dataOnly) {
    if (to >= m_flagsOfFaces.size() || from >= other.m_flagsOfFaces.size()) return false;
    if (&other == this && to == from) return true;
    CopyProperties(to, from, other);
    if (dataOnly) return true;
    const std::span<int> corners = m_corners.SetCornerCount(to, other.m_corners[from].size());
    std::copy_n(other.m_corners[from].begin(), corners.size(), corners.begin());
    return true;
}

bool CFaceList::ReorderFaces(const uint32_t* order, uint32_t count, bool inverse) {
    if (count == 0 || count != m_flagsOfFaces.size()) return false;
    CLargeArray<uint32_t> from(order, order + count);
    if (inverse)
        for (uint32_t i = 0; i < count; i++) from[order[i]] = i;
    m_corners.Reorder(from);
    const auto reorder = [&](CLargeArray<uint32_t>& values) {
        const CLargeArray<uint32_t> old = values;
        for (size_t i = 0; i < values.size(); i++) values[i] = old[from[i]];
    };
    reorder(m_flagsOfFaces);
    reorder(m_materials);
    m_data.Reorder(from.data(), count, false);
    MarkChanged();
    return true;
}

// Flags

void CFaceList::SetFacesFlags(unsigned first, unsigned last, unsigned bits, bool on) {
    last = std::min(last, unsigned(GetSize()));
    for (unsigned i = first; i < last; i++)
        m_flagsOfFaces[i] = on ? m_flagsOfFaces[i] | bits : m_flagsOfFaces[i] & ~bits;
}

int CFaceList::GetNumberOfFaces(unsigned mask, bool state) const {
    return int(std::count_if(m_flagsOfFaces.begin(), m_flagsOfFaces.end(),
                             [=](unsigned flags) { return ((flags & mask) != 0) == state; }));
}

int CFaceList::GetNumberOfFaces(_FACE_PROPERTIES mask, bool state) const {
    return int(std::count_if(m_flagsOfFaces.begin(), m_flagsOfFaces.end(),
                             [=](unsigned flags) { return ((flags & mask) == unsigned(mask)) == state; }));
}

bool CFaceList::InheritFlags(const CFaceList& other, _FACE_PROPERTIES test, _FACE_PROPERTIES bits, bool keep) {
    if (other.GetSize() != GetSize()) return false;
    for (unsigned i = 0; i < m_flagsOfFaces.size(); i++) {
        if (other.IsFaceFlagSet(i, test))
            m_flagsOfFaces[i] |= bits;
        else if (!keep)
            m_flagsOfFaces[i] &= ~unsigned(bits);
    }
    return true;
}

void CFaceList::SetFlag(_FACELIST_PROPERTIES bits, bool on) {
    m_flags = on ? m_flags | bits : m_flags & ~bits;
    if (on && bits == FACELIST_CHANGED) m_changeStamp++;
}

bool CFaceList::UpdateList(const CGeomInfo*) {
    if (!IsFlagSet(FACELIST_CHANGED)) return false;
    FreeGraphs();
    m_flags &= ~unsigned(FACELIST_CHANGED);
    return true;
}

// Corners of all faces

void CFaceList::FlipNormals() {
    for (size_t i = 0; i < m_flagsOfFaces.size(); i++) {
        if (!IsValid(i)) continue;
        const std::span<int> corners = m_corners[i];
        std::reverse(corners.begin(), corners.end());
    }
}

bool CFaceList::UpdateIndex(const uint32_t* map, uint32_t count, bool validOnly) {
    if (!map || count == 0) return false;
    bool changed = false;
    for (size_t i = 0; i < m_flagsOfFaces.size(); i++) {
        if (validOnly && !IsValid(i)) continue;
        for (int& corner : m_corners[i]) {
            const uint32_t to = uint32_t(corner) < count ? map[corner] : 0xFFFFFFFF;
            if (to == 0xFFFFFFFF || to == uint32_t(corner)) continue;
            corner = int(to);
            changed = true;
        }
    }
    return changed;
}
