#pragma once

#include "zortools/shell/crash/CrashReport.h"

struct CModule {
    std::string path;
    uint64_t base, size;
};

/// The calls on the stacks of all threads of the living process, and its modules, as text. No other byte of its memory
/// gets into it.
std::string MakeCrashDump(const CFault& fault, std::vector<CModule>& modules);
/// Exception, processor, system and modules, as XML.
std::string MakeCrashLog(const CFault& fault, const CCrashReport& report, const std::vector<CModule>& modules);
const char* GetCrashTypeName(CrashType type);

/// Writes dump, log and their zip into the user's folder, for the user's eyes only, and enters them in the report.
/// False without a zip.
bool WriteReport(const CFault& fault, CCrashReport& report);
