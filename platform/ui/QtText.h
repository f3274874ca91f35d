#pragma once

#include "platform/core/Text.h"

#include <QString>

// Texts between our code and Qt. Both ways keep every character, also those that stand for a file name's bytes that
// are no UTF-8.

QString ToQString(const CString& text);
CString FromQString(const QString& text);
