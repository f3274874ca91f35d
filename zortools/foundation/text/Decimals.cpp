/*
 * Replaces every point in French, so "1.5 m." would become "1,5 m,".
 */
#include "zortools/foundation/text/Decimals.h"

#include "platform/core/TextTable.h"

CString ShowDecimals(CString numbers) {
    if (GetTextLanguage() == TextLanguage::French) numbers.Replace(L'.', L',');
    return numbers;
}
