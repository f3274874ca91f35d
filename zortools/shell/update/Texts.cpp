/*
 * Holds the messages of the updater in English and French and hands them to a text table. Both
 * languages of a row carry the same placeholders, one %s or none, so one set of arguments fits
 * either.
 */
#include "zortools/shell/update/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// A row is the number, the English text and the French one. Neighbouring literals without a comma
// are joined into one text, as in the last row, so a comma added there would make a further field.
constexpr TextEntry kTexts[] = {
    {TEXT_CONNECT_QUESTION, L"There is no active Internet connection.\nDo you want to connect to the Internet?",
     L"Aucune connexion à Internet n'est active.\nVoulez-vous vous connecter à Internet ?"},
    {TEXT_CANNOT_CONNECT, L"Cannot connect to the Internet.\nPlease connect you to the Internet manually.",
     L"La connexion à Internet est impossible.\nVeuillez vous connecter manuellement."},
    {TEXT_UPDATE_TO, L"Update to %s", L"Mise à jour vers %s"},
    {TEXT_DOWNLOAD_QUESTION, L"Would you like to download %s update?", L"Voulez-vous télécharger la mise à jour %s ?"},
    {TEXT_DOWNLOAD_SILENTLY, L"Download Update Silently", L"Télécharger en arrière-plan"},
    {TEXT_DO_NOT_UPDATE, L"Do Not Update", L"Ne pas mettre à jour"},
    {TEXT_NEWS, L"What is new", L"Nouveautés"},
    {TEXT_NO_NEWS, L"The news of this release could not be loaded.",
     L"Les nouveautés de cette version n'ont pas pu être chargées."},
    {TEXT_ASKING_SERVICE, L"Looking for updates...", L"Recherche de mises à jour..."},
    {TEXT_UP_TO_DATE, L"You have the latest release.", L"Vous avez la dernière version."},
    {TEXT_CHECK_FAILED, L"The update service gave no answer.", L"Le service de mise à jour n'a pas répondu."},
    {TEXT_STILL_DOWNLOADING, L"The update is being downloaded.", L"La mise à jour est en cours de téléchargement."},
    {TEXT_SETUP_NOT_STARTED,
     L"The update was not started: it is damaged, not signed by its makers, or not newer than this release.",
     L"La mise à jour n'a pas été lancée : elle est endommagée, n'est pas signée par ses auteurs ou n'est pas plus "
     L"récente que cette version."},
};

// Works through its construction, since nothing refers to it by name. The rows are static as well
// and outlast it.
const CTextTable g_texts(kTexts);

}
