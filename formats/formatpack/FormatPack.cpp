/*
 * Registers the file formats of this plug-in with the host. Its one entry point passes the host's
 * mode and data on to an offer for each format, which ties a reader class to a title, its
 * extensions, a four-letter code and flags for what it can do. Formats without flags of their own
 * take the default of OfferFormat.
 */
#include "formats/common/SingleFormat.h"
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

DECLARE_ZORTOOLS_PLUGIN();

extern "C" int Init3DParser(IoPluginMode mode, void* data) {
    // A format with kSign alone is not offered for reading; those that do both combine the two
    // sets.
    constexpr unsigned kRead = FILE_READABLE, kSign = FILE_WRITABLE | FILE_SIGNED;
    constexpr unsigned kReadIfPossible = FILE_READABLE_HIDDEN; // with the help of another plug-in
    OfferFormat<C3DStudioIo>(mode, data, L"3D Studio files", L".3ds", "3DST"_4cc);
    OfferFormat<CLightwaveIo>(mode, data, L"Lightwave Object files", L".lwo|.lwb|.lw|.lwm", "LIGT"_4cc);
    OfferFormat<CLightwaveSceneIo>(mode, data, L"Lightwave Scene files", L".lws", "LIGS"_4cc, kRead);
    OfferFormat<CAmapiIo>(mode, data, L"Amapi files", L".a3d", "AMAP"_4cc, kRead);
    OfferFormat<CMayaAsciiIo>(mode, data, L"Maya ASCII files", L".ma", "MYAS"_4cc, kSign);
    OfferFormat<CDxfIo>(mode, data, L"Dxf 14 files", L".dxf", "DXF4"_4cc);
    OfferFormat<CWavefrontIo>(mode, data, L"Wavefront files", L".obj", "WAVF"_4cc, kRead | kSign);
    OfferFormat<CTruespaceIo>(mode, data, L"Truespace files", L".cob|.scn", "TRUE"_4cc);
    OfferFormat<CVrmlIo>(mode, data, L"VRML files", L".wrl|.iv", "VRML"_4cc, kRead | kSign);
    // Several offers share .wrl and .wrl.gz, and of these only this one carries the preferred
    // flag.
    OfferFormat<CVrml97Io>(mode, data, L"VRML97 files", L".wrl|.wrl97|.vrml|.wrl.gz", "VR97"_4cc,
                           kRead | FILE_PREFERRED);
    OfferFormat<CVrmlIo>(mode, data, L"Compressed VRML files", L".wrl.gz", "VRGZ"_4cc, kRead);
    OfferFormat<CStlIo>(mode, data, L"STL files", L".stl", "STL "_4cc, kRead | kSign);
    OfferFormat<CPlyIo>(mode, data, L"PLY files", L".ply", "PLYY"_4cc, kSign);
    // CKmzIo::Read gives the same code to SetParserData, so the two must change together.
    OfferFormat<CKmzIo>(mode, data, L"KMZ files", L".kmz", "KMZI"_4cc, kReadIfPossible);
    // Only the last offer's result is returned and the earlier ones are dropped, so a new format
    // belongs above this line.
    return OfferFormat<CLxoIo>(mode, data, L"Luxology Modo files", L".lxo", "LXOI"_4cc, kRead | kSign);
}
