#include "platform/core/TextTable.h"

namespace {

constexpr TextEntry kTexts[] = {
    {1000, LR"(Usage: ombrevax MODEL RESULT --ratio 0.1
       ombrevax MODEL... --to FOLDER --ratio 0.5,0.1 [--format obj]
Makes 3D models lighter and keeps their look. What each option is without you: [ ].
 --ratio R  --faces N  --points N   what is left, or several levels: 0.5,0.1
 --max-error D         moves the surface by D at most; alone, goes as far as that
 --borders HOW         open edges: protect, fix or free [protect]
 --materials HOW       lines between materials: keep, protect, fix or free [keep]
 --textures, --colors, --normals HOW    of the corners: keep, protect, fix or drop [keep]
 --texture-tolerance 0..1 [0]  --color-tolerance 0..255 [30]  --normal-tolerance DEGREES [10]
                       smaller differences between corners are smoothed over
 --symmetry x|y|z      keeps both halves alike; --symmetry-tolerance 0..1 [0]
 --freeze NAME,...     leaves these objects and materials as they are; --only: all others
 --lock-points         what is left of the points stays where it was
 --allow-thin, --allow-flips    thin or overturned faces are no reason to keep others
 --auto-stop           stops where only such faces could come
 --even                shrinks small objects as early as large ones
 --skip-hidden         leaves out objects that the file hides
 --merge-points D      first merges points at most D apart; --merge-flat: flat areas to one face
Reads:  %s
Writes: %s
)"},
    {1001, L"there is no option %s; --help shows them all", L"l'option %s n'existe pas ; --help les montre toutes"},
    {1002, L"the option %s takes no value", L"l'option %s ne prend pas de valeur"},
    {1003, L"the option %s needs a value", L"l'option %s demande une valeur"},
    {1004, L"%s cannot be \"%s\"; see --help", L"%s ne peut pas être « %s » ; voir --help"},
    {1005, L"files of the kind \"%s\" cannot be written; --help shows which can",
     L"les fichiers du genre « %s » ne peuvent pas être écrits ; --help montre lesquels le peuvent"},
    {1006, L"name a model and its result, or a folder with --to; see --help",
     L"indiquez un modèle et son résultat, ou un dossier avec --to ; voir --help"},
    {1007, L"several models need a folder for their results: --to FOLDER",
     L"plusieurs modèles demandent un dossier pour leurs résultats : --to DOSSIER"},
    {1008, L"say what is to be left: --ratio 0.1, --faces 5000 or, to convert only, --ratio 1",
     L"dites ce qui doit rester : --ratio 0.1, --faces 5000 ou, pour convertir seulement, --ratio 1"},
    {1009, L"there is no face, curve or patch in the file", L"le fichier ne contient ni face, ni courbe, ni patch"},
};

const CTextTable g_texts(kTexts);

}
