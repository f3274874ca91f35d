/*
 * Holds messages, labels and default names in English and French side by side and hands them to
 * one text table object during static initialisation. A text goes by its number, so its wording
 * can change here while the number stays. Some are whole messages on progress, repairs and errors;
 * others are short names, such as "Object" or "Weight". Nothing is formatted here: the %s and %d
 * places are still open in the texts that the table receives.
 */
#include "platform/core/TextTable.h"

namespace {

// A row is a number, the English text and the French one. Numbers ascend without repeats but with
// gaps, such as 9136; a new row belongs at its place in that order. Both texts of a row need the
// same placeholders in the same order, because the arguments don't depend on the language: 9147
// has %s and then %d in both. Swapped in one of them, printf-style formatting would take a number
// for a string pointer. A closing \n, as in 7366, 9366 and 9367, is part of the text and stands in
// both languages. Neighbouring literals join into one text, so 9142 breaks only at its \n.
constexpr TextEntry kTexts[] = {
    {7366, L"No parameters\n", L"Aucun paramètre\n"},
    {9125, L"Can't copy texture %s", L"Impossible de copier la texture %s"},
    {9126, L"Converting %s in polygonal object", L"Conversion de %s en objet polygonal"},
    {9127, L"Disconnecting faces which have several UV for %s",
     L"Déconnexion des faces de %s qui ont plusieurs coordonnées UV"},
    {9128, L"Converting the scene from local to global coordinates",
     L"Conversion de la scène des coordonnées locales en coordonnées globales"},
    {9129, L"Creating UV for the scene", L"Création des coordonnées UV de la scène"},
    {9130, L"Unifying UV for %s", L"Unification des coordonnées UV de %s"},
    {9131, L"Invalid face index", L"Indice de face invalide"},
    {9132, L"Changing material name from %s to %s", L"Le matériau %s est renommé en %s"},
    {9133, L"Changing object name from %s to %s", L"L'objet %s est renommé en %s"},
    {9134, L"Copying texture %s to %s", L"Copie de la texture %s vers %s"},
    {9135, L"The scene has no object to save.", L"La scène ne contient aucun objet à enregistrer."},
    {9137, L"Removing object %s", L"Suppression de l'objet %s"},
    {9138, L"Removing %s specified normals", L"Suppression des normales de %s"},
    {9139, L"Removing UV for %s", L"Suppression des coordonnées UV de %s"},
    {9140, L"Removing VC for %s", L"Suppression des couleurs de sommets de %s"},
    {9141, L"Concatenating 3D scene", L"Concaténation de la scène 3D"},
    {9142,
     L"The object %s has too many faces for the selected export format (limited to %d faces).\n"
     L"Use Ombrevax to resolve this problem.",
     L"L'objet %s a trop de faces pour le format d'export choisi (limité à %d faces).\n"
     L"Utilisez Ombrevax pour résoudre ce problème."},
    {9143,
     L"The object %s has too many points for the selected export format (limited to %d points).\n"
     L"Use Ombrevax to resolve this problem.",
     L"L'objet %s a trop de points pour le format d'export choisi (limité à %d points).\n"
     L"Utilisez Ombrevax pour résoudre ce problème."},
    {9144, L"Triangulating object %s", L"Triangulation de l'objet %s"},
    {9145, L"The UV format is incorrect for object %s", L"Le format des coordonnées UV de l'objet %s est incorrect"},
    {9146, L"Repairing %s: %d invalid coordinates set to 0", L"Réparation de %s : %d coordonnées invalides mises à 0"},
    {9147, L"Repairing %s: %d faces with invalid, repeated or missing corners removed, the first being face %d",
     L"Réparation de %s : %d faces aux sommets invalides, répétés ou manquants supprimées, la première étant la face "
     L"%d"},
    {9148, L"Repairing %s: %d doubled faces removed", L"Réparation de %s : %d faces en double supprimées"},
    {9149, L"Repairing %s: %d invalid texture coordinates, colours or normals removed",
     L"Réparation de %s : %d coordonnées de texture, couleurs ou normales invalides supprimées"},
    {9150, L"Repairing %s: %d attributes that do not fit it removed",
     L"Réparation de %s : %d attributs qui ne lui correspondent pas supprimés"},
    {9151, L"The file ends too early; only %d faces could be read",
     L"Le fichier se termine trop tôt ; seules %d faces ont pu être lues"},
    {9152, L"Cleaning %s: %d faces without area removed", L"Nettoyage de %s : %d faces sans surface supprimées"},
    {9153, L"Can't create the texture folder %s", L"Impossible de créer le dossier de textures %s"},
    {9154, L"The format can't hold %s", L"Le format ne peut pas contenir : %s"},
    {9160, L"Part of the file is damaged and was left out: %s",
     L"Une partie du fichier est endommagée et a été omise : %s"},
    {9196, L"Merging coplanar  faces", L"Fusion des faces coplanaires"},
    {9197, L"Merging confused points", L"Fusion des points confondus"},
    {9198, L"Merging...", L"Fusion..."},
    {9210, L"Object", L"Objet"},
    {9253, L"%s Saving Settings", L"Options d'enregistrement %s"},
    {9319, L"face normals", L"normales des faces"},
    {9320, L"point normals", L"normales des points"},
    {9321, L"specified normals", L"normales spécifiées"},
    {9322, L"texture coordinates", L"coordonnées de texture"},
    {9323, L"vertex colors", L"couleurs des sommets"},
    {9324, L"Weight", L"Poids"},
    {9325, L"Curve", L"Courbe"},
    {9326, L"Default material", L"Matériau par défaut"},
    {9330, L"Objects group", L"Groupe d'objets"},
    {9332, L"Material", L"Matériau"},
    {9366, L"using custom parameters\n", L"avec des paramètres personnalisés\n"},
    {9367, L"using default parameters\n", L"avec les paramètres par défaut\n"},
    {9368, L"Patch", L"Patch"},
    {9369, L"Polygonal object", L"Objet polygonal"},
    {9385, L"Unnamed material", L"Matériau sans nom"},
    {9386, L"Unnamed object", L"Objet sans nom"},
};

// The unnamed namespace keeps this object from being named in other source files, so any use of
// the texts has to start from its constructor. The array is a compile-time constant: it is ready
// before constructors run at startup and lasts as long as the program, so pointers into it stay
// valid.
const CTextTable g_texts(kTexts);

}
