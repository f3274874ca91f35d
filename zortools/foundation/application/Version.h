#pragma once

#include "zortools/foundation/application/Application.h"

/// The minor number counts hundredths: 10 and 5 are version "10.05".
void GetProductVersionNumbers(int& major, int& minor);
CString GetProductVersionText();

/// What tells this build from others, as in "Mar  7 2026" and "09:05:00".
void GetBuildTime(CString& date, CString& time, const CString& library = GetLibraryPath());
