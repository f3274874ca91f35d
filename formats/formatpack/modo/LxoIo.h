#pragma once

#include "3dzor/scene/io/3DParser.h"

/// modo scenes: layers of geometry, the items that place them, and a tree of shaders.
///
/// A scene that was read with IMPORT_KEEP_FOR_UPDATE can be saved with EXPORT_UPDATE: the result is then a copy of the
/// file it came from, in which only meshes that were changed are new.
class CLxoIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    void LoadDefaultOptions(CSceneImportOptions& options) override;
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;

    bool CanUpdate(void*) const override { return true; }
    bool Update(const CString& fileName, C3DScene* scene, void* parserData, CSceneExportOptions& options) override;
    bool ReleaseParser(bool loading, void* parserData) override;
};
