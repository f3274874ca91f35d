#include "zortools/foundation/text/Texts.h"
#include "platform/core/TextTable.h"

// The numbered texts of this library. Fields are separated by "|"; "<b>" and the like are the markup of help texts.

namespace {

constexpr TextEntry kTexts[] = {
    {TEXT_OTHER_RELEASE,
     L"Plug-ins contained in file %s\nuse libraries release %s.\n\nThey cannot be used with this release of the "
     L"software\nwhich uses libraries release %s.",
     L"Les modules du fichier %s\nutilisent la version %s des bibliothèques.\n\nIls ne peuvent pas être utilisés "
     L"avec "
     L"cette version du logiciel\nqui utilise la version %s des bibliothèques."},
    {TEXT_INTO_DIRECTORY, L"Files are created in <b>%s</b> directory.",
     L"Les fichiers sont créés dans le dossier <b>%s</b>."},
    {TEXT_INTO_SOURCE_DIRECTORIES, L"Files are created in the source files directories .",
     L"Les fichiers sont créés dans les dossiers des fichiers source."},
    {TEXT_INTO_DIRECTORY_TREE, L"Files are created in <b>%s</b> directory and its sub directories.",
     L"Les fichiers sont créés dans le dossier <b>%s</b> et ses sous-dossiers."},
    {TEXT_INTO_SUBDIRECTORY, L"Files are created in <b>%s</b> directory located in <b>%s</b>.",
     L"Les fichiers sont créés dans le dossier <b>%s</b> situé dans <b>%s</b>."},
    {TEXT_INTO_SUBDIRECTORY_TREE,
     L"Files are created in <b>%s</b> directory located in <b>%s</b> and in its sub directories.",
     L"Les fichiers sont créés dans le dossier <b>%s</b> situé dans <b>%s</b> et dans ses sous-dossiers."},
    {TEXT_INTO_EACH_SUBDIRECTORY, L"Files are created in <b>%s</b> directories located in the source file directories.",
     L"Les fichiers sont créés dans des dossiers <b>%s</b> situés dans les dossiers des fichiers source."},
    {TEXT_ENTER_PATH,
     L"Enter an absolute (/tmp/) or relative (./Results/) path.\n\nIf the path is relative, files will be created in a "
     L"directory\nwhich location depends on the source path directory.",
     L"Entrez un chemin absolu (/tmp/) ou relatif (./Resultats/).\n\nSi le chemin est relatif, les fichiers seront "
     L"créés "
     L"dans un dossier\ndont la place dépend du dossier source."},
    {TEXT_ENTER_RELATIVE_PATH,
     L"Enter a valid relative path (./Results/).\n\nFiles will be created in a sub directory of the source files "
     L"directory.",
     L"Entrez un chemin relatif valide (./Resultats/).\n\nLes fichiers seront créés dans un sous-dossier du dossier "
     L"des "
     L"fichiers source."},
    {TEXT_TREE_IS_RECREATED, L"Source directories tree is recreated in this directory.",
     L"L'arborescence des dossiers source y est recréée."},
    {TEXT_RESULTS_DIRECTORY, L"./Results", L"./Resultats"},
    {TEXT_BYTES, L"Bytes", L"Octets"},
    {TEXT_CANNOT_OPEN_FILE, L"Can't open the file %s.\nFile might be already opened in another process?",
     L"Impossible d'ouvrir le fichier %s.\nIl est peut-être déjà ouvert par un autre programme ?"},
    {TEXT_NO_SUCH_DIRECTORY, L"Selected directory does not exist.", L"Le dossier choisi n'existe pas."},
    {TEXT_COLON, L": ", L" : "},
    {TEXT_NAME_IS_EMPTY, L"You must enter a file or a directory name.",
     L"Vous devez entrer un nom de fichier ou de dossier."},
    {TEXT_NAME_HAS_SLASH, L"The name cannot contain the following characters: /",
     L"Le nom ne peut pas contenir les caractères suivants : /"},
    {TEXT_FILE_LOADED, L"File successfully loaded", L"Fichier chargé"},
    {TEXT_FILE_SAVED, L"File successfully saved", L"Fichier enregistré"},
    {TEXT_GIGABYTES, L"%.2f Gb", L"%.2f Go"},
    {TEXT_KILOBYTES_EXACT, L"%.2f Kb", L"%.2f Ko"},
    {TEXT_MEGABYTES, L"%.2f Mb", L"%.2f Mo"},
    {TEXT_NO, L"No", L"Non"},
    {TEXT_FILE_EXISTS, L"File %s already exists.\nDo you want to replace it?",
     L"Le fichier %s existe déjà.\nVoulez-vous le remplacer ?"},
    {TEXT_RGBA, L"RGBA: %d %d %d %d", L"RVBA : %d %d %d %d"},
    {TEXT_RGB, L"RGB: %d %d %d", L"RVB : %d %d %d"},
    {TEXT_NO_HOT_KEY, L"No hot key defined", L"Aucun raccourci clavier"},
    {TEXT_FALSE, L"False", L"Faux"},
    {TEXT_TRUE, L"True", L"Vrai"},
    {TEXT_CENTIMETERS, L"Centimeters|cm", L"Centimètres|cm"},
    {TEXT_FEET, L"Foot|ft", L"Pieds|ft"},
    {TEXT_INCHES, L"Inches|in", L"Pouces|in"},
    {TEXT_KILOMETERS, L"Kilometer|km", L"Kilomètres|km"},
    {TEXT_METERS, L"Meter|m", L"Mètres|m"},
    {TEXT_MICROMETERS, L"Micrometer|µm", L"Micromètres|µm"},
    {TEXT_MILES, L"Mile|mi", L"Miles|mi"},
    {TEXT_MILLIMETERS, L"Millimeters|mm", L"Millimètres|mm"},
    {TEXT_PIXELS, L"Pixels|px", L"Pixels|px"},
    {TEXT_NO_UNIT, L"Undefined|none", L"Indéfini|aucune"},
    {TEXT_YARDS, L"Yard|yd", L"Yards|yd"},
    {TEXT_ACCESS_REFUSED, L"Unauthorized access", L"Accès refusé"},
    {TEXT_BAD_FORMAT, L"Bad file format", L"Mauvais format de fichier"},
    {TEXT_WRONG_OPTIONS, L"Can't save in this format with these options",
     L"Impossible d'enregistrer dans ce format avec ces options"},
    {TEXT_DISK_FULL, L"Disk full", L"Disque plein"},
    {TEXT_FILE_ACCESS_FAILED, L"File access failed %s", L"Échec de l'accès au fichier %s"},
    {TEXT_NO_INFORMATION, L"There is no information in the file. The operation is canceled.",
     L"Le fichier ne contient aucune information. L'opération est annulée."},
    {TEXT_NO_MEMORY, L"Not enough memory", L"Mémoire insuffisante"},
    {TEXT_NOTHING_TO_SAVE, L"There is nothing to save.\nFile saving is canceled.",
     L"Il n'y a rien à enregistrer.\nL'enregistrement est annulé."},
    {TEXT_UNKNOWN_ERROR, L"An unknown error occurs during file access",
     L"Une erreur inconnue est survenue pendant l'accès au fichier"},
    {TEXT_UNKNOWN_TYPE, L"Unknown file type", L"Type de fichier inconnu"},
    {TEXT_CANCELED, L"Operation canceled", L"Opération annulée"},
    {TEXT_YES, L"Yes", L"Oui"},
    {TEXT_SAVE_FAILED, L"Cannot save the file %s.", L"Impossible d'enregistrer le fichier %s."},
    {TEXT_OPEN_FAILED, L"Cannot open the file %s.", L"Impossible d'ouvrir le fichier %s."},
    {TEXT_UNEXPECTED_FORMAT, L"The file %s has an unexpected format.", L"Le fichier %s a un format inattendu."},
    {TEXT_FILE_NOT_FOUND, L"The file %s was not found.", L"Le fichier %s est introuvable."},
    {TEXT_DISK_IS_FULL, L"The disk is full: the file %s was not saved.",
     L"Le disque est plein : le fichier %s n'a pas été enregistré."},
    {TEXT_MAY_NOT_READ, L"The file %s may not be read.", L"La lecture du fichier %s n'est pas autorisée."},
    {TEXT_MAY_NOT_WRITE, L"The file %s may not be written.", L"L'écriture du fichier %s n'est pas autorisée."},
    {TEXT_CHANGED_MEANWHILE,
     L"Another program has changed %s since it was opened here. Replace the file and lose those changes?",
     L"Un autre programme a modifié %s depuis son ouverture ici. Remplacer le fichier et perdre ces modifications ?"},
    {TEXT_FILE_HAS_CHANGED, L"Another program has changed the file since it was read",
     L"Un autre programme a modifié le fichier depuis sa lecture"},
};

const CTextTable table(kTexts);

}
