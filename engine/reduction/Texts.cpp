#include "platform/core/TextTable.h"

namespace {

constexpr TextEntry kTexts[] = {
    {3136, L"%d faces have been removed.", L"%d faces ont été supprimées."},
    {3141, L"Initializing optimization...", L"Initialisation de l'optimisation..."},
    {3144, L"Initializing %s dynamic mesh", L"Initialisation du maillage dynamique de %s"},
    {3157, L"%d points have been removed.", L"%d points ont été supprimés."},
    {3159, L"Currently optimizing %s object", L"Optimisation de l'objet %s en cours"},
    {3169, L"Updating material optimization information...",
     L"Mise à jour des informations d'optimisation des matériaux..."},
    {3180, L"Loading %s", L"Chargement de %s"},
    {3181, L"Saving %s", L"Enregistrement de %s"},
    {3182, L"%s: %s", L"%s : %s"},
    {3183, L"%s: %d faces are left in place of %d: the settings protect the rest, or it is the last of an object.",
     L"%s : il reste %d faces au lieu de %d : les réglages protègent les autres, ou ce sont les dernières d'un objet."},
    {3184, L"%s: %d points are left in place of %d: the settings protect the rest, or it is the last of an object.",
     L"%s : il reste %d points au lieu de %d : les réglages protègent les autres, ou ce sont les derniers d'un objet."},
    {3185, L"Reducing %s", L"Réduction de %s"},
    {3186, L"%s: %d faces are left in place of %d, since small objects are spared.",
     L"%s : il reste %d faces au lieu de %d, car les petits objets sont épargnés."},
    {3187, L"%s: %d points are left in place of %d, since small objects are spared.",
     L"%s : il reste %d points au lieu de %d, car les petits objets sont épargnés."},
    {3193, L"%s and %s share an open edge and may crack there; --borders fix keeps objects tight.",
     L"%s et %s partagent un bord ouvert et peuvent s'y séparer ; --borders fix garde les objets joints."},
    {3194, L"Symmetric edges: %d", L"Arêtes symétriques : %d"},
    {3195, L"%s and %s share an open edge and may crack there; fixed borders keep objects tight.",
     L"%s et %s partagent un bord ouvert et peuvent s'y séparer ; des bords fixes gardent les objets joints."},
    {3196, L"there is no face, curve or patch in the file", L"le fichier ne contient ni face, ni courbe, ni patch"},
    {3197, L"No symmetry was found in %s; it works within one object, along the object's own axes.",
     L"Aucune symétrie trouvée dans %s ; elle vaut au sein d'un objet, selon ses propres axes."},
    {3198, L"The kind of the file changes from \"%s\" to \"%s\"", L"Le genre du fichier passe de « %s » à « %s »"},
    {3199, L"Whatever is no mesh, curve or material, such as lights and cameras",
     L"Ce qui n'est ni maillage, ni courbe, ni matériau, comme les lumières et les caméras"},
};

const CTextTable g_texts(kTexts);

}
