#pragma once

/// Gives the readers and writers of pictures their dialogs, and the drawing of HTML pages. `InitBitmapZorUi` does it.
void RegisterImageFileDialogs();
