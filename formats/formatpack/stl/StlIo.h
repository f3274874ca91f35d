#pragma once

#include "3dzor/scene/io/3DParser.h"

/// Stereolithography: triangles that share no points. Reads binary and text files, writes binary ones.
class CStlIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    void LoadDefaultOptions(CSceneImportOptions& options) override;
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
