#include "platform/core/TextTable.h"

namespace {

constexpr TextEntry kTexts[] = {
    {7161, L"&File", L"&Fichier"},
    {7184, L"&View", L"&Affichage"},
    {7191, L"Apply %s command?", L"Appliquer la commande %s ?"},
    {7228, L"<k>Backspace</k>: ", L"<k>Retour arrière</k> : "},
    {7229, L"Previous step", L"Étape précédente"},
    {7231, L"2D commands", L"Commandes 2D"},
    {7233, L"<k>Esc</k>: ", L"<k>Échap</k> : "},
    {7234, L"Cancel", L"Annuler"},
    {7240, L"&Colors", L"&Couleurs"},
    {7253, L"&Filters", L"F&iltres"},
    {7257, L"&Geometry", L"&Géométrie"},
    {7332, L"&Modes && Colors", L"&Modes et couleurs"},
    {7333, L"&Modify", L"&Modifier"},
    {7336, L"Add && Reduce &Noise", L"Ajout et réduction de &bruit"},
    {7342, L"Other category", L"Autre catégorie"},
    {7343, L"Other", L"Autre"},
    {7344, L"<k>O</k>: ", L"<k>O</k> : "},
    {7346, L"Options", L"Options"},
    {7367, L"&Blur && Sharpen", L"&Flou et netteté"},
    {7368, L"&Specials Effects", L"Effets &spéciaux"},
    {7378, L"<k>Return</k>: ", L"<k>Entrée</k> : "},
    {7379, L"Validate", L"Valider"},
    {7999, L"Document", L"Document"},
};

const CTextTable g_texts(kTexts);

}
