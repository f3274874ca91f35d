#pragma once

#include <cstdint>

class C3DBaseObject;
class C3DFace;
class C3DSceneNode;
template <class T> struct C3DTPoint;

enum _FILTER_FLAGS : unsigned {
    FILTER_SKIP_EMPTY = 0x1,
    FILTER_SKIP_HIDDEN = 0x2,
    FILTER_ONLY_SELECTED = 0x4,
};

/// Chooses the nodes of a walk and the elements that an operation takes from them.
class C3DFilter {
public:
    explicit C3DFilter(unsigned flags = 0) : m_flags(flags) {}
    virtual ~C3DFilter() = default;

    virtual bool ProcessNode(const C3DSceneNode* node) const { return ProcessNode(m_flags, node); }
    virtual bool ProcessFace(const C3DBaseObject* /*object*/, const C3DFace* /*face*/) const { return true; }
    virtual bool ProcessPoint(const C3DBaseObject* /*object*/, const C3DTPoint<float>* /*point*/) const { return true; }

    static bool ProcessNode(unsigned flags, const C3DSceneNode* node);

private:
    unsigned m_flags;
};

/// Takes the objects that use a material, and of them the faces that have it, or with `keep` false the others.
class C3DFilterByMaterial : public C3DFilter {
public:
    explicit C3DFilterByMaterial(uint32_t material = 0xFFFFFFFF, bool keep = true)
        : m_material(material), m_keep(keep) {}

    void SetMaterial(uint32_t material) { m_material = material; }

    using C3DFilter::ProcessNode;
    bool ProcessNode(const C3DSceneNode* node) const override;
    bool ProcessFace(const C3DBaseObject* object, const C3DFace* face) const override;

private:
    uint32_t m_material;
    bool m_keep;
};
