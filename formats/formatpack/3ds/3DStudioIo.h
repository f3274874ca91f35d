#pragma once

#include "3dzor/scene/io/3DParser.h"

/// 3D Studio: triangle meshes of at most 65535 points and triangles, placed by a tree of animated nodes.
class C3DStudioIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
