#pragma once

#include "platform/core/Text.h"

#include <functional>

/// Kind of a message box: its buttons, its default button and its icon, added together.
enum : unsigned {
    MB_OK = 0,
    MB_OKCANCEL = 1,
    MB_ABORTRETRYIGNORE = 2,
    MB_YESNOCANCEL = 3,
    MB_YESNO = 4,
    MB_RETRYCANCEL = 5,
    MB_TYPEMASK = 0xF,
    MB_ICONERROR = 0x10,
    MB_ICONQUESTION = 0x20,
    MB_ICONWARNING = 0x30,
    MB_ICONINFORMATION = 0x40,
    MB_DEFBUTTON2 = 0x100,
    MB_DEFBUTTON3 = 0x200,
    MB_DEFMASK = 0xF00,
};

/// The button that answered a message box.
enum : int { IDOK = 1, IDCANCEL = 2, IDABORT = 3, IDRETRY = 4, IDIGNORE = 5, IDYES = 6, IDNO = 7 };

/// What is asked: `caption` may be empty, `type` adds MB_ values.
struct Prompt {
    CString caption;
    CString text;
    unsigned type = MB_OK;
};

/// Shows a prompt and returns the button chosen. It may be called from any thread.
using PromptHook = std::function<int(const Prompt&)>;

/// Replaces the way the process asks its user; an empty hook brings back the first one, which writes the text to the
/// standard error stream and chooses the default answer. Returns the hook that was in place.
PromptHook SetPromptHook(PromptHook hook);

/// Asks the user through the hook in place.
int ShowPrompt(const Prompt& prompt);

/// The answer of a box of this type when nobody can be asked.
int GetDefaultAnswer(unsigned type);
