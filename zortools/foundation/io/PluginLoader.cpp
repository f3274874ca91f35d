/*
 * Checks, opens and counts the shared libraries that provide formats. RegisterIOPlugins goes
 * through the folder and has LoadPlugin look at each file's bytes before the system loads it; the
 * entry function then lists its formats, and those wanted are registered. Each load adds one to a
 * count for its module and entry name, FreePlugin takes one off, and at zero the formats and the
 * library go. Failures are remembered by path and entry name until the process ends. FilterPlugins
 * has to be called before RegisterIOPlugins to have an effect on it.
 */
#include "zortools/foundation/io/PluginLoader.h"

#include "platform/core/SharedLibrary.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/text/Texts.h"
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

struct CLoadedPlugin {
    CSharedLibrary library;
    CString path;
    void* entry = nullptr;
    int loads = 0;
};

/// By module and entry name. Never destroyed: what is still loaded at the end of the process may still be in use.
auto& loadedPlugins = *new std::map<std::pair<void*, CString>, CLoadedPlugin>;
std::set<std::pair<CString, CString>> badPlugins; // by path and entry name
// Empty means that no filter is set and every class is wanted.
std::set<unsigned> wantedClasses;
CString pluginsFolder;

/// A file's bytes in place: only the part that is looked at costs time.
class CFileView {
public:
    explicit CFileView(const CString& path) {
        const int file = ::open(ToUtf8(path).c_str(), O_RDONLY | O_CLOEXEC);
        struct stat info {};
        // A mapping of length zero is an error, so an empty file counts as not open. The mapping
        // outlives the descriptor, which can be closed at once.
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
    // The offset is tested first, so the subtraction cannot wrap. With 10000 bytes and tables at
    // 9000, 15 entries of 64 bytes (960) fit into the remaining 1000, while 20 entries (1280) show
    // that the end is missing.
    return header.e_shoff <= bytes.size() && tables <= bytes.size() - header.e_shoff;
}

/// Where the text that states the release begins in a whole library. Only its constant data is read: the code and the
/// tables are most of the file, and each page that is touched costs time at every start.
size_t FindMark(std::string_view bytes) {
    ElfW(Ehdr) header;
    std::memcpy(&header, bytes.data(), sizeof header);
    // Without a usable section table the whole file is searched, which is slower but finds the
    // same text.
    if (header.e_shnum == 0 || header.e_shentsize != sizeof(ElfW(Shdr))) return bytes.find(ZORTOOLS_PLUGIN_MARK);
    for (size_t i = 0; i < header.e_shnum; i++) {
        ElfW(Shdr) section;
        std::memcpy(&section, bytes.data() + header.e_shoff + i * sizeof section, sizeof section);
        const bool isData = section.sh_type == SHT_PROGBITS && !(section.sh_flags & SHF_EXECINSTR);
        // An offset past the end would make substr throw; a size past the end is merely cut.
        if (!isData || section.sh_offset > bytes.size()) continue;
        const size_t mark = bytes.substr(section.sh_offset, section.sh_size).find(ZORTOOLS_PLUGIN_MARK);
        if (mark != bytes.npos) return section.sh_offset + mark;
    }
    return bytes.npos;
}

/// The entry function of the library that is opened, or null.
void* Open(CSharedLibrary& library, const CString& path, const CString& entryName) {
    const auto refuse = [&](const CString& reason) {
        WarningBox(FormatString(TEXT_FILE_ACCESS_FAILED, fileStripPath(path)), reason);
        return nullptr;
    };
    const CFileView file(path);
    if (!file.IsOpen()) return refuse(LoadStringW(TEXT_ACCESS_REFUSED));
    const std::string_view bytes = file.GetBytes();
    if (!IsWholeLibrary(bytes)) return refuse(LoadStringW(TEXT_BAD_FORMAT));

    const size_t mark = FindMark(bytes);
    // No message here, but LoadPlugin still remembers the file and does not look at it again for
    // this entry.
    if (mark == bytes.npos) return nullptr; // a library that plug-ins need
    const std::string_view rest = bytes.substr(mark + std::strlen(ZORTOOLS_PLUGIN_MARK));
    const std::string release(rest.substr(0, rest.find('\0')));
    // Compared before opening, as opening already runs the library's initializers. Lists of
    // CFileExt and parser objects cross the border as C++ types, so both sides must agree on their
    // layout.
    if (release != ZORTOOLS_RELEASE) return refuse(FormatString(TEXT_OTHER_RELEASE, path, release, ZORTOOLS_RELEASE));

    CString reason;
    if (!library.Open(path, &reason)) return refuse(reason);
    return reinterpret_cast<void*>(library.Find<void()>(ToUtf8(entryName).c_str()));
}

/// False when the plug-in offers none that is wanted.
bool RegisterFormats(IoPluginEntry entry, unsigned kind) {
    CArray<CFileExt> types;
    if (!entry(IO_PLUGIN_LIST, &types)) return false;
    bool isWanted = false;
    for (CFileExt& type : types) {
        if (!(type.m_properties & kind)) continue;
        if (!wantedClasses.empty() && !wantedClasses.contains(type.m_class)) continue;
        // Ties the format to its plug-in: FreePlugin withdraws formats by this entry.
        type.m_entry = entry;
        fileRegisterFile(type);
        isWanted = true;
    }
    return isWanted;
}

const wchar_t* GetEntryName(unsigned kind) {
    // The kind must be exactly one of the two, not a combination; for others the callers do
    // nothing.
    return kind == FILE_3D ? L"Init3DParser" : kind == FILE_IMAGE ? L"InitBitmapParser" : nullptr;
}

}

bool LoadPlugin(const CString& path, const CString& entryName, _DllInfo& info) {
    info = {};
    if (badPlugins.contains({path, entryName})) return false;
    CSharedLibrary library;
    void* const entry = Open(library, path, entryName);
    if (!entry) {
        badPlugins.insert({path, entryName});
        return false;
    }
    // Read before the library is moved away below.
    info = {library.GetHandle(), entry};
    CLoadedPlugin& plugin = loadedPlugins[{info.module, entryName}];
    // The whole entry is overwritten, so the count is carried over: the first load finds 0 and
    // stores 1, a second one of the same module stores 2.
    plugin = {std::move(library), path, entry, plugin.loads + 1};
    return true;
}

void FreePlugin(void* module, const CString& entryName, bool markBad) {
    const auto found = loadedPlugins.find({module, entryName});
    if (found == loadedPlugins.end()) return;
    CLoadedPlugin& plugin = found->second;
    if (markBad) badPlugins.insert({plugin.path, entryName});
    if (--plugin.loads > 0) return;
    // The formats go first, since their entry points into the code that erasing the library may
    // unload.
    fileUnregisterPlugin(reinterpret_cast<IoPluginEntry>(plugin.entry));
    loadedPlugins.erase(found);
}

void FreePlugins(const CString& entryName) {
    // Collected beforehand because FreePlugin erases from the map that is being walked.
    std::vector<void*> modules;
    for (const auto& [key, plugin] : loadedPlugins)
        if (key.second == entryName) modules.push_back(key.first);
    for (void* module : modules) FreePlugin(module, entryName, false);
}

void RegisterIOPlugins(unsigned kind) {
    const wchar_t* entryName = GetEntryName(kind);
    if (!entryName) return;
    for (const CString& path : fileFindFiles(GetPluginsDirectory(), L"*.so")) {
        _DllInfo plugin;
        // A plug-in with nothing wanted is freed at once and marked bad, so later calls skip it,
        // even if FilterPlugins has added one of its classes since.
        if (LoadPlugin(path, entryName, plugin) &&
            !RegisterFormats(reinterpret_cast<IoPluginEntry>(plugin.entry), kind))
            FreePlugin(plugin.module, entryName, true);
    }
}

void FreeIOPlugins(unsigned kind) {
    if (const wchar_t* entryName = GetEntryName(kind)) FreePlugins(entryName);
}

int FilterPlugins(unsigned classCode) {
    wantedClasses.insert(classCode);
    return static_cast<int>(wantedClasses.size());
}

CString GetPluginsDirectory() {
    // The environment wins over SetPluginsDirectory; an empty variable counts as none.
    if (const char* named = std::getenv("OMBREVAX_PLUGINS"); named && *named) return FromUtf8(named) + L"/";
    if (!pluginsFolder.IsEmpty()) return pluginsFolder;
    return fileStripName(GetLibraryPath()) + L"" OMBREVAX_PLUGIN_SUBDIR L"/";
}

void SetPluginsDirectory(const CString& path) {
    if (path.IsEmpty()) return;
    // Cuts after the last slash: "/opt/app/viewer" gives "/opt/app/" and then "/opt/app/plugins/",
    // while "/opt/app/plugins/" stays as it is.
    pluginsFolder = path.Left(path.ReverseFind(L'/') + 1);
    if (CString lower = pluginsFolder; lower.MakeLower().Right(8) != L"plugins/") pluginsFolder += L"plugins/";
}
