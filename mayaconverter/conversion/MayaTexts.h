#pragma once

#include "platform/core/Text.h"
#include "platform/maya/MayaGraph.h"

enum MayaTextId : unsigned { kNoMeshText = 17100, kCannotUpdateText, kCannotWriteText };

/// Files hold UTF-8 or, from Windows, code page 1252.
CString FromMayaText(std::string_view text);
CString GetErrorText(const CMayaError& error);
CString GetLossText(MayaLoss kind, const std::set<std::string>& names);
