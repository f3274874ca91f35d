#pragma once
#include "platform/core/Text.h"

// Plug-ins are shared libraries in one folder. What cannot be used is reported once and left alone from then on; what
// can be used stays loaded until each of its loads is freed. One thread at a time.

struct _DllInfo {
    void* module = nullptr; ///< stands for the plug-in in `FreePlugin`
    void* entry = nullptr;  ///< the function that was asked for
};

/// Finds the function that the plug-in exports under that name. False, and `info` is empty, when the file was not built
/// for this release of the libraries, cannot be loaded or lacks the function.
bool LoadPlugin(const CString& path, const CString& entryName, _DllInfo& info);
/// Frees one load. With the last one the plug-in's formats and its code go, so no object of its classes may be left.
/// `markBad` makes every later load for that entry fail.
void FreePlugin(void* module, const CString& entryName, bool markBad);
/// Frees one load of every plug-in that was loaded for that entry.
void FreePlugins(const CString& entryName);

/// Registers the formats that the plug-ins in the folder offer, for `FILE_IMAGE` or `FILE_3D`.
void RegisterIOPlugins(unsigned kind);
/// Takes back one such call.
void FreeIOPlugins(unsigned kind);
/// From the first call on only formats of the given classes are registered; returns how many classes were given.
int FilterPlugins(unsigned classCode);

/// The folder that the environment names in OMBREVAX_PLUGINS, else the one set, else the one beside the libraries.
CString GetPluginsDirectory();
/// Sets the "plugins" folder beside a program, or that folder itself.
void SetPluginsDirectory(const CString& path);
