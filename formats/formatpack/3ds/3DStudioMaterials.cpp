/*
 * Carries materials between 3DS material chunks and scene materials, in both directions. Reading
 * takes the subchunks in whatever order they come, adds a texture map for each map chunk at once,
 * and sets colours, factors and name after the last one. Chunks it cannot interpret stay with the
 * material as raw bytes, and writing puts them back behind the chunks it builds itself. Shortening
 * texture names changes the scene's own maps, from which the writer takes its file names, so it
 * must run before the writing.
 */
#include "formats/formatpack/3ds/3DStudioMaterials.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/io/FileGaps.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/KeptBytes.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/io/IoOptions.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <numbers>
#include <optional>

using enum StudioChunk;

namespace {

// Reading looks up a chunk id here, while writing and name cutting go through the rows by type. A
// map chunk without a row is kept as raw bytes and never becomes a texture.
constexpr struct Map {
    StudioChunk id;
    MapType type;
} kMaps[] = {
    {TEXTURE_MAP, MAP_DIFFUSE},
    {SPECULAR_MAP, MAP_SPECULAR},
    {OPACITY_MAP, MAP_TRANSPARENCY},
    {BUMP_MAP, MAP_BUMP},
};

enum TilingFlags : uint16_t {
    TILING_OLD_OFF = 0x1, // as the older chunk says it
    TILING_MIRROR = 0x2,
    TILING_OFF = 0x10,
};

constexpr int16_t kFullStrength = 100; // of a texture
constexpr int16_t kPhongShading = 3;   // with highlights
constexpr double kDegree = std::numbers::pi / 180;

// Leaves the colour as it was when none of the three chunks is inside. The screen colour is held
// back until all chunks are read, so it wins over a linear one even if that comes later.
void ReadColor(CStudioReader& reader, CByteReader& in, CRGBColor& color) {
    std::optional<CRGBColor> forScreen; // counts before a linear one
    const auto readByte = [&](CByteReader& from) { return from.U8(); };
    const auto readFloat = [&](CByteReader& from) { return ToColorByte(from.F32()); };
    const auto readThree = [](CByteReader& from, const auto& read) {
        // Declarators and braced lists are evaluated from left to right, so the values go to red,
        // green and blue in file order. The arguments of an ordinary call would have no such
        // order.
        const uint8_t red = read(from), green = read(from);
        return CRGBColor{red, green, read(from)};
    };
    reader.ForChunks(in, [&](StudioChunk id, CByteReader& value) {
        if (id == COLOR_F) forScreen = readThree(value, readFloat);
        if (id == COLOR_24) forScreen = readThree(value, readByte);
        if (id == LIN_COLOR_24) color = readThree(value, readByte);
    });
    if (forScreen) color = *forScreen;
}

// The whole number is divided, so 50 gives 0.5, while the float is taken as the fraction itself,
// just as WriteStudioMaterial puts it out. Without either chunk the caller's default stays.
void ReadPercentage(CStudioReader& reader, CByteReader& in, float& fraction) {
    reader.ForChunks(in, [&](StudioChunk id, CByteReader& value) {
        if (id == INT_PERCENTAGE) fraction = value.I16() / 100.0f;
        if (id == FLOAT_PERCENTAGE) fraction = ReadFinite(value);
    });
}

/// How an image lies on the unit square of texture coordinates.
struct CPlacement {
    uint16_t tiling = 0;
    float uScale = 1, vScale = 1, uOffset = 0, vOffset = 0;
    float angle = 0; // in degrees, about the middle of the image
};

/// Images are moved, scaled and turned about their middle. v points down in scenes.
void SetPlacement(CMaterialMap& map, const CPlacement& placement) {
    // Mirrored tiling doubles the scale in both directions, on top of the scale from the file.
    const float repeat = placement.tiling & TILING_MIRROR ? 2 : 1;
    const C3DTVector<float> scale(repeat * placement.uScale, repeat * placement.vScale, 0);
    const CQuaternion turn(0, 0, -placement.angle * kDegree);
    // The transpose of a rotation matrix is its inverse, so the middle is turned against the
    // rotation here. At angle 0 it stays at (0.5, 0.5).
    const C3DTPoint<float> middle(C3DTPoint<float>(0.5, 0.5, 0), C4x4TMatrix<float>(turn).Transposed());
    map.SetScale(0, scale);
    // A scale of 2 without offset or angle gives 0.5 - 2 * 0.5 = -0.5, and 2 * 0.5 - 0.5 is 0.5
    // again, so the middle stays in place. The offset is scaled too: 0.25 moves the image by a
    // further -0.5.
    map.SetRotation(0, turn);
    map.SetTranslation(
        0, {middle.x - scale.x * (0.5f + placement.uOffset), middle.y - scale.y * (0.5f + placement.vOffset), 0});
    if (placement.tiling & TILING_OFF) map.SetFlag(MAP_NO_TILING_U | MAP_NO_TILING_V);
}

// The name and the placement may come in any order, so both are gathered first and the map is
// added after the last chunk. When AddMaterialMap gives no map, the placement is dropped.
void ReadMap(CStudioReader& reader, CByteReader& in, C3DScene& scene, C3DMaterial& material, MapType type) {
    CString file;
    CPlacement placement;
    reader.ForChunks(in, [&](StudioChunk id, CByteReader& value) {
        switch (id) {
        case INT_PERCENTAGE:
            // The strength is not stored in the map, so any value but 100 is noted as left out.
            if (value.I16() != kFullStrength) NoteLeftOut(scene, {LoadStringW(TEXT_TEXTURE_STRENGTH)});
            break;
        case MAP_NAME: file = FromNarrowText(value.ZeroEnded()); break;
        case MAP_TILING: placement.tiling = value.U16(); break;
        case MAP_OLD_TILING:
            placement.tiling = value.U16();
            // The older bit is translated so that SetPlacement has to test only one: 0x1 becomes
            // 0x11. If both tiling chunks are present, the later one replaces the value of the
            // other.
            if (placement.tiling & TILING_OLD_OFF) placement.tiling |= TILING_OFF;
            break;
        case MAP_U_SCALE: placement.uScale = ReadFinite(value); break;
        case MAP_V_SCALE: placement.vScale = ReadFinite(value); break;
        case MAP_U_OFFSET: placement.uOffset = ReadFinite(value); break;
        case MAP_V_OFFSET: placement.vOffset = ReadFinite(value); break;
        case MAP_ANGLE: placement.angle = ReadFinite(value); break;
        default: break;
        }
    });
    const MapProjection projection = type == MAP_TRANSPARENCY ? PROJECTION_NONE : PROJECTION_UV;
    if (CMaterialMap* map = material.AddMaterialMap(file, unsigned(-1), type, projection))
        SetPlacement(*map, placement);
}

}

void ReadStudioMaterial(CStudioReader& reader, CByteReader& in, C3DScene& scene) {
    C3DMaterial& material = *scene.CreateNewMaterial();
    CString name;
    CRGBColor ambient, diffuse, specular;
    // These values stay for a material that lacks the chunks.
    float shininess = 0.5f, transparency = 0;
    CStudioWriter others;
    reader.ForChunks(in, [&](StudioChunk id, CByteReader& value) {
        switch (id) {
        case MATERIAL_NAME: name = FromNarrowText(value.ZeroEnded()); break;
        case AMBIENT: ReadColor(reader, value, ambient); break;
        case DIFFUSE: ReadColor(reader, value, diffuse); break;
        case SPECULAR: ReadColor(reader, value, specular); break;
        case SHININESS: ReadPercentage(reader, value, shininess); break;
        case TRANSPARENCY: ReadPercentage(reader, value, transparency); break;
        default:
            if (const auto* map = std::ranges::find(kMaps, id, &Map::id); map != std::end(kMaps))
                ReadMap(reader, value, scene, material, map->type);
            else
                others.Write(id, [&] { others.PutBytes(value.Text(value.BytesLeft())); });
        }
    });
    KeepBytes(material, kStudioClass, others.GetBytes());
    material.SetAmbientColor(0, ambient);
    material.SetAmbientFactor(0, 0.2f);
    material.SetDiffuseColor(0, diffuse);
    material.SetSpecularColor(0, specular);
    material.SetSpecularFactor(0, shininess);
    material.SetTransparencyFactor(0, transparency);
    // This has to wait until all chunks are read, as the opacity map may come after the diffuse
    // one.
    if (CMaterialMap* const texture = material.GetDiffuseMaps()) // only an opacity map makes holes
        texture->SetFlag(MAP_IGNORE_ALPHA, !material.GetTransparencyMaps());
    material.SetName(name);
}

void WriteStudioMaterial(CStudioWriter& out, const C3DScene& scene, const C3DMaterial& material,
                         const std::string& name) {
    const auto writeColor = [&](StudioChunk id, const CRGBColor& color) {
        out.Write(id, [&] { out.Write(COLOR_24, [&] { out.Put(color.r, color.g, color.b); }); });
    };
    const auto writeFraction = [&](StudioChunk id, float fraction) {
        out.Write(id, [&] { out.Write(FLOAT_PERCENTAGE, [&] { out.Put(fraction); }); });
    };
    const auto writeValue = [&](StudioChunk id, auto value) { out.Write(id, [&] { out.Put(value); }); };
    out.Write(MATERIAL, [&] {
        writeValue(MATERIAL_NAME, name);
        writeColor(AMBIENT, material.GetAmbientColor());
        writeColor(DIFFUSE, GetTint(material, scene));
        writeColor(SPECULAR, material.GetSpecularColor());
        writeFraction(SHININESS, material.GetSpecularFactor());
        writeFraction(TRANSPARENCY, material.GetTransparencyFactor());
        for (const auto& [id, type] : kMaps) {
            const CMaterialMap* map = material.GetMaterialMap(type);
            if (!map) continue;
            out.Write(id, [&] {
                writeValue(INT_PERCENTAGE, kFullStrength);
                writeValue(MAP_NAME, ToNarrowText(GetPlainName(map->GetFileName())));
                const bool isTiled = !map->IsFlagSet(MAP_NO_TILING_U | MAP_NO_TILING_V);
                writeValue(MAP_TILING, uint16_t(isTiled ? 0 : TILING_OFF));
            });
        }
        const std::string others = GetKeptBytes(material, kStudioClass);
        out.PutBytes(others);
        // Kept bytes hold what the file said of strength and shading, if it did, as the reader
        // handles neither chunk. Defaults beside them could give the same chunk twice, so they are
        // only for materials without kept bytes.
        if (others.empty()) {
            writeFraction(SHININESS_STRENGTH, 1);
            writeValue(SHADING, kPhongShading);
        }
    });
}

// Works in two passes: the first gathers the names of all textures that are found, the second cuts
// the missing ones. Cutting at once could hand out a name that a found texture further on already
// has.
void CutStudioTextureNames(C3DScene& scene, const CString& folder, CIoOptions& log) {
    std::vector<CMaterialMap*> missing;
    std::set<CString> taken; // in lower case, as some systems compare them
    for (const C3DMaterial* material : GetMaterials(scene))
        for (const auto& [id, type] : kMaps) {
            CMaterialMap* map = material->GetMaterialMap(type);
            if (!map || map->GetFileName().IsEmpty()) continue;
            if (map->GetBitmapPath(&scene).IsEmpty())
                missing.push_back(map);
            else
                taken.insert(LowerCaseString(GetPlainName(map->GetFileName())));
        }

    const auto isInFolder = [&](const CString& name) { return !fileFindNamed(folder, name, true).IsEmpty(); };
    std::map<CString, CString> cutNames;
    bool isTold = false;
    for (CMaterialMap* map : missing) {
        const CString name = GetPlainName(map->GetFileName());
        // There is one entry for each name in lower case, so maps that share a texture also share
        // the cut name, and the search for a free one runs once.
        const auto [entry, isNew] = cutNames.try_emplace(LowerCaseString(name), name);
        CString& cut = entry->second;
        // A missing texture keeps its name if the folder has such a file and no found texture uses
        // the name.
        if (isNew && (taken.contains(LowerCaseString(name)) || !isInFolder(name))) {
            // A missing texture that took the name of another would show its picture.
            const CString start = fileRemoveExtension(name), extension = fileGetExtension(name).Left(4);
            CString end = extension;
            cut = start.Left(8) + end;
            // Brickwall_old.jpeg first becomes Brickwal.jpe. If that is taken, the number replaces
            // letters at the end, as in Brickwa1.jpe, so the length does not grow. The loop ends
            // at the first name that neither a texture nor a file in the folder has.
            for (int number = 1; taken.contains(LowerCaseString(cut)) || (cut != name && isInFolder(cut)); number++) {
                end = FormatString(L"%d", number) + extension;
                cut = start.Left(8 + extension.GetLength() - end.GetLength()) + end;
            }
            // Reserved at once, so that the next missing texture cannot be cut to the same name.
            taken.insert(LowerCaseString(cut));
        }
        if (cut == name) continue;
        map->SetFileName(cut);
        // One message stands for all changes and shows the first as an example.
        if (!isTold) log.AddLogInfo(IoLogInfo::warning, FormatString(TEXT_TEXTURE_NAMES_CUT, name, cut));
        isTold = true;
    }
}
