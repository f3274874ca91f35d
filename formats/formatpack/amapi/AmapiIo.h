#pragma once

#include "3dzor/scene/io/3DParser.h"

/// Amapi models: meshes, curves and groups of them. Read only.
class CAmapiIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
};
