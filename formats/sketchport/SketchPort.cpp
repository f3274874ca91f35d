/*
 * Connects the SketchUp parser with the host program through one entry point, whose mode decides
 * what `data` points to: the list of file types to extend, or a request that receives a new
 * parser.
 */
#include "formats/sketchport/Skp.h"
#include "platform/core/Array.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/filetypes/FileExt.h"
#include "zortools/foundation/filetypes/PluginInterface.h"

DECLARE_ZORTOOLS_PLUGIN();

extern "C" int Init3DParser(IoPluginMode mode, void* data) {
    constexpr unsigned kClass = "SKET"_4cc;
    if (mode == IO_PLUGIN_LIST) {
        static_cast<CArray<CFileExt>*>(data)->push_back({L"Sketchup files", L".skp", kClass,
                                                         FILE_3D | FILE_MAIN_FORMAT | FILE_READABLE | FILE_WRITABLE,
                                                         FILE_BY_PLUGIN, FILE_BY_PLUGIN});
    } else if (mode == IO_PLUGIN_CREATE) {
        auto& request = *static_cast<IoParserRequest*>(data);
        // A request for another class keeps its parser as it was.
        if (request.fileClass == kClass) request.parser = new CSkp(*request.io);
    }
    return 1;
}
