#pragma once

/// Starts the windows of the 3D library, after `Init3DZor` and with its flags: saves that ask get the export sheet, and
/// the group and the categories of the 3D commands their names. Calls nest; each is ended by `Close3DZorUi`.
void Init3DZorUi(unsigned flags = 0);
void Close3DZorUi();
