/*
 * Offers the dotXSI reader and writer to the host as one format with the extension .xsi.
 */
#include "formats/common/SingleFormat.h"
#include "formats/xsiport/XsiPort.h"

DECLARE_ZORTOOLS_PLUGIN();

extern "C" int Init3DParser(IoPluginMode mode, void* data) {
    return OfferFormat<XsiPort>(mode, data, L"XSI Softimage files", L".xsi", "XSI "_4cc,
                                FILE_READABLE | FILE_WRITABLE | FILE_SIGNED);
}
