#pragma once

/// Leaves the commands alone.
constexpr unsigned BITMAPZORUI_NO_COMMANDS = 0x1;

/// Starts the windows of the image library: its group and its categories of commands get their names. Calls nest.
void InitBitmapZorUi(unsigned flags = 0);
/// With the flags of the start. The last call writes and frees the cache of the commands' pictures.
void CloseBitmapZorUi(unsigned flags = 0);
