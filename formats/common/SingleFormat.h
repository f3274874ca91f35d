#pragma once

#include "platform/core/Array.h"
#include "zortools/foundation/filetypes/FileExt.h"

/// All that `Init3DParser` does in a plug-in that reads and writes one format.
template <class Parser>
int OfferFormat(IoPluginMode mode, void* data, const wchar_t* description, const wchar_t* extensions,
                unsigned fileClass) {
    constexpr unsigned kProperties = FILE_3D | FILE_MAIN_FORMAT | FILE_READABLE | FILE_WRITABLE;
    if (mode == IO_PLUGIN_LIST) {
        static_cast<CArray<CFileExt>*>(data)->push_back(
            {description, extensions, fileClass, kProperties, FILE_BY_PLUGIN, FILE_BY_PLUGIN});
    } else if (mode == IO_PLUGIN_CREATE) {
        auto& request = *static_cast<IoParserRequest*>(data);
        if (request.fileClass == fileClass) request.parser = new Parser(*request.io);
    }
    return 1;
}
