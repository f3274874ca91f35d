/*
 * Numbers the message texts of the conversion and declares how errors and losses become text.
 */
#pragma once

#include "platform/core/Text.h"
#include "platform/maya/MayaGraph.h"

enum MayaTextId : unsigned { kNoMeshText = 17100, kCannotUpdateText, kCannotWriteText };

CString GetErrorText(const CMayaError& error);
CString GetLossText(MayaLoss kind, const std::set<std::string>& names);
