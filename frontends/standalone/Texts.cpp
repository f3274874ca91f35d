#include "frontends/standalone/Texts.h"

#include "platform/core/TextTable.h"

namespace {

constexpr TextEntry kTexts[] = {
    {TEXT_HELP, LR"(Usage: ombrevax MODEL RESULT --ratio 0.1
       ombrevax MODEL|FOLDER... --to FOLDER --ratio 0.5,0.1 [--format obj]
Makes 3D models lighter and keeps their look. In brackets: what holds by itself.
 --ratio R, --faces N, --points N   what is left; several levels: 0.5,0.1
 --beside NAME    results go to that folder beside each model; -y: may replace
 --max-error D    how far points may leave their faces' planes; not a bound
 --borders HOW    open edges: protect, fix or free [protect]
 --materials HOW  where materials meet: keep, fix or free [keep]
 --textures HOW   texture seams: keep, protect or fix; drop: no textures [keep]
 --colors HOW, --normals HOW        colours and hard edges, likewise [keep]
 --texture-tolerance 0..1 [0], --color-tolerance 0..255 [30],
 --normal-tolerance DEGREES [10]    smaller differences are no seam
 --symmetry x|y|z     keeps both halves alike; --symmetry-tolerance 0..1 [0]
 --freeze NAME,...    leaves these objects and materials alone; --only: others
 --lock-points        points may go but not move
 --allow-thin, --allow-flips        thin faces, overturned faces
 --auto-stop          refuses these faces, even if more are left then
 --even, --progressive              objects keep equal shares; small ones more
 --skip-hidden        leaves out what the file hides
 --copy-textures      copies the pictures to the results, which then name those
 --merge-points D|no  before all: joins points up to D apart [torn seams only]
 --merge-flat         before all: makes one face of each flat area
Reads:  %s
Writes: %s
)",
     LR"(Usage : ombrevax MODELE RESULTAT --ratio 0.1
        ombrevax MODELE|DOSSIER... --to DOSSIER --ratio 0.5,0.1 [--format obj]
Allège des modèles 3D et garde leur aspect. Entre crochets : ce qui vaut sinon.
 --ratio R, --faces N, --points N   ce qui reste ; plusieurs niveaux : 0.5,0.1
 --beside NOM     range les résultats près de chaque modèle ; -y : remplace
 --max-error D    écart permis des points aux plans des faces ; pas une borne
 --borders X      bords ouverts : protect, fix ou free [protect]
 --materials X    limites des matériaux : keep, fix ou free [keep]
 --textures X     coutures : keep, protect ou fix ; drop : sans texture [keep]
 --colors X, --normals X            couleurs et arêtes vives, de même [keep]
 --texture-tolerance 0..1 [0], --color-tolerance 0..255 [30],
 --normal-tolerance DEGRES [10]     un écart moindre n'est pas une couture
 --symmetry x|y|z     garde les moitiés égales ; --symmetry-tolerance 0..1 [0]
 --freeze NOM,...     garde ces objets et matériaux ; --only : garde les autres
 --lock-points        les points partent mais ne bougent pas
 --allow-thin, --allow-flips        faces trop fines, faces retournées
 --auto-stop          refuse ces faces, même s'il en reste plus
 --even, --progressive              même part par objet, ou plus aux petits
 --skip-hidden        omet ce que le fichier cache
 --copy-textures      copie les images près des résultats, qui les y trouvent
 --merge-points D|no  d'abord, réunit les points distants de D [aux coutures]
 --merge-flat         d'abord, fait une face de chaque zone plane
Lit :   %s
Ecrit : %s
)"},
    {TEXT_UNKNOWN_OPTION, L"there is no option %s; --help shows them all",
     L"l'option %s n'existe pas ; --help les montre toutes"},
    {TEXT_TAKES_NO_VALUE, L"the option %s takes no value", L"l'option %s ne prend pas de valeur"},
    {TEXT_NEEDS_VALUE, L"the option %s needs a value", L"l'option %s demande une valeur"},
    {TEXT_WRONG_VALUE, L"%s cannot be \"%s\"; it takes %s", L"%s ne peut pas être « %s » ; cette option prend %s"},
    {TEXT_CANNOT_BE_WRITTEN, L"files of the kind \"%s\" cannot be written; --help shows which can",
     L"les fichiers du genre « %s » ne peuvent pas être écrits ; --help montre lesquels le peuvent"},
    {TEXT_NAME_RESULT, L"name a model and its result, or a folder with --to; see --help",
     L"indiquez un modèle et son résultat, ou un dossier avec --to ; voir --help"},
    {TEXT_NEEDS_FOLDER, L"several models need a folder for their results: --to FOLDER",
     L"plusieurs modèles demandent un dossier pour leurs résultats : --to DOSSIER"},
    {TEXT_NEEDS_SIZE, L"say what is to be left: --ratio 0.1, --faces 5000 or, to convert only, --ratio 1",
     L"dites ce qui doit rester : --ratio 0.1, --faces 5000 ou, pour convertir seulement, --ratio 1"},
    {TEXT_UNKNOWN_NAME, L"there is no object or material called \"%s\"; there are %s",
     L"aucun objet ou matériau ne s'appelle « %s » ; il y a %s"},
    {TEXT_NAMES_NO_FORMAT, L"%s names no format: add an extension such as .obj, or a / for a folder",
     L"%s n'indique aucun format : ajoutez une extension comme .obj, ou un / pour un dossier"},
    {TEXT_TAKES_SHARES, L"shares from 0 to 1 with a decimal point, such as 0.1 or, for two results, 0.5,0.1",
     L"des parts de 0 à 1 avec un point décimal, comme 0.1 ou, pour deux résultats, 0.5,0.1"},
    {TEXT_TAKES_COUNTS,
     L"whole numbers without separators, such as 12500 or, for two results, the larger first: 5000,500",
     L"des nombres entiers sans séparateur, comme 12500 ou, pour deux résultats, le plus grand d'abord : 5000,500"},
    {TEXT_TAKES_NUMBER, L"a number from %d to %d, with a decimal point",
     L"un nombre de %d à %d, avec un point décimal"},
    {TEXT_TAKES_NUMBER_FROM, L"a number from %d up, with a decimal point",
     L"un nombre à partir de %d, avec un point décimal"},
    {TEXT_OUTPUT_CLOSED, L"the standard output is closed or full, so lines on the results are missing there",
     L"la sortie standard est fermée ou pleine ; des lignes sur les résultats y manquent"},
    {TEXT_ASK_TO_REPLACE, L"%s exists, and another program may have made it. Replace it? [y/N] ",
     L"%s existe, et un autre programme l'a peut-être fait. Le remplacer ? [o/N] "},
    {TEXT_TAKES_FOLDER_NAME, L"the name of a folder that each model gets beside it",
     L"le nom d'un dossier que chaque modèle reçoit à côté de lui"},
    {TEXT_TWO_SIZES, L"%s and %s both say what is to be left; give one of them",
     L"%s et %s disent tous deux ce qui doit rester ; n'en donnez qu'un"},
    {TEXT_NOT_REPLACED, L"%s exists, and another program may have made it; -y replaces it",
     L"%s existe, et un autre programme l'a peut-être fait ; -y le remplace"},
    {TEXT_CONTRADICTS_FORMAT,
     L"the result %s contradicts --format %s; if it is a model too, name a folder for the results: --to FOLDER",
     L"le résultat %s contredit --format %s ; si c'est aussi un modèle, indiquez un dossier : --to DOSSIER"},
    {TEXT_FAILED, L"failed: %s", L"échec : %s"},
    {TEXT_MODELS_FAILED, L"%d of %d models failed", L"modèles en échec : %d sur %d"},
    {TEXT_NEEDS_FORMAT, L"files of the kind \"%s\" can be read but not written; choose a format, as in --format obj",
     L"les fichiers du genre « %s » peuvent être lus mais pas écrits ; choisissez un format, comme --format obj"},
    {TEXT_FOLDERS_FAILED, L"folders that failed: %d", L"dossiers en échec : %d"},
    {TEXT_TAKES_FOLDER,
     L"a folder, with a / behind it if it is named like a file; the name of a result stands behind its model",
     L"un dossier, suivi d'un / s'il porte un nom de fichier ; le nom d'un résultat se met derrière le modèle"},
    {TEXT_LIST_IS_CUT, L"a blank cuts the list of %s: \"%s %s\"; leave it out, or put quotes around the list",
     L"un espace coupe la liste de %s : « %s %s » ; supprimez-le, ou mettez la liste entre guillemets"},
    {TEXT_TYPE_PLAIN, L"\"%s\" holds a long dash or a blank, as text from web pages may; type %s",
     L"« %s » contient un tiret long ou un espace, comme parfois le texte des pages web ; tapez %s"},
    {TEXT_TAKES_NUMBER_FROM_OR_NO, L"a number from %d up, with a decimal point, or \"no\"",
     L"un nombre à partir de %d, avec un point décimal, ou « no »"},
};

const CTextTable g_texts(kTexts);

}
