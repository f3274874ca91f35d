/*
 * Holds the wording for handling files and folders, from menu commands and questions to error
 * messages, in English and French. Each entry ties an identifier to its English text and then its
 * French one, and the whole array goes into one table object. There is no logic here: a change of
 * wording is a change of the array alone.
 */
#include "zortools/shell/files/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// Both wordings of an entry must keep the same placeholders in the same order, since the caller
// passes one list of arguments for either: TEXT_DELETE_QUESTION takes a number and then a string
// in both. In the commands, "&" stands before the access key, which may differ by language, as in
// "Cu&t" and "Co&uper", and "|" parts the label from its help sentence.
constexpr TextEntry kTexts[] = {
    {TEXT_DELETE_QUESTION, L"Do you want to delete the following %d item(s) ?\n\n%s",
     L"Voulez-vous supprimer ces %d élément(s) ?\n\n%s"},
    {TEXT_SELECT_SUBFOLDERS, L"Select Direct Sub-folders\t(Ctrl and/or Shift)+Click",
     L"Sélectionner les sous-dossiers directs\t(Ctrl et/ou Maj)+Clic"},
    {TEXT_EXPAND_ALL, L"Expand All", L"Tout déplier"},
    {TEXT_NEW_FOLDER, L"New Folder", L"Nouveau dossier"},
    {TEXT_SELECT_ALL_SUBFOLDERS, L"Select All Sub-folders\t(Ctrl and/or Shift)+Click",
     L"Sélectionner tous les sous-dossiers\t(Ctrl et/ou Maj)+Clic"},
    {TEXT_CANNOT_CREATE, L"Can't create %s folder.", L"Impossible de créer le dossier %s."},
    {TEXT_MANY_SUBFOLDERS, L"The selected directory includes many subdirectories.\nDo you want to continue?",
     L"Le dossier choisi contient beaucoup de sous-dossiers.\nVoulez-vous continuer ?"},
    {TEXT_LOADING, L"Loading...", L"Chargement..."},
    {TEXT_COMPUTER, L"Computer", L"Ordinateur"},
    {TEXT_FILE_SYSTEM, L"File System", L"Système de fichiers"},
    {TEXT_COPYING, L"Copying", L"Copie"},
    {TEXT_DELETE_FOR_GOOD,
     L"The following %d item(s) can't be moved to the trash.\nDo you want to delete them for good?\n\n%s",
     L"Ces %d élément(s) ne peuvent pas être mis à la corbeille.\nVoulez-vous les supprimer définitivement ?\n\n%s"},
    {TEXT_INTO_ITSELF, L"%s can't be put inside itself, nor replace a folder that it lies in.",
     L"%s ne peut ni être placé en lui-même, ni remplacer un dossier qui le contient."},
    {TEXT_BAD_NAME, L"A name can't contain \"/\", nor be \".\" or \"..\".",
     L"Un nom ne peut ni contenir « / », ni être « . » ou « .. »."},
    {TEXT_OPEN, L"&Open", L"&Ouvrir"},
    {TEXT_OPEN_WITH, L"Open &With", L"Ouvrir &avec"},
    {TEXT_OPEN_HELP, L"Opens it with %s", L"L'ouvre avec %s"},
    {TEXT_CUT, L"Cu&t|Puts it on the clipboard, to be moved",
     L"Co&uper|Le met dans le presse-papiers, pour le déplacer"},
    {TEXT_COPY, L"&Copy|Puts it on the clipboard, to be copied",
     L"&Copier|Le met dans le presse-papiers, pour le copier"},
    {TEXT_PASTE, L"&Paste|Brings the clipboard's files here", L"Co&ller|Apporte ici les fichiers du presse-papiers"},
    {TEXT_DELETE, L"&Delete|Moves it to the trash", L"&Supprimer|Le met à la corbeille"},
    {TEXT_RENAME, L"&Rename|Changes its name", L"&Renommer|Change son nom"},
    {TEXT_PROPERTIES, L"Propert&ies|Shows its type, size and date",
     L"&Propriétés|Affiche son type, sa taille et sa date"},
    {TEXT_BROWSE, L"Browse", L"Parcourir"},
    {TEXT_FOLDERS, L"Folders", L"Dossiers"},
    {TEXT_RELATIVE_HINT, L"You can also enter a relative path (ie. : ../images, ./samples...)",
     L"Vous pouvez aussi saisir un chemin relatif (ex. : ../images, ./exemples...)"},
    {TEXT_PATH, L"&Path:", L"&Chemin :"},
    {TEXT_WITH_SUBFOLDERS, L"&Include subdirectories", L"&Inclure les sous-dossiers"},
    {TEXT_NEW_BUTTON, L"&New...", L"&Nouveau..."},
    {TEXT_CHANGED_MEANWHILE, L"%s changed while it was being moved. What changed stays where it is.",
     L"%s a changé pendant son déplacement. Ce qui a changé reste en place."},
};
// Nothing refers to this object by name, and the unnamed namespace hides it from other sources, so
// its effect lies in its construction. The array is constexpr and thus ready before any
// constructor runs.
const CTextTable g_texts(kTexts);

}
