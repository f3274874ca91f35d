#pragma once

#include "3dzor/scene/Material.h"
#include "zortools/foundation/HashMap.h"

#include <unordered_map>
#include <vector>

/// The materials of a scene, found by id, by name and by what they look like. Id 0 is the default material, made when
/// it is first asked for.
class CMaterials : public CObjectEx {
    DECLARE_SERIAL(CMaterials)
public:
    static constexpr unsigned kEnd = unsigned(-1);

    CMaterials() = default;
    CMaterials(const CMaterials&) = delete;
    CMaterials& operator=(const CMaterials&) = delete;

    /// -1 takes a new id. An id that is taken gives the material that has it.
    C3DMaterial* CreateNewMaterial(unsigned id = unsigned(-1));
    /// The default material takes the other's parameters.
    void SetDefaultMaterial(const C3DMaterial& material);

    C3DMaterial* FindByID(unsigned id) const;
    C3DMaterial* FindByName(const CString& name) const;
    /// A material with the same parameters as the probe, and with `byName` the same name.
    C3DMaterial* Find(const C3DMaterial& probe, bool byName) const;

    enum CopyFlags : unsigned {
        COPY_MISSING = 0x1, ///< only materials whose id this table lacks
        COPY_REPLACE = 0x2, ///< this table is emptied first
        COPY_LISTED = 0x4,  ///< only materials whose id is a key of the filter
    };
    /// Adds copies of the other table's materials under their ids.
    void CopyMaterials(const CMaterials& source, unsigned flags, const CHashMap<unsigned, unsigned>* filter = nullptr);
    void RemoveMaterial(unsigned id);
    void RemoveAll();

    int GetCount() const { return int(m_materials.size()); }
    /// Walks the table; positions end at `kEnd`.
    unsigned GetFirst() const { return m_materials.empty() ? kEnd : 0; }
    void GetNext(unsigned& position, unsigned& id, C3DMaterial*& material) const;

    void Serialize(CArchiveEx& archive) override;

private:
    friend class C3DMaterial;

    C3DMaterial* Add(std::unique_ptr<C3DMaterial> material);
    void HashInsert(C3DMaterial* material);
    void HashRemove(C3DMaterial* material);

    std::vector<std::unique_ptr<C3DMaterial>> m_materials;
    std::unordered_map<uint32_t, C3DMaterial*> m_byId;
    std::unordered_multimap<std::wstring, C3DMaterial*> m_byName;
    std::unordered_multimap<uint32_t, C3DMaterial*> m_byColor; // diffuse colour without its alpha
};
