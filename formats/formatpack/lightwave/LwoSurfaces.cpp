#include "formats/formatpack/lightwave/LwoSurfaces.h"

#include "platform/core/IffWriter.h"
#include "platform/core/Numbers.h"

#include <cmath>

namespace {

/// Calls read(id, body) for the rest of the reader, which fails when one of them is too short.
template <class Read> void ForEachSubChunk(CByteReader& in, const Read& read) {
    while (in.BytesLeft()) {
        IffChunk chunk = IffChunk::ReadSub(in, IFF_PADDED);
        read(chunk.id, chunk.body);
        if (chunk.body.Failed()) in.Fail("attribute too short");
    }
}

void ReadPlacement(CByteReader& placement, LwoTexture& texture) {
    ForEachSubChunk(placement, [&](uint32_t id, CByteReader& in) {
        if (id == "CNTR"_4cc) texture.centre = ReadIffVector(in);
        if (id == "SIZE"_4cc) texture.size = ReadIffVector(in);
        if (id == "ROTA"_4cc) texture.rotation = ReadIffVector(in);
    });
}

void ReadBlock(CByteReader& block, LwoSurface& surface, LwoObject& object) {
    IffChunk header = IffChunk::ReadSub(block, IFF_PADDED);
    if (header.id == "SHDR"_4cc) object.skipped.insert(header.id);
    if (header.id != "IMAP"_4cc && header.id != "PROC"_4cc && header.id != "GRAD"_4cc) return;
    surface.textureCount++;
    LwoTexture texture;
    texture.isImageMap = header.id == "IMAP"_4cc;
    texture.ordinal = ReadIffString(header.body);
    uint32_t channel = 0;
    bool isOpaque = true;
    ForEachSubChunk(header.body, [&](uint32_t id, CByteReader& in) {
        if (id == "CHAN"_4cc) channel = in.U32();
        if (id == "OPAC"_4cc) isOpaque = in.U16() == 0 && in.F32() == 1;
    });
    if (!isOpaque && texture.isImageMap) object.skipped.insert("OPAC"_4cc);
    texture.hidesColor = isOpaque && channel == "COLR"_4cc;
    if (header.body.Failed()) block.Fail("texture header too short");
    surface.hasOpacityTexture |= channel == "TRAN"_4cc;
    if (channel != "COLR"_4cc && channel != "DIFF"_4cc) return;

    if (texture.isImageMap)
        ForEachSubChunk(block, [&](uint32_t id, CByteReader& in) {
            switch (id) {
            case "TMAP"_4cc: ReadPlacement(in, texture); break;
            case "PROJ"_4cc: texture.projection = in.U16(); break;
            case "AXIS"_4cc: texture.axis = in.U16(); break;
            case "IMAG"_4cc: texture.clip = ReadIffIndex(in); break;
            case "VMAP"_4cc: texture.uvMap = ReadIffString(in); break;
            case "WRPW"_4cc: texture.widthRepeats = in.F32(); break;
            case "WRPH"_4cc: texture.heightRepeats = in.F32(); break;
            case "WRAP"_4cc: {
                constexpr uint16_t kRepeats = 1;
                const uint16_t width = in.U16(), height = in.U16();
                if (width != kRepeats || height != kRepeats) object.skipped.insert(id);
                break;
            }
            }
        });
    (channel == "COLR"_4cc ? surface.colorTextures : surface.diffuseTextures).push_back(std::move(texture));
}

/// Old textures tell their kind in words, such as "Planar Image Map".
LwoTexture MakeOldTexture(std::string_view kind) {
    constexpr std::string_view kProjections[] = {"Planar", "Cylindrical", "Spherical", "Cubic", "Front"};
    LwoTexture texture;
    texture.isImageMap = kind.find("Image Map") != kind.npos;
    const auto found = std::ranges::find_if(kProjections, [&](auto word) { return kind.find(word) != kind.npos; });
    if (found != std::end(kProjections)) texture.projection = uint16_t(found - kProjections);
    return texture;
}

void ReadOldTextureAttribute(uint32_t id, CByteReader& in, LwoTexture& texture, LwoObject& object) {
    constexpr uint16_t kAlongY = 0x2, kAlongZ = 0x4;
    switch (id) {
    case "TFLG"_4cc: {
        const uint16_t flags = in.U16();
        texture.axis = flags & kAlongZ ? 2 : flags & kAlongY ? 1 : 0;
        break;
    }
    case "TSIZ"_4cc: texture.size = ReadIffVector(in); break;
    case "TCTR"_4cc: texture.centre = ReadIffVector(in); break;
    case "TFP0"_4cc: texture.widthRepeats = in.F32(); break;
    case "TFP1"_4cc: texture.heightRepeats = in.F32(); break;
    case "TIMG"_4cc:
        if (const std::string_view name = ReadIffString(in); name.find("(sequence)") == name.npos) {
            texture.clip = uint32_t(object.stillImages.size() + 1);
            object.stillImages[texture.clip] = name;
        }
        break;
    }
}

/// An attribute that scenes have no place for. Clips, envelopes and nodes are not written again, so nothing may name
/// them.
void ReadOther(uint32_t id, CByteReader& in, LwoSurface& surface, LwoObject& object) {
    constexpr size_t kSizeWithEnvelope = sizeof(float) + sizeof(uint16_t);
    std::string bytes(in.Text(in.BytesLeft()));
    const bool isNodeTree = id == "NODS"_4cc; // in which the surface itself is a node
    if (id == "RIMG"_4cc || id == "TIMG"_4cc || (isNodeTree && bytes.find("NSRV") != bytes.rfind("NSRV"))) {
        object.skipped.insert(id);
        return;
    }
    if (bytes.size() == kSizeWithEnvelope && id != "ALPH"_4cc) std::fill(bytes.end() - 2, bytes.end(), '\0');
    CIffWriter out;
    out.SubChunk(id, IffBytes{bytes});
    surface.others += out.Finish();
}

}

void ReadLwoSurface(CByteReader& body, LwoObject& object) {
    LwoSurface& surface = object.surfaces.emplace_back();
    surface.name = ReadIffString(body);
    surface.source = ReadIffString(body);
    ForEachSubChunk(body, [&](uint32_t id, CByteReader& in) {
        switch (id) {
        case "COLR"_4cc: surface.color = ReadIffVector(in); break;
        case "LUMI"_4cc: surface.luminosity = in.F32(); break;
        case "DIFF"_4cc: surface.diffuse = in.F32(); break;
        case "SPEC"_4cc: surface.specularity = in.F32(); break;
        case "GLOS"_4cc: surface.glossiness = in.F32(); break;
        case "TRAN"_4cc: surface.transparency = in.F32(); break;
        case "SMAN"_4cc: surface.smoothingAngle = in.F32(); break;
        case "BLOK"_4cc: ReadBlock(in, surface, object); break;
        case "VCOL"_4cc:
            surface.colorMapIntensity = in.F32();
            ReadIffIndex(in); // envelope
            in.U32();         // type of the map
            surface.colorMap = ReadIffString(in);
            break;
        default: ReadOther(id, in, surface, object);
        }
    });
    for (auto* textures : {&surface.colorTextures, &surface.diffuseTextures})
        std::ranges::stable_sort(*textures, {}, &LwoTexture::ordinal);
}

void ReadLwobSurface(CByteReader& body, LwoObject& object) {
    constexpr uint16_t kSmooth = 0x4;
    constexpr float kUsualSmoothing = 1.56207f, kLogOfFullGloss = 20.7944f;
    LwoSurface& surface = object.surfaces.emplace_back();
    surface.name = ReadIffString(body);
    LwoTexture* texture = nullptr; // the latest, if it is of use
    ForEachSubChunk(body, [&](uint32_t id, CByteReader& in) {
        switch (id) {
        case "COLR"_4cc: surface.color = {in.U8() / 255.f, in.U8() / 255.f, in.U8() / 255.f}; break;
        case "FLAG"_4cc:
            if (in.U16() & kSmooth) surface.smoothingAngle = kUsualSmoothing;
            break;
        case "LUMI"_4cc: surface.luminosity = in.I16() / 256.f; break;
        case "DIFF"_4cc: surface.diffuse = in.I16() / 256.f; break;
        case "SPEC"_4cc: surface.specularity = in.I16() / 256.f; break;
        case "TRAN"_4cc: surface.transparency = in.I16() / 256.f; break;
        case "VLUM"_4cc: surface.luminosity = in.F32(); break;
        case "VDIF"_4cc: surface.diffuse = in.F32(); break;
        case "VSPC"_4cc: surface.specularity = in.F32(); break;
        case "VTRN"_4cc: surface.transparency = in.F32(); break;
        case "GLOS"_4cc: surface.glossiness = float(std::log(std::max<double>(in.U16(), 1))) / kLogOfFullGloss; break;
        case "SMAN"_4cc: surface.smoothingAngle = in.F32(); break;
        case "REFL"_4cc:
            if (in.I16() != 0) object.skipped.insert(id);
            break;
        case "CTEX"_4cc:
        case "DTEX"_4cc:
            surface.textureCount++;
            texture = &(id == "CTEX"_4cc ? surface.colorTextures : surface.diffuseTextures)
                           .emplace_back(MakeOldTexture(in.Text(in.Size())));
            texture->hidesColor = id == "CTEX"_4cc;
            break;
        case "STEX"_4cc:
        case "RTEX"_4cc:
        case "TTEX"_4cc:
        case "LTEX"_4cc:
        case "BTEX"_4cc:
            surface.textureCount++;
            surface.hasOpacityTexture |= id == "TTEX"_4cc;
            texture = nullptr;
            break;
        default:
            if (texture) ReadOldTextureAttribute(id, in, *texture, object);
        }
    });
}

void ReadLwoClip(CByteReader& in, LwoObject& object) {
    const uint32_t number = in.U32();
    IffChunk source = IffChunk::ReadSub(in, IFF_PADDED);
    if (source.id == "STIL"_4cc) object.stillImages.try_emplace(number, ReadIffString(source.body));
    if (source.isCut || source.body.Failed()) in.Fail("image clip too short");
}
