#pragma once

/// Starts the image library with `InitBitmapZor`, whose flags these are, and then its commands: their group and
/// categories get names. Calls nest.
void InitBitmapZorUi(unsigned flags = 0);
/// With the flags of the start. The last call writes and frees the cache of the commands' pictures.
void CloseBitmapZorUi(unsigned flags = 0);
