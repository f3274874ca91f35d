/*
 * Chooses which of ImageMagick's formats are offered, makes file types of them, and finds the
 * ImageMagick name for a file type or extension. GetTypes joins the lists of names with what
 * ImageMagick tells about each format, and keeps the result from its first call on. InitMagick
 * must therefore start ImageMagick before anything asks for the types, and then has RegisterFiles
 * register them. Both forms of FindMagickFormat search the same types, so they give names that
 * ImageMagick has confirmed.
 */
#include "bitmapzor/image/formats/magick/MagickFormats.h"

#include "bitmapzor/image/formats/magick/MagickParser.h"
#include "bitmapzor/image/magick/MagickTools.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"

#include <sstream>

namespace {

// What is offered, where ImageMagick has it. Movies, pages of text, its own formats and whatever is no file (CAPTION,
// INLINE, TILE, STEGANO, ...) are not. Its writer of PICON fails on every picture.
constexpr std::string_view kReadAndWritten =
    "A AI AVS B BGR BGRA BIE BMP BRG C CAL CALS CIN CMYK CMYKA DCX DIB DPX EPDF EPI EPS EPSF EPSI EPT EPT2 EPT3 EXR "
    "FAX FITS FTS G G3 GBR GIF GIF87 GRAY GRB GROUP4 HRZ ICB IPL J2C JBG JBIG JNG JP2 JPC JPEG JPG JPX K M MNG MONO "
    "MTV O OTB P7 PAL PALM PAM PBM PCD PCDS PCT PCX PDF PDFA PGM PICT PJPEG PM PNG PNG24 PNG32 PNG8 PNM PPM PS PTIF "
    "R RAS RBG RGB RGBA RGBO SGI SUN TGA TIF TIFF TIFF64 UYVY VDA VDB VICAR VIFF VST WBMP XPM XV Y YCbCr YCbCrA YUV";
// A name in two of these lists would become two offers, and its extension would be added twice.
constexpr std::string_view kOnlyRead =
    "3FR AFM ART ARW BAY CR2 CRW DCM DCR DDS DFONT DNG EMF ERF FPX K25 KDC MAT MEF MRW MSVG NEF NRW ORF OTF PEF PES "
    "PFA PFB PFM PGX PICON PIX PSB PSD PTX PWP RAF RLE RW2 SCR SCT SFW SR2 SRF SVG SVGZ TIM TTC TTF WMF WMFWIN32 WMZ "
    "WPG X3F XCF XPS";
constexpr std::string_view kOnlyWritten = "BMP2 BMP3 CIP CLIP CUR EPS2 EPS3 ICO ICON PS2 PS3";

// These lists are compared as class codes of four letters, not as names. TIF6 and BMPM are
// therefore spelled as GetMagickFormatCode gives them: TIFF64 would be cut to TIFF.
constexpr std::string_view kCommon = "BMPM FPX GIF ICB JPEG PCD PDF PNG TIF TIFF";
constexpr std::string_view kWithOptions = "EPS3 FPX GIF JP2 JPC JPEG MNG PDF PNG PSB PSD";
/// Those written formats whose files give all their images back. ImageMagick says the same of others, which keep one.
constexpr std::string_view kWithSeveralImages =
    "AVS DCX GIF ICON MNG MTV PALM PAM PBM PDF PDFA PGM PNM PPM PS PS2 PS3 PTIF RAS TIF6 TIFF VIFF";
constexpr unsigned kSeveralImages = FILE_ANIMATION | 0x400;

// The first letter becomes the highest byte. Short names are filled up with spaces and long ones
// cut: "gif" gives "GIF ", and "GROUP4" gives "GROU".
unsigned ToCode(std::string_view name) {
    unsigned code = 0;
    for (size_t i = 0; i < 4; i++) code = code << 8 | uint8_t(i < name.size() ? ToUpper(name[i]) : ' ');
    return code;
}

/// The formats of one description, as one file type.
struct MagickType {
    CFileExt type;
    // In the order in which they were added. FindMagickFormat falls back on the first.
    std::vector<std::string> names{};
};

struct Offer {
    CStringA name;
    unsigned abilities;
};

/// In the order of the names.
std::vector<Offer> ListOffers() {
    constexpr std::pair<std::string_view, unsigned> kLists[] = {
        {kReadAndWritten, FILE_READABLE | FILE_WRITABLE}, {kOnlyRead, FILE_READABLE}, {kOnlyWritten, FILE_WRITABLE}};
    std::vector<Offer> offers;
    for (const auto& [list, abilities] : kLists) {
        std::istringstream names{std::string(list)};
        for (std::string name; names >> name;) offers.push_back({CStringA(name), abilities});
    }
    // The order decides which format founds a type and gives it its code: of two with the same
    // description, JPEG comes before JPG.
    std::ranges::sort(offers, [](const Offer& a, const Offer& b) { return a.name.CompareNoCase(b.name) < 0; });
    return offers;
}

void AddFormat(std::vector<MagickType>& types, const MagickCore::MagickInfo& format, unsigned abilities) {
    // Clears the bit before the test below, so a raw format that is not written either is dropped
    // altogether.
    if (format.raw) abilities &= ~FILE_READABLE; // such a file does not tell its size
    if (!abilities || (format.stealth && std::string_view(format.name) != "DIB"))
        return; // other names of what is offered
    unsigned code = GetMagickFormatCode(format.name);
    CString description = FromUtf8(format.description ? format.description : format.name);
    // The library reads cursors and icons itself; ImageMagick adds their writing.
    if (code == "CUR "_4cc) code = "CURS"_4cc, description = L"Microsoft Cursor Files";
    if (code == "ICO "_4cc) code = "ICON"_4cc;

    // The first format of a description sets the code and the kind of the type. Later ones add
    // their extension, name and abilities.
    auto found = std::ranges::find_if(types, [&](const MagickType& t) { return t.type.m_description == description; });
    if (found == types.end()) {
        // ImageMagick's own word counts just for formats that are not written.
        const bool holdsSeveral =
            abilities & FILE_WRITABLE ? IsAmongClasses(code, kWithSeveralImages) : format.adjoin != 0;
        const unsigned kind = FILE_IMAGE | (IsAmongClasses(code, kCommon) ? FILE_MAIN_FORMAT : 0u) |
                              (IsAmongClasses(code, kWithOptions) ? FILE_SAVE_OPTIONS : 0u) |
                              (holdsSeveral ? kSeveralImages : 0u);
        // Inserting at the end may move the whole vector, so found is set to the new place.
        found = types.insert(found, MagickType{{description, {}, code, kind}, {}});
    }
    CFileExt& type = found->type;
    // The names become a list such as ".JPEG|.JPG", in which the first has no bar before it.
    type.m_extensions += (found->names.empty() ? L"." : L"|.") + CString(FromUtf8(format.name));
    if (code == "TIFF"_4cc) type.m_extensions += L"|.tif";
    if (code == "CURS"_4cc) type.m_extensions += L"|.ani";
    found->names.emplace_back(format.name);
    type.m_properties |= abilities;
    if (abilities & FILE_READABLE) type.m_loader = FILE_BY_MAGICK;
    if (abilities & FILE_WRITABLE) type.m_saver = FILE_BY_MAGICK;
}

const std::vector<MagickType>& GetTypes() {
    // Built once. A name that ImageMagick does not know gives null and is passed over.
    static const auto types = [] {
        std::vector<MagickType> types;
        // One by one: to list all its formats ImageMagick would load every module, which takes four times as long.
        for (const auto& [name, abilities] : ListOffers())
            if (const auto* format = MagickCore::GetMagickInfo(name.GetString(), CMagickErrors()))
                AddFormat(types, *format, abilities);
        return types;
    }();
    return types;
}

// Takes the place of ImageMagick's own handlers, which print the message and end the process on a
// fatal error.
void Ignore(MagickCore::ExceptionType, const char*, const char*) {}

}

unsigned GetMagickFormatCode(std::string_view name) {
    // Cut to four letters, some of these would fall together with others: TIFF64 with TIFF, CMYKA
    // with CMYK, YCbCr with YCbCrA.
    constexpr std::pair<std::string_view, unsigned> kOwnCodes[] = {
        {"tiff64", "TIF6"_4cc}, {"cmyka", "CMYA"_4cc}, {"ycbcr", "YCBR"_4cc}, {"bmp", "BMPM"_4cc}};
    for (const auto& [known, code] : kOwnCodes)
        if (CStringA(name).CompareNoCase(known) == 0) return code;
    return ToCode(name);
}

bool IsAmongClasses(unsigned classCode, std::string_view list) {
    for (size_t at = 0, end; at < list.size(); at = end + 1) {
        // After the last name find gives npos, which becomes the size of the list, so the next
        // step ends the loop.
        end = std::min(list.find(' ', at), list.size());
        if (ToCode(list.substr(at, end - at)) == classCode) return true;
    }
    return false;
}

bool IsPostScriptClass(unsigned classCode) {
    return IsAmongClasses(classCode, "AI EPDF EPI EPS EPSF EPSI EPT EPT2 EPT3 PDF PDFA PS");
}

std::string FindMagickFormat(unsigned classCode, const CString& extension) {
    // Leaves out the dot, which the extension must have.
    const CStringA spelled = ToUtf8(extension.Mid(1));
    for (const auto& [type, names] : GetTypes()) {
        if (type.m_class != classCode) continue;
        const auto name =
            std::ranges::find_if(names, [&](const std::string& n) { return spelled.CompareNoCase(n) == 0; });
        // The spelling of the extension decides if the type has a format of that name. ".ani" has
        // none and gives the first, CUR.
        return name == names.end() ? names.front() : *name;
    }
    return {};
}

std::string FindMagickFormat(const CStringA& extension, unsigned ability) {
    const CString dotted = L"." + CString(FromUtf8(extension));
    CFileExt type;
    // Several types can share an extension. The first one that ImageMagick handles in the wanted
    // direction is taken.
    for (unsigned i = 0; fileGetFileExt(dotted, type, i); i++)
        if ((ability == FILE_READABLE ? type.m_loader : type.m_saver) == FILE_BY_MAGICK)
            return FindMagickFormat(type.m_class, dotted);
    return {};
}

void CMagickParser::InitMagick() {
    // MagickFalse keeps ImageMagick from installing signal handlers of its own.
    MagickCore::MagickCoreGenesis(ToUtf8(GetApplicationPath(false)).c_str(), MagickCore::MagickFalse);
    MagickCore::SetClientName("Vazoru Zudovuz");
    MagickCore::SetWarningHandler(Ignore);
    MagickCore::SetErrorHandler(Ignore);
    MagickCore::SetFatalErrorHandler(Ignore);
    CLayerBitmap::InitAttributeTable();
    RegisterFiles();
}

void CMagickParser::RegisterFiles() {
    // The first type stands for the rest: if it is known, they were registered before, and a
    // second call does nothing. Emptiness is tested first because front() needs an element.
    if (CFileExt known; GetTypes().empty() || fileGetExtensionInfo(GetTypes().front().type.m_class, known)) return;
    for (const MagickType& format : GetTypes()) fileRegisterFile(format.type);
}

void CMagickParser::DestroyMagick() { MagickCore::MagickCoreTerminus(); }
