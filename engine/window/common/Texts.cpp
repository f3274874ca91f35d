/*
 * Holds the wording of the settings, the shared dialog parts and the menus in English and French,
 * and hands it over as one table. Callers elsewhere know a text by its number. A control's further
 * texts are found by arithmetic: its label stands at the plain id, its tooltip at the id plus
 * kTip, and the choices of its combo box at the id plus kItems. The sums must therefore not meet
 * another id. Data flows one way: the constant array is filled at compile time, and a single
 * object made from it at program start passes it on.
 */
#include "engine/window/common/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// Each row has the id, then the English text, then the French one. Rows with kItems hold all
// choices in one string, parted by bars, so a bar cannot be part of a choice. Both languages must
// list the same number of choices in the same order, because a choice is known by its position:
// "Exclude Borders" and "Exclure les bords" are both second of three. Where a tooltip explains the
// choices, its lines follow that order too. An ampersand marks the access key: "F&older" takes the
// o, which leaves the F to "&Format". The %s of TEXT_VERSION must stay in both languages.
constexpr TextEntry kTexts[] = {
    {TEXT_PRODUCT, L"Ombrevax", L"Ombrevax"},
    {TEXT_BROWSE, L"Browse...", L"Parcourir..."},
    {TEXT_NOT_IN_MODEL, L"None in this model", L"Rien dans ce modèle"},
    {TEXT_DEFAULTS, L"Restore Defaults", L"Réglages par défaut"},
    {TEXT_DEFAULTS + kTip, L"Brings back the settings that suit most models.",
     L"Rétablit les réglages qui conviennent à la plupart des modèles."},
    {TEXT_KEEP_SECTION, L"What to look after", L"Ce qu'il faut préserver"},
    {TEXT_BORDERS, L"Borders:", L"Bords :"},
    {TEXT_BORDERS + kTip,
     L"The open edges of a surface.\nProtect: they keep their course.\nExclude: their points stay where they are, so "
     L"objects that touch do not crack.\nCrunch: they are reduced like everything else.",
     L"Les bords ouverts d'une surface.\nProtéger : ils gardent leur tracé.\nExclure : leurs points restent en place, "
     L"et les objets qui se touchent restent joints.\nRéduire : ils sont traités comme le reste."},
    {TEXT_BORDERS + kItems, L"Protect Borders|Exclude Borders|Crunch Borders",
     L"Protéger les bords|Exclure les bords|Réduire les bords"},
    {TEXT_MATERIALS, L"Materials:", L"Matériaux :"},
    {TEXT_MATERIALS + kTip,
     L"The lines where two materials meet.\nKeep: they stay about where they are.\nProtect: they resist more "
     L"firmly.\nExclude: their points stay where they are.\nIgnore: they may move freely.",
     L"Les lignes où deux matériaux se rencontrent.\nGarder : elles restent à peu près en place.\nProtéger : elles "
     L"résistent davantage.\nExclure : leurs points restent en place.\nIgnorer : elles bougent librement."},
    {TEXT_MATERIALS + kItems,
     L"Keep Material Boundaries|Protect Material Boundaries|Exclude Material Boundaries|Ignore Material Boundaries",
     L"Garder leurs limites|Protéger leurs limites|Exclure leurs limites|Ignorer leurs limites"},
    {TEXT_TEXTURES, L"Textures:", L"Textures :"},
    {TEXT_TEXTURES + kTip,
     L"Texture coordinates and their seams.\nKeep: textures stay in place.\nProtect: the seams resist more "
     L"firmly.\nExclude: the points of seams stay where they are.\nDrop: the result has no texture coordinates, and "
     L"can be much lighter.",
     L"Les coordonnées de texture et leurs coutures.\nGarder : les textures restent en place.\nProtéger : les coutures "
     L"résistent davantage.\nExclure : les points des coutures restent en place.\nAbandonner : le résultat n'a pas de "
     L"coordonnées de texture, et peut être bien plus léger."},
    {TEXT_TEXTURES + kItems, L"Keep UV Boundaries|Protect UV Seams|Exclude UV Seams|Drop Textures",
     L"Garder les limites UV|Protéger les coutures UV|Exclure les coutures UV|Abandonner les textures"},
    {TEXT_COLOURS, L"Colors:", L"Couleurs :"},
    {TEXT_COLOURS + kTip,
     L"The colors painted on the points (VC).\nKeep: they stay in place.\nProtect: their boundaries resist more "
     L"firmly.\nExclude: the points of boundaries stay where they are.\nDrop: the result has no vertex colors.",
     L"Les couleurs peintes sur les points.\nGarder : elles restent en place.\nProtéger : leurs limites résistent "
     L"davantage.\nExclure : les points des limites restent en place.\nAbandonner : le résultat n'a pas de couleurs de "
     L"sommets."},
    {TEXT_COLOURS + kItems, L"Keep Vertex Colors|Protect VC Boundaries|Exclude VC Boundaries|Drop Vertex Colors",
     L"Garder les couleurs|Protéger leurs limites|Exclure leurs limites|Abandonner les couleurs"},
    {TEXT_NORMALS, L"Normals:", L"Normales :"},
    {TEXT_NORMALS + kTip,
     L"The model's own shading and its hard edges.\nKeep: the shading stays.\nProtect: hard edges resist more "
     L"firmly.\nExclude: their points stay where they are.\nDrop: the result has no normals.",
     L"L'ombrage du modèle et ses arêtes vives.\nGarder : l'ombrage reste.\nProtéger : les arêtes vives résistent "
     L"davantage.\nExclure : leurs points restent en place.\nAbandonner : le résultat n'a pas de normales."},
    {TEXT_NORMALS + kItems, L"Keep Normals|Protect Normal Breaks|Exclude Normal Breaks|Drop Normals",
     L"Garder les normales|Protéger les arêtes vives|Exclure les arêtes vives|Abandonner les normales"},
    {TEXT_SYMMETRY, L"Symmetry:", L"Symétrie :"},
    {TEXT_SYMMETRY + kTip,
     L"Reduces both halves of a mirrored model alike.\nYZ: left and right.\nXZ: top and bottom.\nXY: front and back.",
     L"Réduit de la même façon les deux moitiés d'un modèle symétrique.\nYZ : gauche et droite.\nXZ : haut et "
     L"bas.\nXY : avant et arrière."},
    {TEXT_SYMMETRY + kItems, L"Not Kept|YZ Symmetry|XZ Symmetry|XY Symmetry",
     L"Non gardée|Symétrie YZ|Symétrie XZ|Symétrie XY"},
    {TEXT_SELECTION, L"Selection:", L"Sélection :"},
    {TEXT_SELECTION + kTip, L"Leaves the points that are selected in the model as they are, or all the others.",
     L"Laisse tels quels les points sélectionnés dans le modèle, ou tous les autres."},
    {TEXT_SELECTION + kItems, L"Ignore Selection|Freeze Selection|Freeze Invert Selection",
     L"Ignorer la sélection|Figer la sélection|Figer tout le reste"},
    {TEXT_QUALITY_SECTION, L"Quality of the faces", L"Qualité des faces"},
    {TEXT_COMPACT_FACES, L"Favor Compact Faces", L"Favoriser les faces compactes"},
    {TEXT_COMPACT_FACES + kTip, L"Avoids long, thin faces, which shade badly.",
     L"Évite les faces longues et fines, qui s'ombrent mal."},
    {TEXT_PREVENT_FLIPS, L"Prevent Flipped Normals", L"Empêcher les faces retournées"},
    {TEXT_PREVENT_FLIPS + kTip, L"Avoids faces that fold over and show their backs.",
     L"Évite les faces qui se replient et montrent leur envers."},
    {TEXT_AUTO_STOP, L"Stop Optimization Automatically", L"Arrêter l'optimisation à temps"},
    {TEXT_AUTO_STOP + kTip, L"Goes no further than is possible without thin or flipped faces.",
     L"Ne va pas plus loin qu'il n'est possible sans faces fines ou retournées."},
    {TEXT_LOCK_POINTS, L"Lock Vertex Position", L"Verrouiller la position des points"},
    {TEXT_LOCK_POINTS + kTip, L"Points may go, but those that are left do not move.",
     L"Des points disparaissent, mais ceux qui restent ne bougent pas."},
    {TEXT_TOLERANCE_SECTION, L"Tolerances", L"Tolérances"},
    {TEXT_TEXTURE_TOLERANCE, L"Texture seams (0 to 1):", L"Coutures UV (0 à 1) :"},
    {TEXT_TEXTURE_TOLERANCE + kTip, L"Texture coordinates that differ by less than this form no seam.",
     L"Des coordonnées de texture plus proches que cela ne forment pas de couture."},
    {TEXT_COLOUR_TOLERANCE, L"Color boundaries (0 to 255):", L"Limites de couleur (0 à 255) :"},
    {TEXT_COLOUR_TOLERANCE + kTip, L"Colors that differ by less than this form no boundary.",
     L"Des couleurs plus proches que cela ne forment pas de limite."},
    {TEXT_NORMAL_TOLERANCE, L"Hard edges (degrees):", L"Arêtes vives (degrés) :"},
    {TEXT_NORMAL_TOLERANCE + kTip, L"Normals that differ by less than this angle form no hard edge.",
     L"Des normales plus proches que cet angle ne forment pas d'arête vive."},
    {TEXT_SYMMETRY_TOLERANCE, L"Symmetry (0 to 1):", L"Symétrie (0 à 1) :"},
    {TEXT_SYMMETRY_TOLERANCE + kTip, L"How far a point may lie from the mirror image of its partner.",
     L"L'écart permis entre un point et le reflet de son symétrique."},
    {TEXT_LARGEST_ERROR, L"Limit the error to:", L"Limiter l'erreur à :"},
    {TEXT_LARGEST_ERROR + kTip,
     L"Points stay this close to the planes of their faces, in the model's own unit. The lightest level ends there.",
     L"Les points restent à cette distance des plans de leurs faces, dans l'unité du modèle. Le niveau le plus léger "
     L"s'arrête là."},
    {TEXT_BEFORE_SECTION, L"Before the reduction", L"Avant la réduction"},
    {TEXT_HEAL_SEAMS, L"Join torn seams", L"Refermer les coutures déchirées"},
    {TEXT_HEAL_SEAMS + kTip,
     L"Many files hold a point once for each side of a seam. Joining them keeps the seam from gaping.",
     L"Bien des fichiers répètent un point de chaque côté d'une couture. Les réunir l'empêche de s'ouvrir."},
    {TEXT_MERGE_POINTS, L"Merge points within:", L"Réunir les points à :"},
    {TEXT_MERGE_POINTS + kTip, L"Joins all points that lie this close together, in the model's own unit.",
     L"Réunit tous les points aussi proches, dans l'unité du modèle."},
    {TEXT_MERGE_FLAT, L"Merge flat areas", L"Fusionner les zones planes"},
    {TEXT_MERGE_FLAT + kTip, L"Makes one face of each flat area first.",
     L"Fait d'abord une seule face de chaque zone plane."},
    {TEXT_HIDDEN_OBJECTS, L"Include hidden objects", L"Inclure les objets cachés"},
    {TEXT_HIDDEN_OBJECTS + kTip,
     L"Objects that the file hides are reduced and saved, too, if the result's format can hide them.",
     L"Les objets que le fichier cache sont aussi réduits et enregistrés, si le format du résultat peut les cacher."},
    {TEXT_FOLDER, L"F&older:", L"&Dossier :"},
    {TEXT_FORMAT, L"&Format:", L"&Format :"},
    {TEXT_CANCEL, L"Cancel", L"Annuler"},
    {TEXT_NO_BOUNDARIES, L"No boundaries in this model", L"Aucune limite dans ce modèle"},
    {TEXT_TOOLS_MENU, L"Too&ls", L"O&utils"},
    {TEXT_PREFERENCES_ITEM, L"3D Viewer &Preferences...", L"&Préférences de la visionneuse 3D..."},
    {TEXT_HELP_MENU, L"&Help", L"A&ide"},
    {TEXT_SUPPORT_ITEM, L"&Technical Support...", L"Assistance &technique..."},
    {TEXT_UPDATES_ITEM, L"Check for &Updates...", L"Rechercher des &mises à jour..."},
    {TEXT_ABOUT_ITEM, L"&About Ombrevax", L"À &propos d'Ombrevax"},
    {TEXT_VERSION, L"Version %s", L"Version %s"},
};

// Nothing else can name this object, as it sits in an unnamed namespace, so its constructor has to
// do all the work of making the texts known. It runs during the static initialization of the
// program; code that runs in that same phase in another source file cannot count on the texts yet.
// The array itself is constexpr and has static storage: it is complete before the constructor
// reads it and lasts as long as the program, so pointers to its strings stay valid.
const CTextTable g_texts(kTexts);

}
