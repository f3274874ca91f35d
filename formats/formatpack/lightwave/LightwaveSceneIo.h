#pragma once

#include "3dzor/scene/io/3DParser.h"

/// LightWave scenes: a text that names object files, and places and moves their layers.
class CLightwaveSceneIo : public C3DParser {
public:
    using C3DParser::C3DParser;

    void LoadDefaultOptions(CSceneImportOptions& options) override;
    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    CStringArray GetCompanionFiles(const CString& fileName) override;
};
