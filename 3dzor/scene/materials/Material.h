#pragma once

#include "3dzor/scene/materials/MaterialMap.h"
#include "zortools/foundation/containers/ObjectEx.h"

#include <array>
#include <memory>
#include <vector>

class CMaterials;

enum _MATERIAL_FLAGS : unsigned {
    MATERIAL_HIDDEN = 0x1,
    MATERIAL_UNTINTED = 0x2, ///< the diffuse texture keeps its own colours
    MATERIAL_GLOWS = 0x4,    ///< the ambient colour and factor are light of its own
    MATERIAL_NAME_CHANGED = 0x100,
    MATERIAL_TEXTURE_CHANGED = 0x200,
    MATERIAL_COLOR_CHANGED = 0x400,
    MATERIAL_FACTOR_CHANGED = 0x800,
    MATERIAL_CHANGES = 0xFF00, ///< marks for the viewer; neither copies nor stored materials keep them
};

/// What a file said of a material that scenes have no place for. Copies keep it, scene streams don't. The writer of
/// that format gives it back, with the name as it was; for others it is reported as lost.
struct CMaterialExtras {
    struct CStatement {
        CString keyword, arguments;
        CString file{}; ///< a texture behind the arguments
        bool operator==(const CStatement&) const = default;
    };
    unsigned format = 0; ///< class of the file's format
    std::vector<CStatement> statements{};
};

/// How the faces that name it by its id look. Colours and factors can change over time; one that was never set has
/// its default.
class C3DMaterial : public CObjectEx, public C3DKeyframable {
    DECLARE_SERIAL(C3DMaterial)
public:
    C3DMaterial();
    C3DMaterial(const C3DMaterial& other) : C3DMaterial() { *this = other; }
    /// Takes everything but the id; textures that the other lacks stay.
    C3DMaterial& operator=(const C3DMaterial& other);

    /// The same name and parameters.
    bool operator==(const C3DMaterial& other) const;
    bool HasSameParameters(const C3DMaterial& other) const;

    uint32_t GetMaterialID() const { return m_id; }
    static uint32_t CreateID(); ///< one that no material has
    const CString& GetName() const { return m_name; }
    void SetName(const CString& name);
    unsigned GetFlags() const { return m_flags; }
    void SetFlag(unsigned flags, bool on = true) { m_flags = on ? m_flags | flags : m_flags & ~flags; }
    void SetFlags(unsigned flags, bool on) { SetFlag(flags, on); }
    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    bool IsOneFlagSet(unsigned flags) const { return m_flags & flags; }

    /// With `factor` the colour is multiplied by its factor, and the diffuse alpha by the opacity.
    CRGBColor GetAmbientColor(int t = 0, bool factor = false) const;
    CRGBColor GetDiffuseColor(int t = 0, bool factor = false) const;
    CRGBColor GetSpecularColor(int t = 0, bool factor = false) const;
    void SetAmbientColor(int t, const CRGBColor& color);
    void SetDiffuseColor(int t, const CRGBColor& color);
    void SetSpecularColor(int t, const CRGBColor& color);
    /// The same with the factors, from 0 to 1.
    void FloatGetAmbientColor(int t, float color[4]) const;
    void FloatGetDiffuseColor(int t, float color[4]) const;
    void FloatGetSpecularColor(int t, float color[4]) const;

    /// Factors lie between 0 and 1; setters clamp.
    float GetAmbientFactor(int t = 0) const;
    float GetDiffuseFactor(int t = 0) const;
    float GetSpecularFactor(int t = 0) const;
    float GetTransparencyFactor(int t = 0) const;
    float GetBumpFactor(int t = 0) const;
    void SetAmbientFactor(int t, float factor);
    void SetDiffuseFactor(int t, float factor);
    void SetSpecularFactor(int t, float factor);
    void SetTransparencyFactor(int t, float factor);
    void SetBumpFactor(int t, float factor);
    bool IsTransparent(int t = 0) const;

    /// In radians; -1 follows the preferences.
    float GetSmoothAngle(int t = 0, bool* inherited = nullptr) const;
    void SetSmoothAngle(int t, float radians);

    /// The vertex colours that modulate the material: a channel id, -1 for none, and their weight.
    unsigned GetVertexColor(int t, float& factor) const;
    void SetVertexColor(int t, unsigned channelId, float factor);

    /// A new texture, or the present one of that type unchanged; null for an empty name or an unknown type.
    CMaterialMap* AddMaterialMap(const CString& file, unsigned channelId, MapType type, MapProjection projection);
    /// Also those that only the material's extras name; false when there were no others.
    bool RemoveTextures();
    CMaterialMap* GetMaterialMap(MapType type) const;
    CMaterialMap* GetDiffuseMaps() const { return GetMaterialMap(MAP_DIFFUSE); }
    CMaterialMap* GetAmbientMaps() const { return GetMaterialMap(MAP_AMBIENT); }
    CMaterialMap* GetSpecularMaps() const { return GetMaterialMap(MAP_SPECULAR); }
    CMaterialMap* GetTransparencyMaps() const { return GetMaterialMap(MAP_TRANSPARENCY); }
    CMaterialMap* GetBumpMaps() const { return GetMaterialMap(MAP_BUMP); }
    void ChangeChannelID(const CChannelRenumbering& renumbering);

    const CMaterialExtras& GetExtras() const { return m_extras; }
    void SetExtras(CMaterialExtras extras) { m_extras = std::move(extras); }

    void Serialize(CArchiveEx& archive) override;

private:
    friend class CMaterials;

    template <class T> T GetValue(int t, uint64_t id, T missing) const;
    template <class T> void SetValue(int t, uint64_t id, T value);

    uint32_t m_id;
    unsigned m_flags = 0;
    unsigned m_vertexColorChannel = unsigned(-1);
    CString m_name;
    CMaterialExtras m_extras;
    CMaterials* m_owner = nullptr;                       // the table that finds it by name and colour
    std::array<std::unique_ptr<CMaterialMap>, 5> m_maps; // in the order of `MapType`
};
