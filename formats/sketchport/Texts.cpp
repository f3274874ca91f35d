/*
 * Holds the messages of the reader and the writer for this format, in English and in French. Code
 * elsewhere names a message only by its id, as in m_warnings.Count(TEXT_IMAGES), and hands over
 * the numbers or names that fill its gaps.
 */
#include "formats/sketchport/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// Both languages of an entry need the same gaps in the same order, since the caller passes one
// list of values: for TEXT_GROUP_NOT_WRITTEN the writer gives the name of the node and then the
// deepest nesting, so %s comes before %d. Texts that count end in the number, which spares them a
// plural: "Cameras and lights left out: 1" reads as well as 12.
constexpr TextEntry kTexts[] = {
    {TEXT_TOO_OLD, L"SketchUp files older than version 6 can't be read",
     L"Les fichiers SketchUp antérieurs à la version 6 ne peuvent pas être lus"},
    {TEXT_UNREADABLE, L"The file is damaged, or holds something of an unknown kind, at byte %d",
     L"Le fichier est endommagé, ou contient un élément d'un type inconnu, à l'octet %d"},
    {TEXT_ENDLESS_NESTING, L"A component contains itself, or more than %d stand inside one another",
     L"Un composant se contient lui-même, ou plus de %d sont imbriqués"},
    {TEXT_DAMAGED_ELEMENTS, L"Damaged edges, faces, components or materials left out: %d",
     L"Arêtes, faces, composants ou matériaux endommagés omis : %d"},
    {TEXT_LOOSE_EDGES, L"Edges of no face and no curve left out: %d", L"Arêtes sans face ni courbe omises : %d"},
    {TEXT_IMAGES, L"Pictures that stand in the model left out: %d", L"Images placées dans le modèle omises : %d"},
    {TEXT_ANNOTATIONS, L"Texts, dimensions, guides and sections left out: %d",
     L"Textes, cotes, guides et sections omis : %d"},
    {TEXT_BROKEN_MAPPINGS, L"Faces whose texture has no valid position: %d",
     L"Faces dont la texture n'a pas de position valide : %d"},
    {TEXT_TEXTURE_NOT_UNPACKED, L"The texture of the material %s could not be taken out of the file",
     L"La texture du matériau %s n'a pas pu être extraite du fichier"},
    {TEXT_GROUP_NOT_WRITTEN, L"%s can't be written: it has an invalid position, or lies inside more than %d groups",
     L"%s ne peut pas être écrit : sa position est invalide, ou il se trouve dans plus de %d groupes"},
    {TEXT_SHAPES_NOT_WRITTEN, L"Faces without area and curves without length left out: %d",
     L"Faces sans surface et courbes sans longueur omises : %d"},
    {TEXT_UVS_NOT_WRITTEN, L"Faces whose texture coordinates the format can't hold: %d",
     L"Faces dont le format ne peut pas contenir les coordonnées de texture : %d"},
    {TEXT_TEXTURE_NOT_WRITTEN, L"The texture %s is left out: it was not found, or is neither a PNG nor a JPEG file",
     L"La texture %s est omise : elle est introuvable, ou n'est ni un fichier PNG ni un fichier JPEG"},
    {TEXT_OBJECTS_NOT_WRITTEN, L"Cameras and lights left out: %d", L"Caméras et lumières omises : %d"},
    {TEXT_TOO_MANY_HOLES, L"Faces with too many holes left out: %d", L"Faces comptant trop de trous omises : %d"},
    {TEXT_UV_SETS_NOT_WRITTEN, L"Sets of texture coordinates that no written texture uses left out: %d",
     L"Jeux de coordonnées de texture qu'aucune texture écrite n'utilise omis : %d"},
};

// The array is constexpr, so its entries are complete before this constructor runs at the start of
// the program.
const CTextTable table(kTexts);

}
