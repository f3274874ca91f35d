#pragma once

#include "3dzor/scene/io/3DParser.h"
#include "zortools/foundation/text/Units.h"

/// In which lengths are shown, by `skp::Unit`.
constexpr _UNIT_MODE kShownUnits[] = {UNIT_INCH, UNIT_FOOT, UNIT_MILLIMETER, UNIT_CENTIMETER, UNIT_METER};

/// SketchUp files. Coordinates are inches with z up, in the scene as in the file. The textures of a scene that was read
/// lie in a temporary folder, which goes with the scene.
class CSkp : public C3DParser {
public:
    using C3DParser::C3DParser;

    C3DScene* Read(const CString& fileName, CSceneImportOptions& options) override;
    void SaveDefaultOptions(CSceneExportOptions& options) override;
    bool Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) override;
    bool ReleaseParser(bool loading, void* parserData) override;
};
