/*
 * Holds the launcher's wording, each entry with its number, then English, then French.
 * Translations must keep the number and order of the %s places, since the same arguments fill
 * both.
 */
#include "frontends/desktop/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// The & marks the letter that Alt presses: O and B in English, O and L in French. The two roads
// stand in one window, so their letters must differ within a language.
constexpr TextEntry kTexts[] = {
    {TEXT_NO_DISPLAY,
     L"ombrevax-desktop needs a display and can open none; the command \"ombrevax\" reduces models without one.",
     L"ombrevax-desktop demande un écran et n'en trouve pas ; la commande « ombrevax » réduit les modèles sans écran."},
    {TEXT_USAGE, L"Usage: ombrevax-desktop [-us|-fr] [MODEL...]", L"Usage : ombrevax-desktop [-us|-fr] [MODELE...]"},
    {TEXT_SLOGAN, L"Fewer faces, the same look.", L"Moins de faces, le même aspect."},
    {TEXT_ONE_MODEL, L"&Optimize a model", L"&Optimiser un modèle"},
    {TEXT_ONE_MODEL_HINT, L"See it, slide to the level that still looks right, and save it.",
     L"Regardez-le, glissez jusqu'au niveau qui vous convient, et enregistrez-le."},
    {TEXT_MANY_MODELS, L"&Batch optimization", L"Optimisation par &lots"},
    {TEXT_MANY_MODELS_HINT, L"Reduce many files at once, to one level or several.",
     L"Réduisez plusieurs fichiers d'un coup, à un niveau ou plusieurs."},
    {TEXT_DROP_HINT, L"You can also drop files on this window.",
     L"Vous pouvez aussi déposer des fichiers sur cette fenêtre."},
    {TEXT_READING, L"Reading %s...", L"Lecture de %s..."},
    {TEXT_NOT_READ_TITLE, L"The Model Was Not Opened", L"Le modèle n'est pas ouvert"},
    {TEXT_NOT_READ, L"%s could not be read:\n%s", L"%s n'a pas pu être lu :\n%s"},
    {TEXT_RESULT_SAVED, L"Saved %s (%s)", L"%s enregistré (%s)"},
};

// Built before main runs, which may print TEXT_USAGE before it sets up anything else.
const CTextTable g_texts(kTexts);

}
