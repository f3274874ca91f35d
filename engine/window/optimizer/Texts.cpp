/*
 * Supplies the wording of the optimizer window in English and French. Each row ties an identifier
 * to its two texts, and the object at the end of the file is built from these rows when the
 * program starts. The texts carry their own markup: "&" before the letter of a keyboard shortcut,
 * and "%s" where a name, number or message is filled in. A change of wording therefore has to keep
 * that markup in step with the code that fills the texts in.
 */
#include "engine/window/optimizer/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// A row holds the identifier, the English text and then the French one; both are given even where
// they are equal, as in "&Faces". A row with "+ kTip" holds the longer explanation of the text
// with the same identifier, so an identifier plus kTip must not hit another identifier. Both
// languages need the same number of "%s" in the same order: TEXT_NOT_SAVED takes the name first
// and the message second. "%%" yields one percent sign, so 25 becomes "25%" in English and "25 %"
// in French. Shortcut letters are chosen per language: E for "S&ettings", R for "&Réglages".
constexpr TextEntry kTexts[] = {
    {TEXT_SETTINGS_TAB, L"S&ettings", L"&Réglages"},
    {TEXT_PARTS_TAB, L"&Objects and Materials", L"O&bjets et matériaux"},
    {TEXT_PARTS_HINT, L"Uncheck what must stay as it is. It is tinted blue in the view.", L"Décochez ce qui doit rester tel quel. Ces parties sont teintées de bleu dans la vue."},
    {TEXT_PARTS_NAME, L"What is reduced", L"Ce qui est réduit"},
    {TEXT_ALL_OBJECTS, L"Objects", L"Objets"},
    {TEXT_ALL_MATERIALS, L"Materials", L"Matériaux"},
    {TEXT_UNNAMED, L"(no name)", L"(sans nom)"},
    {TEXT_COMPUTE, L"&Compute Optimization", L"&Calculer l'optimisation"},
    {TEXT_COMPUTE + kTip, L"Works out every level of detail at once. No file is changed.", L"Calcule tous les niveaux de détail d'un coup. Aucun fichier n'est modifié."},
    {TEXT_COMPUTE_FIRST, L"Compute once, then slide to the level that still looks right.", L"Calculez une fois, puis glissez jusqu'au niveau qui vous convient."},
    {TEXT_COMPUTE_AGAIN, L"The settings have changed: compute again to see their effect.", L"Les réglages ont changé : calculez à nouveau pour voir leur effet."},
    {TEXT_NOTHING_TO_REDUCE, L"Nothing can be reduced with these settings.", L"Rien ne peut être réduit avec ces réglages."},
    {TEXT_COMPUTING, L"Computing all levels...", L"Calcul de tous les niveaux..."},
    {TEXT_STOP, L"S&top", L"Arrê&ter"},
    {TEXT_SLIDER, L"Level of detail", L"Niveau de détail"},
    {TEXT_SLIDER + kTip, L"Drag to the left for a lighter model.", L"Glissez vers la gauche pour un modèle plus léger."},
    {TEXT_SHARE, L"&Keep", L"&Garder"},
    {TEXT_SHARE + kTip, L"The share of the faces that stays, of those that may be reduced.", L"La part des faces qui reste, parmi celles qui peuvent être réduites."},
    {TEXT_FACES, L"&Faces", L"&Faces"},
    {TEXT_FACES + kTip, L"Type a number of faces. Larger polygons count as the triangles they are made of.", L"Tapez un nombre de faces. Les polygones comptent pour les triangles qui les composent."},
    {TEXT_POINTS, L"&Points", L"&Points"},
    {TEXT_POINTS + kTip, L"Type a number of points.", L"Tapez un nombre de points."},
    {TEXT_OF, L"of %s", L"sur %s"},
    {TEXT_PERCENT, L"%s%%", L"%s %%"},
    {TEXT_AT_LOWEST, L"As light as these settings allow", L"Aussi léger que ces réglages le permettent"},
    {TEXT_APPLY, L"&Apply", L"&Appliquer"},
    {TEXT_APPLY + kTip, L"Takes the level that you see.", L"Retient le niveau que vous voyez."},
    {TEXT_APPLY_AND_SAVE, L"&Apply and Save...", L"&Appliquer et enregistrer..."},
    {TEXT_APPLY_AND_SAVE + kTip, L"Saves the level that you see; you choose where.", L"Enregistre le niveau que vous voyez, à l'endroit de votre choix."},
    {TEXT_FIT, L"Fit", L"Cadrer"},
    {TEXT_FIT + kTip, L"Brings the whole model into view.", L"Ramène tout le modèle dans la vue."},
    {TEXT_EDGES, L"Edges", L"Arêtes"},
    {TEXT_EDGES + kTip, L"Lays the edges of the faces over the model.", L"Dessine les arêtes des faces sur le modèle."},
    {TEXT_ORIGINAL, L"Original", L"Original"},
    {TEXT_ORIGINAL + kTip, L"Switches between the original and the reduced model, from the same viewpoint.", L"Passe de l'original au modèle réduit, du même point de vue."},
    {TEXT_REMARKS, L"Remarks", L"Remarques"},
    {TEXT_REMARKS + kTip, L"What was noticed when the file was read.", L"Ce qui a été remarqué à la lecture du fichier."},
    {TEXT_VIEW_HINT, L"Drag to turn  ·  Shift+drag to move  ·  Wheel to zoom", L"Glisser : tourner  ·  Maj+glisser : déplacer  ·  Molette : zoomer"},
    {TEXT_ORIGINAL_SHOWN, L"Original  ·  %s faces", L"Original  ·  %s faces"},
    {TEXT_LEVEL_SHOWN, L"Reduced  ·  %s faces", L"Réduit  ·  %s faces"},
    {TEXT_SAVE_TITLE, L"Save the Result", L"Enregistrer le résultat"},
    {TEXT_SAVE_COPY, L"Save under &another name", L"Enregistrer sous un &autre nom"},
    {TEXT_NAME, L"&Name:", L"&Nom :"},
    {TEXT_SAVE_REPLACE, L"&Replace %s", L"&Remplacer %s"},
    {TEXT_NOT_WRITABLE, L"Files of the kind \"%s\" cannot be written, so the result needs another format.", L"Les fichiers du genre « %s » ne peuvent pas être écrits : le résultat demande un autre format."},
    {TEXT_SHOW_OPTIONS, L"Show the format's o&ptions before saving", L"Montrer d'abord les &options du format"},
    {TEXT_SAVE, L"&Save", L"&Enregistrer"},
    {TEXT_NEEDS_NAME, L"Give the result a name, without \"/\", and a folder.", L"Donnez au résultat un nom, sans « / », et un dossier."},
    {TEXT_NOT_SAVED, L"%s could not be saved:\n%s\n\nThe result is still here: you can try another place or format.", L"%s n'a pas pu être enregistré :\n%s\n\nLe résultat est toujours là : vous pouvez essayer un autre endroit ou un autre format."},
    {TEXT_SAVED_WITH_REMARKS, L"%s was saved, with these remarks:", L"%s a été enregistré, avec ces remarques :"},
};

// Nothing refers to this object by name: what it does for the program happens in its construction,
// so it must stay although it looks idle. The rows are constexpr and exist before any constructor
// runs. The order among the static objects of different source files is not fixed, however, so the
// constructor of another static object cannot count on these texts.
const CTextTable g_texts(kTexts);

}
