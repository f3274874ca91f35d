/*
 * Holds the English and French wording of the file dialogs, keyed by the ids of FileText. The
 * dialogs pass these ids to the dialog builder for titles, labels and check boxes, or to
 * LoadStringW and FormatString where a text is chosen or filled in while the dialog runs. The
 * texts are constant data, and a single static object hands them to CTextTable when the program
 * initialises its statics. Nothing else here refers to that object, so its constructor does the
 * whole work.
 */
#include "bitmapzor/dialogs/files/Texts.h"

#include "platform/core/TextTable.h"

namespace {

using namespace FileText;

// Each row has an id, the English text and the French text, in that order. What code reads out of
// a text must agree in both languages: kQualityOfFile needs its one %d, which ShowQuality fills
// with the quality, and kDisposals has four choices parted by three bars, in the same order. An
// ampersand marks the access key and may sit on another letter in each language, but should not
// repeat a letter within one dialog. Literals side by side are joined without a space, so a piece
// that breaks between words must end with one.
constexpr TextEntry kTexts[] = {
    {kChooseCompressor, L"Choose your AVI compressor", L"Choisissez votre compresseur AVI"},
    {kHighQuality, L"<b>High</b> image quality. <b>Large</b> file size.",
     L"Qualité d'image <b>élevée</b>. Fichier <b>volumineux</b>."},
    {kLowQuality, L"<b><font color=\"red\">Low</font></b> image quality. <b>Small</b> file size.",
     L"Qualité d'image <b><font color=\"red\">faible</font></b>. <b>Petit</b> fichier."},
    {kBestQuality, L"<b>Best</b> image quality. <b>Very large</b> file size.",
     L"Qualité d'image <b>maximale</b>. Fichier <b>très volumineux</b>."},
    {kMediumQuality, L"<b>Medium</b> image quality. <b>Compact</b> file size.",
     L"Qualité d'image <b>moyenne</b>. Fichier <b>compact</b>."},
    {kQualityOfFile,
     L"<b>%d quality ratio has been retrieved from the original JPEG file.</b> Depending on the change you made on the "
     L"image, this ratio is a good choice to keep image quality without increasing the file size.",
     L"<b>La qualité %d provient du fichier JPEG d'origine.</b> Selon les modifications apportées à l'image, c'est un "
     L"bon choix pour conserver sa qualité sans augmenter la taille du fichier."},
    {kJpegTitle, L"JPEG Settings", L"Paramètres JPEG"},
    {kCompressionTitle, L"Compression Settings", L"Paramètres de compression"},
    {kQuality, L"Quality:", L"Qualité :"},
    {kWorse, L"Worse", L"Médiocre"},
    {kLow, L"Low", L"Faible"},
    {kHigh, L"High", L"Élevée"},
    {kProgressiveJpeg, L"Progressive JPEG", L"JPEG progressif"},
    {kGifTitle, L"GIF Settings", L"Paramètres GIF"},
    {kLzw, L"&LZW Compression", L"Compression &LZW"},
    {kProgressiveGif, L"&Progressive Gif", L"Gif &progressif"},
    {kAlphaTransparency, L"&Transparency determined from the alpha channel",
     L"&Transparence déterminée par le canal alpha"},
    {kWidth, L"Width", L"Largeur"},
    {kHeight, L"Height", L"Hauteur"},
    {kKeepProportions, L"&Keep proportions", L"Conserver les &proportions"},
    {kResizeSource, L"&Resize source", L"&Redimensionner la source"},
    {kCropSource, L"&Crop source", L"Re&cadrer la source"},
    {kBackground, L"Background color", L"Couleur de fond"},
    {kPickColor, L"Pick a color on the screen", L"Prélever une couleur à l'écran"},
    {kAnimationTitle, L"Create Animated GIF", L"Créer un GIF animé"},
    {kColorsConversion, L"Colors conversion", L"Conversion des couleurs"},
    {kImagesSize, L"Images size", L"Taille des images"},
    {kOther, L"Other", L"Divers"},
    {kSelectedImages, L"Settings for the selected images", L"Paramètres des images sélectionnées"},
    {kLoops, L"Animation loops\n0 for infinite loops", L"Boucles de l'animation\n0 pour boucler sans fin"},
    {kCompressedGif, L"C&ompressed Gif (LZW)", L"Gif c&ompressé (LZW)"},
    {kTransparency, L"&Transparency", L"&Transparence"},
    {kTransparencyColor, L"Transparency color", L"Couleur de transparence"},
    {kDelay, L"Display delay (in sec)", L"Durée d'affichage (en s)"},
    {kDisposal, L"Afterwards", L"Ensuite"},
    {kDisposals,
     L"Browser default|Leave in place and overlap by the next image|Restore background when displaying the "
     L"image|Restore previous state when displaying next image",
     L"Choix du navigateur|Laisser en place sous l'image suivante|Rétablir le fond en affichant l'image|Rétablir "
     L"l'état précédent pour l'image suivante"},
    {kAviTitle, L"AVI Settings", L"Paramètres AVI"},
    {kImageFormat, L"Image format", L"Format des images"},
    {kOptions, L"Options", L"Options"},
    {kMovieSize, L"Movie size", L"Taille du film"},
    {kTrueColor, L"&16 or 24 bits", L"&16 ou 24 bits"},
    {kEightBits, L"&8 bits", L"&8 bits"},
    {kSettings, L"&Settings", L"Paramètre&s"},
    {kRate, L"Images / sec", L"Images / s"},
    {kCompressor, L"&Compressor", L"&Compresseur"},
    {kFullFrames, L"Full frames (uncompressed)", L"Images entières (sans compression)"},
    {kSetQuality, L"Fixed &quality", L"&Qualité fixe"},
    {kDataRate, L"&Data rate (KB/s, 0 for any)", L"&Débit (Ko/s, 0 sans limite)"},
    {kKeyFrames, L"&Key frame every", L"&Image clé toutes les"},
    {kZPicTitle, L"Load ZPIC File", L"Charger un fichier ZPIC"},
    {kConvertZPic, L"&Convert zpic file to zor compressed format file ?",
     L"&Convertir le fichier zpic au format compressé zor ?"},
    {kDeleteZPic, L"&Delete zpic file after conversion ?", L"&Supprimer le fichier zpic après la conversion ?"},
    {kLittleEndianZPic, L"&Windows NT zpic file format (Softimage NT)", L"Format zpic de &Windows NT (Softimage NT)"},
    {kSourceTitle, L"Select Source", L"Choisir la source"},
    {kSource, L"&Source", L"&Source"},
};
// Exists for its constructor, and must stay although its name is not used again. It comes after
// the array it is given, which is static as well and so lasts until the program ends.
const CTextTable table(kTexts);

}
