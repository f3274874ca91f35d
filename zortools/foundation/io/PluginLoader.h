#pragma once
#include "platform/core/Text.h"

// Plug-ins are shared libraries in one folder. What cannot be used is reported once and left alone from then on; what
// can be used stays loaded, since its formats point into it. One thread at a time.

/// The function that the plug-in exports under that name; null when the file was not built for this release of the
/// libraries, cannot be loaded or lacks the function.
void* LoadPlugin(const CString& path, const CString& entryName);

/// Registers the formats that the plug-ins in the folder offer, for `FILE_IMAGE` or `FILE_3D`.
void RegisterIOPlugins(unsigned kind);
/// From the first call on only formats of the given classes are registered; returns how many classes were given.
int FilterPlugins(unsigned classCode);

/// The folder that the environment names in OMBREVAX_PLUGINS, else the one set, else the one beside the libraries.
CString GetPluginsDirectory();
/// Sets the "plugins" folder beside a program, or that folder itself.
void SetPluginsDirectory(const CString& path);
