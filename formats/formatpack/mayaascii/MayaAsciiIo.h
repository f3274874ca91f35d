#pragma once

#include "3dzor/scene/io/3DParser.h"

/// Maya ASCII: a script that makes the meshes and curves. Written only, without materials and transformations.
class CMayaAsciiIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
