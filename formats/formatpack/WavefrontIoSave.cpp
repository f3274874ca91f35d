/*
 * Presets the export flags for Wavefront files and gives objects and materials the same name rule.
 * Save writes nothing and returns false.
 */
#include "3dzor/scene/Scene.h"
#include "formats/formatpack/WavefrontIo.h"

void CWavefrontIo::SaveDefaultOptions(CSceneExportOptions& options) {
    options.m_forcedFlags = EXPORT_REMOVE_GROUPS | EXPORT_REMOVE_CURVES | EXPORT_UNIQUE_NAMES | EXPORT_GLOBAL_COORDINATES;
    options.m_defaultFlags = EXPORT_GENERATE_UV;
    options.m_objectNameRule = options.m_materialNameRule = NAME_RULE_NO_SPACES | NAME_RULE_NOT_EMPTY | 32;
}

bool CWavefrontIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) { return false; }
