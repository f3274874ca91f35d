/*
 * Assigns numbers to texts for panels, updates and full screen, each in English and French, and
 * builds a text table from them.
 */
#include "platform/core/TextTable.h"

namespace {

constexpr TextEntry kTexts[] = {
    {5174, L"Close panel", L"Fermer le panneau"},
    {5202, L"Downloading Update (%d %%)", L"Téléchargement de la mise à jour (%d %%)"},
    {5342, L"Upgrade Available!", L"Mise à jour disponible !"},
    {5343, L"Setup Update", L"Installer la mise à jour"},
    {44015, L"Exit full screen", L"Quitter le plein écran"},
};
const CTextTable kTable(kTexts);

}
