#pragma once

#include "platform/core/Text.h"

/// The class code of one of ImageMagick's formats.
unsigned GetMagickFormatCode(std::string_view name);

/// ImageMagick's name for a registered class: the one that the extension spells, else its first. Empty for a class that
/// is not ImageMagick's.
std::string FindMagickFormat(unsigned classCode, const CString& extension);
/// The same for an extension without its dot, if its format has that ability (`FILE_READABLE`, `FILE_WRITABLE`).
std::string FindMagickFormat(const CStringA& extension, unsigned ability);

/// Whether a list of class codes, such as "PDF PS EPS3", names this one.
bool IsAmongClasses(unsigned classCode, std::string_view list);
/// The formats that Ghostscript renders, one page at a time.
bool IsPostScriptClass(unsigned classCode);
