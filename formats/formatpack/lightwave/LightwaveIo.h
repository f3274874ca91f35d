#pragma once

#include "3dzor/scene/io/3DParser.h"
#include "formats/formatpack/iff/IffChunks.h"

class C3DSceneNode;

/// LightWave objects: layers of points and polygons, and the surfaces that these name. Reads the forms LWO2 and LWOB,
/// writes LWO2.
class CLightwaveIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    /// For an object that becomes part of a LightWave scene: its axes stay, and its nodes are named after the file.
    void SetSceneObjectMode() { m_sceneObjectMode = true; }
    /// The layer, counted from 1, that a node was read from, and its pivot in the file's axes; 0 for other nodes.
    static int GetLayerOf(const C3DSceneNode& node, IffVector* pivot = nullptr);
    /// For a node that another file's layers stand beside.
    static void ForgetLayer(C3DSceneNode& node);

    void LoadDefaultOptions(CSceneImportOptions& options) override;
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;

private:
    bool m_sceneObjectMode = false;
};
