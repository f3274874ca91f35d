#pragma once

#include "3dzor/scene/io/3DParser.h"

/// Cinema 4D files. A scene read with IMPORT_KEEP_FOR_UPDATE carries its document, a CinemaDocContext, as parser data;
/// Update then changes the meshes in it and leaves everything else.
class CinemaPort : public C3DParser {
public:
    using C3DParser::C3DParser;

    void LoadDefaultOptions(CSceneImportOptions& options) override;
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
    bool CanUpdate(void* parserData) const override;
    bool Update(const CString& fileName, C3DScene* scene, void* parserData, CSceneExportOptions& options) override;
    bool UpdatesObjects() const override { return true; }
    bool ReleaseParser(bool loading, void* parserData) override;
};
