#pragma once

#include "3dzor/scene/io/3DParser.h"

/// Drawing exchange files: faces, lines and polylines on layers, and blocks of them that are placed again and again.
/// Reads text and binary files, writes text.
class CDxfIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
