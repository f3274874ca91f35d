/*
 * Pairs text numbers with their English and French wordings and passes them to a static table
 * object, so no function here has to be called.
 */
#include "platform/core/TextTable.h"

// The texts of the thumbnails and of the format chooser.

namespace {

// Both wordings of an entry need the same placeholders, like the `%d` of 7259.
constexpr TextEntry kTexts[] = {
    {7258, L"Images list", L"Liste des images"},
    {7259, L"Image %d", L"Image %d"},
    {60120, L"&Format:", L"&Format :"},
    {60121, L"Keep the source format if possible, otherwise convert",
     L"Garder le format d'origine si possible, sinon convertir"},
    {60122, L"Always convert to the selected format", L"Toujours convertir au format choisi"},
    {60123, L"&Properties...", L"P&ropriétés..."},
    {60124, L"Show only the common formats", L"N'afficher que les formats courants"},
};

const CTextTable table(kTexts);

}
