#include "platform/core/TextTable.h"

// The numbered texts of this library. Fields are separated by "|"; "<b>" and the like are the markup of help texts.

namespace {

constexpr TextEntry kTexts[] = {
    {5148,
     L"Plug-ins contained in file %s\nuse libraries release %s.\n\nThey cannot be used with this release of the "
     L"software\nwhich uses libraries release %s.",
     L"Les modules du fichier %s\nutilisent la version %s des bibliothèques.\n\nIls ne peuvent pas être utilisés "
     L"avec "
     L"cette version du logiciel\nqui utilise la version %s des bibliothèques."},
    {5150, L"Files are created in <b>%s</b> directory.", L"Les fichiers sont créés dans le dossier <b>%s</b>."},
    {5151, L"Files are created in the source files directories .",
     L"Les fichiers sont créés dans les dossiers des fichiers source."},
    {5152, L"Files are created in <b>%s</b> directory and its sub directories.",
     L"Les fichiers sont créés dans le dossier <b>%s</b> et ses sous-dossiers."},
    {5153, L"Files are created in <b>%s</b> directory located in <b>%s</b>.",
     L"Les fichiers sont créés dans le dossier <b>%s</b> situé dans <b>%s</b>."},
    {5154, L"Files are created in <b>%s</b> directory located in <b>%s</b> and in its sub directories.",
     L"Les fichiers sont créés dans le dossier <b>%s</b> situé dans <b>%s</b> et dans ses sous-dossiers."},
    {5155, L"Files are created in <b>%s</b> directories located in the source file directories.",
     L"Les fichiers sont créés dans des dossiers <b>%s</b> situés dans les dossiers des fichiers source."},
    {5157,
     L"Enter an absolute (/tmp/) or relative (./Results/) path.\n\nIf the path is relative, files will be created in a "
     L"directory\nwhich location depends on the source path directory.",
     L"Entrez un chemin absolu (/tmp/) ou relatif (./Resultats/).\n\nSi le chemin est relatif, les fichiers seront "
     L"créés "
     L"dans un dossier\ndont la place dépend du dossier source."},
    {5158,
     L"Enter a valid relative path (./Results/).\n\nFiles will be created in a sub directory of the source files "
     L"directory.",
     L"Entrez un chemin relatif valide (./Resultats/).\n\nLes fichiers seront créés dans un sous-dossier du dossier "
     L"des "
     L"fichiers source."},
    {5160, L"Source directories tree is recreated in this directory.",
     L"L'arborescence des dossiers source y est recréée."},
    {5161, L"./Results", L"./Resultats"},
    {5168, L"Bytes", L"Octets"},
    {5171, L"Can't open the file %s.\nFile might be already opened in another process?",
     L"Impossible d'ouvrir le fichier %s.\nIl est peut-être déjà ouvert par un autre programme ?"},
    {5199, L"Selected directory does not exist.", L"Le dossier choisi n'existe pas."},
    {5201, L": ", L" : "},
    {5210, L"You must enter a file or a directory name.", L"Vous devez entrer un nom de fichier ou de dossier."},
    {5211, L"The name cannot contain the following characters: /",
     L"Le nom ne peut pas contenir les caractères suivants : /"},
    {5214, L"File successfully loaded", L"Fichier chargé"},
    {5215, L"File successfully saved", L"Fichier enregistré"},
    {5217, L"%.2f Gb", L"%.2f Go"},
    {5223, L"%.2f Kb", L"%.2f Ko"},
    {5250, L"%.2f Mb", L"%.2f Mo"},
    {5270, L"No", L"Non"},
    {5279, L"File %s already exists.\nDo you want to replace it?",
     L"Le fichier %s existe déjà.\nVoulez-vous le remplacer ?"},
    {5282, L"RGBA: %d %d %d %d", L"RVBA : %d %d %d %d"},
    {5283, L"RGB: %d %d %d", L"RVB : %d %d %d"},
    {5290, L"No hot key defined", L"Aucun raccourci clavier"},
    {5305, L"False", L"Faux"},
    {5325, L"True", L"Vrai"},
    {5328, L"Centimeters|cm", L"Centimètres|cm"},
    {5331, L"Foot|ft", L"Pieds|ft"},
    {5332, L"Inches|in", L"Pouces|in"},
    {5333, L"Kilometer|km", L"Kilomètres|km"},
    {5334, L"Meter|m", L"Mètres|m"},
    {5335, L"Micrometer|µm", L"Micromètres|µm"},
    {5336, L"Mile|mi", L"Miles|mi"},
    {5337, L"Millimeters|mm", L"Millimètres|mm"},
    {5338, L"Pixels|px", L"Pixels|px"},
    {5339, L"Undefined|none", L"Indéfini|aucune"},
    {5340, L"Yard|yd", L"Yards|yd"},
    {5347, L"Unauthorized access", L"Accès refusé"},
    {5348, L"Bad file format", L"Mauvais format de fichier"},
    {5349, L"Can't save in this format with these options",
     L"Impossible d'enregistrer dans ce format avec ces options"},
    {5350, L"Disk full", L"Disque plein"},
    {5351, L"File access failed %s", L"Échec de l'accès au fichier %s"},
    {5352, L"There is no information in the file. The operation is canceled.",
     L"Le fichier ne contient aucune information. L'opération est annulée."},
    {5353, L"No enough memory", L"Mémoire insuffisante"},
    {5354, L"There is nothing to save.\nFile saving is canceled.",
     L"Il n'y a rien à enregistrer.\nL'enregistrement est annulé."},
    {5355, L"An unknown error occurs during file access",
     L"Une erreur inconnue est survenue pendant l'accès au fichier"},
    {5356, L"Unknown file type", L"Type de fichier inconnu"},
    {5358, L"Operation canceled", L"Opération annulée"},
    {5359, L"Yes", L"Oui"},
    {0xF100, L"Cannot save the file %s.", L"Impossible d'enregistrer le fichier %s."},
    {0xF101, L"Cannot open the file %s.", L"Impossible d'ouvrir le fichier %s."},
    {0xF120, L"The file %s has an unexpected format.", L"Le fichier %s a un format inattendu."},
    {0xF121, L"The file %s was not found.", L"Le fichier %s est introuvable."},
    {0xF122, L"The disk is full: the file %s was not saved.",
     L"Le disque est plein : le fichier %s n'a pas été enregistré."},
    {0xF123, L"The file %s may not be read.", L"La lecture du fichier %s n'est pas autorisée."},
    {0xF124, L"The file %s may not be written.", L"L'écriture du fichier %s n'est pas autorisée."},
};

const CTextTable table(kTexts);

}
