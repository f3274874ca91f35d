/*
 * Finds plug-in libraries, checks them before loading and registers the file formats they list.
 * RegisterIOPlugins runs the whole path: folder, LoadPlugin, then RegisterFormats. The folder and
 * the class filter are shared state, so they must be set before it is called.
 */
#include "zortools/foundation/PluginLoader.h"

#include "platform/core/File.h"
#include "platform/core/SharedLibrary.h"
#include "zortools/foundation/Application.h"
#include "zortools/foundation/FilePath.h"
#include "zortools/foundation/FileSystem.h"
#include "zortools/foundation/MessageBox.h"
#include "zortools/foundation/RegisteredFile.h"
#include "zortools/foundation/UserTexts.h"

#include <cstdlib>
#include <cstring>
#include <link.h>
#include <map>
#include <set>

namespace {

std::map<std::pair<CString, CString>, void*> plugins; // by path and entry name; null for one that is of no use
// While this is empty, formats of every class are accepted.
std::set<unsigned> wantedClasses;
CString pluginsFolder;

/// False for a file that was cut short: the system would crash on loading it.
bool IsWholeLibrary(const std::string& bytes) {
    ElfW(Ehdr) header;
    if (bytes.size() < sizeof header || !bytes.starts_with(ELFMAG)) return false;
    std::memcpy(&header, bytes.data(), sizeof header);
    const size_t tables = size_t(header.e_shnum) * header.e_shentsize; // the last thing in the file
    // Testing e_shoff first keeps the subtraction from wrapping. With 1000 bytes, tables of 128
    // bytes at offset 900 are refused, as only 100 remain.
    return header.e_shoff <= bytes.size() && tables <= bytes.size() - header.e_shoff;
}

void* Load(const CString& path, const CString& entryName) {
    const auto refuse = [&](const CString& reason) {
        WarningBox(FormatString(5351, fileStripPath(path)), reason);
        return nullptr;
    };
    CFile file;
    if (!file.Open(path, CFile::modeRead)) return refuse(LoadStringW(5347));
    std::string bytes(file.GetLength(), 0);
    // Trimmed to what was really read, so a short read also fails the check below.
    bytes.resize(file.Read(bytes.data(), bytes.size()));
    if (!IsWholeLibrary(bytes)) return refuse(LoadStringW(5348));

    const size_t mark = bytes.find(ZORTOOLS_PLUGIN_MARK);
    if (mark == bytes.npos) return nullptr; // a library that plug-ins need
    // The release text follows the mark directly and ends at the next zero byte, where c_str()
    // stops.
    const std::string release = bytes.c_str() + mark + std::strlen(ZORTOOLS_PLUGIN_MARK);
    if (release != ZORTOOLS_RELEASE) return refuse(FormatString(5148, path, release, ZORTOOLS_RELEASE));

    CSharedLibrary library;
    CString reason;
    if (!library.Open(path, &reason)) return refuse(reason);
    void* entry = reinterpret_cast<void*>(library.Find<void()>(ToUtf8(entryName).c_str()));
    // The entry points into the library, which therefore has to stay loaded.
    if (entry) library.Release();
    return entry;
}

void RegisterFormats(IoPluginEntry entry, unsigned kind) {
    CArray<CFileExt> types;
    if (!entry(IO_PLUGIN_LIST, &types)) return;
    for (CFileExt& type : types) {
        if (!(type.m_properties & kind)) continue;
        if (!wantedClasses.empty() && !wantedClasses.contains(type.m_class)) continue;
        // The stored entry leads from the registered format back to its plug-in.
        type.m_entry = entry;
        fileRegisterFile(type);
    }
}

}

void* LoadPlugin(const CString& path, const CString& entryName) {
    // Failures are kept as null too, so the same path and entry name are not tried, or warned
    // about, twice.
    const auto [place, isNew] = plugins.try_emplace({path, entryName});
    if (isNew) place->second = Load(path, entryName);
    return place->second;
}

void RegisterIOPlugins(unsigned kind) {
    // Only a single kind matches; combined flags yield no entry name and register nothing.
    const wchar_t* entryName = kind == FILE_3D ? L"Init3DParser" : kind == FILE_IMAGE ? L"InitBitmapParser" : nullptr;
    if (!entryName) return;
    for (const CString& path : fileFindFiles(GetPluginsDirectory(), L"*.so"))
        if (void* entry = LoadPlugin(path, entryName)) RegisterFormats(reinterpret_cast<IoPluginEntry>(entry), kind);
}

int FilterPlugins(unsigned classCode) {
    wantedClasses.insert(classCode);
    // Counts distinct classes, so asking for the same one twice does not raise the result.
    return static_cast<int>(wantedClasses.size());
}

CString GetPluginsDirectory() {
    // A non-empty environment variable wins over the folder that was set, which in turn wins over
    // the one beside the library.
    if (const char* named = std::getenv("OMBREVAX_PLUGINS"); named && *named) return FromUtf8(named) + L"/";
    if (!pluginsFolder.IsEmpty()) return pluginsFolder;
    return fileStripName(GetLibraryPath()) + L"" OMBREVAX_PLUGIN_SUBDIR L"/";
}

void SetPluginsDirectory(const CString& path) {
    if (path.IsEmpty()) return;
    // Keeps everything up to the last slash: "/opt/app/tool" gives "/opt/app/plugins/", while
    // "/opt/Plugins/x" stays "/opt/Plugins/", since case is ignored.
    pluginsFolder = path.Left(path.ReverseFind(L'/') + 1);
    if (CString lower = pluginsFolder; lower.MakeLower().Right(8) != L"plugins/") pluginsFolder += L"plugins/";
}
