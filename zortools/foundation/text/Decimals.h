#pragma once

#include "zortools/foundation/text/UserTexts.h"

/// Numbers as the user's language writes them: French has a comma before the decimals.
CString ShowDecimals(CString numbers);

/// `FormatString` for numbers that are only to be shown, with their units; not for names, nor for what scripts read.
template <class Format, class... Arguments> CString FormatDecimals(Format format, const Arguments&... arguments) {
    return ShowDecimals(FormatString(format, arguments...));
}
