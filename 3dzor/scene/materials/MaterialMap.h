#pragma once

#include "3dzor/scene/animation/Keyframable.h"
#include "3dzor/scene/objects/GeomObject.h"
#include "zortools/foundation/containers/InstanciatedObject.h"

class Bitmap;
class C3DScene;
struct CSize;

constexpr uint64_t kTileKey = KeyId("VECT"_4cc, "MPTL"_4cc);
constexpr uint64_t kAxisExchangeKey = KeyId("VECT"_4cc, "MPSW"_4cc);

enum MapType : int {
    MAP_DIFFUSE = 1,
    MAP_AMBIENT = 2,
    MAP_SPECULAR = 3,
    MAP_TRANSPARENCY = 4,
    MAP_BUMP = 5,
};

enum MapProjection : int {
    PROJECTION_NONE = 0,
    PROJECTION_UV = 1, ///< by the object's own texture coordinates
    PROJECTION_PLANAR = 2,
    PROJECTION_CYLINDRICAL = 3,
    PROJECTION_SPHERICAL = 4,
    PROJECTION_CUBIC = 5,
    PROJECTION_FRONTAL = 6,
};

enum MapAxis : int { MAP_AXIS_X = 0, MAP_AXIS_Y = 1, MAP_AXIS_Z = 2 };

enum MAP_PROPERTIES : unsigned {
    MAP_NO_TILING_U = 0x1,
    MAP_NO_TILING_V = 0x2,
    MAP_IGNORE_ALPHA = 0x4,
};

/// One texture of a material: its image files, where its texture coordinates come from, and how they are transformed.
class CMaterialMap : public C3DKeyframable {
public:
    CMaterialMap() = default;
    CMaterialMap(const CString& file, unsigned channelId, MapType type, MapProjection projection);
    static std::unique_ptr<CMaterialMap> Create(const CString& file, unsigned channelId, MapType type,
                                                MapProjection projection) {
        return std::make_unique<CMaterialMap>(file, channelId, type, projection);
    }

    const CString& GetFileName() const { return m_fileName; }
    void GetFileName(CString& name) const { name = m_fileName; }
    const CString& GetAlphaFileName() const { return m_alphaFileName; }
    void GetAlphaFileName(CString& name) const { name = m_alphaFileName; }
    /// Names below the folder `referencePath` are kept relative to it.
    void SetFileName(const CString& name, const CString& referencePath = CString());
    void SetAlphaFileName(const CString& name, const CString& referencePath = CString());

    MapType GetType() const { return m_type; }
    void SetType(MapType type) { m_type = type; }
    MapProjection GetProjection() const { return m_projection; }
    void SetProjection(MapProjection projection) { m_projection = projection; }
    MapAxis GetAxis() const { return m_axis; }
    void SetAxis(MapAxis axis) { m_axis = axis; }
    /// The channel of the texture coordinates; -1 until one is given or made.
    unsigned GetChannelID() const { return m_channelId; }
    void SetChannelID(unsigned id) { m_channelId = id; }
    void ChangeChannelID(const CChannelRenumbering& renumbering);
    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    void SetFlag(unsigned flags, bool on = true) { m_flags = on ? m_flags | flags : m_flags & ~flags; }

    // Transformation of the texture coordinates; without keys nothing is transformed
    bool GetRotation(int t, CQuaternion& rotation) const;
    void SetRotation(int t, const CQuaternion& rotation);
    void Rotate(int t, const CQuaternion& rotation);
    /// Heading, pitch and bank in radians.
    void GetHPBRotation(int t, C3DTVector<float>& angles) const;
    void SetHPBRotation(int t, const C3DTVector<float>& angles);
    void GetMatrix(int t, C4x4TMatrix<float>& matrix) const;
    void SetMatrix(int t, const C4x4TMatrix<float>& matrix);
    void GetTranslation(int t, C3DTVector<float>& translation) const;
    void SetTranslation(int t, const C3DTVector<float>& translation);
    void Translate(int t, const C3DTVector<float>& translation);
    void GetScale(int t, C3DTVector<float>& scale) const;
    void SetScale(int t, const C3DTVector<float>& scale);
    void Scale(int t, const C3DTVector<float>& factors);
    void GetTile(int t, C3DTVector<float>& tile) const;
    void SetTile(int t, const C3DTVector<float>& tile);
    /// Lets a projected texture follow an exchange of the scene's axes.
    void SwapCoordinates(unsigned code);

    /// The image's place, searched beside the scene's file and in the texture folders; empty when it isn't found, or is
    /// no picture.
    CString GetBitmapPath(const C3DScene* scene, bool alpha = false) const;
    /// The same for whatever file the name leads to.
    CString GetFilePath(const C3DScene* scene, bool alpha = false) const;

    // These three lie in the library 3dzortextures, and need `InitBitmapZor`.
    /// The picture, joined with its opacity image: BITMAP_RGB, or BITMAP_RGBA in which 255 is opaque. The map keeps it,
    /// and takes the paths where its files were found. Null when there is none, without a message, and without another
    /// try until a name changes. `needed` lets some formats read a smaller picture.
    Bitmap* GetBitmap(const C3DScene* scene, const CSize& needed);
    Bitmap* GetBitmap(const C3DScene* scene);
    /// Loads the picture; without one, whether an opacity image is named.
    bool HasAlpha(const C3DScene* scene);

    bool operator==(const CMaterialMap& other) const;
    /// The flags and the alpha image's name are not in the stream.
    void Serialize(CArchiveEx& archive);

private:
    enum LoadState : uint32_t { notTried = 0, loaded = 1, unusable = 2, notFound = 3 };
    /// A copy of a map loads its own picture, unless that is known to be of no use.
    struct Texture {
        Texture() = default;
        Texture(const Texture& other) : state(other.state == unusable ? unusable : notTried) {}
        Texture& operator=(const Texture& other) {
            state = Texture(other).state;
            picture = {};
            return *this;
        }

        LoadState state = notTried;
        CRef<CInstanciatedObject> picture;
    };

    void LoadTexture(const C3DScene* scene, const CSize& needed);

    CString m_fileName;
    CString m_alphaFileName;
    unsigned m_channelId = unsigned(-1);
    MapType m_type{};
    MapProjection m_projection = PROJECTION_NONE;
    MapAxis m_axis = MAP_AXIS_X;
    unsigned m_flags = 0;
    Texture m_texture;
};
