#pragma once

#include "3dzor/scene/io/3DParser.h"

#include <functional>
#include <memory>

class CVrmlFile;
class CVrmlScene;
enum VrmlVersion : unsigned;

/// What the parsers of both versions share.
class CVrmlBaseIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool HasRecognizedFile() const override { return m_hasRecognizedFile; }

protected:
    /// Opens the file, lets `build` fill a scene from it, and turns what goes wrong into a result code. `build` closes
    /// the file as soon as it can, as the text takes more memory than the scene.
    C3DScene* ReadScene(const CString& fileName, VrmlVersion version, CSceneImportOptions& options,
                        const std::function<void(std::unique_ptr<CVrmlFile> file, CVrmlScene& scene)>& build);

private:
    bool m_hasRecognizedFile = false;
};

/// VRML 1.0, and what the text files of Open Inventor 2 have in common with it.
class CVrmlIo : public CVrmlBaseIo {
public:
    using CVrmlBaseIo::CVrmlBaseIo;

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};

/// VRML97, plain or compressed; only read.
class CVrml97Io : public CVrmlBaseIo {
public:
    using CVrmlBaseIo::CVrmlBaseIo;

    void LoadDefaultOptions(CSceneImportOptions& options) override;
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    CStringArray GetCompanionFiles(const CString& fileName) override;
};
