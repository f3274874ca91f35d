/*
 * Gathers the losses of a save in words for the user and joins them into one sentence. Entries lie
 * in lists by kind, in the order of their first note. The functions at the end look through the
 * scene for losses that depend on its materials or on where it lies.
 */
#include "3dzor/scene/io/SaveLosses.h"

#include "3dzor/scene/Texts.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/io/SceneExportOptions.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/text/Decimals.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <algorithm>

void CSaveLosses::Note(ELoss kind, const CString& what) {
    std::vector<CString>& entries = m_entries[kind];
    const CString entry = kind == ELoss::OfNames ? L'"' + what + L'"' : what;
    if (std::ranges::count(entries, entry) == 0) entries.push_back(entry);
}

void CSaveLosses::Note(ELoss kind, unsigned text) { Note(kind, LoadStringW(text)); }

CString CSaveLosses::GetList(ELoss kind) const { return Join(GetValueOr(m_entries, kind, {}), L", ", kReadableLength); }

CString CSaveLosses::GetSentence(bool replacesOldFile) const {
    // An empty list stays empty, so that no frame of words is put around nothing.
    const auto describe = [&](ELoss kind, unsigned text) {
        const CString list = GetList(kind);
        return list.IsEmpty() ? list : FormatString(text, list);
    };
    const CString all =
        Join({GetList(ELoss::OfScene), replacesOldFile ? GetList(ELoss::OfOldFile) : CString(),
              describe(ELoss::OfMaterials, TEXT_DETAILS_OF_MATERIALS), describe(ELoss::OfNames, TEXT_LOST_NAMES)});
    return all.IsEmpty() ? all : FormatString(replacesOldFile ? TEXT_NOT_IN_NEW_FILE : TEXT_FORMAT_CANNOT_HOLD, all);
}

void ReportOtherTextures(const C3DScene& scene, CSceneExportOptions& options, bool onlyAmbient) {
    // Several finds make one entry, since Note drops repeats.
    for (const C3DMaterial* material : WalkMaterials(scene))
        for (const CMaterialMap* map : WalkMaps(*material))
            if (map->GetType() == MAP_AMBIENT || (!onlyAmbient && map->GetType() != MAP_DIFFUSE))
                options.m_losses.Note(ELoss::OfMaterials, TEXT_SEVERAL_TEXTURES);
}

void ReportLostTints(const C3DScene& scene, CSceneExportOptions& options, bool (*isKept)(const C3DMaterial&)) {
    // A material made just now tells which colour counts as never set.
    const CRGBColor unset = C3DMaterial().GetDiffuseColor();
    for (const C3DMaterial* material : WalkMaterials(scene)) {
        if (isKept && isKept(*material)) continue;
        const CRGBColor color = material->GetDiffuseColor();
        // The bits that all three parts have in common give 255 only for white, which leaves a
        // texture as it is; 255, 255, 254 gives 254 and counts as a tint.
        const bool isTint = color != unset && (color.r & color.g & color.b) != 255;
        if (isTint && material->GetDiffuseMaps() && !material->IsFlagSet(MATERIAL_UNTINTED))
            options.m_losses.Note(ELoss::OfMaterials, TEXT_TINTS);
    }
}

void ReportLostDecimals(const C3DScene& scene, CSceneExportOptions& options) {
    if (const double lost = GetFarRounding(scene); lost > 0)
        options.m_losses.Note(ELoss::OfScene, FormatString(TEXT_DECIMALS, FormatDecimals(L"%.3g", lost)));
}
