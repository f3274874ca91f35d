/*
 * Holds the English and French sentences for the messages of the IFF formats, in one table that is
 * handed to a CTextTable. Readers and writers name a sentence by its id: CWarnings and
 * FormatString fill the placeholders from the arguments that come with the id, while LoadStringW
 * fetches a sentence that has none. The wording lives here alone, so the code that reports a loss
 * needs to know no language.
 */
#include "formats/formatpack/iff/Warnings.h"
#include "platform/core/TextTable.h"

namespace {

// Both languages of an entry take the same placeholders in the same order, because a caller passes
// one list of arguments for either. TEXT_MISSING_POINTS, for instance, is given a layer's name and
// then a count: with Wheel and 3 it reads "Wheel: 3 corners name points that don't exist and are
// left out". A change to a placeholder or its place therefore concerns both sentences and the
// calls. CWarnings compares finished sentences, so one that contains a name is told again for
// another name.
constexpr TextEntry kTexts[] = {
    {TEXT_OTHER_FORM, L"The file has the form %s; only LWO2 and LWOB objects can be read",
     L"Le fichier est de la forme %s ; seuls les objets LWO2 et LWOB peuvent être lus"},
    {TEXT_TOO_LARGE, L"The scene has more layers, materials or points than the format can hold",
     L"La scène a plus de calques, de matériaux ou de points que le format ne peut en contenir"},
    {TEXT_MISSING_POINTS, L"%s: %d corners name points that don't exist and are left out",
     L"%s : %d sommets désignent des points inexistants et sont ignorés"},
    {TEXT_POINTS_AND_LINES, L"%s: %d polygons that are mere points or lines are left out",
     L"%s : %d polygones réduits à un point ou à une ligne sont ignorés"},
    {TEXT_MAPS_OF_TYPE, L"Vertex maps of type %s are left out", L"Les maps de sommets de type %s sont ignorées"},
    {TEXT_NORMAL_MAP, L"The normal map %s is left out; the shading may change",
     L"La map de normales %s est ignorée ; l'ombrage peut changer"},
    {TEXT_UNUSED_UV_MAP, L"The UV map %s is left out, as no image uses it",
     L"La map UV %s est ignorée, car aucune image ne l'utilise"},
    {TEXT_UNUSED_COLOR_MAP, L"The colour map %s is left out, as no surface uses it",
     L"La map de couleurs %s est ignorée, car aucune surface ne l'utilise"},
    {TEXT_OLD_MOTION, L"Motions and parents in the form of old scenes are left out; objects stay at the origin",
     L"Les mouvements et les parents au format des anciennes scènes sont ignorés ; les objets restent à l'origine"},
    {TEXT_PIVOT, L"The pivot of %s is left out; the object may be misplaced",
     L"Le pivot de %s est ignoré ; l'objet peut être mal placé"},
    {TEXT_OBJECT_NOT_FOUND, L"The object file %s was not found and is left out",
     L"Le fichier objet %s est introuvable et est ignoré"},
    {TEXT_OBJECT_NOT_READ, L"The file %s can't be read as an object and is left out",
     L"Le fichier %s ne peut pas être lu comme un objet et est ignoré"},
    {TEXT_LAYER_NOT_FOUND, L"The object file %s has nothing in layer %d",
     L"Le fichier objet %s ne contient rien dans le calque %d"},
    {TEXT_SEVERAL_TRANSFORMS, L"%s has several transforms of one kind, of which one is used; it may be misplaced",
     L"%s a plusieurs transformations du même type, dont une seule est utilisée ; il peut être mal placé"},
    {TEXT_POLYGONS_OF_TYPE, L"Polygons of type %s are left out", L"Les polygones de type %s sont ignorés"},
    {TEXT_ITEMS_OF_TYPE, L"The geometry of items of type %s is left out",
     L"La géométrie des éléments de type %s est ignorée"},
    {TEXT_FURTHER_MAPS, L"%s: some of its UV, colour or normal maps are left out",
     L"%s : certaines de ses maps UV, de couleurs ou de normales sont ignorées"},
    {TEXT_ENDS_EARLY, L"The file ends too early; objects may be missing or misplaced",
     L"Le fichier se termine trop tôt ; des objets peuvent manquer ou être mal placés"},
    {TEXT_LAYERS_WITHOUT_ITEM, L"Layers that no item shows are left out",
     L"Les calques qu'aucun élément n'affiche sont ignorés"},
    {TEXT_UPDATE_SUBDIVISION, L"The update turns subdivision polygons (%s) into plain faces",
     L"La mise à jour transforme les polygones de subdivision (%s) en faces simples"},
    {TEXT_UPDATE_TAGS, L"The update drops the polygon tags of type %s",
     L"La mise à jour supprime les tags de polygones de type %s"},
    {TEXT_UPDATE_MAPS, L"The update drops the vertex maps of type %s",
     L"La mise à jour supprime les maps de sommets de type %s"},
    {TEXT_UPDATE_NEW_OBJECT, L"%s is not in the file that is updated and is left out",
     L"%s n'est pas dans le fichier mis à jour et est ignoré"},
    {TEXT_PARTLY_SUBDIVIDED, L"%s: its subdivision polygons become plain faces, as a layer can't mix the two",
     L"%s : ses polygones de subdivision deviennent des faces simples, un calque ne pouvant mêler les deux"},
    {TEXT_UPDATE_SHARED_MESH, L"Objects that share the mesh of %s get as many faces as it has",
     L"Les objets qui partagent le maillage de %s auront autant de faces que lui"},
};

// Built along with the other static objects, from an array that is constant and so is ready by
// then. The unnamed namespace hides it from other files, which get at the sentences through their
// ids.
const CTextTable g_texts(kTexts);

}
