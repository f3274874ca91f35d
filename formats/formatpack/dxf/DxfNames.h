#pragma once

#include "platform/core/Text.h"

#include <string>
#include <string_view>

class CStdioFileEx;

/// Characters that a file's code page lacks stand in its names as "\U+4E2D", in UTF-16.
namespace dxf {

/// In capitals, as letter case makes no difference. `codePage` is what the header names, if anything.
CString DecodeName(std::string_view text, const std::string& codePage, const CStdioFileEx& file);
/// Plain ASCII.
std::string EncodeName(const CString& name);

}
