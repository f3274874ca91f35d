#pragma once

#include "platform/core/Text.h"

#include <map>
#include <vector>

class C3DMaterial;
class C3DScene;
class CSceneExportOptions;

enum class ELoss {
    OfScene,
    OfMaterials,
    OfNames,   ///< which are gone or can hardly be known again
    OfOldFile, ///< matters only where the file that the scene came from is replaced
};

/// What a save loses, by kind and in words for the user. Whoever drops something notes it where he drops it; when the
/// writer is done, C3DIo makes one sentence of it.
class CSaveLosses {
public:
    /// What is known already is not noted again.
    void Note(ELoss kind, const CString& what);
    void Note(ELoss kind, unsigned text);
    /// Empty when nothing is lost.
    CString GetSentence(bool replacesOldFile) const;

private:
    CString GetList(ELoss kind) const;

    std::map<ELoss, std::vector<CString>> m_entries;
};

/// For formats that are given only the texture of a material's colour: when there are others, or an ambient one where
/// that alone gets lost.
void ReportOtherTextures(const C3DScene& scene, CSceneExportOptions& options, bool onlyAmbient = false);
/// For formats whose textures hide the material's colour: when that tints or darkens one, and isn't kept all the same.
void ReportLostTints(const C3DScene& scene, CSceneExportOptions& options, bool (*isKept)(const C3DMaterial&) = nullptr);
/// For formats that hold points only where the scene shows them, in single precision: when map coordinates lose by it.
void ReportLostDecimals(const C3DScene& scene, CSceneExportOptions& options);
