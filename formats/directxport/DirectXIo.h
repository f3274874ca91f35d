#pragma once

#include "3dzor/mesh/math/AxisSwap.h"
#include "3dzor/scene/io/3DParser.h"

/// DirectX mesh files: named triangle meshes with materials, normals, texture coordinates and colours, whose frames may
/// hold others. Reads text, binary and packed files, writes text. The files are left-handed, so y and z are exchanged
/// and the corners of faces reversed.
class CDirectXIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    void LoadDefaultOptions(CSceneImportOptions& options) override { options.m_swap = SWAP_YZ; }
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
};
