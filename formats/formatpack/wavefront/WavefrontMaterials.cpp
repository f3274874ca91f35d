/*
 * Turns the material libraries of OBJ files into scene materials and scene materials back into the
 * text of such a library. On reading, each statement fills a Description, AddMaterial makes a
 * scene material of it when the next "newmtl" or the end of the library comes, and the id is kept
 * by name for GetID. What a scene has no place for travels along as extras, which
 * MakeWavefrontLibrary puts back on writing. That text has to be made before
 * GetWavefrontLibraryName is called, since the choice of a file name depends on whether a file
 * with the same text is there.
 */
#include "formats/formatpack/wavefront/WavefrontMaterials.h"

#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/common/MeshBuilding.h"
#include "formats/common/TextureFiles.h"
#include "formats/common/WriterTools.h"
#include "formats/formatpack/wavefront/WavefrontText.h"
#include "platform/core/Lookup.h"
#include "platform/core/Words.h"
#include "platform/core/WriterName.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/files/IoFile.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>
#include <cctype>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <optional>

namespace {

// The spelling here is also the one under which leftover options are kept, so reading and writing
// have to share this table. Its order is that of the maps in a written library.
constexpr struct {
    const char* keyword;
    MapType type;
} kMaps[] = {
    {"map_Kd", MAP_DIFFUSE},     {"map_Ka", MAP_AMBIENT}, {"map_Ks", MAP_SPECULAR},
    {"map_d", MAP_TRANSPARENCY}, {"map_Bump", MAP_BUMP},
};

struct Color {
    float red, green, blue;

    CRGBColor ToBytes() const { return {ToColorByte(red), ToColorByte(green), ToColorByte(blue)}; }
};

struct Texture {
    MapType type;
    CString file;
    // Both are as the file gives them, with v pointing up; AddMaterial turns the offset for the
    // scene.
    C3DTVector<float> scale{1, 1, 1}, offset{0, 0, 0}; // of its coordinates
    bool isSingle = false;
};

/// A material as libraries describe it. What they leave out is as it is here.
struct Description {
    CString name = L"default"; // of what stands before the first name
    Color ambient{0.2f, 0.2f, 0.2f}, diffuse{0.8f, 0.8f, 0.8f}, specular{0, 0, 0};
    // Tells a "Kd" that was read from the grey above, which is just a default.
    bool hasDiffuse = false;
    float shininess = 0;
    std::optional<float> opacity{}; // by "d"
    float opacityByTr = 1;
    std::vector<Texture> maps{};
    /// All other statements, and the options of the maps above.
    std::vector<CMaterialExtras::CStatement> extras{};
};

bool ReadColor(CWavefrontText& text, Color& color) {
    if (!text.ReadNumber(color.red)) return false;
    // "Kd 0.5" thus gives 0.5 0.5 0.5, and "Kd 0.5 0.2" gives 0.5 0.2 0.5. The copy has to come
    // before the two reads below, which replace it where there are more numbers.
    color.green = color.blue = color.red; // one number is a grey
    text.ReadNumber(color.green);
    text.ReadNumber(color.blue);
    return true;
}

/// What is behind options such as "-clamp on" or "-s 2 2 1".
std::string_view SkipOptions(std::string_view arguments) {
    // The result is the tail of the arguments, which lets ReadMap find the options by length
    // alone. In "-s 2 2 1 wood.png" the option and its three numbers go, and "wood.png" is left.
    constexpr std::string_view kBlanks = " \t";
    std::string_view rest = arguments;
    const auto getWord = [&] { return rest.substr(0, rest.find_first_of(kBlanks)); };
    const auto skipWord = [&] {
        rest.remove_prefix(getWord().size());
        // At the end of the text the search gives npos, and removing more than is there would be
        // undefined, hence the minimum.
        rest.remove_prefix(std::min(rest.find_first_not_of(kBlanks), rest.size()));
    };
    while (rest.starts_with('-')) {
        skipWord();
        // The first argument goes unseen, as it may be a word such as "on"; further ones go only
        // as long as they are numbers.
        do skipWord();
        while (ParseFloat(getWord()));
    }
    // If nothing is left, as with a file called "-wood.png", it was no option after all, and the
    // whole is the name.
    return rest.empty() ? arguments : rest;
}

/// A statement whose last argument is a texture.
CMaterialExtras::CStatement ReadMap(CWavefrontText& text, const CStdioFileEx& file, std::string_view keyword) {
    std::string arguments = text.ReadText();
    // A copy, since the string it comes from is cut on the next line.
    const std::string name(SkipOptions(arguments));
    arguments.resize(arguments.size() - name.size());
    std::ranges::replace(arguments, '\t', ' ');
    return {file.Decode(keyword), file.Decode(arguments).Trim(), file.Decode(name)};
}

/// Takes "-s 2 2 1", "-o 0.5 0 0" and "-clamp on" out of a statement's options.
void TakePlacement(CString& options, Texture& texture) {
    // Works on copies and hands them over at the end, so that placement is taken as a whole or not
    // at all. From "-s 2 2 1 -bm 0.5 -clamp on" it takes the scale 2 2 1 and the clamping, and
    // leaves "-bm 0.5" in the options.
    C3DTVector<float> scale = texture.scale, offset = texture.offset, *target = nullptr;
    std::string left;
    bool isSingle = texture.isSingle;
    const std::string text = ToUtf8(options);
    CWordReader words(text);
    int axis = 0;
    for (std::string_view word = words.NextWord(); !word.empty(); word = words.NextWord()) {
        const std::optional<float> number = ParseFloat(word);
        // Missing numbers keep their initial values: "-s 2" changes x alone. A fourth number no
        // longer belongs to the option and stays with the leftover text.
        if (number && target && axis < 3) {
            (*target)[axis++] = *number;
            continue;
        }
        target = word == "-s" ? &scale : word == "-o" ? &offset : nullptr;
        axis = 0;
        if (word == "-clamp") {
            isSingle = words.NextWord() == "on";
            continue;
        }
        if (!target) (left += left.empty() ? "" : " ") += word;
    }
    // An infinity or NaN in one of the four makes the sum not finite, so one test is enough.
    // Returning here leaves the options untouched, and the caller keeps them as text.
    if (scale.x == 0 || scale.y == 0 || !std::isfinite(scale.x + scale.y + offset.x + offset.y)) return;
    options = FromUtf8(left);
    texture.scale = scale;
    texture.offset = offset;
    texture.isSingle = isSingle;
}

/// Keeps a statement that scenes have no place for.
void ReadExtra(CWavefrontText& text, const CStdioFileEx& file, Description& material) {
    const std::string_view keyword = text.GetKeyword();
    // Drops keywords with other signs or letters beyond ASCII instead of carrying them into a
    // written library.
    if (!std::ranges::all_of(keyword, [](unsigned char c) { return c < 0x80 && (std::isalnum(c) || c == '_'); }))
        return;
    // These end in a file name, which is kept apart from the options so that FindTextures can
    // adjust it and the writer can name it anew. Other statements keep all their arguments as one
    // text.
    if (file.Decode(keyword).Left(4).CompareNoCase(L"map_") == 0 || text.Is("norm") || text.Is("disp") ||
        text.Is("decal") || text.Is("refl")) {
        material.extras.push_back(ReadMap(text, file, keyword));
        return;
    }
    std::string arguments = text.ReadText();
    std::ranges::replace(arguments, '\t', ' ');
    material.extras.push_back({file.Decode(keyword), file.Decode(arguments)});
}

/// False when the statement says nothing that a scene holds of a material.
bool ReadParameter(CWavefrontText& text, const CStdioFileEx& file, Description& material) {
    // The result decides whether statements before the first "newmtl" make a material: the caller
    // takes true as a sign that there is something to make. Extras alone give false.
    if (text.Is("Ka")) return ReadColor(text, material.ambient);
    if (text.Is("Kd")) return material.hasDiffuse = ReadColor(text, material.diffuse);
    if (text.Is("Ks")) return ReadColor(text, material.specular);
    if (text.Is("Ns")) return text.ReadNumber(material.shininess);
    if (text.Is("Tr")) return text.ReadNumber(material.opacityByTr);
    if (text.Is("d")) {
        float opacity = 1;
        if (!text.ReadNumber(opacity) && !text.ReadNumber(opacity)) return false; // "-halo" may stand before it
        material.opacity = opacity;
        return true;
    }
    for (const auto& [keyword, type] : kMaps)
        if (text.Is(keyword) || (type == MAP_BUMP && text.Is("bump"))) {
            // Takes the keyword of the table, not that of the file, so "bump" is kept as
            // "map_Bump", where MakeWavefrontLibrary looks for its options.
            CMaterialExtras::CStatement map = ReadMap(text, file, keyword);
            // The first map of a type wins. A later one is read and dropped together with its
            // options, which would otherwise be written with the wrong texture.
            if (map.file.IsEmpty() || std::ranges::count(material.maps, type, &Texture::type)) return true;
            TakePlacement(map.arguments, material.maps.emplace_back(Texture{type, map.file}));
            // What TakePlacement left over becomes an extra without a file. The writer joins it
            // with the map of the same keyword.
            if (!map.arguments.IsEmpty()) material.extras.push_back({map.keyword, map.arguments});
            return true;
        }
    ReadExtra(text, file, material);
    return false;
}

/// A library means files beside itself, the scene those beside the model.
void FindTextures(Description& material, const CString& libraryFolder, const CString& modelFolder) {
    const auto find = [&](CString& name) {
        // Absolute names, and those not found beside the library, stay as they are.
        const CString found = fileIsPathRelative(name) ? fileFindNamed(libraryFolder, name, true) : CString();
        if (!found.IsEmpty()) name = GetNameFrom(modelFolder, found);
    };
    for (Texture& texture : material.maps) find(texture.file);
    for (CMaterialExtras::CStatement& statement : material.extras) find(statement.file);
}

/// v points up in files and down in scenes, so the offset there becomes the one here, and the other way round.
float TurnOffset(float offset, float scale) { return 1 - scale - offset; }

// Makes a new material with each call, even for a name the scene has already; telling names apart
// is up to the callers.
uint32_t AddMaterial(C3DScene& scene, const Description& description) {
    C3DMaterial* material = scene.CreateNewMaterial();
    material->SetName(description.name);
    material->SetAmbientColor(0, description.ambient.ToBytes());
    material->SetDiffuseColor(0, description.diffuse.ToBytes());
    material->SetSpecularColor(0, description.specular.ToBytes());
    material->SetSpecularFactor(0, description.shininess / kFullShininess);
    // "Tr" is the opacity for some programs and its opposite for others. Nobody stores a material that can't be seen.
    const float byTr = description.opacityByTr == 0 ? 1 : description.opacityByTr;
    // "d" wins over "Tr" in whatever order they stand: "d 0.3" gives a transparency of 0.7. A zero
    // counts as opaque for "Tr" alone, while "d 0" does make the material invisible.
    material->SetTransparencyFactor(0, 1 - description.opacity.value_or(byTr));
    for (const auto& [type, fileName, scale, offset, isSingle] : description.maps) {
        CMaterialMap& map = *material->AddMaterialMap(fileName, kWavefrontTextureChannel, type, PROJECTION_UV);
        map.SetFlag(MAP_NO_TILING_U | MAP_NO_TILING_V, isSingle);
        // Leaves the map without keys, for which GetPlacement writes no "-o" or "-s" either.
        if (scale == C3DTVector<float>(1, 1, 1) && offset == C3DTVector<float>(0, 0, 0)) continue;
        map.SetScale(0, scale);
        // With a scale of 2, an offset of 0.25 becomes 1 - 2 - 0.25 = -1.25. Turning that again
        // gives 1 - 2 + 1.25 = 0.25, so GetPlacement gets the file's number back by the same
        // function.
        map.SetTranslation(0, {offset.x, TurnOffset(offset.y, scale.y), offset.z});
    }
    if (CMaterialMap* const texture = material->GetDiffuseMaps()) {
        texture->SetFlag(MAP_IGNORE_ALPHA, !material->GetTransparencyMaps()); // only "map_d" makes holes
        material->SetFlag(MATERIAL_UNTINTED, !description.hasDiffuse);
    }
    // The class marks whose statements these are; the writer passes over extras of another format.
    material->SetExtras({kWavefrontClass, description.extras});
    return material->GetMaterialID();
}

}

// Tries the whole text as one name first, then cuts it behind each ".mtl". "a.mtl b.mtl # old" is
// read as "a.mtl" and "b.mtl", and what follows the last extension is ignored.
void CWavefrontMaterials::ReadLibraries(const CString& names) {
    // A name may hold blanks, but several names, or a comment, may stand behind it too.
    if (ReadLibrary(names)) return;
    const CString kExtension = L".mtl";
    // Serves the search alone, so that ".MTL" is found too; the names are cut from the original
    // with their own capitals.
    CString lowerCase = names;
    lowerCase.MakeLower();
    int start = 0;
    for (int end; (end = lowerCase.Find(kExtension, start)) >= 0; start = end) {
        end += kExtension.GetLength();
        CString name = names.Mid(start, end - start).Trim();
        if (ReadLibrary(name)) continue;
        name.Replace(L"\\ ", L" ");
        if (!ReadLibrary(name)) m_missingLibraries.insert(name);
    }
    // start is still 0 only if no ".mtl" was found. "car" and "car.txt" are then both tried as
    // "car.mtl", but the name as given is what gets reported.
    if (start == 0 && !names.IsEmpty() && !ReadLibrary(fileRemoveExtension(names) + kExtension))
        m_missingLibraries.insert(names);
}

// True means that the file is there, not that it was read: one that can't be opened, or was read
// under another name, counts as well. Answers are remembered by name, so repeated statements cost
// no further look at the disk.
bool CWavefrontMaterials::ReadLibrary(const CString& name) {
    constexpr size_t kMost = 256; // no honest file asks for more
    if (const bool* isKnownThere = FindValue(m_namedLibraries, name)) return *isKnownThere;
    // Each new name that was tried counts, whether found or not. Names beyond the limit are not
    // remembered and end up among the missing ones.
    if (m_namedLibraries.size() == kMost) return false;
    bool& isThere = m_namedLibraries[name];
    const CString path = fileMakeAbsolutePath({}, fileFindNamed(m_folder, name));
    isThere = fileGetSize(path) != UINT64_MAX; // a plain file
    if (!isThere) return false;
    // Different names may lead to the same path, and reading it again would add its materials a
    // second time.
    if (!m_readLibraries.insert(path).second) return true;
    // Noted before opening, so that a library that can't be read is known to the scene too.
    // GetWavefrontLibraryName refuses to replace companion files that differ from the new text.
    m_scene.AddCompanionFile(fileMakeAbsolutePath(fileGetCurrentDirectory(), path));

    IoFile file(IoFile::QUIET | IoFile::TEXT);
    if (!file.OpenFile(path, true)) {
        m_unreadLibrary = path;
        return true;
    }
    Description material;
    // Set by "newmtl" or by a parameter before it, so a library without materials doesn't add a
    // "default" one.
    bool isGiven = false;
    const auto add = [&] {
        if (!isGiven) return;
        // In the model's own folder the names are right already.
        if (!fileIsSameDir(path, m_folder)) FindTextures(material, fileStripName(path), m_folder);
        // If a name is described again, later faces get the newer material, and the earlier one
        // stays in the scene for the faces that have its id.
        m_ids[material.name] = AddMaterial(m_scene, material);
    };
    std::string converted;
    CWavefrontText text(ToLines(file.GetText(), converted));
    while (text.NextStatement()) {
        if (text.Is("newmtl")) {
            add();
            // Replaces the whole description, so nothing carries over from the material before.
            material = {.name = file.GetTextFile().Decode(text.ReadText())};
            isGiven = true;
        } else if (ReadParameter(text, file.GetTextFile(), material)) {
            isGiven = true;
        }
    }
    add();
    return true;
}

// An empty name gives 0 and makes nothing. An unknown one gets a material with the defaults of
// Description and is remembered, so that naming it again gives the same id.
uint32_t CWavefrontMaterials::GetID(const CString& name) {
    if (name.IsEmpty()) return 0;
    const auto [entry, isNew] = m_ids.try_emplace(name);
    if (isNew) entry->second = AddMaterial(m_scene, {.name = name});
    return entry->second;
}

// --- Writing

namespace {

/// By which we know a library as one of our own.
constexpr std::string_view kLibraryHeading = "# \n# Wavefront MTL generated by " WRITER_NAME " for 3D Users\n# \n";

/// With six decimals.
void AppendFixed(std::string& text, double value) {
    char digits[32];
    // to_chars writes a point whatever the locale is, which a comma would break for readers of the
    // file. 0.5 becomes "0.500000".
    text.append(digits, std::to_chars(digits, digits + sizeof digits, value, std::chars_format::fixed, 6).ptr);
}

/// The options that say how the texture lies.
std::string GetPlacement(const CMaterialMap& map) {
    std::string text = map.IsFlagSet(MAP_NO_TILING_U | MAP_NO_TILING_V) ? " -clamp on" : "";
    if (map.GetKeyNbr() == 0) return text;
    C3DTVector<float> scale, offset;
    map.GetScale(0, scale);
    map.GetTranslation(0, offset);
    // Has to come before the comparison with the initial values, which are those of the file. A
    // scene offset of 0 with a scale of 2 is -1 there and must be written, or reading would give
    // another offset.
    offset.y = TurnOffset(offset.y, scale.y);
    const auto append = [&](std::string_view option, const C3DTVector<float>& values, float initial) {
        if (values == C3DTVector<float>(initial, initial, initial)) return;
        text += option;
        for (const float value : {values.x, values.y, values.z})
            AppendNumber(text += ' ', float(std::round(value * 1e6) / 1e6)); // as it was before it was turned
    };
    append(" -o", offset, 0);
    append(" -s", scale, 1);
    return text;
}

/// Programs name the library before all else.
bool NamesLibrary(const CString& fileName, const std::string& library) {
    if (fileGetSize(fileName) == UINT64_MAX) return false; // a pipe might make us wait
    // Looks at the start of the file only. The line ends it is filled with stand behind the text
    // of a shorter file, so a name at its very end still counts as complete.
    std::string start(4096, '\n');
    std::ifstream(ToUtf8(fileName), std::ios::binary).read(start.data(), std::streamsize(start.size()));
    for (size_t at = 0; (at = start.find(library, at + 1)) != std::string::npos;) {
        // For "car.mtl", "mtllib car.mtl", "mtllib a.mtl car.mtl" and "mtllib lib/car.mtl" count.
        // "mtllib oldcar.mtl" has no blank before the match, and in "mtllib my car.mtl" the word
        // before it is neither the keyword nor a library.
        const std::string_view before(start.data(), at), word = before.substr(0, before.find_last_not_of(" \t") + 1);
        // A blank may belong to another name.
        const bool isWhole = before.ends_with('/') || before.ends_with('\\') ||
                             (word.size() < at && (word.ends_with("mtllib") || word.ends_with(".mtl")));
        const size_t end = at + library.size();
        if (isWhole && (end == start.size() || std::isspace(static_cast<unsigned char>(start[end])))) return true;
    }
    return false;
}

/// Whether another OBJ file of the folder names the library, since it was copied or renamed.
bool IsLibraryOfOthers(const CString& path, const CString& fileName) {
    const std::string library = ToUtf8(fileStripPath(path));
    const CString folder = fileStripName(path);
    constexpr int kMost = 200; // more would take longer to look at than a model to write
    int count = 0;
    std::error_code failure;
    // In a folder with too many entries the other models are not opened. The library then counts
    // as ours only if the file about to be written names it already.
    for (std::filesystem::directory_iterator entry(folder.IsEmpty() ? "." : ToUtf8(folder), failure), end;
         !failure && entry != end; entry.increment(failure))
        if (++count > kMost) return !NamesLibrary(fileName, library);
    return std::ranges::any_of(fileFindFiles(folder, L"*.obj"), [&](const CString& model) {
        // The file being replaced doesn't count as another user. Comparing the files comes last,
        // as few models get that far.
        return NamesLibrary(model, library) && !fileIsSameFile(model, fileName);
    });
}

}

// Compares byte by byte up to the end of both, so a file that merely begins with the text is
// different. One that can't be opened gives false.
bool IsWavefrontLibrary(const CString& path, std::string_view text) {
    std::ifstream file(ToUtf8(path), std::ios::binary);
    return file && std::equal(text.begin(), text.end(), std::istreambuf_iterator<char>(file), {});
}

// Tries "car.mtl", "car.obj.mtl", "car.obj-2.mtl" and so on until a name is free, holds the same
// text already, or belongs to a library of ours that nobody else needs.
CString GetWavefrontLibraryName(const CString& fileName, const C3DScene& scene, const CSceneExportOptions& options,
                                std::string_view text) {
    const auto isOurs = [&](const CString& path) {
        if (!fileIsPlainOrFree(path)) return false;
        if (IsWavefrontLibrary(path, text)) { // whoever else uses it loses nothing
            // The answer doesn't matter here, because the file keeps its contents.
            if (options.m_claimName) options.m_claimName(path);
            return true;
        }
        if (fileExists(path)) {
            if (!fileCheckAccess(path, ACCESS_WRITE)) return false; // a colleague's
            // Filled with blanks, so that a file shorter than the heading can't match it.
            std::string start(kLibraryHeading.size(), ' ');
            std::ifstream(ToUtf8(path), std::ios::binary).read(start.data(), std::streamsize(start.size()));
            const auto isPath = [&](const CString& companion) { return fileIsSameFile(companion, path); };
            if (start != kLibraryHeading || std::ranges::any_of(scene.GetCompanionFiles(), isPath) ||
                IsLibraryOfOthers(path, fileName))
                return false;
        }
        // Asked last, so that a name refused by the tests above isn't claimed for nothing.
        return !options.m_claimName || options.m_claimName(path);
    };
    CString model = FromUtf8(ToLineText(fileStripPath(fileName))); // "mtllib" has to name the library in a line
    // Behind "mtllib" a leading blank would be lost among the separators, and the name would no
    // longer fit the file.
    if (model.Find(L' ') == 0) model = L"_" + model;
    model = fileStripName(fileName) + model;
    CString name = fileRemoveExtension(model) + L".mtl";
    for (int number = 1; !isOurs(name); number++)
        name = model + (number == 1 ? CString() : FormatString(L"-%d", number)) + L".mtl";
    return name;
}

std::string MakeWavefrontLibrary(const C3DScene& scene, const CString& fileName) {
    // Has to stay at the very start, as GetWavefrontLibraryName knows replaceable libraries by it.
    std::string text(kLibraryHeading);
    // The order of the faces in the OBJ file, so that it stays when that is read again.
    std::vector<const C3DMaterial*> materials = GetMaterials(scene);
    std::ranges::sort(materials, {}, &C3DMaterial::GetMaterialID);
    for (const C3DMaterial* pointer : materials) {
        const C3DMaterial& material = *pointer;
        const auto append = [&](std::string_view keyword, std::initializer_list<double> values) {
            text += keyword;
            for (const double value : values) AppendFixed(text += ' ', value);
            text += '\n';
        };
        const auto appendColor = [&](std::string_view keyword, const CRGBColor& color) {
            // A byte of 51 is written as 51 / 255 = 0.200000.
            append(keyword, {color.r / 255.0, color.g / 255.0, color.b / 255.0});
        };
        text += "newmtl " + ToLineText(material.GetName()) + '\n';
        appendColor("Ka", material.GetAmbientColor());
        appendColor("Kd", GetTint(material, scene));
        appendColor("Ks", material.GetSpecularColor());
        // Only "d" is written, as "Tr" means different things to different programs.
        append("d", {1 - material.GetTransparencyFactor()});
        append("Ns", {material.GetSpecularFactor() * kFullShininess});
        const auto appendStatement = [&](const CString& keyword, const CString& arguments, const CMaterialMap* map) {
            text += ToLineText(keyword);
            if (!arguments.IsEmpty()) text += ' ' + ToLineText(arguments);
            if (map) {
                text += GetPlacement(*map);
                const std::string texture = ToLineText(GetTextureName(scene, *map, fileName), true);
                // A blank would be passed over, and what looks like an option or its number taken for one.
                const bool isUnclear =
                    texture.find_first_of(" \t-") == 0 || ParseFloat(texture.substr(0, texture.find_first_of(" \t")));
                // With "./" before it, "2 wood.png" starts with a word that is no number, and
                // "-wood.png" no longer with a dash, so SkipOptions stops in front of the name.
                text += (isUnclear ? " ./" : " ") + texture;
            }
            text += '\n';
        };
        // A copy, from which the options of the maps are taken, so that the loop at the end writes
        // just what is left.
        std::vector<CMaterialExtras::CStatement> extras;
        if (material.GetExtras().format == kWavefrontClass) extras = material.GetExtras().statements;
        for (const auto& [name, type] : kMaps) {
            const CString keyword = FromUtf8(name);
            const auto options = std::ranges::find(extras, keyword, &CMaterialExtras::CStatement::keyword);
            if (const CMaterialMap* map = material.GetMaterialMap(type))
                appendStatement(keyword, options == extras.end() ? CString() : options->arguments, map);
            // Done even if the scene has no such map any more: options without their texture would
            // make a broken statement.
            if (options != extras.end()) extras.erase(options);
        }
        for (const auto& [keyword, arguments, file] : extras) {
            // A map made for the moment, so that the file name is written by the same rules as the
            // others. The statement's own options, placement included, are still in its arguments.
            const CMaterialMap texture(file, kWavefrontTextureChannel, MAP_DIFFUSE, PROJECTION_UV);
            appendStatement(keyword, arguments, file.IsEmpty() ? nullptr : &texture);
        }
        text += '\n';
    }
    return text;
}
