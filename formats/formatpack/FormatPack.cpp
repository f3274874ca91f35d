#include "formats/formatpack/3ds/3DStudioIo.h"
#include "formats/formatpack/amapi/AmapiIo.h"
#include "formats/formatpack/dxf/DxfIo.h"
#include "formats/formatpack/kmz/KmzIo.h"
#include "formats/formatpack/lightwave/LightwaveIo.h"
#include "formats/formatpack/lightwave/LightwaveSceneIo.h"
#include "formats/formatpack/mayaascii/MayaAsciiIo.h"
#include "formats/formatpack/modo/LxoIo.h"
#include "formats/formatpack/ply/PlyIo.h"
#include "formats/formatpack/stl/StlIo.h"
#include "formats/formatpack/truespace/TruespaceIo.h"
#include "formats/formatpack/vrml/VrmlIo.h"
#include "formats/formatpack/wavefront/WavefrontIo.h"
#include "platform/core/Array.h"
#include "zortools/foundation/filetypes/FileExt.h"
#include "zortools/foundation/filetypes/PluginInterface.h"

DECLARE_ZORTOOLS_PLUGIN();

namespace {

constexpr unsigned kRead = FILE_3D | FILE_MAIN_FORMAT | FILE_READABLE;
constexpr unsigned kReadIfPossible = FILE_3D | FILE_READABLE_HIDDEN; // with the help of another plug-in
constexpr unsigned kWrite = FILE_3D | FILE_MAIN_FORMAT | FILE_WRITABLE;
constexpr unsigned kSign = kWrite | FILE_SIGNED;

struct Format {
    const wchar_t* description;
    const wchar_t* extensions; // each with its dot, separated by "|"
    unsigned fileClass;
    unsigned properties;
    CFileParser* (*create)(CFileIo& io);
};

template <class Parser> CFileParser* Create(CFileIo& io) { return new Parser(io); }

constexpr Format kFormats[] = {
    {L"3D Studio files", L".3ds", "3DST"_4cc, kRead | kWrite, Create<C3DStudioIo>},
    {L"Lightwave Object files", L".lwo|.lwb|.lw|.lwm", "LIGT"_4cc, kRead | kWrite, Create<CLightwaveIo>},
    {L"Lightwave Scene files", L".lws", "LIGS"_4cc, kRead, Create<CLightwaveSceneIo>},
    {L"Amapi files", L".a3d", "AMAP"_4cc, kRead, Create<CAmapiIo>},
    {L"Maya ASCII files", L".ma", "MYAS"_4cc, kSign, Create<CMayaAsciiIo>},
    {L"Dxf 14 files", L".dxf", "DXF4"_4cc, kRead | kWrite, Create<CDxfIo>},
    {L"Wavefront files", L".obj", "WAVF"_4cc, kRead | kSign, Create<CWavefrontIo>},
    {L"Truespace files", L".cob|.scn", "TRUE"_4cc, kRead | kWrite, Create<CTruespaceIo>},
    {L"VRML files", L".wrl|.iv", "VRML"_4cc, kRead | kSign, Create<CVrmlIo>},
    {L"VRML97 files", L".wrl|.wrl97|.vrml|.wrl.gz", "VR97"_4cc, kRead | FILE_PREFERRED, Create<CVrml97Io>},
    {L"Compressed VRML files", L".wrl.gz", "VRGZ"_4cc, kRead, Create<CVrmlIo>},
    {L"STL files", L".stl", "STL "_4cc, kRead | kSign, Create<CStlIo>},
    {L"PLY files", L".ply", "PLYY"_4cc, kSign, Create<CPlyIo>},
    {L"KMZ files", L".kmz", "KMZI"_4cc, kReadIfPossible, Create<CKmzIo>},
    {L"Luxology Modo files", L".lxo", "LXOI"_4cc, kRead | kSign, Create<CLxoIo>},
};

}

extern "C" int Init3DParser(IoPluginMode mode, void* data) {
    if (mode == IO_PLUGIN_LIST) {
        for (const Format& format : kFormats)
            static_cast<CArray<CFileExt>*>(data)->push_back({format.description, format.extensions, format.fileClass,
                                                             format.properties, FILE_BY_PLUGIN, FILE_BY_PLUGIN});
    } else if (mode == IO_PLUGIN_CREATE) {
        auto& request = *static_cast<IoParserRequest*>(data);
        for (const Format& format : kFormats)
            if (format.fileClass == request.fileClass) request.parser = format.create(*request.io);
    }
    return 1;
}
