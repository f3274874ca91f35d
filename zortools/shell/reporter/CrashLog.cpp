/*
 * Builds the XML log of a crash: an exception record, the processor, the operating system and the
 * modules, in this order under one root. The kind of fault decides which attributes the exception
 * gets, while the machine is asked anew through uname and sysconf. Modules come from the caller,
 * and their dates are read from the files on disk. Nodes are passed by value, but they are mere
 * handles, so the helpers write into the one document that is saved at the end.
 */
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/reporter/ReportFiles.h"

#include <pugixml.hpp>

#include <cstdio>
#include <sstream>
#include <sys/utsname.h>
#include <unistd.h>

namespace {

// Never returns null: a code that isn't listed gets "EXCEPTION_UNKNOWN".
const char* GetCodeName(uint32_t code) {
    constexpr std::pair<uint32_t, const char*> kNames[] = {
        {0x80000001, "EXCEPTION_GUARD_PAGE"},
        {0x80000002, "EXCEPTION_DATATYPE_MISALIGNMENT"},
        {0x80000003, "EXCEPTION_BREAKPOINT"},
        {0x80000004, "EXCEPTION_SINGLE_STEP"},
        {0xC0000005, "EXCEPTION_ACCESS_VIOLATION"},
        {0xC0000006, "EXCEPTION_IN_PAGE_ERROR"},
        {0xC0000008, "EXCEPTION_INVALID_HANDLE"},
        {0xC000001D, "EXCEPTION_ILLEGAL_INSTRUCTION"},
        {0xC0000025, "EXCEPTION_NONCONTINUABLE_EXCEPTION"},
        {0xC0000026, "EXCEPTION_INVALID_DISPOSITION"},
        {0xC000008C, "EXCEPTION_ARRAY_BOUNDS_EXCEEDED"},
        {0xC000008D, "EXCEPTION_FLT_DENORMAL_OPERAND"},
        {0xC000008E, "EXCEPTION_FLT_DIVIDE_BY_ZERO"},
        {0xC000008F, "EXCEPTION_FLT_INEXACT_RESULT"},
        {0xC0000090, "EXCEPTION_FLT_INVALID_OPERATION"},
        {0xC0000091, "EXCEPTION_FLT_OVERFLOW"},
        {0xC0000092, "EXCEPTION_FLT_STACK_CHECK"},
        {0xC0000093, "EXCEPTION_FLT_UNDERFLOW"},
        {0xC0000094, "EXCEPTION_INT_DIVIDE_BY_ZERO"},
        {0xC0000095, "EXCEPTION_INT_OVERFLOW"},
        {0xC0000096, "EXCEPTION_PRIV_INSTRUCTION"},
        {0xC00000FD, "EXCEPTION_STACK_OVERFLOW"},
    };
    for (const auto& [known, name] : kNames)
        if (known == code) return name;
    return "EXCEPTION_UNKNOWN";
}

// The format must take exactly one unsigned long long. The longest result here, "0x" with 16
// digits and the final zero, needs 19 of the 24 bytes. "%#llx" leaves out the prefix for zero,
// whereas "0x%08llx" pads, so 0x1000 becomes "0x00001000".
std::string ToHex(const char* format, unsigned long long number) {
    char text[24];
    std::snprintf(text, sizeof text, format, number);
    return text;
}

// The document copies name and value, so the temporary string may die at the end of the line.
// Characters such as "<" and "&" need no care from callers, as pugixml escapes them on saving.
void Set(pugi::xml_node node, const char* name, const std::string& value) {
    node.append_attribute(name) = ToUtf8(FromNarrowText(value)).c_str();
}

void WriteException(pugi::xml_node node, const CFault& fault, const CCrashReport& report) {
    Set(node, "ModuleName", ToUtf8(report.program));
    Set(node, "ExceptionType", GetCrashTypeName(fault.type));
    // Without pointers there is no code or address to tell, and such a fault matches none of the
    // branches: it keeps just the module and the type.
    if (fault.type == CR_STRUCTURED_EXCEPTION && fault.hasPointers) {
        Set(node, "ExceptionCode", ToHex("%#llx", fault.code));
        Set(node, "ExceptionDescription", GetCodeName(fault.code));
        Set(node, "ExceptionAddress", ToHex("%#llx", fault.address));
    } else if (fault.type == CR_SIGFPE) {
        // Here the attribute holds the subcode, not the code as above.
        Set(node, "ExceptionCode", ToHex("%#llx", fault.subcode));
    } else if (fault.type == CR_INVALID_PARAMETER) {
        // Texts that the report lacks leave no attribute behind, but the line number is written
        // even then.
        if (report.expression) Set(node, "Expression", ToUtf8(*report.expression));
        if (report.function) Set(node, "Function", ToUtf8(*report.function));
        if (report.sourceFile) Set(node, "File", ToUtf8(*report.sourceFile));
        Set(node, "ExceptionLine", std::to_string(fault.line));
    }
}

void WriteMachine(pugi::xml_node root) {
    utsname system{};
    uname(&system);
    const std::string machine = system.machine;
    // Two machine names are translated; another, say "riscv64", goes into the log unchanged.
    const std::string architecture = machine == "x86_64"    ? "PROCESSOR_ARCHITECTURE_AMD64"
                                     : machine == "aarch64" ? "PROCESSOR_ARCHITECTURE_ARM64"
                                                            : machine;
    const pugi::xml_node processor = root.append_child("Processor");
    Set(processor, "Architecture", architecture);
    Set(processor, "Level", architecture);
    Set(processor, "NumberOfProcessors", std::to_string(sysconf(_SC_NPROCESSORS_ONLN)));

    int major = 0, minor = 0, build = 0;
    // Scanning stops at the first mismatch and leaves the rest at zero: "6.8.0-45-generic" gives
    // 6, 8 and 0, and so does "6.8-rc1". The full release text is kept in CSDVersion.
    std::sscanf(system.release, "%d.%d.%d", &major, &minor, &build);
    const pugi::xml_node node = root.append_child("OperatingSystem");
    Set(node, "MajorVersion", std::to_string(major));
    Set(node, "MinorVersion", std::to_string(minor));
    Set(node, "BuildNumber", std::to_string(build));
    Set(node, "CSDVersion", std::string(system.sysname) + ' ' + system.release);
}

/// A library has its version in its name: "libz.so.1.2.13" is 1.2.13.0.
std::string GetVersion(const std::string& path) {
    int parts[4] = {};
    if (const size_t at = path.rfind(".so."); at != path.npos)
        std::sscanf(path.c_str() + at, ".so.%d.%d.%d.%d", parts, parts + 1, parts + 2, parts + 3);
    return ToUtf8(FormatString(L"%d.%d.%d.%d", parts[0], parts[1], parts[2], parts[3]));
}

void WriteModule(pugi::xml_node node, const CModule& module) {
    CTime written;
    fileGetLastWriteDate(FromUtf8(module.path), written);
    const std::tm at = written.GetLocalTm();
    Set(node, "FullPath", module.path);
    Set(node, "BaseAddress", ToHex("0x%08llx", module.base));
    Set(node, "Size", ToHex("0x%08llx", module.size));
    // Local time, with the month first. tm counts months from 0 and years from 1900, so a month of
    // 2, a day of 5 and a year of 121 begin with "03/05/2021".
    Set(node, "TimeStamp",
        ToUtf8(FormatString(L"%02d/%02d/%04d %02d:%02d:%02d", at.tm_mon + 1, at.tm_mday, at.tm_year + 1900, at.tm_hour,
                            at.tm_min, at.tm_sec)));
    Set(node, "FileVersion", GetVersion(module.path));
    Set(node, "ProductVersion", GetVersion(module.path));
}

}

// The names are found by position, so their order must follow the values of CrashType, and a new
// type needs its name at the matching place.
const char* GetCrashTypeName(CrashType type) {
    constexpr const char* kNames[] = {"WIN32_STRUCTURED_EXCEPTION",
                                      "CPP_TERMINATE_CALL",
                                      "CPP_UNEXPECTED_CALL",
                                      "CPP_PURE_CALL",
                                      "CPP_NEW_OPERATOR_ERROR",
                                      "UNKNOWN",
                                      "INVALID_PARAMETER",
                                      "SIGABRT",
                                      "SIGFPE",
                                      "SIGILL",
                                      "SIGINT",
                                      "SIGSEGV",
                                      "SIGTERM",
                                      "SIGBUS"};
    // The cast turns a negative value into a huge one, so this one comparison catches values
    // beyond either end.
    return kNames[size_t(type) < std::size(kNames) ? type : CR_UNKNOWN];
}

// The modules should already be filled in by MakeCrashDump. With none, the "Modules" element is
// still there, but empty.
std::string MakeCrashLog(const CFault& fault, const CCrashReport& report, const std::vector<CModule>& modules) {
    pugi::xml_document document;
    pugi::xml_node root = document.append_child("Exception");
    WriteException(root.append_child("ExceptionRecord"), fault, report);
    WriteMachine(root);
    pugi::xml_node list = root.append_child("Modules");
    for (const CModule& module : modules) WriteModule(list.append_child("Module"), module);
    std::ostringstream text;
    document.save(text);
    return text.str();
}
