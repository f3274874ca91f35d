#include "platform/core/TextTable.h"

// The names of Exif values. Fields are separated by "|".

namespace {

constexpr TextEntry kTexts[] = {
    {7193, L"sRGB|Uncalibrated", L"sRVB|Non étalonné"},
    {7194, L"Uncompressed", L"Sans compression"},
    {7195, L"JPEG compression", L"Compression JPEG"},
    {7197, L"Digital camera", L"Appareil photo numérique"},
    {7198, L"Directly photographed image", L"Image photographiée directement"},
    {7199, L"Auto exposure|Manual exposure|Auto bracket",
     L"Exposition automatique|Exposition manuelle|Fourchette automatique"},
    {7200,
     L"Not defined|Manual|Normal program|Aperture priority|Shutter priority|Creative program|Action program|Portrait "
     L"mode|Landscape mode",
     L"Non défini|Manuel|Programme normal|Priorité à l'ouverture|Priorité à la vitesse|Programme créatif|Programme "
     L"action|Mode portrait|Mode paysage"},
    {7202, L"Flash did not fire|Flash fired", L"Flash non déclenché|Flash déclenché"},
    {7203, L"||Strobe return light not detected|Strobe return light detected",
     L"||Retour de l'éclair non détecté|Retour de l'éclair détecté"},
    {7204, L"|Compulsory flash firing|Compulsory flash suppression|Auto mode",
     L"|Flash forcé|Flash désactivé|Mode automatique"},
    {7205, L"No flash function", L"Pas de flash"},
    {7206, L"Red-eye reduction deactivated|Red-eye reduction activated",
     L"Réduction des yeux rouges désactivée|Réduction des yeux rouges activée"},
    {7207, L"Unknown light", L"Lumière inconnue"},
    {7208, L"Daylight", L"Lumière du jour"},
    {7209, L"Standard light A", L"Lumière normalisée A"},
    {7210, L"Standard light B", L"Lumière normalisée B"},
    {7211, L"Standard light C", L"Lumière normalisée C"},
    {7212, L"Fluorescent light", L"Lumière fluorescente"},
    {7213, L"D55 light", L"Lumière D55"},
    {7214, L"D65 light", L"Lumière D65"},
    {7215, L"D75 light", L"Lumière D75"},
    {7216, L"Tungsten light", L"Lumière tungstène"},
    {7217, L"Unknown|Average|Center Weighted Average|Spot|MultiSpot|Pattern|Partial",
     L"Inconnue|Moyenne|Moyenne pondérée au centre|Spot|Multispot|Matricielle|Partielle"},
    {7218, L"Top/Left|Top/Right|Bottom/Right|Bottom/Left|Left/Top|Right/Top|Right/Bottom|Left/Bottom",
     L"Haut/Gauche|Haut/Droite|Bas/Droite|Bas/Gauche|Gauche/Haut|Droite/Haut|Droite/Bas|Gauche/Bas"},
    {7220, L"pixel per inch|pixel per cm", L"pixels par pouce|pixels par cm"},
    {7221,
     L"Not defined|One-chip color area sensor|Two-chip color area sensor|Three-chip color area sensor|Color sequential "
     L"area sensor|Trilinear sensor|Color sequential linear sensor",
     L"Non défini|Capteur couleur à une puce|Capteur couleur à deux puces|Capteur couleur à trois puces|Capteur "
     L"couleur séquentiel|Capteur trilinéaire|Capteur couleur linéaire séquentiel"},
    {7223, L"Unknown", L"Inconnu"},
    {7276, L"Normal|Soft|Hard", L"Normal|Doux|Fort"},
    {7297, L"None|Low gain up|High gain up|Low gain down|High gain down",
     L"Aucune|Faible hausse|Forte hausse|Faible baisse|Forte baisse"},
    {7312, L"Normal|Low saturation|High saturation", L"Normale|Faible saturation|Forte saturation"},
    {7314, L"Standard|Landscape|Portrait|Night scene", L"Standard|Paysage|Portrait|Scène de nuit"},
    {7317, L"Normal|Soft|Hard", L"Normale|Douce|Forte"},
    {7325, L"Auto white balance|Manual white balance", L"Balance des blancs automatique|Balance des blancs manuelle"},
    {7348, L"Chunky format|Planar format", L"Format entrelacé|Format par plans"},
};
const CTextTable table(kTexts);

}
