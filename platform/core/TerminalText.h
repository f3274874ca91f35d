#pragma once

#include "platform/core/Text.h"

/// A text for a terminal, which obeys no control character in it: names come from anywhere. Lines stay lines.
std::string ToTerminalText(CString text);
