/*
 * Supplies the English and French wording of the messages, questions and option lines that the
 * readers and writers of pictures show. Rows join a number from Texts.h to its two wordings, and
 * the object at the end receives the whole array. Code elsewhere then names a number, as
 * `LoadStringW(ImageIoText::kNoParameters)` does. Some rows are complete messages, while others
 * are pieces of one: the lines on transparency, size or inks are worded as items for the list in
 * `kAskLosses`. A changed wording must still fit the place where its number is used.
 */
#include "bitmapzor/image/io/Texts.h"

#include "platform/core/TextTable.h"

using namespace ImageIoText;

namespace {

// Each row holds the number, the English text and the French one. Placeholders must be the same in
// both languages and stand in the same order, since the caller passes the same arguments for
// either. `kOtherSize` takes two numbers, so 800 and 600 give "Its size, which becomes 800 x 600
// pixels"; `kAskLosses` takes a name first and the list second. The option lines end in a line
// break because options are listed one a line. `kGhostscriptNeeded` contains markup, whose tags
// must stay paired in both languages.
constexpr TextEntry kTexts[] = {
    {kNoFlashPlayer,
     L"Flash preview is not possible using the x64 bits version of the software, because Adobe Flash Player x64 bits "
     L"is not yet available.",
     L"L'aperçu Flash est impossible avec la version x64 du logiciel, car Adobe Flash Player x64 n'est pas encore "
     L"disponible."},
    {kFlashPreview, L"Flash preview", L"Aperçu Flash"},
    {kNoGifFrames, L"No image to add to the GIF file with the selected\ncolors conversion options.",
     L"Aucune image à ajouter au fichier GIF avec les options\nde conversion des couleurs choisies."},
    {kConvertingImages, L"Converting images", L"Conversion des images"},
    {kConvertingGifFrame, L"Converting image %d of the animated Gif file",
     L"Conversion de l'image %d du fichier Gif animé"},
    {kCompressorLosesColors,
     L"This compressor keeps fewer colors than the movie has.\nDo you want to choose another one?",
     L"Ce compresseur conserve moins de couleurs que n'en a le film.\nVoulez-vous en choisir un autre ?"},
    {kCompressorLacksPalette, L"This compressor writes no 8 bits movies.\nDo you want to choose another one?",
     L"Ce compresseur n'écrit pas de films en 8 bits.\nVoulez-vous en choisir un autre ?"},
    {kFormatSupport, L"%s format support", L"Prise en charge du format %s"},
    {kGhostscriptNeeded,
     L"<b>Ghostscript 9.15 or later</b> must be set up to read and write PDF, AI and PS files, and the security policy "
     L"of ImageMagick (policy.xml) must allow them.<br><br>Ghostscript is free: install your system's package, or take "
     L"it from its <a href=\"https://ghostscript.com/releases/\">download page</a> and choose the <b>%s</b> build.",
     L"<b>Ghostscript 9.15 ou ultérieur</b> doit être installé pour lire et écrire les fichiers PDF, AI et PS, et la "
     L"politique de sécurité d'ImageMagick (policy.xml) doit les autoriser.<br><br>Ghostscript est gratuit : installez "
     L"le paquet de votre système, ou prenez-le sur sa <a href=\"https://ghostscript.com/releases/\">page de "
     L"téléchargement</a> en choisissant la version <b>%s</b>."},
    {kAlphaOption, L"Alpha: %s\n", L"Alpha : %s\n"},
    {kQualityOption, L"Quality: %d\n", L"Qualité : %d\n"},
    {kCompressionOption, L"Compression: %s\n", L"Compression : %s\n"},
    {kProgressiveOption, L"Progressive: %s\n", L"Progressif : %s\n"},
    {kNoParameters, L"No parameters\n", L"Aucun paramètre\n"},
    {kUnknownException,
     L"An exception caused by an unknown error has been launched.\n\nIf you wish, you can send the file which causes "
     L"this error\nto our technical support in order to improve the software.",
     L"Une erreur inconnue a provoqué une exception.\n\nSi vous le souhaitez, vous pouvez envoyer le fichier en "
     L"cause\nà notre support technique afin d'améliorer le logiciel."},
    {kAskConversion, L"Image must be converted to be saved.\nDo you want to continue ?",
     L"L'image doit être convertie pour être enregistrée.\nVoulez-vous continuer ?"},
    {kCannotExport, L"This export can't save your image", L"Cet export ne peut pas enregistrer votre image"},
    {kSaveFailed, L"Save image failed", L"Échec de l'enregistrement de l'image"},
    {kAskLosses, L"%s will not hold all of the image. It will lack:\n%s\nDo you want to continue ?",
     L"%s ne contiendra pas toute l'image. Il y manquera :\n%s\nVoulez-vous continuer ?"},
    {kTransparency, L"Transparency", L"La transparence"},
    {kFineColors, L"Colors with more than 8 bits per channel", L"Les couleurs de plus de 8 bits par canal"},
    {kForeignColors, L"Colors that the format does not have", L"Les couleurs que le format n'a pas"},
    {kOtherImages, L"The other images of its file: %d", L"Les autres images de son fichier : %d"},
    {kHalfTransparency, L"Half transparency: pixels are either transparent or opaque",
     L"La demi-transparence : les pixels sont soit transparents, soit opaques"},
    {kOtherSize, L"Its size, which becomes %d x %d pixels", L"Sa taille, qui devient %d x %d pixels"},
    {kOrientation, L"Its orientation: other programs may show the photo lying on its side",
     L"Son orientation : d'autres programmes peuvent afficher la photo couchée"},
    {kBeyondLimits,
     L"On this computer, ImageMagick may not handle images as large as this. An administrator can raise the limits in "
     L"its file policy.xml.",
     L"Sur cet ordinateur, ImageMagick n'a pas le droit de traiter des images aussi grandes. Un administrateur peut "
     L"relever les limites dans son fichier policy.xml."},
    {kInks, L"Its printing inks (CMYK), which become screen colors",
     L"Ses encres d'imprimerie (CMJN), qui deviennent des couleurs d'écran"},
    {kNewXcf,
     L"This picture was saved by GIMP 2.10 or later, whose own format cannot be read here. GIMP can export it to "
     L"another one, such as PNG or TIFF.",
     L"Cette image a été enregistrée par GIMP 2.10 ou ultérieur, dont le format propre ne peut pas être lu ici. GIMP "
     L"peut l'exporter dans un autre, comme PNG ou TIFF."},
    {kPhotoData, L"What the camera or scanner noted, such as its name, the date and the place",
     L"Ce que l'appareil photo ou le scanner a noté, comme son nom, la date et le lieu"},
    {kCaption, L"Its author, caption and keywords", L"Son auteur, sa légende et ses mots-clés"},
    {kComment, L"Its comment", L"Son commentaire"},
    {kColorProfile, L"Its color profile: other programs may show other colors",
     L"Son profil de couleurs : d'autres programmes peuvent afficher d'autres couleurs"},
};
// Nothing else here uses this object, so whatever it does for the texts happens in its
// constructor, which runs while globals are initialised. The array is constexpr and thus complete
// by then, whatever the order among source files, and it lasts as long as the program, so the
// table may refer to it. That order is not fixed for the table itself: constructors of globals in
// other source files should not count on these texts.
const CTextTable table(kTexts);

}
