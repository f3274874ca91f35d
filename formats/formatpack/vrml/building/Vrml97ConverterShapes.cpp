/*
 * Turns a Shape into a mesh or primitive with a material and a texture. ConvertShape converts the
 * appearance first, because the geometry needs the id of the material, and 0 stands for none.
 * Whether a picture is grey decides both if the material tints it and if the colours of a face set
 * are kept, so the answers are cached, as are the chosen texture names. Several steps take a name
 * number without using it, which keeps the numbers of later groups in step.
 */
#include "formats/formatpack/vrml/building/Vrml97Converter.h"

#include "3dzor/mesh/math/Matrix.h"
#include "formats/common/TextureFiles.h"
#include "formats/formatpack/vrml/building/VrmlMesh.h"
#include "platform/core/ByteReader.h"
#include "platform/core/PictureMark.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/files/PictureFile.h"

namespace {

constexpr unsigned kTextureChannel = 0;

/// Whether the pixels have one component. That stands behind other segments, such as Exif data.
bool IsGreyJpeg(IoFile& file) {
    // Bounds the search in a damaged file, where segments may go on for very long.
    constexpr int kMostSegments = 10000;
    constexpr uint8_t kFrame = 0xC0, kHuffmanTables = 0xC4, kExtension = 0xC8, kArithmeticTables = 0xCC;
    // The first two bytes are the marker that starts the image.
    int64_t start = 2;
    for (int i = 0; i < kMostSegments; i++) {
        // Just enough of a frame header: marker 2, length 2, precision 1, height 2, width 2 and,
        // as the last byte, the number of components.
        std::array<std::byte, 10> bytes;
        file.FileSeek(start);
        if (!file.FileRead(bytes.data(), bytes.size())) return false;
        CByteReader in(bytes, std::endian::big);
        if (in.U8() != 0xFF) return false;
        const uint8_t marker = in.U8();
        const uint16_t size = in.U16();
        // Frame markers run from C0 to CF, except for three in that range that mean something
        // else.
        const bool isFrame = (marker & 0xF0) == kFrame && marker != kHuffmanTables && marker != kExtension &&
                             marker != kArithmeticTables;
        if (isFrame) return bytes.back() == std::byte(1);
        // The size counts its own two bytes but not the marker: a segment of size 16 at offset 2
        // puts the next at 20.
        start += marker == 0xFF ? 1 : 2 + size; // any number of these may stand before a marker
    }
    return false;
}

/// By the header of a PNG or JPEG file; all others count as coloured.
bool IsGreyPicture(const CString& path) {
    // The signature takes 8 bytes, the head of the first chunk 8, width and height 4 each and the
    // bit depth 1, which makes 25.
    constexpr size_t kPngColorType = 25;
    constexpr char kPngColorBit = 0x2; // also of palettes
    char header[kPngColorType + 1];
    IoFile file;
    if (!file.OpenFile(path, true) || !file.FileRead(header, sizeof header)) return false;
    const std::wstring_view kind = GetPictureExtension({header, sizeof header});
    // Types 0 and 4 lack the colour bit and are grey; 2, 3 and 6 have it.
    return kind == L".png" ? !(header[kPngColorType] & kPngColorBit) : kind == L".jpg" && IsGreyJpeg(file);
}

}

CVrml97Place CVrml97Converter::GetPart(Place owner, std::string_view field, std::string_view className) {
    const Place part = m_world.GetNode(owner, field);
    if (!part || part->Is(className)) return part;
    m_scene.LeaveOut(*part.node);
    return {};
}

// The appearance is converted even when there is no geometry, so its materials and name numbers
// exist all the same.
void CVrml97Converter::ConvertShape(C3DSceneNode& node, Place shape, bool isNamed) {
    const uint32_t material = ConvertAppearance(GetPart(shape, "appearance", "Appearance"));
    const Place geometry = m_world.GetNode(shape, "geometry");
    if (!geometry) return;
    if (!isNamed) NextNameNumber();
    // A value without integers counts as shown, so the three parts can be asked for whatever the
    // geometry is.
    const auto isShown = [&](std::string_view part) {
        const std::span value = m_world.Get(geometry, part).integers;
        return value.empty() || value[0];
    };
    if (geometry->Is("IndexedFaceSet")) {
        if (C3DBaseObject* mesh = ConvertFaceSet(geometry, material)) node.SetObject(mesh);
    } else if (C3DBaseObject* mesh =
                   m_scene.CreatePrimitive(*geometry.node, m_world.GetReals(geometry),
                                           {isShown("side"), isShown("top"), isShown("bottom")}, {&material, 1})) {
        node.SetObject(mesh);
    } else {
        m_scene.LeaveOut(*geometry.node);
    }
}

uint32_t CVrml97Converter::ConvertAppearance(Place appearance) {
    if (!appearance) return 0;
    C3DMaterial* material = ConvertMaterial(m_world.GetNode(appearance, "material"));
    if (const Place texture = m_world.GetNode(appearance, "texture")) {
        // Must be noted before a texture without a material gets a nameless one below.
        const bool isLit = material;
        if (!material) material = &m_scene.AddMaterial({});
        CMaterialMap* map = ConvertTexture(*material, texture);
        // Only a grey picture on a node with a material is tinted by it. A missing picture counts
        // as coloured here.
        material->SetFlag(MATERIAL_UNTINTED, map && !(isLit && IsGrey(*map).value_or(false)));
        const Place transform = GetPart(appearance, "textureTransform", "TextureTransform");
        if (map && transform) ConvertTextureTransform(*map, transform);
    }
    return material ? material->GetMaterialID() : 0;
}

C3DMaterial* CVrml97Converter::ConvertMaterial(Place source) {
    if (!source) return nullptr;
    // Any node in the field takes a number, even one that is then left out; an empty field takes
    // none.
    NextNameNumber();
    if (!source->Is("Material")) {
        m_scene.LeaveOut(*source.node);
        return nullptr;
    }
    const GetVrmlReals get = m_world.GetReals(source);
    C3DMaterial& material = m_scene.AddMaterial(source->name);
    const CRGBColor diffuse = ToColor(get("diffuseColor").data());
    // Of what reflects no light only its own is seen.
    material.SetDiffuseColor(0, diffuse == CRGBColor(0, 0, 0) ? ToColor(get("emissiveColor").data()) : diffuse);
    material.SetSpecularColor(0, ToColor(get("specularColor").data()));
    material.SetSpecularFactor(0, get("shininess")[0]);
    material.SetTransparencyFactor(0, get("transparency")[0]);
    return &material;
}

// A texture takes two numbers, whatever its class.
CMaterialMap* CVrml97Converter::ConvertTexture(C3DMaterial& material, Place texture) {
    NextNameNumber();
    NextNameNumber();
    if (!texture->Is("ImageTexture")) {
        m_scene.LeaveOut(*texture.node);
        return nullptr;
    }
    const CVrmlValue& urls = m_world.Get(texture, "url");
    if (urls.strings.empty()) return nullptr;
    CMaterialMap* map = m_scene.AddTexture(material, ChooseTexture(urls), kTextureChannel);
    if (!map) return nullptr;
    map->SetFlag(MAP_NO_TILING_U, m_world.Get(texture, "repeatS").integers[0] == 0);
    map->SetFlag(MAP_NO_TILING_V, m_world.Get(texture, "repeatT").integers[0] == 0);
    return map;
}

// Needs at least one URL, which ConvertTexture checks. The cache goes by the address of the value,
// so a texture used at many places is searched for once, and the returned reference stays valid
// because map entries don't move.
const CString& CVrml97Converter::ChooseTexture(const CVrmlValue& urls) {
    const auto [entry, isNew] = m_textures.try_emplace(&urls);
    CString& chosen = entry->second;
    if (!isNew) return chosen;
    const auto getName = [](std::string_view url) {
        if (url.starts_with(kLocalUrl)) url.remove_prefix(kLocalUrl.size());
        CString name = FromNarrowText(url);
        name.Replace(L"asset:", L"./");
        return name;
    };
    // Textures are looked for beside the scene's file; one of another file lies beside that.
    const bool isOfScene = *urls.folder == m_openDocuments.front()->folder;
    chosen = getName(urls.strings.front());
    // With a single name beside the scene there is nothing to choose, so the disk isn't searched.
    // A single name from another file still is, as its path has to be rewritten from the scene's
    // folder.
    if (isOfScene && urls.strings.size() == 1) return chosen;
    for (const std::string& url : urls.strings) {
        m_scene.SpendSearch();
        const CString name = getName(url), found = fileFindNamed(*urls.folder, name);
        if (fileIsPicture(found))
            return chosen = isOfScene ? name : GetNameFrom(m_openDocuments.front()->folder, found);
    }
    return chosen;
}

// The entry is made empty before the search, so a missing picture is also looked for only once.
std::optional<bool> CVrml97Converter::IsGrey(const CMaterialMap& texture) {
    const auto [entry, isNew] = m_greys.try_emplace(texture.GetFileName());
    if (!isNew) return entry->second;
    m_scene.SpendSearch();
    const CString path = texture.GetBitmapPath(&m_scene.Get());
    if (!path.IsEmpty()) entry->second = IsGreyPicture(path);
    return entry->second;
}

// The flip turns v into 1 - v, so 0.25 becomes 0.75 and a second flip brings it back. Standing on
// both sides, it lets the file's transformation work in the file's own direction, and cancels out
// when that changes nothing.
void CVrml97Converter::ConvertTextureTransform(CMaterialMap& map, Place transform) {
    C4x4TMatrix<float> down; // as coordinates point in the scene
    down.SetScale(1, -1, 1);
    down.SetTranslation(0, 1, 0);
    map.SetMatrix(0, down * GetVrmlTextureMatrix(m_world.GetReals(transform), VRML_97) * down);
}

C3DBaseObject* CVrml97Converter::ConvertFaceSet(Place faceSet, uint32_t material) {
    // A part that is absent or of another class gives an empty list.
    const auto getValues = [&](std::string_view field, std::string_view className, std::string_view list) {
        const Place part = GetPart(faceSet, field, className);
        return part ? CVrmlMesh::Reals(m_world.Get(part, list).reals) : CVrmlMesh::Reals();
    };
    const auto getIntegers = [&](std::string_view field) {
        return CVrmlMesh::Indices(m_world.Get(faceSet, field).integers);
    };
    const CVrmlMesh::Indices coordIndex = getIntegers("coordIndex");
    // An empty index list means that the corners use the indices of the coordinates.
    const auto getCorners = [&](std::string_view field) {
        return getIntegers(field).empty() ? coordIndex : getIntegers(field);
    };

    // The last argument is true when the file says that its faces are not counter-clockwise.
    CVrmlMesh mesh(m_scene, coordIndex, getValues("coord", "Coordinate", "point"), !getIntegers("ccw")[0]);
    if (mesh.IsEmpty()) return nullptr;
    mesh.SetMaterials([material](size_t) { return material; });
    const CMaterialMap* texture = material == 0 ? nullptr : m_scene.Get().GetMaterialByID(material)->GetDiffuseMaps();
    const bool isColorPerFace = !getIntegers("colorPerVertex")[0];
    // A missing picture counts as grey here, unlike in ConvertAppearance, so the colours are kept
    // when there is no picture to hide them. Colours per face don't fall back on coordIndex, which
    // lists corners and not faces.
    if (!texture || IsGrey(*texture).value_or(true)) // a coloured picture hides them
        mesh.AddColors(isColorPerFace ? getIntegers("colorIndex") : getCorners("colorIndex"),
                       getValues("color", "Color", "color"), isColorPerFace);
    mesh.AddTextureCoordinates(getCorners("texCoordIndex"), getValues("texCoord", "TextureCoordinate", "point"),
                               kTextureChannel);
    // Only a textured mesh whose file gives no coordinates needs made-up ones.
    if (texture && !m_world.GetNode(faceSet, "texCoord")) mesh.AddDefaultTextureCoordinates(kTextureChannel);
    const CVrmlMesh::Reals normals = getValues("normal", "Normal", "vector");
    // Normals per face aren't carried over; the warning comes only if the file has some.
    if (getIntegers("normalPerVertex")[0])
        mesh.AddNormals(getCorners("normalIndex"), normals);
    else if (!normals.empty())
        m_scene.Warn(VRML_FACE_NORMALS);
    mesh.GetObject().SetSmoothAngle(m_world.Get(faceSet, "creaseAngle").reals[0]);
    return mesh.Detach();
}
