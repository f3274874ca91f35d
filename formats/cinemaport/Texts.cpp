/*
 * Gives the wording, in English and French, of what reading and writing these documents can
 * report, and the label by which such a report names a node. Entries are tied to the numbers of
 * the Text enum, and one global table is built over them at start-up. Most of the wordings hold a
 * place for a list of names, and GetLabel makes a name for such a list out of a node, so that even
 * a nameless node can be told from others of another kind.
 */
#include "formats/cinemaport/Texts.h"

#include "platform/c4d/Node.h"
#include "platform/core/TextTable.h"

namespace cinema {
namespace {

// An entry is tied to its text by the number in front, not by its position; keeping the order of
// the enum only makes gaps easy to spot. Both wordings of an entry need the same placeholders,
// since the caller passes one set of arguments whatever the language: %d for the byte in
// TEXT_DAMAGED_FILE, %s for a list. TEXT_AMBIENT_TEXTURES is a lower-case fragment without a
// placeholder, fit to stand inside another sentence.
constexpr TextEntry kTexts[] = {
    {TEXT_OTHER_FILE, L"This is no Cinema 4D file of a known kind",
     L"Ce fichier n'est pas un fichier Cinema 4D d'un type connu"},
    {TEXT_DAMAGED_FILE, L"The file is damaged or cut short at byte %d",
     L"Le fichier est endommagé ou tronqué à l'octet %d"},
    {TEXT_UNTRIED, L"Files written in this format have not been tried in Cinema 4D: check them there",
     L"Les fichiers écrits dans ce format n'ont pas été essayés dans Cinema 4D : vérifiez-les dans ce programme"},
    {TEXT_TOO_DEEP, L"The objects are nested too deeply for this format",
     L"Les objets sont trop imbriqués pour ce format"},
    {TEXT_NO_CACHE, L"The file has no polygons for these generators (make them editable, or save with caches): %s",
     L"Le fichier n'a pas de polygones pour ces générateurs (rendez-les modifiables ou enregistrez avec les caches) : "
     L"%s"},
    {TEXT_DEFORMERS, L"These deformers are not applied: %s", L"Ces déformateurs ne sont pas appliqués : %s"},
    {TEXT_MISPLACED, L"These objects may be misplaced: %s", L"Ces objets sont peut-être mal placés : %s"},
    {TEXT_DAMAGED_MESH, L"Damaged points or polygons were left out of: %s",
     L"Des points ou des polygones endommagés ont été ignorés dans : %s"},
    {TEXT_DAMAGED_TAG, L"Texture coordinates, normals or weights that don't fit the mesh were left out of: %s",
     L"Des coordonnées de texture, des normales ou des poids étrangers au maillage ont été ignorés dans : %s"},
    {TEXT_JOINED_SEGMENTS, L"The segments of these splines are joined into one line: %s",
     L"Les segments de ces splines sont réunis en une seule ligne : %s"},
    {TEXT_NO_TARGET, L"What these instances show could not be found, and they were left out: %s",
     L"Ce que montrent ces instances est introuvable, elles ont été ignorées : %s"},
    {TEXT_SPLINES_NOT_SHOWN, L"The splines in these groups are missing from their instances: %s",
     L"Les splines de ces groupes manquent dans leurs instances : %s"},
    {TEXT_TOO_LARGE, L"These objects would have too many faces and were left out: %s",
     L"Ces objets auraient trop de faces et ont été ignorés : %s"},
    {TEXT_OTHER_MATERIALS, L"These are no standard materials, and only their names were read: %s",
     L"Ces matériaux ne sont pas standard, seuls leurs noms ont été lus : %s"},
    {TEXT_BUMPS_LEFT_OUT, L"The bump maps of these materials were left out: %s",
     L"Le relief de ces matériaux a été ignoré : %s"},
    {TEXT_COLORS_LEFT_OUT, L"The vertex colors of these objects were left out: %s",
     L"Les couleurs des sommets de ces objets ont été ignorées : %s"},
    {TEXT_COLORS_LOST, L"The vertex colors of these objects are not written: %s",
     L"Les couleurs des sommets de ces objets ne sont pas écrites : %s"},
    {TEXT_TAGS_DROPPED,
     L"Selections, weights, vertex colors, morphs or materials that belonged to the old points and polygons were "
     L"removed from: %s",
     L"Des sélections, des poids, des couleurs de sommets, des morphings ou des matériaux liés aux anciens points et "
     L"polygones ont été retirés de : %s"},
    {TEXT_DETAIL_LOST, L"These primitives became polygons without their subdivision or rounded edges: %s",
     L"Ces primitives sont devenues des polygones sans leur subdivision ni leurs arêtes arrondies : %s"},
    {TEXT_NOT_IN_DOCUMENT, L"An update changes only the objects that the file had, and these are not written: %s",
     L"Une mise à jour ne modifie que les objets que le fichier contenait, ceux-ci ne sont pas écrits : %s"},
    {TEXT_AMBIENT_TEXTURES, L"textures of the ambient color", L"textures de la couleur ambiante"},
    {TEXT_NOW_POLYGONS, L"These primitives became polygons: %s", L"Ces primitives sont devenues des polygones : %s"},
};

// Built during static initialization. The entries are constexpr, so they are complete by then, in
// whatever order the globals of the program are set up.
const CTextTable g_texts(kTexts);

}

// Falls back in steps: the node's own name, then the name of its type, then the type's number in
// decimal. The last step keeps a list of names from getting an empty item.
CString GetLabel(const c4d::Node& node) {
    CString name = node.GetName();
    if (name.IsEmpty()) name = node.GetTypeName();
    return name.IsEmpty() ? FormatString(L"%d", node.GetType()) : name;
}

}
