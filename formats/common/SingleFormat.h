#pragma once

#include "platform/core/Array.h"
#include "zortools/foundation/filetypes/FileExt.h"

/// All that `Init3DParser` does for one format of a plug-in. One that is only read has the ability FILE_READABLE.
template <class Parser>
int OfferFormat(IoPluginMode mode, void* data, const wchar_t* description, const wchar_t* extensions,
                unsigned fileClass, unsigned abilities = FILE_READABLE | FILE_WRITABLE) {
    if (mode == IO_PLUGIN_LIST) {
        const unsigned kind = abilities & FILE_READABLE_HIDDEN ? FILE_3D : FILE_3D | FILE_MAIN_FORMAT;
        static_cast<CArray<CFileExt>*>(data)->push_back(
            {description, extensions, fileClass, kind | abilities, FILE_BY_PLUGIN, FILE_BY_PLUGIN});
    } else if (mode == IO_PLUGIN_CREATE) {
        auto& request = *static_cast<IoParserRequest*>(data);
        if (request.fileClass == fileClass) request.parser = new Parser(*request.io);
    }
    return 1;
}
