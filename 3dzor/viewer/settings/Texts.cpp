/*
 * Supplies the wording of the 3D preferences dialog, every text in English and in French.
 */
#include "3dzor/viewer/settings/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// "|" parts the rows of the smoothing list. The dialog keeps the choice as a row number, so both
// languages need the same rows in the same order.
constexpr TextEntry kTexts[] = {
    {TEXT_PREFERENCES_TITLE, L"3D Viewer Preferences", L"Préférences de la visionneuse 3D"},
    {TEXT_TEXTURE_FOLDERS, L"Folders in which &textures are searched, one a line",
     L"Dossiers où chercher les &textures, un par ligne"},
    {TEXT_OBJECT_FOLDERS, L"Folders in which the &objects of LightWave scenes are searched",
     L"Dossiers où chercher les &objets des scènes LightWave"},
    {TEXT_ADD_FOLDER, L"Add...", L"Ajouter..."},
    {TEXT_PATCH_LEVEL, L"Subdivision of &patches:", L"Subdivision des &patchs :"},
    {TEXT_SMOOTH_ANGLE, L"&Smooth edges up to (degrees):", L"&Lisser les arêtes jusqu'à (degrés) :"},
    {TEXT_SMOOTH_MODE, L"&Weight of a face in the shading:", L"Poi&ds d'une face dans l'ombrage :"},
    {TEXT_SMOOTH_MODES, L"The same for all|By its area|By the length of its edges|By its angle",
     L"Le même pour toutes|Selon son aire|Selon la longueur de ses arêtes|Selon son angle"},
    {TEXT_MAYA_PATH, L"Program that reads &Maya files:", L"Programme qui lit les fichiers &Maya :"},
    {TEXT_BROWSE_MAYA, L"Browse...", L"Parcourir..."},
};
// Built during static initialization; the array is constexpr and so is ready before it.
const CTextTable kTable(kTexts);

}
