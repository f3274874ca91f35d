#pragma once

#include "zortools/foundation/tags/TagValue.h"

/// Prepares the value of the Exif attribute `code`, as read from `record`, for the wanted form: as text it gets its
/// unit or the name of its number, as a resolution it is counted per inch. Other forms leave it as it is. Returns 1.
int FormatExifAttribute(const CCustomData& record, unsigned code, CTagValue& value, _TAGDATA_INFO wanted);
