#pragma once

#include "platform/core/Array.h"
#include "zortools/foundation/filetypes/FileExt.h"

/// All that `Init3DParser` does in a plug-in with one format. One that is only read has the ability FILE_READABLE.
template <class Parser>
int OfferFormat(IoPluginMode mode, void* data, const wchar_t* description, const wchar_t* extensions,
                unsigned fileClass, unsigned abilities = FILE_READABLE | FILE_WRITABLE) {
    if (mode == IO_PLUGIN_LIST) {
        static_cast<CArray<CFileExt>*>(data)->push_back({description, extensions, fileClass,
                                                         FILE_3D | FILE_MAIN_FORMAT | abilities, FILE_BY_PLUGIN,
                                                         FILE_BY_PLUGIN});
    } else if (mode == IO_PLUGIN_CREATE) {
        auto& request = *static_cast<IoParserRequest*>(data);
        if (request.fileClass == fileClass) request.parser = new Parser(*request.io);
    }
    return 1;
}
