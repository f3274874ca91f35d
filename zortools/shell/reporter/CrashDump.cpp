/*
 * Turns a living process into a text of its thread stacks and modules, by means of libdwfl. A
 * session first learns the modules of the process, then attaches to its threads and walks their
 * frames, and last the memory map is read for the module list. One dump object travels through the
 * library's callbacks as their untyped data; it gathers the text and remembers places already
 * described. The module list also goes back to the caller.
 */
#include "zortools/shell/reporter/ReportFiles.h"

#include <cxxabi.h>
#include <elfutils/libdwfl.h>

#include <fstream>
#include <map>
#include <memory>
#include <sstream>

namespace {

constexpr int kMostFrames = 128; // a stack that ran over has many thousands

// Threads come in the library's order, so the reporting one gets a buffer of its own and can be
// printed first.
struct CDump {
    const CFault& fault;
    Dwfl* process;
    std::ostringstream faulting{}, others{};
    std::map<Dwarf_Addr, std::string> places{}; // each search reads all symbols of a module, and threads are much alike
};

// A name that is no mangled C++ one, such as "main", makes the demangler return null and is used
// as it stands. The result is allocated with malloc, hence the deleter.
std::string Demangle(const char* symbol) {
    const std::unique_ptr<char, decltype(&std::free)> name(abi::__cxa_demangle(symbol, nullptr, nullptr, nullptr),
                                                           &std::free);
    return name ? name.get() : symbol;
}

/// "0x7f01 Function(int) in /path/module+0x1f01"
const std::string& DescribePlace(CDump& dump, Dwarf_Addr address) {
    // An empty text marks a place not yet described, as a finished one begins with "0x". The
    // returned reference stays valid while others are added, because a map doesn't move its
    // elements.
    std::string& place = dump.places[address];
    if (!place.empty()) return place;
    std::ostringstream out;
    out << "0x" << std::hex << address;
    if (Dwfl_Module* const module = dwfl_addrmodule(dump.process, address)) {
        Dwarf_Addr base = 0;
        const char* const path = dwfl_module_info(module, nullptr, &base, nullptr, nullptr, nullptr, nullptr, nullptr);
        if (const char* symbol = dwfl_module_addrname(module, address)) out << ' ' << Demangle(symbol);
        out << " in " << path << "+0x" << address - base;
    }
    return place = out.str();
}

// Returns DWARF_CB_OK even when the stack can't be read, so that the walk goes on to the next
// thread.
int WriteThread(Dwfl_Thread* thread, void* data) {
    CDump& dump = *static_cast<CDump*>(data);
    const bool isFaulting = dwfl_thread_tid(thread) == dump.fault.thread;
    struct CStack {
        std::ostream& out;
        CDump& dump;
        int count = 0;
    } stack{isFaulting ? dump.faulting : dump.others, dump};
    stack.out << "\nThread " << dwfl_thread_tid(thread) << (isFaulting ? " (reporting)\n" : "\n");
    const auto writeFrame = [](Dwfl_Frame* frame, void* data) -> int {
        CStack& stack = *static_cast<CStack*>(data);
        Dwarf_Addr address = 0;
        bool isRunning = false; // else the address is the one behind a call
        if (!dwfl_frame_pc(frame, &address, &isRunning)) return DWARF_CB_ABORT;
        // A return address may already belong to the next function if the call was the last
        // instruction. One less lies within the call: for a return to 0x1005, the place shown is
        // 0x1004.
        stack.out << "  #" << stack.count << ' ' << DescribePlace(stack.dump, isRunning ? address : address - 1)
                  << '\n';
        return ++stack.count < kMostFrames ? DWARF_CB_OK : DWARF_CB_ABORT;
    };
    // Stopping at the limit gives a positive result, so only real failures get here. If some
    // frames were written before the failure, they stand without a message.
    if (dwfl_thread_getframes(thread, writeFrame, &stack) < 0 && stack.count == 0)
        stack.out << "  " << dwfl_errmsg(-1) << '\n';
    return DWARF_CB_OK;
}

/// The files with code; models and fonts are mapped, too.
void ListModules(const CDump& dump, std::vector<CModule>& modules) {
    std::ifstream maps("/proc/" + std::to_string(dump.fault.process) + "/maps");
    for (std::string range, rights, rest; std::getline(maps >> range >> rights, rest);) {
        if (rights.find('x') == rights.npos) continue;
        // The conversion stops at the dash, so "7f12a000-7f12b000" gives the start of the range,
        // 0x7f12a000.
        Dwfl_Module* const module = dwfl_addrmodule(dump.process, std::stoull(range, nullptr, 16));
        Dwarf_Addr base = 0, end = 0;
        const char* const path = dwfl_module_info(module, nullptr, &base, &end, nullptr, nullptr, nullptr, nullptr);
        // A module may have several executable ranges. They follow each other in the map and share
        // a base, so only the first one adds an entry.
        if (path && (modules.empty() || modules.back().base != base)) modules.push_back({path, base, end - base});
    }
}

}

std::string MakeCrashDump(const CFault& fault, std::vector<CModule>& modules) {
    Dwfl_Callbacks callbacks{};
    callbacks.find_elf = dwfl_linux_proc_find_elf;
    callbacks.find_debuginfo = [](auto...) { return -1; }; // the usual search may ask servers
    const std::unique_ptr<Dwfl, decltype(&dwfl_end)> process(dwfl_begin(&callbacks), &dwfl_end);
    // The modules must be reported before anything is looked up or attached, since addresses are
    // resolved against them.
    dwfl_linux_proc_report(process.get(), fault.process);
    dwfl_report_end(process.get(), nullptr, nullptr);

    std::ostringstream out;
    out << GetCrashTypeName(fault.type) << " in process " << fault.process << '\n';
    CDump dump{fault, process.get()};
    if (fault.address) out << "At " << DescribePlace(dump, fault.address) << '\n';
    // With false, the library stops the threads itself instead of taking them as stopped already.
    // If attaching fails, the module list is still written.
    if (dwfl_linux_proc_attach(process.get(), fault.process, false) == 0)
        dwfl_getthreads(process.get(), WriteThread, &dump);
    else
        out << "The stacks cannot be read.\n";
    out << dump.faulting.str() << dump.others.str() << "\nModules\n" << std::hex;
    ListModules(dump, modules);
    for (const CModule& module : modules)
        out << "  0x" << module.base << "-0x" << module.base + module.size << ' ' << module.path << '\n';
    return out.str();
}
