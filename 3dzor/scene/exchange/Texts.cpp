/*
 * Holds the English and French wording of messages about reading and writing 3DS Max and Maya
 * files, from a missing converter to a folder that is not private. The wording sits in one
 * constant array, keyed by text id, from which a table object is built at file scope.
 */
#include "3dzor/scene/exchange/Texts.h"
#include "platform/core/TextTable.h"

namespace {

// An entry is an id, the English text and the French one, in that order. Both texts need the same
// placeholders, since the caller's arguments do not depend on the language:
// TEXT_CONVERTER_NOT_STARTED has one %s in each. Neighbouring literals are joined without a gap,
// so a piece that ends within a sentence keeps its trailing space, as in "files " before "to be
// read". Accented letters stand here as they are, so the compiler has to read the file in the
// encoding it is saved in.
constexpr TextEntry kTexts[] = {
    {TEXT_CANNOT_FIND_FILE, L"Cannot find %s file.", L"Le fichier %s est introuvable."},
    {TEXT_MAX_MUST_RUN,
     L"3DS Max must be launched and Kalmivor plugin for Max (Utility plugin) must be activated to enable 3DS Max files "
     L"to be read.<b>Otherwise, Kalmivor can't read 3DS Max file.</b><br><br>Please read Kalmivor help file to get "
     L"more information.",
     L"Pour lire les fichiers 3DS Max, 3DS Max doit être lancé et le module Kalmivor pour Max (utilitaire) doit être "
     L"activé.<b>Sinon, Kalmivor ne peut pas lire les fichiers 3DS Max.</b><br><br>Consultez l'aide de Kalmivor pour "
     L"en savoir plus."},
    {TEXT_CANNOT_RUN_FILE, L"%s file is invalid and cannot be run.",
     L"Le fichier %s n'est pas valide et ne peut pas être exécuté."},
    {TEXT_MAYA_NEEDS_FILE,
     L"<br><b>This file is needed to read or write Maya scene</b><br><br>Please <b>reinstall the Maya file support</b> "
     L"using the setup application or use the <b>3d viewer</b> preferences to modify Maya path.",
     L"<br><b>Ce fichier est nécessaire pour lire ou écrire une scène Maya</b><br><br>Veuillez <b>réinstaller la prise "
     L"en charge des fichiers Maya</b> avec le programme d'installation, ou modifier le chemin de Maya dans les "
     L"préférences de la <b>visionneuse 3D</b>."},
    {TEXT_SELECT_MAYA_CONVERTER,
     L"<b>Select Maya2Brindlex[_Maya Version][_x64].exe</b> plugin file in order to display Maya files.<br><br>This "
     L"plugin should has been setup in the folder which contains Maya.exe file when you installed the application.",
     L"<b>Sélectionnez le module Maya2Brindlex[_Version Maya][_x64].exe</b> pour afficher les fichiers Maya.<br><br>Ce "
     L"module a dû être placé dans le dossier de Maya.exe lors de l'installation de l'application."},
    {TEXT_MAYA_CONVERTER, L"Select the plugin Maya2Brindlex[_Maya Version][_x64].exe",
     L"Sélectionnez le module Maya2Brindlex[_Version Maya][_x64].exe"},
    {TEXT_RUN_MAX_PLUGIN, L"Run Kalmivor plugin for 3DS Max", L"Lancez le module Kalmivor pour 3DS Max"},
    {TEXT_MAYA_SUPPORT, L"Kalmivor for Maya", L"Kalmivor pour Maya"},
    {TEXT_CONVERTER_NOT_STARTED, L"The Maya converter %s cannot be started.",
     L"Le convertisseur Maya %s ne peut pas être lancé."},
    {TEXT_CONVERTER_STOPPED, L"The program that converts this file stopped before it was done.",
     L"Le programme qui convertit ce fichier s'est arrêté avant d'avoir terminé."},
    {TEXT_NEEDS_RUNNING_MAX,
     L"3ds Max files can only be read and written by a running 3ds Max with the Kalmivor plugin.",
     L"Les fichiers 3ds Max ne peuvent être lus et écrits que par 3ds Max, lancé avec le module Kalmivor."},
    {TEXT_NEEDS_PRIVATE_FOLDER,
     L"Maya files are converted through the folder %s, which has to exist, take new files and be open to you alone. "
     L"TMPDIR, or XDG_RUNTIME_DIR where it is set, can name another place for it.",
     L"Les fichiers Maya sont convertis à travers le dossier %s, qui doit exister, accepter de nouveaux fichiers et "
     L"n'être ouvert qu'à vous. TMPDIR, ou XDG_RUNTIME_DIR s'il est défini, peut indiquer une autre place."},
    {TEXT_PLACEMENTS, L"pivots and transformations", L"pivots et transformations"},
};
// The array is constexpr and thus ready before this constructor runs during static initialization.
// A new text needs only a new entry above, as the constructor takes the array as a whole.
const CTextTable kTable(kTexts);

}
