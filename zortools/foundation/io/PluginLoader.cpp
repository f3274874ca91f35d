#include "zortools/foundation/io/PluginLoader.h"

#include "platform/core/SharedLibrary.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/MessageBox.h"

#include <cstdlib>
#include <cstring>
#include <fcntl.h>
#include <link.h>
#include <map>
#include <set>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

std::map<std::pair<CString, CString>, void*> plugins; // by path and entry name; null for one that is of no use
std::set<unsigned> wantedClasses;
CString pluginsFolder;

/// A file's bytes in place: only the part that is looked at costs time.
class CFileView {
public:
    explicit CFileView(const CString& path) {
        const int file = ::open(ToUtf8(path).c_str(), O_RDONLY | O_CLOEXEC);
        struct stat info {};
        if (file >= 0 && ::fstat(file, &info) == 0 && info.st_size > 0) {
            m_size = size_t(info.st_size);
            m_bytes = ::mmap(nullptr, m_size, PROT_READ, MAP_PRIVATE, file, 0);
        }
        if (file >= 0) ::close(file);
    }
    ~CFileView() {
        if (IsOpen()) ::munmap(m_bytes, m_size);
    }
    CFileView(const CFileView&) = delete;
    CFileView& operator=(const CFileView&) = delete;

    bool IsOpen() const { return m_bytes != MAP_FAILED; }
    std::string_view GetBytes() const { return {static_cast<const char*>(m_bytes), m_size}; }

private:
    void* m_bytes = MAP_FAILED;
    size_t m_size = 0;
};

/// False for a file that was cut short: the system would crash on loading it.
bool IsWholeLibrary(std::string_view bytes) {
    ElfW(Ehdr) header;
    if (bytes.size() < sizeof header || !bytes.starts_with(ELFMAG)) return false;
    std::memcpy(&header, bytes.data(), sizeof header);
    const size_t tables = size_t(header.e_shnum) * header.e_shentsize; // the last thing in the file
    return header.e_shoff <= bytes.size() && tables <= bytes.size() - header.e_shoff;
}

void* Load(const CString& path, const CString& entryName) {
    const auto refuse = [&](const CString& reason) {
        WarningBox(FormatString(5351, fileStripPath(path)), reason);
        return nullptr;
    };
    const CFileView file(path);
    if (!file.IsOpen()) return refuse(LoadStringW(5347));
    const std::string_view bytes = file.GetBytes();
    if (!IsWholeLibrary(bytes)) return refuse(LoadStringW(5348));

    const size_t mark = bytes.find(ZORTOOLS_PLUGIN_MARK);
    if (mark == bytes.npos) return nullptr; // a library that plug-ins need
    const std::string_view rest = bytes.substr(mark + std::strlen(ZORTOOLS_PLUGIN_MARK));
    const std::string release(rest.substr(0, rest.find('\0')));
    if (release != ZORTOOLS_RELEASE) return refuse(FormatString(5148, path, release, ZORTOOLS_RELEASE));

    CSharedLibrary library;
    CString reason;
    if (!library.Open(path, &reason)) return refuse(reason);
    void* entry = reinterpret_cast<void*>(library.Find<void()>(ToUtf8(entryName).c_str()));
    if (entry) library.Release();
    return entry;
}

void RegisterFormats(IoPluginEntry entry, unsigned kind) {
    CArray<CFileExt> types;
    if (!entry(IO_PLUGIN_LIST, &types)) return;
    for (CFileExt& type : types) {
        if (!(type.m_properties & kind)) continue;
        if (!wantedClasses.empty() && !wantedClasses.contains(type.m_class)) continue;
        type.m_entry = entry;
        fileRegisterFile(type);
    }
}

}

void* LoadPlugin(const CString& path, const CString& entryName) {
    const auto [place, isNew] = plugins.try_emplace({path, entryName});
    if (isNew) place->second = Load(path, entryName);
    return place->second;
}

void RegisterIOPlugins(unsigned kind) {
    const wchar_t* entryName = kind == FILE_3D ? L"Init3DParser" : kind == FILE_IMAGE ? L"InitBitmapParser" : nullptr;
    if (!entryName) return;
    for (const CString& path : fileFindFiles(GetPluginsDirectory(), L"*.so"))
        if (void* entry = LoadPlugin(path, entryName)) RegisterFormats(reinterpret_cast<IoPluginEntry>(entry), kind);
}

int FilterPlugins(unsigned classCode) {
    wantedClasses.insert(classCode);
    return static_cast<int>(wantedClasses.size());
}

CString GetPluginsDirectory() {
    if (const char* named = std::getenv("OMBREVAX_PLUGINS"); named && *named) return FromUtf8(named) + L"/";
    if (!pluginsFolder.IsEmpty()) return pluginsFolder;
    return fileStripName(GetLibraryPath()) + L"" OMBREVAX_PLUGIN_SUBDIR L"/";
}

void SetPluginsDirectory(const CString& path) {
    if (path.IsEmpty()) return;
    pluginsFolder = path.Left(path.ReverseFind(L'/') + 1);
    if (CString lower = pluginsFolder; lower.MakeLower().Right(8) != L"plugins/") pluginsFolder += L"plugins/";
}
