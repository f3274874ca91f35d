/*
 * Holds the converter's messages in English and French, and makes from them the texts for errors
 * and losses. Both kinds of text are found by arithmetic: the number of the kind is added to the
 * first id of its block, and the sum is looked up. The ids in the table therefore have to follow
 * the order of the enumerations, and a kind inserted in the middle of one shifts all texts after
 * it.
 */
#include "mayaconverter/conversion/MayaTexts.h"

#include "platform/core/TextTable.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

#include <ranges>

namespace {

// A loss of kind 9 has the text 17129. Errors have the ten ids from 17110 to 17119 before they
// would run into the losses.
constexpr unsigned kFirstError = 17110, kFirstLoss = 17120; // in the order of their kinds

// Each entry has an id, the English text and the French one. The loss texts take one %s, for the
// list of names, and it must be there in both languages. The error texts take none, because
// GetErrorText loads them without arguments.
constexpr TextEntry kTexts[] = {
    {kNoMeshText, L"The file holds no visible polygon mesh that can be read.",
     L"Le fichier ne contient aucun maillage visible qui puisse être lu."},
    {kCannotUpdateText, L"Cannot update %s mesh", L"Impossible de mettre à jour le maillage %s"},
    {kCannotWriteText, L"%s has no faces that Maya can hold, and is left out.",
     L"%s n'a aucune face que Maya accepte, et est omis."},

    {kFirstError, L"The file is no Maya scene, or it is damaged.",
     L"Le fichier n'est pas une scène Maya, ou il est endommagé."},
    {17111, L"The scene asks for far more geometry than a file of its size can account for.",
     L"La scène demande bien plus de géométrie qu'un fichier de cette taille ne peut en justifier."},
    {17112, L"Maya binary files (.mb) can be read but not written; use .ma.",
     L"Les fichiers binaires Maya (.mb) peuvent être lus mais pas écrits ; utilisez .ma."},

    {kFirstLoss, L"Cut short, so that parts may be missing: %s.",
     L"Fichier tronqué, des parties peuvent manquer : %s."},
    {17121, L"References that cannot be read are left out: %s.", L"Les références illisibles sont omises : %s."},
    {17122, L"Some edits of these references are ignored: %s.",
     L"Certaines modifications de ces références sont ignorées : %s."},
    {17123,
     L"Meshes whose history only Maya can compute are left out (delete history or convert to polygons in Maya): %s.",
     L"Les maillages dont seul Maya peut calculer l'historique sont omis (supprimez l'historique ou convertissez en "
     L"polygones dans Maya) : %s."},
    {17124, L"Surfaces that are no polygons are left out (delete history or convert to polygons in Maya): %s.",
     L"Les surfaces non polygonales sont omises (supprimez l'historique ou convertissez en polygones dans Maya) : %s."},
    {17125, L"Curves are left out: %s.", L"Les courbes sont omises : %s."},
    {17126, L"Skins, blend shapes and other deformers are not applied; these meshes are read undeformed: %s.",
     L"Les peaux, les morphings et les autres déformeurs ne sont pas appliqués ; ces maillages sont lus sans "
     L"déformation : %s."},
    {17127, L"Damaged meshes are left out: %s.", L"Les maillages endommagés sont omis : %s."},
    {17128, L"Hidden meshes are left out: %s.", L"Les maillages masqués sont omis : %s."},
    {17129, L"Shaders that are not based on Lambert give no material: %s.",
     L"Les shaders qui ne dérivent pas de Lambert ne donnent pas de matériau : %s."},
    {17130, L"Colour sets are not read from binary files (save as .ma in Maya): %s.",
     L"Les jeux de couleurs des fichiers binaires ne sont pas lus (enregistrez en .ma dans Maya) : %s."},
    {17131, L"Animation and constraints are not applied; these nodes stand where their stored values put them: %s.",
     L"L'animation et les contraintes ne sont pas appliquées ; ces nœuds sont placés selon leurs valeurs stockées : "
     L"%s."},
    {17132,
     L"These steps of the construction history are not known in full, and the meshes may differ from Maya's: %s.",
     L"Ces étapes de l'historique de construction ne sont pas entièrement connues, et les maillages peuvent différer "
     L"de "
     L"ceux de Maya : %s."},
    {17133, L"Trimmed surfaces are read whole: %s.", L"Les surfaces découpées sont lues entières : %s."},
};
const CTextTable kTable(kTexts);

}

// Kind 0 gives 17110, so a new kind of error needs an entry at the matching id.
CString GetErrorText(const CMayaError& error) { return LoadStringW(kFirstError + error.m_kind); }

// The names come from a set, so each is listed once and in sorted order, whatever the order in
// which the losses were noted.
CString GetLossText(MayaLoss kind, const std::set<std::string>& names) {
    CString list = Join(names | std::views::transform(FromNarrowText), L", ", kReadableLength);
    // Names can come from a file and hold line breaks or escape characters, so "a", a line break
    // and "b" become "a?b". This is done to the list before it is put into the message, so the
    // text from the table is not touched.
    std::ranges::replace_if(
        list.Str(), [](wchar_t c) { return c < L' '; }, L'?'); // it may reach a terminal
    return FormatString(kFirstLoss + unsigned(kind), list);
}
