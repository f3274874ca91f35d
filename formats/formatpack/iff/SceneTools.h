#pragma once

#include "platform/core/Array.h"
#include "platform/core/Text.h"
#include "zortools/foundation/containers/HashTable.h"

#include <map>
#include <span>
#include <vector>

class C3DParser;
class C3DScene;
class CIffWriter;
class CIoOptions;

/// The most nodes that a file may make by showing things again and again; more call for `RefuseCopies`.
constexpr size_t kMostRepeatedNodes = 1'000'000;

/// The indices of things in an order that has each behind its parent. `parents` holds indices or kIffNone; a circle
/// is broken by taking the parent of one member away.
std::vector<uint32_t> OrderParentsFirst(std::span<uint32_t> parents);

/// The file's folder and all those above it, as absolute paths.
CStringArray GetFoldersUpwards(const CString& fileName);

/// A path from a file with "/" between its folders, and behind its drive.
CString ToSlashedPath(CString path);

/// A name for each material of the scene by its id: not empty, and different from all others in `used`.
std::map<uint32_t, CString> GetUniqueMaterialNames(const C3DScene& scene, CHashTable<CString>& used, int longest = 0);

/// Replaces the file by the writer's; false, with the result code set, when the format could not hold the scene.
bool SaveChunks(CIffWriter& writer, const CString& fileName, C3DParser& parser, CIoOptions& options);
