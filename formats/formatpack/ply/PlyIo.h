#pragma once

#include "3dzor/scene/io/3DParser.h"

/// Writes binary PLY files: one mesh with its colours, texture coordinates and texture files. Doesn't read any.
class CPlyIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
