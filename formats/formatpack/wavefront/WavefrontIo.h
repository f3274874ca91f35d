#pragma once

#include "3dzor/scene/io/3DParser.h"

/// Wavefront OBJ files with the MTL material libraries beside them.
class CWavefrontIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    CStringArray GetCompanionFiles(const CString& fileName) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
