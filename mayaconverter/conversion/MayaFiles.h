#pragma once

#include "zortools/foundation/io/IoOptions.h"

#include <functional>

class C3DScene;

// Whole files. None of these throws: the log tells why one failed, and what was left out.

/// The visible meshes, with their points in the world and Maya's (x, y, z) as (x, -z, y). A new scene; null when the
/// file cannot be read or no mesh remains.
C3DScene* ReadMayaFile(const CString& path, CIoOptions& log);
/// Writes a text file anew, with the coordinates as they are. ".mb" gives `IO_WRONG_OPTIONS`.
/// The bytes go into the file `filled`, if another process has made one to put in its place itself. The work ends when
/// `isWanted` denies it.
IO_FILE_RESULT WriteMayaFile(const CString& path, C3DScene& scene, CIoOptions& log, const CString& filled = {},
                             const std::function<bool()>& isWanted = {});
/// Writes a copy of a text file in which the meshes that the scene's nodes were read from are replaced.
IO_FILE_RESULT UpdateMayaFile(const CString& destination, const CString& source, C3DScene& scene, CIoOptions& log);
