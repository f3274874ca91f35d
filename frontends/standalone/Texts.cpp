/*
 * Holds the wording of the command line program in English and French, from the help screen to the
 * messages on failures. Each entry ties an identifier to both versions, and the table is handed to
 * a text table object when the program starts; the other code names a text by its identifier and
 * fills its placeholders through FormatString. Most messages begin in lower case and have no full
 * stop, because they are put behind the program's name or into another text: the refusal to
 * replace a file, for instance, goes into "failed: %s".
 */
#include "frontends/standalone/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// Both versions of an entry need the same placeholders in the same order, since the caller passes
// one list of arguments whatever the language: in "%d of %d models failed" the failures come
// first, and so they do in French. Option names and values such as keep or protect stay
// untranslated, as they are typed. In the help, line breaks and blanks count: descriptions start
// in column 29 and the option lines fit 80 columns. A literal percent sign there would have to be
// doubled, and a closing parenthesis directly before a double quote would end the raw string.
constexpr TextEntry kTexts[] = {
    {TEXT_HELP, LR"(Usage: ombrevax MODEL RESULT --ratio 0.1
       ombrevax MODEL|FOLDER... --to FOLDER --ratio 0.5,0.1 [--format obj]
Reduces 3D models: fewer faces, the same look. Defaults are in [brackets].

What is left (several levels of detail: 0.5,0.1)
  --ratio R                 this share of the faces; 1 only converts
  --faces N                 this many faces
  --points N                this many points
  --max-error D             how far points may leave their faces' planes [any]

Where results go
  --to FOLDER               this folder; a FOLDER's sub-folders are made again
  --beside NAME             a folder of this name beside each model
  --format EXTENSION        this format [the model's own]
  --copy-textures           copies the textures there, too [only names them]
  -y                        overwrites RESULT [asks if it is another program's]

What is protected (protect: firmly; fix: unmoved; free, drop: not at all)
  --borders HOW             open edges: protect, fix or free [protect]
  --materials HOW           material edges: keep, protect, fix or free [keep]
  --textures HOW            textures, seams: keep, protect, fix or drop [keep]
  --colors HOW              vertex colors: keep, protect, fix or drop [keep]
  --normals HOW             hard edges: keep, protect, fix or drop [keep]
  --texture-tolerance 0..1  smaller differences make no seam [0]
  --color-tolerance 0..255  smaller differences make no edge of colors [30]
  --normal-tolerance 0..90  smaller angles make no hard edge [10]
  --freeze NAME,...         leaves these objects and materials as they are
  --only NAME,...           reduces nothing but these objects and materials
  --symmetry x|y|z          keeps each object's halves alike along this axis
  --symmetry-tolerance 0..1 how far the halves may differ [0]

Quality
  --lock-points             removes points, but moves none
  --allow-thin              does not avoid long, thin faces
  --allow-flips             does not avoid faces that turn over
  --auto-stop               allows no such face, even if more are left then
  --even                    reduces all objects alike [where it matters least]
  --progressive             small objects keep a larger share

Before the reduction
  --skip-hidden             leaves out what the file hides
  --merge-points D|no       joins points up to D apart; no: none [torn seams]
  --merge-flat              makes one face of each flat area

Others
  --help, -h                shows this text
  --version                 shows the program's version
  -us, -fr                  English or French texts [the system's language]

Reads:  %s
Writes: %s
)",
     LR"(Usage : ombrevax MODELE RESULTAT --ratio 0.1
        ombrevax MODELE|DOSSIER... --to DOSSIER --ratio 0.5,0.1 [--format obj]
Allège des modèles 3D et garde leur aspect. Valeurs par défaut : [crochets].

Ce qui reste (plusieurs niveaux de détail : 0.5,0.1)
  --ratio R                 cette part des faces ; 1 convertit seulement
  --faces N                 ce nombre de faces
  --points N                ce nombre de points
  --max-error D             écart permis des points aux plans des faces [libre]

Où vont les résultats
  --to DOSSIER              ce dossier, avec les sous-dossiers d'un DOSSIER
  --beside NOM              un dossier de ce nom à côté de chaque modèle
  --format EXTENSION        ce format [celui du modèle]
  --copy-textures           y copie aussi les textures [les cite seulement]
  -y                        écrase RESULTAT [demande s'il vient d'ailleurs]

Ce qui est protégé (protect : plus ; fix : immobile ; free, drop : pas du tout)
  --borders X               bords ouverts : protect, fix ou free [protect]
  --materials X             matériaux : keep, protect, fix ou free [keep]
  --textures X              textures : keep, protect, fix ou drop [keep]
  --colors X                couleurs : keep, protect, fix ou drop [keep]
  --normals X               arêtes vives : keep, protect, fix ou drop [keep]
  --texture-tolerance 0..1  un écart moindre ne fait pas de couture [0]
  --color-tolerance 0..255  un écart moindre ne fait pas de limite [30]
  --normal-tolerance 0..90  un angle moindre ne fait pas d'arête vive [10]
  --freeze NOM,...          laisse ces objets et matériaux tels quels
  --only NOM,...            ne réduit que ces objets et matériaux
  --symmetry x|y|z          garde égales les moitiés des objets selon cet axe
  --symmetry-tolerance 0..1 l'écart permis entre les moitiés [0]

Qualité
  --lock-points             supprime des points, mais n'en déplace aucun
  --allow-thin              n'évite pas les faces longues et fines
  --allow-flips             n'évite pas les faces qui se retournent
  --auto-stop               n'en permet aucune, même s'il reste plus de faces
  --even                    réduit tout également [où cela compte le moins]
  --progressive             les petits objets gardent une plus grande part

Avant la réduction
  --skip-hidden             omet ce que le fichier cache
  --merge-points D|no       réunit les points à D près ; no : aucun [coutures]
  --merge-flat              fait une seule face de chaque zone plane

Autres
  --help, -h                affiche ce texte
  --version                 affiche la version du programme
  -us, -fr                  textes anglais ou français [langue du système]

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
    {TEXT_NAMES_NO_FORMAT, L"%s names no format: add an extension such as .obj or, for a folder, write --to %s",
     L"%s n'indique aucun format : ajoutez une extension comme .obj ou, pour un dossier, écrivez --to %s"},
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
    {TEXT_IS_FOLDER, L"the last name is a folder; if the results are to go there, write --to %s",
     L"le dernier nom est un dossier ; si les résultats doivent y aller, écrivez --to %s"},
    {TEXT_TWO_FOLDERS, L"--to and --beside both say where the results go; give one of them",
     L"--to et --beside disent tous deux où vont les résultats ; n'en donnez qu'un"},
};

// Built during static initialisation, with the table as its source. The table is constexpr and
// therefore complete by then, whatever the order in which files are initialised. Code that asks
// for one of these texts from its own static initialiser, however, could run before this object
// exists. The unnamed namespace keeps other files from naming it, so whatever it contributes comes
// from its constructor and destructor. A new text needs an identifier and an entry above; this
// line stays as it is.
const CTextTable g_texts(kTexts);

}
