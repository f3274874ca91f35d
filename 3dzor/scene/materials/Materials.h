#pragma once

#include "3dzor/scene/materials/Material.h"
#include "zortools/foundation/containers/HashMap.h"

#include <list>
#include <unordered_map>

/// The materials of a scene, found by id, by name and by what they look like. Id 0 is the default material, made when
/// it is first asked for.
class CMaterials : public CObjectEx {
    DECLARE_SERIAL(CMaterials)
public:
    static constexpr unsigned kEnd = unsigned(-1);

    CMaterials() = default;
    CMaterials(const CMaterials&) = delete;
    CMaterials& operator=(const CMaterials&) = delete;
    ~CMaterials() override { RemoveAll(); }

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
    /// Gives all but the default material new ids. The result names them by the old ones.
    CHashMap<uint32_t, uint32_t> RenewIDs();
    void RemoveMaterial(unsigned id);
    void RemoveAll();

    int GetCount() const { return int(m_materials.GetCount()); }
    /// Walks the table in the order in which the materials came; positions end at `kEnd`.
    unsigned GetFirst() const { return m_materials.GetFirst(); }
    void GetNext(unsigned& position, unsigned& id, C3DMaterial*& material) const {
        m_materials.GetNext(position, id, material);
    }

    void Serialize(CArchiveEx& archive) override;

private:
    friend class C3DMaterial;
    using CGroup = std::list<C3DMaterial*>;

    C3DMaterial* Add(std::unique_ptr<C3DMaterial> material, uint32_t id);
    /// Make a material found, or no longer found, by its name and colour.
    void HashInsert(C3DMaterial* material);
    void HashRemove(C3DMaterial* material);
    static uint32_t GetColorKey(const C3DMaterial& material);

    CHashMap<uint32_t, C3DMaterial*> m_materials; // owned
    std::unordered_map<std::wstring, CGroup> m_byName;
    std::unordered_map<uint32_t, CGroup> m_byColor;
};
