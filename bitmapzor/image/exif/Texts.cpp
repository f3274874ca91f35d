/*
 * Holds the English and French wordings for Exif values, each under an id from Texts.h. The
 * formatting code takes an entry whole with LoadStringW, or one field of it with ExtractString or
 * FieldOrFirst, where the index is worked out from the number in the file. The table is constant
 * data, handed to a CTextTable when the program starts.
 */
#include "bitmapzor/image/exif/Texts.h"

#include "platform/core/TextTable.h"

// The names of Exif values. Fields are separated by "|".

namespace {

// The place of a field is its meaning, so both languages need the same fields in the same order.
// Empty fields hold a place: the return bits of a flash have nothing to tell for 0 and 1, so "not
// detected" is field 2. Some lists start at number 1 in the file, as orientations do, where 6 is
// field 5, "Right/Top". In lists read through FieldOrFirst the first field also stands for numbers
// out of range, and a field added at the end is reached only if the count given there allows it.
constexpr TextEntry kTexts[] = {
    {TEXT_EXIF_COLOR_SPACES, L"sRGB|Uncalibrated", L"sRVB|Non étalonné"},
    {TEXT_EXIF_UNCOMPRESSED, L"Uncompressed", L"Sans compression"},
    {TEXT_EXIF_JPEG, L"JPEG compression", L"Compression JPEG"},
    {TEXT_EXIF_CAMERA, L"Digital camera", L"Appareil photo numérique"},
    {TEXT_EXIF_PHOTOGRAPHED, L"Directly photographed image", L"Image photographiée directement"},
    {TEXT_EXIF_EXPOSURE_MODES, L"Auto exposure|Manual exposure|Auto bracket",
     L"Exposition automatique|Exposition manuelle|Fourchette automatique"},
    {TEXT_EXIF_EXPOSURE_PROGRAMS,
     L"Not defined|Manual|Normal program|Aperture priority|Shutter priority|Creative program|Action program|Portrait "
     L"mode|Landscape mode",
     L"Non défini|Manuel|Programme normal|Priorité à l'ouverture|Priorité à la vitesse|Programme créatif|Programme "
     L"action|Mode portrait|Mode paysage"},
    {TEXT_EXIF_FLASH_FIRED, L"Flash did not fire|Flash fired", L"Flash non déclenché|Flash déclenché"},
    {TEXT_EXIF_FLASH_RETURNS, L"||Strobe return light not detected|Strobe return light detected",
     L"||Retour de l'éclair non détecté|Retour de l'éclair détecté"},
    {TEXT_EXIF_FLASH_MODES, L"|Compulsory flash firing|Compulsory flash suppression|Auto mode",
     L"|Flash forcé|Flash désactivé|Mode automatique"},
    {TEXT_EXIF_NO_FLASH, L"No flash function", L"Pas de flash"},
    {TEXT_EXIF_RED_EYE_REDUCTION, L"Red-eye reduction deactivated|Red-eye reduction activated",
     L"Réduction des yeux rouges désactivée|Réduction des yeux rouges activée"},
    {TEXT_EXIF_UNKNOWN_LIGHT, L"Unknown light", L"Lumière inconnue"},
    {TEXT_EXIF_DAYLIGHT, L"Daylight", L"Lumière du jour"},
    {TEXT_EXIF_LIGHT_A, L"Standard light A", L"Lumière normalisée A"},
    {TEXT_EXIF_LIGHT_B, L"Standard light B", L"Lumière normalisée B"},
    {TEXT_EXIF_LIGHT_C, L"Standard light C", L"Lumière normalisée C"},
    {TEXT_EXIF_FLUORESCENT, L"Fluorescent light", L"Lumière fluorescente"},
    {TEXT_EXIF_D55, L"D55 light", L"Lumière D55"},
    {TEXT_EXIF_D65, L"D65 light", L"Lumière D65"},
    {TEXT_EXIF_D75, L"D75 light", L"Lumière D75"},
    {TEXT_EXIF_TUNGSTEN, L"Tungsten light", L"Lumière tungstène"},
    {TEXT_EXIF_METERING_MODES, L"Unknown|Average|Center Weighted Average|Spot|MultiSpot|Pattern|Partial",
     L"Inconnue|Moyenne|Moyenne pondérée au centre|Spot|Multispot|Matricielle|Partielle"},
    {TEXT_EXIF_ORIENTATIONS, L"Top/Left|Top/Right|Bottom/Right|Bottom/Left|Left/Top|Right/Top|Right/Bottom|Left/Bottom",
     L"Haut/Gauche|Haut/Droite|Bas/Droite|Bas/Gauche|Gauche/Haut|Droite/Haut|Droite/Bas|Gauche/Bas"},
    {TEXT_EXIF_RESOLUTION_UNITS, L"pixel per inch|pixel per cm", L"pixels par pouce|pixels par cm"},
    {TEXT_EXIF_SENSORS,
     L"Not defined|One-chip color area sensor|Two-chip color area sensor|Three-chip color area sensor|Color sequential "
     L"area sensor|Trilinear sensor|Color sequential linear sensor",
     L"Non défini|Capteur couleur à une puce|Capteur couleur à deux puces|Capteur couleur à trois puces|Capteur "
     L"couleur séquentiel|Capteur trilinéaire|Capteur couleur linéaire séquentiel"},
    {TEXT_EXIF_INFINITELY_FAR, L"Infinity", L"Infini"},
    {TEXT_EXIF_UNKNOWN, L"Unknown", L"Inconnu"},
    {TEXT_EXIF_CONTRASTS, L"Normal|Soft|Hard", L"Normal|Doux|Fort"},
    {TEXT_EXIF_GAINS, L"None|Low gain up|High gain up|Low gain down|High gain down",
     L"Aucune|Faible hausse|Forte hausse|Faible baisse|Forte baisse"},
    {TEXT_EXIF_SATURATIONS, L"Normal|Low saturation|High saturation", L"Normale|Faible saturation|Forte saturation"},
    {TEXT_EXIF_SCENES, L"Standard|Landscape|Portrait|Night scene", L"Standard|Paysage|Portrait|Scène de nuit"},
    {TEXT_EXIF_SHARPNESSES, L"Normal|Soft|Hard", L"Normale|Douce|Forte"},
    {TEXT_EXIF_WHITE_BALANCES, L"Auto white balance|Manual white balance",
     L"Balance des blancs automatique|Balance des blancs manuelle"},
    {TEXT_EXIF_PLANES, L"Chunky format|Planar format", L"Format entrelacé|Format par plans"},
};
// Code elsewhere cannot name this object, as it is in an unnamed namespace, so its effect lies in
// its construction. It must stay although nothing here refers to it. kTexts is constexpr and
// therefore ready before the constructor runs.
const CTextTable table(kTexts);

}
