#pragma once

#include "platform/core/Text.h"

#include <string>
#include <string_view>

class CStdioFileEx;

namespace dxf {

/// Characters that the code page lacks may stand there as "\U+4E2D", in UTF-16.
/// In capitals, as letter case makes no difference. `codePage` is what the header names, if anything.
CString DecodeName(std::string_view text, const std::string& codePage, const CStdioFileEx& file);
/// Without the characters that no name may hold.
CString CleanName(const CString& name);

/// How the names of a new file are written. Many readers refuse the "\U+4E2D" in those of layers, so they are in a code
/// page that has all their characters, or in UTF-8.
struct NameEncoding {
    explicit NameEncoding(const CString& allNames);
    std::string Encode(const CString& name) const;

    std::string codePage; ///< its number; empty for plain ASCII, which needs no header
    bool isUtf8 = false;
};

}
