#pragma once

#include "3dzor/scene/io/3DParser.h"

/// dotXSI text files: a tree of models with meshes of both forms and materials of both forms. Writes version 5.0.
class XsiPort : public C3DParser {
public:
    using C3DParser::C3DParser;

    void LoadDefaultOptions(CSceneImportOptions& options) override;
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
