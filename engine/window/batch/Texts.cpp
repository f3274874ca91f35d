/*
 * Holds the wording of the batch wizard, its run and its log, in English and in French. The
 * windows name a text by its number and get it in the language in use, so wording can change here
 * without touching them. Numbers and names reach a text through its placeholders, which the
 * callers fill. One table object, built from the rows during static initialisation, makes them
 * available.
 */
#include "engine/window/batch/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// A row is a number, the English text and the French one. Both languages need the same
// placeholders in the same order, because the arguments are passed once for either: with 4,
// TEXT_ALL_DONE gives "Done. Results saved: 4." or "Terminé. Résultats enregistrés : 4." An "&"
// stands before the letter that serves as the keyboard shortcut. The offsets kTip and kItems hang
// a tip or a list of choices on a label's number; the bars part the choices, whose order must
// agree between the languages, since code can know a choice by its index alone.
constexpr TextEntry kTexts[] = {
    {TEXT_BATCH_TITLE, L"Batch optimization", L"Optimisation par lots"},
    {TEXT_SOURCES_TITLE, L"1. Which models?", L"1. Quels modèles ?"},
    {TEXT_SOURCES_HINT, L"Choose some files, or a folder to take the models in it; its sub-folders are passed over.",
     L"Choisissez des fichiers, ou un dossier pour prendre ses modèles, sans ceux de ses sous-dossiers."},
    {TEXT_CURRENT_SELECTION, L"Current &selection", L"&Sélection actuelle"},
    {TEXT_SELECT, L"Select...", L"Sélectionner..."},
    {TEXT_SELECTED_DIRECTORY, L"S&elected directory", L"D&ossier choisi"},
    {TEXT_MODELS_FOUND, L"Models: %d", L"Modèles : %d"},
    {TEXT_LEVELS_TITLE, L"2. How light?", L"2. Quelle légèreté ?"},
    {TEXT_LEVELS_HINT, L"Each level gives one result for each model.", L"Chaque niveau donne un résultat par modèle."},
    {TEXT_LEVELS, L"&Keep:", L"&Garder :"},
    {TEXT_LEVELS + kTip, L"One level or several, with blanks between them: 50 25 10",
     L"Un niveau ou plusieurs, séparés par des espaces : 50 25 10"},
    {TEXT_LEVELS + kItems, L"% of the faces|faces|points", L"% des faces|faces|points"},
    {TEXT_LEVEL_UNIT, L"Unit of the levels", L"Unité des niveaux"},
    {TEXT_LEVELS_TAKEN, L"Levels: %d  (%s)", L"Niveaux : %d  (%s)"},
    {TEXT_RESULTS_TITLE, L"3. Where to?", L"3. Vers où ?"},
    {TEXT_RESULTS_HINT, L"You are asked before an existing file is replaced. The models of this batch never are.",
     L"Aucun fichier existant n'est remplacé sans votre accord ; les modèles de ce lot, jamais."},
    {TEXT_INTO_FOLDER, L"&Into this folder:", L"Dans ce &dossier :"},
    {TEXT_BESIDE_SOURCES, L"B&eside the models", L"À &côté des modèles"},
    {TEXT_NAME_SUFFIX, L"&Add to the names:", L"&Ajouter aux noms :"},
    {TEXT_NAME_SUFFIX + kTip, L"Follows the name of each model, such as \"-light\".",
     L"Suit le nom de chaque modèle, par exemple « -leger »."},
    {TEXT_WRITE_LOG, L"Write a &log file", L"Écrire un &journal"},
    {TEXT_EXAMPLE_SECTION, L"Results of the first model", L"Résultats du premier modèle"},
    {TEXT_RESULTS_FOLDER, L"optimized", L"optimise"},
    {TEXT_START, L"&Start", L"&Lancer"},
    {TEXT_MESSAGES, L"Messages", L"Messages"},
    {TEXT_AT_FILE, L"Model %d of %d", L"Modèle %d sur %d"},
    {TEXT_ALL_DONE, L"Done. Results saved: %d.", L"Terminé. Résultats enregistrés : %d."},
    {TEXT_DONE_WITH_ERRORS, L"Done. Results saved: %d. Errors: %d.",
     L"Terminé. Résultats enregistrés : %d. Erreurs : %d."},
    {TEXT_CANCELLED, L"Cancelled. Results saved: %d.", L"Annulé. Résultats enregistrés : %d."},
    {TEXT_RESULT_LINE, L"%s saved with %s faces", L"%s enregistré avec %s faces"},
    {TEXT_REMARK_LINE, L"%s: %s", L"%s : %s"},
    {TEXT_LOG_HEADING, L"Batch optimization of %s", L"Optimisation par lots du %s"},
    {TEXT_LOG_WARNING, L"Warning: %s", L"Avertissement : %s"},
    {TEXT_LOG_ERROR, L"Error: %s", L"Erreur : %s"},
    {TEXT_LOG_WRITTEN, L"The log is in %s", L"Le journal est dans %s"},
    {TEXT_LOG_FAILED, L"The log %s could not be written.", L"Le journal %s n'a pas pu être écrit."},
    {TEXT_OPEN_LOG, L"Open the &Log", L"Ouvrir le &journal"},
    {TEXT_CLOSE, L"&Close", L"&Fermer"},
    {TEXT_NEEDS_SHARES, L"Type numbers from 0 to 100, with blanks between them: 50 25 10",
     L"Tapez des nombres de 0 à 100, séparés par des espaces : 50 25 10"},
    {TEXT_NEEDS_COUNTS, L"Type whole numbers, with blanks between them: 5000 1000",
     L"Tapez des nombres entiers, séparés par des espaces : 5000 1000"},
    {TEXT_REPLACES, L"Existing files that would be replaced: %d\n%s\n\nReplace them?",
     L"Fichiers existants qui seraient remplacés : %d\n%s\n\nLes remplacer ?"},
};

// Nothing here names this object again; constructing it is what counts. The rows are constexpr, so
// they are ready before its constructor runs, whatever the order of initialisation among the
// source files.
const CTextTable g_texts(kTexts);

}
