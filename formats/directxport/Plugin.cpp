/*
 * Offers CDirectXIo to the program as the format for `.x` files.
 */
#include "formats/common/SingleFormat.h"
#include "formats/directxport/DirectXIo.h"

DECLARE_ZORTOOLS_PLUGIN();

extern "C" int Init3DParser(IoPluginMode mode, void* data) {
    return OfferFormat<CDirectXIo>(mode, data, L"DirectX files", L".x", "DRTX"_4cc);
}
