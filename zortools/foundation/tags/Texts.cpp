#include "platform/core/TextTable.h"

// What the tag picker shows.

namespace {

constexpr TextEntry kTexts[] = {
    {5293, L"%s file", L"fichier %s"},
    {5294, L"Conditionals tags", L"Balises conditionnelles"},
    {5295, L"End of empty tag evaluation test", L"Fin du test de balise vide"},
    {5296, L"Begin of empty tag evaluation test", L"Début du test de balise vide"},
    {5297, L"Add all tags", L"Ajouter toutes les balises"},
    {5298, L"Add all tags that can be re-imported", L"Ajouter toutes les balises réimportables"},
    {5299, L"Date and time (format: 01/09/2003 10:00)", L"Date et heure (format : 01/09/2003 10:00)"},
    {5300, L"Date (format: 01/09/2003)", L"Date (format : 01/09/2003)"},
    {5301, L"Time (format: 10:00)", L"Heure (format : 10:00)"},
    {5302, L"Date (format: Monday 2 September 2003)", L"Date (format : lundi 2 septembre 2003)"},
    {5303, L"Date and time (format: Monday 2 September 2003 10:00)",
     L"Date et heure (format : lundi 2 septembre 2003 10:00)"},
    {5304, L"No criteria", L"Aucun critère"},
    {5306, L"Creation date", L"Date de création"},
    {5307, L"Extension", L"Extension"},
    {5308, L"(.jpg)"},
    {5309, L"Full path", L"Chemin complet"},
    {5310, L"(/tmp/example.jpg)", L"(/tmp/exemple.jpg)"},
    {5311, L"Kind of file", L"Type de fichier"},
    {5312, L"(jpg file)", L"(fichier jpg)"},
    {5313, L"Last modified date", L"Date de modification"},
    {5314, L"File name", L"Nom du fichier"},
    {5315, L"(example.jpg)", L"(exemple.jpg)"},
    {5316, L"Path", L"Chemin"},
    {5317, L"(/tmp/)"},
    {5318, L"Path root", L"Racine du chemin"},
    {5319, L"(/)"},
    {5320, L"File name without extension", L"Nom du fichier sans extension"},
    {5321, L"(example)", L"(exemple)"},
    {5322, L"File size", L"Taille du fichier"},
    {5323, L"File directory name", L"Nom du dossier du fichier"},
    {5324, L"(tmp)"},
};

const CTextTable table(kTexts);

}
