#pragma once

#include "platform/core/Text.h"

/// Outside text, a file's name for one, made fit to stand in a text with tags or in a link's address: it shows as it
/// is, and neither begins nor ends a tag.
CString EscapeMarkup(const CString& text);
/// The way back.
CString UnescapeMarkup(const CString& text);
