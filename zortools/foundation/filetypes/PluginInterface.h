#pragma once

class CFileIo;
class CFileParser;

/// What a plug-in's entry function is asked to do.
enum IoPluginMode {
    IO_PLUGIN_LIST = 0,   ///< `data` is a `CArray<CFileExt>*`: append one record for each format offered
    IO_PLUGIN_CREATE = 1, ///< `data` is an `IoParserRequest*`: create the parser for its class
};

/// Exported by a plug-in as "Init3DParser" (3D formats) or "InitBitmapParser" (images); returns 0 when it refuses.
using IoPluginEntry = int (*)(IoPluginMode mode, void* data);

struct IoParserRequest {
    CFileIo* io = nullptr;         ///< the front end that the parser is constructed on
    unsigned fileClass = 0;        ///< format wanted
    CFileParser* parser = nullptr; ///< set by the plug-in; the front end owns and deletes it
};

/// Release of the libraries, which a plug-in must have been built for.
#define ZORTOOLS_RELEASE "5.0"
#define ZORTOOLS_PLUGIN_MARK "zortools plug-in for release "

/// Every plug-in states this once, outside any namespace. The loader looks for the text in the file before it loads
/// it, so nothing of a plug-in that was built for another release ever runs.
#define DECLARE_ZORTOOLS_PLUGIN()                                                                                      \
    extern "C" __attribute__((used, visibility("default"))) const char ZorToolsPluginRelease[] =                       \
        ZORTOOLS_PLUGIN_MARK ZORTOOLS_RELEASE
