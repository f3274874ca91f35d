#include "3dzor/scene/3DZor.h"
#include "engine/reduction/Ombrevax.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "frontends/standalone/CommandLine.h"
#include "frontends/standalone/Interrupt.h"
#include "frontends/standalone/ModelHost.h"
#include "frontends/standalone/Texts.h"
#include "platform/core/SafeFile.h"
#include "platform/core/Settings.h"
#include "platform/core/TerminalText.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/application/Version.h"
#include "zortools/foundation/application/ZorTools.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/text/UserTexts.h"

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <fcntl.h>
#include <malloc.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

/// Large models take much less time in large pages. So the heap gets room in advance that is made of them when it is
/// touched, and keeps what has been freed.
void PrepareForLargeModels(std::span<char*> arguments) {
    constexpr size_t kLarge = 1 << 20, kRoomPerByte = 8, kMostRoom = 1 << 30, kPage = 2 << 20;
    size_t largest = 0;
    for (const char* const argument : arguments)
        if (struct stat file; stat(argument, &file) == 0) largest = std::max(largest, size_t(file.st_size));
    if (largest < kLarge) return;
    mallopt(M_MMAP_MAX, 0);
    mallopt(M_ARENA_MAX, 1);
    mallopt(M_TOP_PAD, 64 << 20);
    mallopt(M_TRIM_THRESHOLD, INT_MAX);
    const size_t room = std::min(largest * kRoomPerByte, kMostRoom) / kPage * kPage;
    void* const block = std::aligned_alloc(kPage, room);
    if (block) madvise(block, room, MADV_HUGEPAGE);
    std::free(block);
    // The converters that this process starts can have it from the C library.
    setenv("GLIBC_TUNABLES",
           "glibc.malloc.hugetlb=1:glibc.malloc.mmap_max=0:glibc.malloc.top_pad=67108864:glibc.malloc.arena_max=1", 0);
}

/// A stream that the caller has closed would be taken by the first file that is opened, and our lines would go there.
void OccupyClosedStreams() {
    int stream;
    do stream = open("/dev/null", O_RDONLY); // so that writing fails, as it should
    while (stream >= 0 && stream <= STDERR_FILENO);
    if (stream >= 0) close(stream);
}

/// A "*.stl" that stands for two models looks like a model and its result. So a model that is neither the source nor
/// known to be of our making is replaced only if whoever sits at the terminal agrees, or has said so before.
bool MayReplaceResult(const CCommandLine& line) {
    const CString& result = line.namedResult;
    if (line.replaces || !IsModelOfOthers(result) || fileIsSameFile(result, line.files[0])) return true;
    if (CString reason; !CanReadModel(line.files[0], reason)) return true; // the run will say so, and write nothing
    CFileException refusal(CFileException::none);
    const bool isRefused = !CSafeFile().Create(result, &refusal); // by the system, whatever the user says
    if (isRefused || !isatty(STDIN_FILENO) || !isatty(STDERR_FILENO)) {
        const CString reason = isRefused ? FromUtf8(refusal.what()) : FormatString(TEXT_NOT_REPLACED, result);
        std::fprintf(stderr, "ombrevax: %s\n", ToTerminalText(FormatString(TEXT_FAILED, reason)).c_str());
        return false;
    }
    std::fputs(ToTerminalText(FormatString(TEXT_ASK_TO_REPLACE, result)).c_str(), stderr);
    const int answer = std::getchar();
    return answer != EOF && std::string_view("yYoO").find(char(answer)) != std::string_view::npos;
}

enum EExitStatus { kAllWritten = 0, kSomeFailed = 1, kWrongUsage = 2 };

EExitStatus Run(std::span<char*> arguments) {
    try {
        const CCommandLine line(arguments);
        if (line.wantsHelp) {
            std::fputs(ToUtf8(GetHelp()).c_str(), stdout);
            return kAllWritten;
        }
        if (line.wantsVersion) {
            std::printf("Ombrevax %s\n", ToUtf8(GetProductVersionText()).c_str());
            return kAllWritten;
        }
        if (!MayReplaceResult(line)) return kSomeFailed;
        return CModelHost(line).Run() ? kAllWritten : kSomeFailed;
    } catch (const CUsageError& error) {
        std::fprintf(stderr, "ombrevax: %s\n", ToTerminalText(FromUtf8(error.what())).c_str());
        return kWrongUsage;
    }
}

}

int main(int count, char** arguments) {
    OccupyClosedStreams();
    PrepareForLargeModels(std::span(arguments, size_t(count)));
    setenv("OMBREVAX_NO_WINDOWS", "1", 1); // nor does a converter that crashes open one
    const CInterrupt interrupt;
    SetProfileName(L"Brindlex", L"Ombrevax");
    InitZorTools();
    SetInternalProductName(L"Ombrevax");
    Init3DZor(0);
    InitOmbrevax(0);

    EExitStatus status = Run(std::span(arguments, size_t(count)).subspan(1));
    if (std::fflush(stdout) != 0 || std::ferror(stdout)) {
        std::fprintf(stderr, "ombrevax: %s\n", ToUtf8(LoadStringW(TEXT_OUTPUT_CLOSED)).c_str());
        status = kSomeFailed;
    }

    CloseOmbrevax(0);
    Close3DZor(0);
    CloseZorTools();
    CInterrupt::EndAsRequested();
    return status;
}
