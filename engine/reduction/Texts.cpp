/*
 * Holds the messages of the reduction in English and French, each under an id, and hands them to a
 * text table when the program starts. Other code names only the id: CBatchRun passes it to
 * FormatString with the values for the placeholders, or to LoadStringW where there are none. Many
 * entries are whole sentences, while others are fragments that become the second half of another
 * message.
 */
#include "engine/reduction/Texts.h"

#include "platform/core/TextTable.h"

namespace {

constexpr TextEntry kTexts[] = {
    {TEXT_FACES_REMOVED, L"%d faces have been removed.", L"%d faces ont été supprimées."},
    {TEXT_INITIALIZING, L"Initializing optimization...", L"Initialisation de l'optimisation..."},
    {TEXT_INITIALIZING_MESH, L"Initializing %s dynamic mesh", L"Initialisation du maillage dynamique de %s"},
    {TEXT_UNSIGNED_REPLACED,
     L"Results have replaced models whose format does not tell if another program had made them: %s",
     L"Des résultats ont remplacé des modèles dont le format ne dit pas si un autre programme les avait créés : %s"},
    {TEXT_FACES_LIMITED,
     L"%s: %d faces are left in place of %d: the error limit or other settings protect the rest, or it is the last of "
     L"an object.",
     L"%s : il reste %d faces au lieu de %d : la limite d'erreur ou d'autres réglages protègent les autres, ou ce sont "
     L"les dernières d'un objet."},
    {TEXT_POINTS_LIMITED,
     L"%s: %d points are left in place of %d: the error limit or other settings protect the rest, or it is the last of "
     L"an object.",
     L"%s : il reste %d points au lieu de %d : la limite d'erreur ou d'autres réglages protègent les autres, ou ce "
     L"sont les derniers d'un objet."},
    {TEXT_ALL_FROZEN, L"Everything is frozen, so nothing is reduced.", L"Tout est figé ; rien n'est réduit."},
    {TEXT_HIDDEN_LEFT_OUT,
     L"Hidden objects left out: %d. The result's format would show them; one that can hide objects, such as .skp, "
     L"keeps them.",
     L"Objets cachés omis : %d. Le format du résultat les montrerait ; un format qui peut cacher des objets, comme "
     L".skp, les garde."},
    {TEXT_POINTS_REMOVED, L"%d points have been removed.", L"%d points ont été supprimés."},
    {TEXT_OPTIMIZING_OBJECT, L"Currently optimizing %s object", L"Optimisation de l'objet %s en cours"},
    {TEXT_UPDATING_MATERIALS, L"Updating material optimization information...",
     L"Mise à jour des informations d'optimisation des matériaux..."},
    {TEXT_NOTHING_TO_REDUCE, L"%s has no face that could be reduced, so the file stays as it is.",
     L"%s n'a aucune face à réduire ; le fichier reste tel quel."},
    {TEXT_NO_SYMMETRY_OPTION,
     L"No symmetry was found in %s; it works within one object, along the object's own axes. Where the halves differ a "
     L"little, a higher --symmetry-tolerance finds it.",
     L"Aucune symétrie trouvée dans %s ; elle vaut au sein d'un objet, selon ses propres axes. Si les moitiés "
     L"diffèrent un peu, une valeur plus haute de --symmetry-tolerance la trouve."},
    {TEXT_FILE_IS_EMPTY, L"the file is empty", L"le fichier est vide"},
    {TEXT_IS_OF_OTHER_KIND, L"by its content it is a %s file", L"par son contenu, c'est un fichier %s"},
    {TEXT_MAY_BE_DAMAGED, L"the file is damaged, cut short or misnamed: copy or export it again",
     L"le fichier est endommagé, tronqué ou mal nommé : copiez-le ou exportez-le de nouveau"},
    {TEXT_LIGHT_ENOUGH, L"%s is already as light as asked for, so the file stays as it is.",
     L"%s est déjà aussi léger que demandé ; le fichier reste tel quel."},
    {TEXT_HOLDS_NO_SHAPE, L"if it should hold some, export it again from the program that it comes from",
     L"s'il doit en contenir, exportez-le de nouveau depuis le programme dont il vient"},
    {TEXT_EXPORT_OTHERWISE, L"export it again, or in another format",
     L"exportez-le de nouveau, ou dans un autre format"},
    {TEXT_ALL_MERGED, L"joining its points has left no face: join them within a smaller distance",
     L"la réunion de ses points n'a laissé aucune face : réunissez-les à une distance moindre"},
    {TEXT_SYMMETRIC_EDGES_OF, L"Symmetric edges: %d of %d", L"Arêtes symétriques : %d sur %d"},
    {TEXT_LOADING_FILE, L"Loading %s", L"Chargement de %s"},
    {TEXT_SAVING_FILE, L"Saving %s", L"Enregistrement de %s"},
    {TEXT_OF_FILE, L"%s: %s", L"%s : %s"},
    {TEXT_FACES_LEFT,
     L"%s: %d faces are left in place of %d: the settings protect the rest, or it is the last of an object.",
     L"%s : il reste %d faces au lieu de %d : les réglages protègent les autres, ou ce sont les dernières d'un objet."},
    {TEXT_POINTS_LEFT,
     L"%s: %d points are left in place of %d: the settings protect the rest, or it is the last of an object.",
     L"%s : il reste %d points au lieu de %d : les réglages protègent les autres, ou ce sont les derniers d'un objet."},
    {TEXT_REDUCING_FILE, L"Reducing %s", L"Réduction de %s"},
    {TEXT_FACES_SPARED, L"%s: %d faces are left in place of %d, since small objects are spared.",
     L"%s : il reste %d faces au lieu de %d, car les petits objets sont épargnés."},
    {TEXT_POINTS_SPARED, L"%s: %d points are left in place of %d, since small objects are spared.",
     L"%s : il reste %d points au lieu de %d, car les petits objets sont épargnés."},
    {TEXT_SEARCHING_FOLDER, L"Searching %s", L"Recherche dans %s"},
    {TEXT_NO_MODELS, L"there is no model in this folder", L"il n'y a aucun modèle dans ce dossier"},
    {TEXT_CANNOT_BE_READ, L"files of this kind cannot be read; these can: %s",
     L"les fichiers de ce genre ne peuvent pas être lus ; ceux-ci le peuvent : %s"},
    {TEXT_NO_FOLDER, L"the folder %s cannot be made: %s", L"le dossier %s ne peut pas être créé : %s"},
    {TEXT_MODEL_REPLACED, L"%s has replaced a model that another program had made.",
     L"%s a remplacé un modèle créé par un autre programme."},
    {TEXT_SHARED_BORDER_OPTION, L"%s and %s share an open edge and may crack there; --borders fix keeps objects tight.",
     L"%s et %s partagent un bord ouvert et peuvent s'y séparer ; --borders fix garde les objets joints."},
    {TEXT_SYMMETRIC_EDGES, L"Symmetric edges: %d", L"Arêtes symétriques : %d"},
    {TEXT_SHARED_BORDER, L"%s and %s share an open edge and may crack there; \"Exclude Borders\" keeps objects tight.",
     L"%s et %s partagent un bord ouvert et peuvent s'y séparer ; « Exclure les bords » garde les objets joints."},
    {TEXT_NO_GEOMETRY, L"there is no face, curve or patch in the file",
     L"le fichier ne contient ni face, ni courbe, ni patch"},
    {TEXT_NO_SYMMETRY, L"No symmetry was found in %s; it works within one object, along the object's own axes.",
     L"Aucune symétrie trouvée dans %s ; elle vaut au sein d'un objet, selon ses propres axes."},
    {TEXT_TOO_MANY_AT_ONCE, L"an object has more than 134 million points that can only be reduced together",
     L"un objet a plus de 134 millions de points qui ne peuvent être réduits qu'ensemble"},
    {TEXT_TOUCHES_ITSELF, L"The surface touches itself at %d edges", L"La surface se touche elle-même sur %d arêtes"},
};

// Nothing in this file uses the object by name; constructing it is what brings the table into
// play. That happens during static initialisation, whose order between source files is not fixed,
// so constructors of other global objects must not count on these texts. As everything here is
// local to the file, no other file can refer to it, and a linker that picks objects from a static
// library by symbol needs another reason to take this one in.
const CTextTable g_texts(kTexts);

}
