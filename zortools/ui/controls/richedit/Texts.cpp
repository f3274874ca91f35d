/*
 * Lists texts in English and French by number and hands them to a static CTextTable.
 */
#include "platform/core/TextTable.h"

// The texts of the rich edit, its format bar and the tip of the day.

namespace {

// 60100 to 60109 are the values of FormatBarCommand, and 60110 to 60113 those of Text in
// TipOfTheDay.cpp. Both enums count up from their first name, so a number changed here must change
// there too.
constexpr TextEntry kTexts[] = {
    {5285, L"Wordpad text (*.rtf)|*.rtf|", L"Texte enrichi (*.rtf)|*.rtf|"},
    {5288, L"Select a text to import", L"Choisissez un texte à importer"},
    {5327, L"Text files (*.txt)|*.txt|", L"Fichiers texte (*.txt)|*.txt|"},
    {60100, L"Bold", L"Gras"},
    {60101, L"Italic", L"Italique"},
    {60102, L"Underline", L"Souligné"},
    {60103, L"Text color", L"Couleur du texte"},
    {60104, L"Align left", L"Aligner à gauche"},
    {60105, L"Center", L"Centrer"},
    {60106, L"Align right", L"Aligner à droite"},
    {60107, L"Bullets", L"Puces"},
    {60108, L"Font size", L"Taille de la police"},
    {60109, L"Font", L"Police"},
    {60110, L"Tip of the Day", L"Astuce du jour"},
    {60111, L"&Don't display this dialog again", L"&Ne plus afficher cette fenêtre"},
    {60112, L"&Next Tip", L"Astuce &suivante"},
    {60113, L"&Close", L"&Fermer"},
};

const CTextTable table(kTexts);

}
