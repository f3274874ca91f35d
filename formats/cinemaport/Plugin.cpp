/*
 * Offers the .c4d format, marked by the signature CN4D, to the host.
 */
#include "formats/cinemaport/CinemaPort.h"
#include "formats/common/SingleFormat.h"

DECLARE_ZORTOOLS_PLUGIN();

extern "C" int Init3DParser(IoPluginMode mode, void* data) {
    return OfferFormat<CinemaPort>(mode, data, L"Cinema 4D files", L".c4d", "CN4D"_4cc);
}
