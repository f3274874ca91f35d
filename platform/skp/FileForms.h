#pragma once

#include "platform/skp/Model.h"

class CByteReader;

// What the readers and the writer of the two forms of file share.
namespace skp {

constexpr std::wstring_view kFileMark = L"SketchUp Model";
constexpr std::string_view kStringMark = "\xFF\xFE\xFF";

/// The pointers of the archive form. Classes and objects are numbered together, as they appear.
enum Pointer : uint32_t {
    FIRST_INDEX = 3,
    LONG_POINTER = 0x7FFF,
    NEW_OBJECT = 0x8000,
    NEW_CLASS = 0xFFFF,
    LONG_NEW_OBJECT = 0x80000000,
};

enum ValueKind : uint8_t { VALUE_INTEGER = 4, VALUE_BOOL = 7, VALUE_STRING = 10, VALUE_ARRAY = 11 };
enum PictureKind : uint32_t { PICTURE_JPEG = 1, PICTURE_PNG = 4 };

std::wstring ReadString(CByteReader& in);
Vector ReadVector(CByteReader& in);

/// Both begin behind the version string and fail `in` when they can't go on. Links that lead nowhere become `kNone`.
void ReadArchiveForm(CByteReader& in, Model& model);
void ReadZipForm(CByteReader& in, Model& model);

}
