#pragma once

#include "platform/core/Numbers.h"
#include "zortools/foundation/tags/TagValue.h"

/// The codes under which a picture's record keeps what it carries besides pixels. Numbers are unsigned integers.
enum ImageAttribute : uint32_t {
    ATTRIBUTE_ALPHA = "ALPH"_4cc,
    ATTRIBUTE_ANIMATION_DELAY = "ANDE"_4cc, ///< in hundredths of a second
    ATTRIBUTE_ANIMATION_ITERATION = "ANIT"_4cc,
    ATTRIBUTE_BACKGROUND_COLOR = "BKCL"_4cc, ///< a colour
    ATTRIBUTE_RED_CHROMA_X = "RCHX"_4cc,     ///< the chromaticities are floats
    ATTRIBUTE_RED_CHROMA_Y = "RCHY"_4cc,
    ATTRIBUTE_GREEN_CHROMA_X = "GCHX"_4cc,
    ATTRIBUTE_GREEN_CHROMA_Y = "GCHY"_4cc,
    ATTRIBUTE_BLUE_CHROMA_X = "BCHX"_4cc,
    ATTRIBUTE_BLUE_CHROMA_Y = "BCHY"_4cc,
    ATTRIBUTE_WHITE_CHROMA_X = "WCHX"_4cc,
    ATTRIBUTE_WHITE_CHROMA_Y = "WCHY"_4cc,
    ATTRIBUTE_COLORSPACE = "CLSP"_4cc,
    ATTRIBUTE_COMMENT = "COMM"_4cc, ///< a text
    ATTRIBUTE_COMPRESS = "COMP"_4cc,
    ATTRIBUTE_DEPTH = "DEPH"_4cc,
    ATTRIBUTE_FPX_VIEW = "FPXV"_4cc, ///< a text
    ATTRIBUTE_FILE_CLASS = "FLCL"_4cc,
    ATTRIBUTE_FILE_NAME = "FLNM"_4cc, ///< a file name
    ATTRIBUTE_FRAME_NBR = "FRMN"_4cc,
    ATTRIBUTE_CURRENT_FRAME = "CFRM"_4cc,
    ATTRIBUTE_GAMMA = "GAMM"_4cc, ///< a float
    ATTRIBUTE_GIF_DISPOSAL = "GFDS"_4cc,
    ATTRIBUTE_INTERLACE = "INTE"_4cc,
    ATTRIBUTE_LABEL = "LABE"_4cc, ///< a text
    ATTRIBUTE_PAGE_X = "PAGX"_4cc,
    ATTRIBUTE_PAGE_Y = "PAGY"_4cc,
    ATTRIBUTE_PAGE_WIDTH = "PAGW"_4cc,
    ATTRIBUTE_PAGE_HEIGHT = "PAGH"_4cc,
    ATTRIBUTE_ORIENTATION = "ORTA"_4cc,
    ATTRIBUTE_QUALITY = "QUAL"_4cc,
    ATTRIBUTE_USER_QUALITY = "QLFL"_4cc, ///< yes or no
    ATTRIBUTE_RENDERING_INTENT = "RENI"_4cc,
    ATTRIBUTE_RES_X = "RESX"_4cc, ///< a resolution, always in dots per inch
    ATTRIBUTE_RES_Y = "RESY"_4cc,
    ATTRIBUTE_RES_UNIT = "RESU"_4cc,     ///< of the file: 1 per inch, 2 per centimetre
    ATTRIBUTE_PROFILE_NAME = "GPNM"_4cc, ///< a record
    ATTRIBUTE_PROFILE_DATA = "GPDT"_4cc, ///< a record
};

/// The code of a TIFF or Exif tag.
constexpr uint32_t ExifAttribute(uint16_t tag) { return 0x45580000u + tag; }

/// The class of the tags that stand for attributes.
constexpr uint32_t kImageTagClass = "LBAT"_4cc;

enum AttributeFlags : uint32_t {
    ATTRIBUTE_IS_GENERAL = 0x1,
    ATTRIBUTE_IS_EXIF = 0x2,
    ATTRIBUTE_IS_HIDDEN = 0x100, ///< neither listed nor a tag
};

struct _AttributeInfo {
    const char* name;
    uint32_t flags;
    uint32_t type; ///< a _TAGDATA_INFO, with the flags of its tag
    uint32_t id;
    uint32_t labelId; ///< the number of its text; 0 when the name serves
    uint32_t group;   ///< 1 to 8: attributes are listed group by group

    _TAGDATA_INFO GetValueType() const { return _TAGDATA_INFO(type & TAGDATA_TYPE_MASK); }
    CString GetLabel() const;
    /// The number of the text that places its tag in a menu.
    unsigned GetGroupNameId() const;
};

/// Every known attribute. Of two with one name, the newer standard's comes later.
std::span<const _AttributeInfo> GetAttributeTable();
/// Null for an unknown code.
const _AttributeInfo* FindAttribute(uint32_t code);
