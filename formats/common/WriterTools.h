#pragma once

#include "3dzor/mesh/faces/FaceList.h"
#include "3dzor/scene/editing/SmoothNormals.h"
#include "3dzor/scene/io/SaveLosses.h"
#include "platform/core/Text.h"
#include "zortools/foundation/containers/InstanciatedObject.h"
#include "zortools/foundation/graphics/RGBColor.h"

#include <cstdint>
#include <ranges>
#include <string>
#include <vector>

class C3DGeomObject;
class C3DMaterial;
class C3DScene;
class CChannel;
class CMaterialMap;
class CSceneExportOptions;
class CSpecNormalChannel;
class CUVWChannel;
class CVCChannel;

/// The numbers of the faces that count.
inline auto WalkValidFaces(const CFaceList& faces) {
    return std::views::iota(size_t(0), size_t(faces.GetSize())) |
           std::views::filter([&faces](size_t face) { return faces.IsValid(face); });
}

/// In the order of the scene's table.
std::vector<const C3DMaterial*> GetMaterials(const C3DScene& scene);
/// The material that faces of that id show: the scene's default one where it has no other.
const C3DMaterial* GetMaterialOrDefault(const C3DScene& scene, uint32_t id);
/// Whether all textures of the material use the same coordinates.
bool HasOneTextureChannel(const C3DMaterial* material);
/// The texture coordinates that serve the whole object, or else those that the map names, or the first ones.
const CUVWChannel* GetTextureChannel(const C3DGeomObject& object, const CMaterialMap* map = nullptr);

/// All sets of texture coordinates, that of the whole object first.
std::vector<const CChannel*> GetTextureChannels(const C3DGeomObject& object);

/// The colours that serve the whole object, or else the first ones.
const CVCChannel* GetColorChannel(const C3DGeomObject& object);
/// One colour for each point of the mesh; that of a material where no corner has one. Points whose corners differ are
/// doubled first.
std::vector<CRGBColor> GetPointColors(C3DGeomObject& object, const C3DScene& scene);
/// Whether any mesh has colours of its own. Then all need some: programs show the others white, or mix them up.
bool HasPointColors(const C3DScene& scene);

/// A normal for every corner of a mesh whose axes are exchanged: there computed ones would come inwards. The mesh stays
/// as it is.
CRef<CSpecNormalChannel> GetNormalsOfExchangedAxes(C3DGeomObject& object, const C3DScene& scene);

// For writers, like those of `SaveLosses.h`: these note in the options what gets lost.

/// Attributes of the mesh, of those that the format can't hold (a mask of channel types).
void ReportLostChannels(const C3DGeomObject& object, unsigned types, CSceneExportOptions& options);
/// For formats with one set of texture coordinates: when a mesh has more than its materials show.
void ReportSecondCoordinates(const C3DScene& scene, CSceneExportOptions& options);
/// For formats that keep only the colours of materials, and perhaps their texture.
void ReportLostMaterials(const C3DScene& scene, CSceneExportOptions& options, bool keepsTexture = false);
/// For formats that are given only the texture of a material's colour, and repeat it always: when there are others, or
/// one that doesn't repeat would be seen again.
void ReportLostTextures(const C3DScene& scene, CSceneExportOptions& options);
/// For formats whose textures have holes where their alpha says so: when one's alpha was ignored.
void ReportIgnoredAlpha(const C3DScene& scene, CSceneExportOptions& options);

/// The diffuse colour, for formats that keep no share of light that a material reflects.
CRGBColor GetSeenColor(const C3DMaterial& material);
/// The same for formats whose textures are multiplied by it: a grey below a texture that hides the colour.
CRGBColor GetTint(const C3DMaterial& material, const C3DScene& scene);

/// A name as UTF-8 that stays in its line of a text file, whatever the name holds. A picture is found only with its
/// tabs.
std::string ToLineText(const CString& name, bool keepsTabs = false);

/// Writes the sum of a coordinate and the whole number that it is counted from, with the decimals that the coordinate
/// has by itself: 5412345.68 for 345.68 and 5412000. Returns the end of the text, which has 24 characters at most.
char* WriteFarCoordinate(char* first, char* last, float coordinate, float origin);
