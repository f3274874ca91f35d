#pragma once

#include "3dzor/scene/io/3DParser.h"

/// trueSpace objects and scenes: a flat list of chunks that name their parents. Reads binary and text files, writes
/// binary ones.
class CTruespaceIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
