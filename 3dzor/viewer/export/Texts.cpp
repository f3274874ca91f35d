/*
 * Holds the words of the export page in English and French, one row for each text id that the page
 * uses for its title, captions, boxes and fields.
 */
#include "3dzor/viewer/export/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// The face choices are one string, split at the bars. Both languages need the same three parts in
// the same order, because the page turns entry 0 into no flag, 1 into triangles and 2 into at most
// four corners. An ampersand precedes the letter that serves as access key, which may differ
// between the languages.
constexpr TextEntry kTexts[] = {
    {TEXT_EXPORT_PAGE, L"Export", L"Export"},
    {TEXT_EXPORT_FACES, L"&Faces:", L"&Faces :"},
    {TEXT_EXPORT_FACE_CHOICES, L"As they are|Triangles|At most four corners",
     L"Telles quelles|Triangles|Quatre sommets au plus"},
    {TEXT_EXPORT_OBJECTS, L"Objects", L"Objets"},
    {TEXT_GLOBAL_COORDINATES, L"Apply their transformations", L"Appliquer leurs transformations aux points"},
    {TEXT_CONCATENATE, L"Join all into one object", L"Tout réunir en un objet"},
    {TEXT_REMOVE_GROUPS, L"Dissolve groups", L"Dissoudre les groupes"},
    {TEXT_REMOVE_CURVES, L"Leave out curves", L"Omettre les courbes"},
    {TEXT_SUBDIVIDE_PATCHES, L"Turn patches into smooth meshes", L"Convertir les patchs en maillages lisses"},
    {TEXT_EXPORT_HIDDEN, L"Save hidden objects", L"Enregistrer les objets cachés"},
    {TEXT_EXPORT_SURFACES, L"Surfaces", L"Surfaces"},
    {TEXT_REMOVE_UV, L"Leave out texture coordinates", L"Omettre les coordonnées de texture"},
    {TEXT_REMOVE_COLORS, L"Leave out vertex colors", L"Omettre les couleurs de sommets"},
    {TEXT_REMOVE_NORMALS, L"Leave out normals", L"Omettre les normales"},
    {TEXT_GENERATE_UV, L"Turn projections into texture coordinates",
     L"Convertir les projections en coordonnées de texture"},
    {TEXT_KEEP_MATERIALS, L"Keep unused materials", L"Garder les matériaux inutilisés"},
    {TEXT_MOVE_TEXTURES, L"Copy the textures along", L"Copier aussi les textures"},
    {TEXT_TEXTURE_FOLDER, L"&Into the folder:", L"&Dans le dossier :"},
    {TEXT_SHOW_REPORT, L"Display conversion report", L"Afficher le rapport de conversion"},
};

const CTextTable g_texts(kTexts);

}
