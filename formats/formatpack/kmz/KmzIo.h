#pragma once

#include "3dzor/scene/io/3DParser.h"

/// Archives of a map document with the models it shows, read through whatever plug-in knows the models' format. The
/// scene's textures lie in a temporary folder, which goes with the scene.
class CKmzIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    bool ReleaseParser(bool loading, void* parserData) override;
};
