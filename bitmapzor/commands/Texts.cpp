/*
 * Holds the English and French texts of the command framework, each pair under its id from
 * `CommandText`, and hands them to a text table that is built when the program starts.
 */
#include "bitmapzor/commands/Texts.h"
#include "platform/core/TextTable.h"

using namespace CommandText;

namespace {

// In menu texts `&` marks the access key and `&&` stands for a plain ampersand. Both languages
// must keep the same `%s` and the `<k>` markup, since the code that fills in or draws the text is
// the same for both.
constexpr TextEntry kTexts[] = {
    {kFile, L"&File", L"&Fichier"},
    {kView, L"&View", L"&Affichage"},
    {kApplyQuestion, L"Apply %s command?", L"Appliquer la commande %s ?"},
    {kBackspaceKey, L"<k>Backspace</k>: ", L"<k>Retour arrière</k> : "},
    {kPreviousStep, L"Previous step", L"Étape précédente"},
    {kImageCommands, L"2D commands", L"Commandes 2D"},
    {kEscapeKey, L"<k>Esc</k>: ", L"<k>Échap</k> : "},
    {kCancel, L"Cancel", L"Annuler"},
    {kColors, L"&Colors", L"&Couleurs"},
    {kFilters, L"&Filters", L"F&iltres"},
    {kGeometry, L"&Geometry", L"&Géométrie"},
    {kModes, L"&Modes && Colors", L"&Modes et couleurs"},
    {kModify, L"&Modify", L"&Modifier"},
    {kNoise, L"Add && Reduce &Noise", L"Ajout et réduction de &bruit"},
    {kOtherCategory, L"Other category", L"Autre catégorie"},
    {kOtherGroup, L"Other", L"Autre"},
    {kOptionsKey, L"<k>O</k>: ", L"<k>O</k> : "},
    {kOptions, L"Options", L"Options"},
    {kBlur, L"&Blur && Sharpen", L"&Flou et netteté"},
    {kEffects, L"&Specials Effects", L"Effets &spéciaux"},
    {kReturnKey, L"<k>Return</k>: ", L"<k>Entrée</k> : "},
    {kValidate, L"Validate", L"Valider"},
    {kDocument, L"Document", L"Document"},
};

const CTextTable g_texts(kTexts);

}
