/*
 * Pairs text ids with their English and French wordings and hands the list to a text table while
 * static objects are initialised. Tags.cpp stores two of these ids in the conditional tags and
 * turns them into text only when a name is asked for.
 */
#include "zortools/foundation/tags/Texts.h"

#include "platform/core/TextTable.h"

// What the tag picker shows.

namespace {

// The English wording comes first, then the French; an entry with a single wording, such as an
// example path, has no separate French one. Both wordings of a pattern need the same placeholder,
// though its place may differ: "jpg" makes "jpg file" in one and "fichier jpg" in the other.
constexpr TextEntry kTexts[] = {
    {TEXT_TAG_KIND_OF_FILE, L"%s file", L"fichier %s"},
    {TEXT_TAG_CONDITIONALS, L"Conditionals tags", L"Balises conditionnelles"},
    {TEXT_TAG_END_OF_TEST, L"End of empty tag evaluation test", L"Fin du test de balise vide"},
    {TEXT_TAG_BEGIN_OF_TEST, L"Begin of empty tag evaluation test", L"Début du test de balise vide"},
    {TEXT_TAG_ALL, L"Add all tags", L"Ajouter toutes les balises"},
    {TEXT_TAG_ALL_WRITABLE, L"Add all tags that can be re-imported", L"Ajouter toutes les balises réimportables"},
    {TEXT_TAG_DATE_TIME_FORMAT, L"Date and time (format: 01/09/2003 10:00)",
     L"Date et heure (format : 01/09/2003 10:00)"},
    {TEXT_TAG_DATE_FORMAT, L"Date (format: 01/09/2003)", L"Date (format : 01/09/2003)"},
    {TEXT_TAG_TIME_FORMAT, L"Time (format: 10:00)", L"Heure (format : 10:00)"},
    {TEXT_TAG_LONG_DATE_FORMAT, L"Date (format: Monday 2 September 2003)", L"Date (format : lundi 2 septembre 2003)"},
    {TEXT_TAG_LONG_DATE_TIME_FORMAT, L"Date and time (format: Monday 2 September 2003 10:00)",
     L"Date et heure (format : lundi 2 septembre 2003 10:00)"},
    {TEXT_TAG_NO_CRITERIA, L"No criteria", L"Aucun critère"},
    {TEXT_TAG_CREATION_DATE, L"Creation date", L"Date de création"},
    {TEXT_TAG_EXTENSION, L"Extension", L"Extension"},
    {TEXT_TAG_EXTENSION_EXAMPLE, L"(.jpg)"},
    {TEXT_TAG_FULL_PATH, L"Full path", L"Chemin complet"},
    {TEXT_TAG_FULL_PATH_EXAMPLE, L"(/tmp/example.jpg)", L"(/tmp/exemple.jpg)"},
    {TEXT_TAG_KIND, L"Kind of file", L"Type de fichier"},
    {TEXT_TAG_KIND_EXAMPLE, L"(jpg file)", L"(fichier jpg)"},
    {TEXT_TAG_MODIFIED_DATE, L"Last modified date", L"Date de modification"},
    {TEXT_TAG_FILE_NAME, L"File name", L"Nom du fichier"},
    {TEXT_TAG_FILE_NAME_EXAMPLE, L"(example.jpg)", L"(exemple.jpg)"},
    {TEXT_TAG_PATH, L"Path", L"Chemin"},
    {TEXT_TAG_PATH_EXAMPLE, L"(/tmp/)"},
    {TEXT_TAG_ROOT, L"Path root", L"Racine du chemin"},
    {TEXT_TAG_ROOT_EXAMPLE, L"(/)"},
    {TEXT_TAG_PLAIN_NAME, L"File name without extension", L"Nom du fichier sans extension"},
    {TEXT_TAG_PLAIN_NAME_EXAMPLE, L"(example)", L"(exemple)"},
    {TEXT_TAG_SIZE, L"File size", L"Taille du fichier"},
    {TEXT_TAG_DIRECTORY, L"File directory name", L"Nom du dossier du fichier"},
    {TEXT_TAG_DIRECTORY_EXAMPLE, L"(tmp)"},
};

// The entries are constants, ready before this constructor runs. The order among static objects of
// different source files is not fixed, so their constructors can't count on this table.
const CTextTable table(kTexts);

}
