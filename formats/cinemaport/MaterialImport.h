#pragma once

#include "formats/cinemaport/DocContext.h"
#include "formats/cinemaport/Texts.h"
#include "formats/cinemaport/TextureMapping.h"
#include "zortools/foundation/containers/HashTable.h"

namespace cinema {

/// Makes the scene's materials and gives them to faces. In a document the tag says how a picture is laid on, in a scene
/// the material does: a material has a variant for each way in which tags lay it on.
class CMaterialImport {
public:
    CMaterialImport(CinemaDocContext& context, C3DScene& scene, CWarnings& warnings)
        : m_context(context), m_scene(scene), m_warnings(warnings) {}

    void ImportMaterial(c4d::Node& material);
    /// Lays on the texture tags of the object's ancestors and then its own. True when one of them covers both sides.
    bool ApplyTextureTags(const c4d::Node& object, C3DGeomObject& mesh);

private:
    struct CVariant {
        unsigned id;
        std::optional<CMapping> mapping{}; ///< none until a tag uses it
    };
    /// What one texture tag does.
    struct CCoat {
        unsigned material;
        c4d::Side side;
        std::shared_ptr<const std::vector<c4d::Range>> faces;
    };
    struct CCoats {
        std::vector<CCoat> coats;
        bool coversBothSides = false;
    };

    const CCoats& GetCoats(const c4d::Node& object);
    unsigned ChooseMaterial(std::vector<CVariant>& variants, const CMapping& mapping, c4d::Node& source);

    CinemaDocContext& m_context;
    C3DScene& m_scene;
    CWarnings& m_warnings;
    std::unordered_map<const c4d::Node*, std::vector<CVariant>> m_variantsOfMaterial;
    std::unordered_map<const c4d::Node*, CCoats> m_coatsOfObject;
    CHashTable<CString> m_variantNames;
};

}
