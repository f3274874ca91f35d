#pragma once

#include "platform/core/Prompt.h"

/// Asks the user and returns the button (`IDOK`, `IDYES`, ...). In a silent thread nothing is shown and the default
/// answer returned. `type` adds MB_ values; `textId` names a numbered text.
int CMessageBox(const CString& text, unsigned type = MB_OK);
int CMessageBox(unsigned textId, unsigned type = MB_OK);

/// Warns the user; nothing in a silent thread. An empty caption stands for the program's name.
void WarningBox(const CString& caption, const CString& text);
void WarningBox(unsigned captionId, unsigned textId);

/// Shows the system's text for one of its error numbers.
void ShowLastError(int systemError);
