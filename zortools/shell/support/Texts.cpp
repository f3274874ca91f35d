/*
 * Holds the texts of the crash dialogs, of mailing and of the support wizard. Each entry joins an
 * id with an English and a French text, and the table is handed as a whole to g_texts, while the
 * dialogs and the mailing code ask for a text by its id. Several entries are more than words: some
 * are patterns with placeholders, some are markup, and some hold all choices of a list. The form
 * of these is tied to the code that uses them and has to be the same in both languages.
 */
#include "zortools/shell/support/Texts.h"

#include "platform/core/TextTable.h"

namespace {

// Placeholders are filled in the order of the arguments, so both languages need the same ones in
// the same order. TEXT_SAVED_REPORT_NAME takes the zip's name, then the recipient: "crash1"
// without a mail address gives "Report crash1 (to send at our technical support).zip".
// TEXT_NOT_MAILED takes the link's target, then the recipient, both escaped by the caller. In
// lists, "|" parts the choices and cannot occur within one. TEXT_SUPPORT_KINDS must stay in the
// order bug, request, suggestion, since the wizard goes by the row; TEXT_SUGGESTION_SUBJECTS is
// sorted on its page, so its order is free.
constexpr TextEntry kTexts[] = {
    {TEXT_COLUMN_DESCRIPTION, L"Description", L"Description"},
    {TEXT_CRASH_EXIT, L"&Exit", L"&Quitter"},
    {TEXT_INVALID_ADDRESS, L"Please enter a valid email address", L"Veuillez saisir une adresse électronique valide"},
    {TEXT_COLUMN_NAME, L"Name", L"Nom"},
    {TEXT_SAVED_REPORT_NAME, L"Report %s (to send at %s).zip", L"Rapport %s (à envoyer à %s).zip"},
    {TEXT_NOT_MAILED,
     L"Crash report has not been sent, probably because there is no default messaging client.<br><br>Please send the "
     L"report, <a href=\"%s\">which has been saved here</a>, to <b>%s</b>.<br><br>Thanks for your help!",
     L"Le rapport n'a pas été envoyé, sans doute faute de logiciel de messagerie par défaut.<br><br>Veuillez envoyer "
     L"le rapport, <a href=\"%s\">qui a été enregistré ici</a>, à <b>%s</b>.<br><br>Merci de votre aide !"},
    {TEXT_NOT_MAILED_TITLE, L"Crash report manual sending", L"Envoi manuel du rapport d'incident"},
    {TEXT_COLUMN_SIZE, L"Size", L"Taille"},
    {TEXT_CRASH_SUBJECT, L"%s crash report version %s.", L"Rapport d'incident de %s version %s."},
    {TEXT_COLUMN_TYPE, L"Type", L"Type"},
    {TEXT_ZIP_FILES, L"Zip Files (*.zip)", L"Fichiers zip (*.zip)"},
    {TEXT_SELECT_ATTACHMENT, L"Select a file to join with your mail",
     L"Choisissez un fichier à joindre à votre message"},
    {TEXT_TECHNICAL_SUPPORT, L"Technical Support", L"Assistance technique"},
    {TEXT_RELEASE, L"Release %s", L"Version %s"},

    {TEXT_CRASH_HEADER, L"%s has encountered a problem and needs to close.  We are sorry for the inconvenience.",
     L"%s a rencontré un problème et doit fermer. Nous vous prions de nous en excuser."},
    {TEXT_CRASH_CONFIDENTIAL,
     L"We have created an error report that you can send to us.<br><br>This report <b>is strictly confidential</b> and "
     L"it will be used for debugging purpose only. The only purpose is to improve this software.",
     L"Nous avons créé un rapport d'erreur que vous pouvez nous envoyer.<br><br>Ce rapport <b>est strictement "
     L"confidentiel</b> et ne servira qu'à chercher l'erreur, dans le seul but d'améliorer ce logiciel."},
    {TEXT_CRASH_DESCRIBE,
     L"If you wish you can enter your email address and describe what you were doing when this error occurred.",
     L"Si vous le souhaitez, indiquez votre adresse électronique et ce que vous faisiez au moment de l'erreur."},
    {TEXT_CRASH_ANSWER, L"You'll received an <b>answer from our technical support</b> shortly.",
     L"Vous recevrez bientôt une <b>réponse de notre assistance technique</b>."},
    {TEXT_CRASH_ADDRESS, L"Your Email Address (optional):", L"Votre adresse électronique (facultatif) :"},
    {TEXT_CRASH_DESCRIPTION, L"Describe what you were doing when the error occurred (optional):",
     L"Décrivez ce que vous faisiez au moment de l'erreur (facultatif) :"},
    {TEXT_CRASH_CONTENT_LINK, L"<a href=\"\">Display report content</a>",
     L"<a href=\"\">Afficher le contenu du rapport</a>"},
    {TEXT_CRASH_ZIP_LINK, L"<a href=\"\">Display zip file</a>", L"<a href=\"\">Afficher le fichier zip</a>"},
    {TEXT_CRASH_THANKS, L"<b>Thanks for your help!</b>", L"<b>Merci de votre aide !</b>"},
    {TEXT_CRASH_SEND, L"&Send Email", L"&Envoyer le message"},
    {TEXT_CRASH_CONTINUE, L"&Continue", L"&Continuer"},
    {TEXT_CRASH_EXPLORE, L"&Display Report in Explorer", L"&Montrer le rapport dans son dossier"},
    {TEXT_CRASH_REPORT, L"Crash Report", L"Rapport d'incident"},
    {TEXT_CRASH_FILE_NAME, L"Name:", L"Nom :"},
    {TEXT_CRASH_FILE_DESCRIPTION, L"Description:", L"Description :"},
    {TEXT_CRASH_PREVIEW, L"Preview", L"Aperçu"},
    {TEXT_KILOBYTES, L"%d KB", L"%d Ko"},
    {TEXT_OUR_SUPPORT, L"our technical support", L"notre assistance technique"},
    {TEXT_REPORT_NOT_SAVED, L"The report could not be saved as %s.", L"Le rapport n'a pas pu être enregistré sous %s."},
    {TEXT_REPLY_TO, L"Reply to: %s", L"Répondre à : %s"},
    {TEXT_ATTACHMENT, L"Please attach this file if it is missing: %s", L"Veuillez joindre ce fichier s'il manque : %s"},

    {TEXT_SUPPORT_WELCOME,
     L"Welcome in the Brindlex technical support.\nThis wizard allows you to report a bug, to get help on the software "
     L"or to send us ideas for improving it.",
     L"Bienvenue à l'assistance technique de Brindlex.\nCet assistant vous permet de signaler une erreur, de demander "
     L"de l'aide sur le logiciel ou de nous proposer des améliorations."},
    {TEXT_SUPPORT_KIND, L"Select the kind of information you want to send us",
     L"Choisissez ce que vous voulez nous envoyer"},
    {TEXT_SUPPORT_KINDS,
     L"Bug report|Request for information (on the way to use the software...)|Suggestion to improve the software",
     L"Rapport d'erreur|Demande d'information (sur l'utilisation du logiciel...)|Suggestion pour améliorer le "
     L"logiciel"},
    {TEXT_BUG_REPORT, L"Bug report", L"Rapport d'erreur"},
    {TEXT_BUG_IMPORTANCE, L"Bug importance", L"Gravité de l'erreur"},
    {TEXT_BUG_IMPORTANCES,
     L"Low (display problems, incomprehensible messages...)|Medium (usability, slow algorithm...)|Important (tool "
     L"malfunction, file import/export error...)|Major (software crash, OS crash...)",
     L"Faible (affichage, messages incompréhensibles...)|Moyenne (ergonomie, lenteur...)|Importante (outil défaillant, "
     L"erreur d'import ou d'export...)|Majeure (arrêt du logiciel ou du système...)"},
    {TEXT_BUG_FREQUENCY, L"Bug frequency", L"Fréquence de l'erreur"},
    {TEXT_BUG_FREQUENCIES, L"Sometimes|Frequent|Systematic", L"Parfois|Fréquente|Systématique"},
    {TEXT_BUG_DESCRIBE, L"Describe the bug the more accurately you can",
     L"Décrivez l'erreur le plus précisément possible"},
    {TEXT_BUG_STEPS, L"If it's possible, tell us actions we must do in order to reproduce the bug.",
     L"Si possible, dites-nous comment reproduire l'erreur."},
    {TEXT_BUG_FILE,
     L"If this is necessary, you can send us a file implied in the bug process. If the file is too big, please send it "
     L"in a compressed format.",
     L"Au besoin, vous pouvez nous envoyer un fichier en cause. S'il est trop gros, veuillez le compresser."},
    {TEXT_BUG_FILE_USE, L"This file will be use for debugging purpose only.\n",
     L"Ce fichier ne servira qu'à chercher l'erreur.\n"},
    {TEXT_BUG_BROWSE, L"Browse...", L"Parcourir..."},
    {TEXT_INFORMATION_REQUEST, L"Information request", L"Demande d'information"},
    {TEXT_INFORMATION_KIND, L"Select the kind of information you want to ask us",
     L"Choisissez le genre d'information que vous désirez"},
    {TEXT_INFORMATION_KINDS, L"Help on the way to use the software|Commercial information|Others...",
     L"Aide sur l'utilisation du logiciel|Information commerciale|Autres..."},
    {TEXT_INFORMATION_EXPLAIN, L"Explain your request:", L"Expliquez votre demande :"},
    {TEXT_SUGGESTION, L"Suggestion", L"Suggestion"},
    {TEXT_SUGGESTION_SUBJECT, L"Your suggest is about:", L"Votre suggestion concerne :"},
    {TEXT_SUGGESTION_SUBJECTS,
     L"Setup process|Help file|Contextual help|Improve an existing tool|Usability improvement|Adding a new "
     L"tool|Display|Preferences|Software organization (menu, keyboard shortcuts...)|Others...",
     L"Installation|Fichier d'aide|Aide contextuelle|Amélioration d'un outil|Ergonomie|Ajout d'un "
     L"outil|Affichage|Préférences|Organisation du logiciel (menus, raccourcis...)|Autres..."},
    {TEXT_SUGGESTION_EXPLAIN, L"Explain your suggestion:", L"Expliquez votre suggestion :"},
    {TEXT_SUPPORT_THANKS,
     L"Thanks for these information.\nHere is the information that we send to our technical support.",
     L"Merci de ces informations.\nVoici ce qui sera envoyé à notre assistance technique."},
    {TEXT_SUPPORT_FINISH,
     L"To send the email to our support, click on the Finish button.\nWe will reply you as soon as possible.",
     L"Pour envoyer le message à notre assistance, cliquez sur Terminer.\nNous vous répondrons dès que possible."},

    {TEXT_NO_MAIL_PROGRAM, L"No mail program is set up on this computer.",
     L"Aucun logiciel de messagerie n'est configuré sur cet ordinateur."},
    {TEXT_MAIL_FAILED, L"The mail program did not take the message.",
     L"Le logiciel de messagerie n'a pas pris le message."},
};

// Built during static initialisation; kTexts is constexpr and thus complete before that. The
// unnamed namespace hides g_texts from other files and nothing here uses it again, so its
// constructor is the one place where the entries are passed on. It must not be dropped as unused,
// since the table would then reach nobody. For the same reason, a linker may leave this object out
// when it comes from a static library: it defines no name that others could refer to.
const CTextTable g_texts(kTexts);

}
