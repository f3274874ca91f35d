#pragma once

#include "platform/core/Text.h"

#include <functional>

/// Visits the folders in a folder, each before its own if `recursive`, until the visitor answers false; so does this
/// then. Links are not followed. Paths end with "/".
bool VisitSubFolders(const CString& folder, bool recursive, const std::function<bool(const CString&)>& visit);
