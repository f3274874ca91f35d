/*
 * Owns the materials of a scene in a table by id and keeps two further indexes, by name and by
 * diffuse colour, that hold plain pointers to the same objects. Add is the one way in: it sets id
 * and owner and files the material in all three. The indexes use the name and colour that a
 * material has at that moment, so it must be taken out with HashRemove before either changes and
 * filed again afterwards. Deleting a material ends every pointer that was handed out for it.
 */
#include "3dzor/scene/materials/Materials.h"

#include "3dzor/scene/Texts.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>

IMPLEMENT_SERIAL(CMaterials, CObject, 1)

C3DMaterial* CMaterials::Add(std::unique_ptr<C3DMaterial> material, uint32_t id) {
    // The id should be free, and name and colour should be set already, because HashInsert reads
    // them here. From the release on the table owns the object.
    material->m_id = id;
    material->m_owner = this;
    m_materials.Insert(id, material.get());
    HashInsert(material.get());
    return material.release();
}

// Packs the colour at time 0, without its factor and without alpha: red 255, green 128, blue 0
// gives 0xFF8000. Later keys of an animated colour have no influence.
uint32_t CMaterials::GetColorKey(const C3DMaterial& material) {
    const CRGBColor color = material.GetDiffuseColor();
    return uint32_t(color.r) << 16 | uint32_t(color.g) << 8 | color.b;
}

void CMaterials::HashInsert(C3DMaterial* material) {
    m_byName[material->m_name.Str()].push_back(material);
    m_byColor[GetColorKey(*material)].push_back(material);
}

// Must run while the material still has the name and colour it was filed under, since both groups
// are looked up from its present values. A group that becomes empty stays in its index.
void CMaterials::HashRemove(C3DMaterial* material) {
    for (CGroup* group : {&m_byName[material->m_name.Str()], &m_byColor[GetColorKey(*material)]}) {
        // Thousands may share a name or a colour, and who changes them all starts at one end.
        for (auto first = group->begin(), last = group->end(); first != last; ++first) {
            // `last` steps back only when `first` is no match. In a group A, B, C the search for C
            // compares A, moves `last` to C and finds it in the first round. Meeting `first` means
            // that the whole group was compared.
            if (*first != material && --last == first) break;
            const auto found = *first == material ? first : last;
            if (*found != material) continue;
            group->erase(found);
            break;
        }
    }
}

C3DMaterial* CMaterials::CreateNewMaterial(unsigned id) {
    if (C3DMaterial* const* present = m_materials.Find(id)) return *present;
    auto material = std::make_unique<C3DMaterial>();
    // Set before Add, so that the material is filed under this name.
    if (id == 0) material->m_name = LoadStringW(TEXT_DEFAULT_MATERIAL, L"Default Material");
    const uint32_t newId = id == unsigned(-1) ? material->m_id : id;
    return Add(std::move(material), newId);
}

void CMaterials::SetDefaultMaterial(const C3DMaterial& material) {
    if (C3DMaterial* const* present = m_materials.Find(0)) {
        **present = material;
        return;
    }
    C3DMaterial* created = CreateNewMaterial(0);
    // A copy, because the assignment replaces the name as well; a default material made here gets
    // its own back.
    const CString name = created->GetName();
    *created = material;
    created->SetName(name);
}

// Asking for id 0 can add a material even though the method is const, so the count may grow by a
// lookup.
C3DMaterial* CMaterials::FindByID(unsigned id) const {
    C3DMaterial* const* present = m_materials.Find(id);
    if (present) return *present;
    return id == 0 ? const_cast<CMaterials*>(this)->CreateNewMaterial(0) : nullptr;
}

// Among several of one name the one filed first wins. The group can exist and be empty after
// removals.
C3DMaterial* CMaterials::FindByName(const CString& name) const {
    const auto* const group = FindValue(m_byName, name.Str());
    return group && !group->empty() ? group->front() : nullptr;
}

// The index only narrows the choice; materials with the same name or colour may differ in the
// rest, so the parameters decide. The first match in filing order is returned.
C3DMaterial* CMaterials::Find(const C3DMaterial& probe, bool byName) const {
    const auto findIn = [&](const auto& groups, const auto& key) -> C3DMaterial* {
        const auto* const group = FindValue(groups, key);
        if (!group) return nullptr;
        const auto same = [&](const C3DMaterial* material) { return material->HasSameParameters(probe); };
        const auto found = std::ranges::find_if(*group, same);
        return found == group->end() ? nullptr : *found;
    };
    return byName ? findIn(m_byName, probe.GetName().Str()) : findIn(m_byColor, GetColorKey(probe));
}

void CMaterials::CopyMaterials(const CMaterials& source, unsigned flags, const CHashMap<unsigned, unsigned>* filter) {
    // Both cases are refused before anything is emptied. With COPY_REPLACE, copying a table onto
    // itself would otherwise delete its own source.
    if (&source == this || (flags & COPY_LISTED && !filter)) return;
    if (flags & COPY_REPLACE) RemoveAll();
    for (const auto& [id, material] : source.m_materials) {
        if (flags & COPY_LISTED && !filter->IsFound(id)) continue;
        // A material that is present is overwritten in place, so pointers to it stay valid.
        // COPY_MISSING leaves it untouched.
        if (C3DMaterial* const* present = m_materials.Find(id)) {
            if (!(flags & COPY_MISSING)) **present = *material;
            continue;
        }
        Add(std::make_unique<C3DMaterial>(*material), id);
    }
}

// Ids are keys, so a second table is built and takes the place of the first. The indexes hold
// pointers and need no change. `id` is still the old key after `m_id` has changed: a material
// going from 7 to 12 gives the entry 7 to 12, and the default material gives 0 to 0.
CHashMap<uint32_t, uint32_t> CMaterials::RenewIDs() {
    CHashMap<uint32_t, uint32_t> renewed;
    CHashMap<uint32_t, C3DMaterial*> materials;
    for (const auto& [id, material] : m_materials) {
        if (id != 0) material->m_id = C3DMaterial::CreateID();
        materials.Insert(material->m_id, material);
        renewed.Insert(id, material->m_id);
    }
    m_materials = std::move(materials);
    return renewed;
}

void CMaterials::RemoveMaterial(unsigned id) {
    C3DMaterial* const* present = m_materials.Find(id);
    if (!present) return;
    // Keeps the material alive until the function ends, since HashRemove reads its name and
    // colour.
    const std::unique_ptr<C3DMaterial> material(*present);
    HashRemove(material.get());
    m_materials.Remove(id);
}

void CMaterials::RemoveAll() {
    for (const auto& [id, material] : m_materials) delete material;
    m_materials.Free();
    m_byName.clear();
    m_byColor.clear();
}

void CMaterials::Serialize(CArchiveEx& archive) {
    if (archive.IsStoring()) {
        archive.WriteCount(m_materials.GetCount());
        for (const auto& [id, material] : m_materials) archive.WriteObject(material);
        return;
    }
    constexpr size_t kSmallestRecord = 40;
    RemoveAll();
    uint64_t count = archive.ReadCount();
    archive.CheckCount(count, kSmallestRecord);
    while (count-- > 0) {
        auto* object = static_cast<C3DMaterial*>(archive.ReadObject(RUNTIME_CLASS(C3DMaterial)));
        // An object that already has an owner was read before and the stream only refers back to
        // it. Taking it again would make the table delete it twice, so this check comes before the
        // unique_ptr.
        if (!object || object->m_owner) throw CArchiveException(CArchiveException::badIndex);
        std::unique_ptr<C3DMaterial> material(object);
        const uint32_t id = material->m_id;
        // A repeated id would leave two materials under one key. The unique_ptr frees the new one
        // when this throws.
        if (m_materials.IsFound(id)) throw CArchiveException(CArchiveException::badIndex);
        Add(std::move(material), id);
    }
}
