#include "formats/cinemaport/MaterialImport.h"

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/cinemaport/MeshImport.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/ParserFile.h"
#include "platform/c4d/Material.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/StringTools.h"

#include <numeric>

namespace cinema {
namespace {

constexpr unsigned kOneSidedFace = 0x10;

void ImportChannels(const c4d::Node& source, C3DMaterial& material) {
    const auto factor = [&](int32_t key) { return ToFinite(source.Get(key).GetReal()); };
    const auto color = [&](int32_t key) {
        const c4d::Vector v = source.Get(key).GetVector();
        return CRGBColor(ToFinite(v.x), ToFinite(v.y), ToFinite(v.z), 255.0f);
    };
    if (IsChannelOn(source, c4d::COLOR)) {
        material.SetDiffuseColor(0, color(c4d::MATERIAL_COLOR));
        material.SetDiffuseFactor(0, factor(c4d::MATERIAL_COLOR_STRENGTH));
    }
    if (IsChannelOn(source, c4d::SPECULAR)) {
        material.SetSpecularColor(0, color(c4d::MATERIAL_SPECULAR));
        material.SetSpecularFactor(0, factor(c4d::MATERIAL_SPECULAR_STRENGTH));
    }
    if (IsChannelOn(source, c4d::LUMINANCE)) {
        material.SetAmbientColor(0, color(c4d::MATERIAL_LUMINANCE));
        material.SetAmbientFactor(0, factor(c4d::MATERIAL_LUMINANCE_STRENGTH));
        material.SetFlag(MATERIAL_GLOWS);
    }
    if (IsChannelOn(source, c4d::BUMP)) material.SetBumpFactor(0, factor(c4d::MATERIAL_BUMP_STRENGTH));
    if (IsChannelOn(source, c4d::TRANSPARENCY)) material.SetTransparencyFactor(0, factor(c4d::MATERIAL_TRANSPARENCY));
}

void ImportMaps(const c4d::Node& source, C3DMaterial& material) {
    constexpr std::pair<int32_t, MapType> kMaps[] = {{c4d::SHADER_COLOR, MAP_DIFFUSE},
                                                     {c4d::SHADER_SPECULAR, MAP_SPECULAR},
                                                     {c4d::SHADER_LUMINANCE, MAP_AMBIENT},
                                                     {c4d::SHADER_TRANSPARENCY, MAP_TRANSPARENCY}};
    for (const auto& [key, type] : kMaps)
        material.AddMaterialMap(GetBitmapFile(source, key), kMainUvChannel, type, PROJECTION_UV);
    const CString alpha = GetBitmapFile(source, c4d::SHADER_ALPHA);
    CMaterialMap* const texture = material.GetDiffuseMaps();
    if (!texture) return;
    texture->SetAlphaFileName(alpha);
    texture->SetFlag(MAP_IGNORE_ALPHA, alpha.IsEmpty());
}

/// Hands out each face once, however many ranges cover it.
class CUnpaintedFaces {
public:
    explicit CUnpaintedFaces(unsigned count) : m_next(count + 1) { std::iota(m_next.begin(), m_next.end(), 0); }

    template <class Paint> void Take(const std::vector<c4d::Range>& ranges, const Paint& paint) {
        const auto count = unsigned(m_next.size() - 1);
        for (const c4d::Range& range : ranges) {
            if (unsigned(range.first) >= count) return;
            const unsigned end = std::min(unsigned(range.last) + 1, count);
            for (unsigned face = FindFrom(range.first); face < end; face = FindFrom(face)) {
                paint(face);
                m_next[face] = face + 1;
            }
        }
    }

private:
    unsigned FindFrom(unsigned face) {
        while (m_next[face] != face) face = m_next[face] = m_next[m_next[face]];
        return face;
    }

    std::vector<unsigned> m_next; // a face itself until it is taken, then one behind it
};

}

void CMaterialImport::ImportMaterial(c4d::Node& source) {
    C3DMaterial& material = AddMatteMaterial(m_scene);
    material.SetName(source.GetName());
    if (source.GetType() != c4d::TYPE_MATERIAL) return m_warnings.List(TEXT_OTHER_MATERIALS, GetLabel(source));
    m_variantsOfMaterial[&source].push_back({material.GetMaterialID()});
    m_context.materialOfId[material.GetMaterialID()] = &source;
    ImportChannels(source, material);
    material.SetFlag(MATERIAL_UNTINTED);
    ImportMaps(source, material);
    if (!GetBitmapFile(source, c4d::SHADER_BUMP).empty()) m_warnings.List(TEXT_BUMPS_LEFT_OUT, GetLabel(source));
}

unsigned CMaterialImport::ChooseMaterial(std::vector<CVariant>& variants, const CMapping& mapping, c4d::Node& source) {
    C3DMaterial& original = *m_scene.GetMaterialByID(variants.front().id);
    if (!GetLeadingMap(original)) return variants.front().id;
    if (const auto same = std::ranges::find(variants, mapping, &CVariant::mapping); same != variants.end())
        return same->id;
    C3DMaterial* material = &original;
    if (variants.front().mapping) {
        material = m_scene.CreateNewMaterial();
        *material = original;
        material->SetName(GetUniqueName(m_variantNames, original.GetName(), 0, true));
        variants.push_back({material->GetMaterialID()});
        m_context.materialOfId[material->GetMaterialID()] = &source;
    }
    mapping.ApplyTo(*material);
    variants.back().mapping = mapping;
    return material->GetMaterialID();
}

const CMaterialImport::CCoats& CMaterialImport::GetCoats(const c4d::Node& object) {
    const auto [entry, isNew] = m_coatsOfObject.try_emplace(&object);
    CCoats& result = entry->second;
    if (!isNew) return result;

    using Ranges = std::vector<c4d::Range>;
    std::map<std::wstring, std::shared_ptr<const Ranges>> selections;
    for (const c4d::Node* tag : object.GetList(c4d::TAGS))
        if (tag->GetType() == c4d::TAG_POLYGON_SELECTION)
            selections[tag->GetName()] = std::make_shared<Ranges>(GetSelection(*tag));
    const auto allFaces = selections[L""] = std::make_shared<Ranges>(Ranges{{0, INT32_MAX}});

    for (const auto& [tag, uvChannel] : GetUvChannels(object)) {
        if (tag->GetType() != c4d::TAG_TEXTURE) continue;
        ThrowIfCancelled();
        const c4d::Texture texture = GetTexture(*tag);
        result.coversBothSides |= texture.side == c4d::BOTH_SIDES;
        std::vector<CVariant>* const variants = FindValue(m_variantsOfMaterial, texture.material);
        if (!variants) continue;
        const unsigned material = ChooseMaterial(*variants, CMapping::Of(texture, uvChannel), *texture.material);
        m_context.idOfTag[tag] = material;
        result.coats.push_back({material, texture.side, GetValueOr(selections, texture.restriction, allFaces)});
    }
    return result;
}

bool CMaterialImport::ApplyTextureTags(const c4d::Node& object, C3DGeomObject& mesh) {
    std::vector<const c4d::Node*> line;
    for (const c4d::Node* each = &object; each; each = each->GetParent()) line.push_back(each);
    std::vector<const CCoat*> coats;
    bool coversBothSides = false;
    for (auto each = line.rbegin(); each != line.rend(); ++each) {
        const CCoats& own = GetCoats(**each);
        coversBothSides |= own.coversBothSides;
        for (const CCoat& coat : own.coats) coats.push_back(&coat);
    }
    if (coats.empty()) return coversBothSides;

    // The last coat on a face is the one that shows.
    C3DFaceList& faces = *mesh.GetFaceList();
    CUnpaintedFaces fronts(faces.GetSize()), backs = fronts, twoSided = fronts;
    for (auto each = coats.rbegin(); each != coats.rend(); ++each) {
        const CCoat& coat = **each;
        if (coat.side == c4d::BACK)
            backs.Take(*coat.faces, [&](unsigned face) { faces.SetBackFaceMaterial(face, coat.material); });
        else
            fronts.Take(*coat.faces, [&](unsigned face) { faces.GetMaterials()[face] = coat.material; });
        if (coat.side != c4d::BOTH_SIDES)
            twoSided.Take(*coat.faces, [&](unsigned face) { faces.GetFlags()[face] |= kOneSidedFace; });
    }
    faces.DeleteMaterialsHashMap();
    return coversBothSides;
}

}
