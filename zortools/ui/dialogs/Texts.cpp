/*
 * Holds the English and French wording of the ready-made dialogs, one row for each id of
 * `DialogText`, and hands the rows to a `CTextTable` when the program starts.
 */
#include "zortools/ui/dialogs/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// A row is the id, the English text and the French one, in the ascending order of the enum.
// Placeholders such as `%s`, `%M` and `%S` must stay the same in both languages. `kAllKindsText`
// ends with an open parenthesis, which its user has to close. `kAdjustLaterText` quotes the first
// words of `kAlwaysNoText` and `kAlwaysYesText`, so these change together.
constexpr TextEntry kTexts[] = {
    {kAllFilesText, L"All files (*.*)", L"Tous les fichiers (*.*)"},
    {kAllKindsText, L"All kind of files (", L"Tous les types de fichiers ("},
    {kInvalidParametersText, L"Some parameters are invalid.\nPlease, correct invalid values.",
     L"Certains paramètres ne sont pas valides.\nVeuillez corriger ces valeurs."},
    {kAlwaysNoText, L"Always answer No", L"Toujours répondre Non"},
    {kAlwaysChoiceText, L"Always answer with the selected choice", L"Toujours donner la réponse choisie"},
    {kAlwaysYesText, L"Always answer Yes", L"Toujours répondre Oui"},
    {kElapsedText, L"%M mn : %S s elapsed", L"%M mn : %S s écoulées"},

    {kAddChoiceText, L"&Add To List", L"&Ajouter à la liste"},
    {kCopyText, L"&Copy", L"&Copier"},
    {kCutText, L"Cu&t", L"Co&uper"},
    {kDeleteChoiceText, L"&Delete From List", L"&Supprimer de la liste"},
    {kPasteText, L"&Paste", L"C&oller"},
    {kRemoveDefaultText, L"&Remove Default Choice", L"&Retirer le choix par défaut"},
    {kSetDefaultText, L"&Set As Default Choice", L"&Définir comme choix par défaut"},

    {kCommonExtensionsText, L"Display only common file extensions", L"N'afficher que les extensions courantes"},
    {kFormatFilesText, L"%s files", L"Fichiers %s"},
    {kLogTitleText, L"Log information", L"Journal"},
    {kDoNotShowText, L"Do not display this dialog again", L"Ne plus afficher cette fenêtre"},
    {kAdjustLaterText, L"The preferences allow you to adjust this setting later if you choose 'Always answer...'",
     L"Si vous choisissez « Toujours répondre... », les préférences vous permettront de revenir sur ce réglage."},
    {kDialogOkText, L"OK", L"OK"},
    {kDialogCancelText, L"Cancel", L"Annuler"},
    {kPrintingTitleText, L"Printing", L"Impression"},
    {kPrintingText, L"Printing...", L"Impression en cours..."},
    {kSearchingText, L"Searching files...", L"Recherche des fichiers..."},
    {kSelectFilesText, L"Select files", L"Choix des fichiers"},
    {kSeveralFilesText,
     L"Several files have been found. Select the files on which you would like to apply depth of field effects:",
     L"Plusieurs fichiers ont été trouvés. Choisissez ceux auxquels appliquer les effets de profondeur de champ :"},
    {kSelectAllText, L"&Select all", L"&Tout sélectionner"},
    {kUnselectAllText, L"&Unselect All", L"Tout &désélectionner"},
    {kSelectOkText, L"&Ok", L"&Ok"},
};

// No other file can name this object; what it does, it does in its constructor, during static
// initialisation. Static objects of other files can't count on it being built before them.
const CTextTable g_texts(kTexts);

}
