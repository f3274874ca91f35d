/*
 * Offers the parser for SketchUp files to the host program.
 */
#include "formats/common/SingleFormat.h"
#include "formats/sketchport/Skp.h"

DECLARE_ZORTOOLS_PLUGIN();

extern "C" int Init3DParser(IoPluginMode mode, void* data) {
    return OfferFormat<CSkp>(mode, data, L"Sketchup files", L".skp", "SKET"_4cc);
}
