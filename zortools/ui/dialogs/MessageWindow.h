#pragma once

#include "platform/core/Prompt.h"
#include "platform/core/Wnd.h"

/// The window that a new dialog belongs to: the topmost modal one, else the active one, else a frame on screen.
CWnd* GetDialogOwner();

/// Shows a prompt as plain text in a modal box and returns the button chosen.
int ShowMessageWindow(const Prompt& prompt, CWnd* parent = nullptr);
