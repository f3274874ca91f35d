/*
 * Sets no export options for PLY, and Save returns false.
 */
#include "formats/formatpack/PlyIo.h"

void CPlyIo::SaveDefaultOptions(CSceneExportOptions& options) {}
bool CPlyIo::Save(const CString& fileName, C3DScene* scene, CSceneExportOptions& options) { return false; }
