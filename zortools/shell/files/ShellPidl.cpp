/*
 * Describes a place by two parts, m_path on the disk and m_inner within an archive there, so that
 * archives can be browsed like folders. The constructor splits a path into the two and leaves the
 * item invalid if nothing is found. GetChildren lists the places of the computer, a folder or one
 * level of an archive, and sorts the result. Inside an archive a closing slash is what marks a
 * folder, and the methods rely on it. Attributes are read from the disk at each call.
 */
#include "zortools/shell/files/ShellPidl.h"

#include "platform/core/Exceptions.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/filetypes/Zip.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/files/ShellInfo.h"
#include "zortools/shell/files/Texts.h"

#include <algorithm>
#include <filesystem>
#include <linux/magic.h>
#include <set>
#include <sys/vfs.h>
#include <unistd.h>

#include <gio/gunixmounts.h>

namespace fs = std::filesystem;

namespace {

bool HasArchiveName(const CString& name) { return fileGetClass(name) == "ZIP "_4cc; }

// "/a/b/" gives "b". Without any slash ReverseFind returns -1, and the whole text is taken.
CString GetLastName(CString path) {
    fileRemoveSlashTermination(path);
    return path.Mid(path.ReverseFind(L'/') + 1);
}

// Works on the text, so the path need not exist and links are not resolved: "/a/../b/" becomes
// "/b". The constructor needs this single spelling to cut and compare.
CString Normalize(const CString& path) {
    std::error_code ignored;
    CString normal = FromUtf8(fs::absolute(ToUtf8(path), ignored).lexically_normal().native());
    fileRemoveSlashTermination(normal);
    return normal;
}

bool IsSlow(const std::string& path) {
    constexpr unsigned long kSlowKinds[] = {NFS_SUPER_MAGIC,  SMB_SUPER_MAGIC,   CIFS_SUPER_MAGIC, SMB2_SUPER_MAGIC,
                                            FUSE_SUPER_MAGIC, ISOFS_SUPER_MAGIC, UDF_SUPER_MAGIC};
    struct statfs volume;
    // A path that can't be asked counts as not slow.
    return statfs(path.c_str(), &volume) == 0 && std::ranges::count(kSlowKinds, (unsigned long)volume.f_type) > 0;
}

/// Letter case doesn't count, and numbers do by their value.
std::string GetSortKey(const CString& name) {
    constexpr size_t kDigits = 20;
    std::string key;
    const std::string text = ToUtf8(CString(name).MakeLower());
    for (size_t i = 0; i < text.size();) {
        const size_t digits = std::min(text.find_first_not_of("0123456789", i), text.size()) - i;
        // Digits are filled up to 20 places: "a2" gets 19 zeros and "a10" gets 18, so 2 comes
        // before 10. Longer numbers stay as they are.
        if (digits > 0) key.append(kDigits - std::min(digits, kDigits), '0');
        key.append(text, i, std::max<size_t>(digits, 1));
        i += std::max<size_t>(digits, 1);
    }
    // The name as written decides between names that differ just in case. The zero byte sorts
    // below other characters, so "a" stays before "ab".
    return key + '\0' + ToUtf8(name);
}

// '0' or '1' in front puts folders before files. Keys are made once per entry, and the index
// beside them finds the entry again and keeps the old order for equal keys.
void Sort(std::vector<CShellEntry>& entries) {
    std::vector<std::pair<std::string, size_t>> order;
    for (const CShellEntry& entry : entries)
        order.emplace_back((entry.isFolder ? '0' : '1') + GetSortKey(GetLastName(entry.item.GetKey())), order.size());
    std::ranges::sort(order);
    std::vector<CShellEntry> sorted;
    for (const auto& [key, index] : order) sorted.push_back(std::move(entries[index]));
    entries = std::move(sorted);
}

std::vector<CShellEntry> GetPlaces() {
    std::vector<CShellEntry> places;
    const auto add = [&](const CShellPidl& item) {
        // The home folder and "/" may be mounts too, and would otherwise show up twice. An invalid
        // item, such as a missing home folder, is left out.
        if (item.IsValid() && std::ranges::count(places, item, &CShellEntry::item) == 0) places.push_back({item});
    };
    add(CShellPidl(GetWindowsSpecialFolder(CSIDL_PROFILE)));
    add(CShellPidl(L"/"));
    GList* const mounts = g_unix_mounts_get(nullptr);
    for (const GList* each = mounts; each; each = each->next)
        if (auto* const mount = static_cast<GUnixMountEntry*>(each->data); g_unix_mount_guess_should_display(mount))
            add(CShellPidl(FromUtf8(g_unix_mount_get_mount_path(mount))));
    // The mount entries belong to the list, and go with it.
    g_list_free_full(mounts, GDestroyNotify(g_unix_mount_free));
    return places;
}

}

CShellPidl::CShellPidl(const CString& path) {
    if (path.IsEmpty()) return;
    const CString whole = Normalize(path);
    CString onDisk = whole;
    std::error_code ignored;
    // Cuts names off the end until something exists. For /d/a.zip/x/y.txt that is /d/a.zip; the
    // rest, "x/y.txt", becomes `inner`, and its folder is "x/".
    while (!fs::exists(fs::symlink_status(ToUtf8(onDisk), ignored)) && onDisk.ReverseFind(L'/') > 0)
        onDisk.Truncate(onDisk.ReverseFind(L'/'));
    if (!fs::exists(fs::symlink_status(ToUtf8(onDisk), ignored))) return;
    if (onDisk == whole) {
        *this = {whole, {}};
        return;
    }
    const CString inner = whole.Mid(onDisk.GetLength() + 1);
    const CShellPidl folder(onDisk, inner.Left(inner.ReverseFind(L'/') + 1));
    // A rest below anything but an archive names something that doesn't exist, so the item stays
    // invalid.
    if (!CShellPidl(onDisk, {}).IsArchive()) return;
    // Folders in an archive end with a slash, which Normalize has taken off, so both spellings are
    // tried. An archive that can't be read gives no entries, and thus no item.
    for (const CShellEntry& entry : folder.ReadArchive().value_or(std::vector<CShellEntry>()))
        if (entry.item.m_inner == inner || entry.item.m_inner == inner + L'/') *this = entry.item;
}

CShellPidl CShellPidl::Root() { return {{}, {}}; }

bool CShellPidl::IsArchive() const {
    // Within an archive the name has to do. On the disk a folder may have such a name too, and
    // remains a folder.
    return IsInArchive() ? HasArchiveName(m_inner) : HasArchiveName(m_path) && !fileDirectoryExists(m_path);
}

CString CShellPidl::GetPath() const {
    CString path = GetKey();
    if (!IsInArchive() && fileDirectoryExists(path)) fileSlashTerminate(path);
    return path;
}

CString CShellPidl::GetDisplayName() const {
    if (IsRoot()) return LoadStringW(TEXT_COMPUTER);
    // "/" has no last name to show.
    return m_path == L"/" ? LoadStringW(TEXT_FILE_SYSTEM) : GetLastName(GetKey());
}

CString CShellPidl::GetTypeName() const { return ShellGetType(GetPath()); }

unsigned CShellPidl::GetAttributes() const {
    if (!m_isValid) return 0;
    if (IsRoot()) return SHELL_FOLDER | SHELL_FILE_SYSTEM_ANCESTOR | SHELL_READ_ONLY;
    if (IsInArchive()) return SHELL_READ_ONLY | (fileIsSlashTerminated(m_inner) ? unsigned(SHELL_FOLDER) : 0);

    const fs::path path = ToUtf8(m_path);
    std::error_code ignored;
    // Asks about the link itself, while is_directory below follows it: a link to a folder gets
    // both flags, and one that leads nowhere still exists.
    const fs::file_status own = fs::symlink_status(path, ignored);
    if (!fs::exists(own)) return 0;
    unsigned attributes = SHELL_FILE_SYSTEM;
    if (fs::is_symlink(own)) attributes |= SHELL_LINK;
    if (fs::is_directory(path, ignored)) attributes |= SHELL_FOLDER | SHELL_FILE_SYSTEM_ANCESTOR;
    if (path.filename().native().starts_with('.')) attributes |= SHELL_HIDDEN;
    if (IsSlow(path)) attributes |= SHELL_SLOW;
    if (access(path.c_str(), W_OK) != 0) attributes |= SHELL_READ_ONLY;
    // This is "/", which has no name and no parent, so it can't be copied, moved or deleted.
    if (!path.has_filename()) return attributes;
    // access follows links, but copying takes the link itself, which works even if its target
    // can't be read.
    if (fs::is_symlink(own) || access(path.c_str(), R_OK) == 0) attributes |= SHELL_CAN_COPY;
    // Renaming and deleting change the entries of the parent folder, so its rights count and not
    // the file's.
    if (access(path.parent_path().c_str(), W_OK) == 0)
        attributes |= SHELL_CAN_MOVE | SHELL_CAN_RENAME | SHELL_CAN_DELETE;
    return attributes;
}

bool CShellPidl::IsWithin(const CShellPidl& folder) const {
    if (!m_isValid || !folder.m_isValid) return false;
    CString above = folder.GetKey();
    // Without the slash /a/bc would pass for something within /a/b.
    fileSlashTerminate(above);
    return *this == folder || GetKey().Str().starts_with(above.Str());
}

// No value means that the item is invalid or couldn't be read; an empty list means that there is
// nothing in it.
std::optional<std::vector<CShellEntry>> CShellPidl::GetChildren() const {
    if (!m_isValid) return {};
    if (IsRoot()) return GetPlaces();
    auto entries = IsInArchive() || IsArchive() ? ReadArchive() : ReadFolder();
    if (entries) Sort(*entries);
    return entries;
}

std::optional<std::vector<CShellEntry>> CShellPidl::ReadFolder() const {
    std::vector<CShellEntry> entries;
    std::error_code failure, ignored;
    // Moves on with increment, because ++ would throw. An error midway makes the whole listing
    // fail rather than return a part of it.
    for (fs::directory_iterator each(ToUtf8(m_path), failure), end; !failure && each != end; each.increment(failure))
        entries.push_back({{FromUtf8(each->path().native()), {}},
                           each->is_directory(ignored),
                           each->path().filename().native().starts_with('.')});
    if (failure) return {};
    return entries;
}

// The try spans the whole body, so a CFileException at any point gives no value.
std::optional<std::vector<CShellEntry>> CShellPidl::ReadArchive() const try {
    CZip archive;
    archive.Open(m_path);
    std::set<std::wstring> names; // an archive need not list its folders
    for (int i = 0; i < archive.GetCount(); i++) {
        CZipHeader header;
        if (!archive.GetFileInfo(header, i)) continue;
        const std::wstring& name = header.GetFileName().Str();
        if (!name.starts_with(m_inner.Str()) || name == m_inner.Str()) continue;
        const size_t slash = name.find(L'/', m_inner.Str().size());
        // Cuts the name after the next slash: below "x/", the entry "x/y/z.txt" yields the folder
        // "x/y/", and "x/a.txt" stays whole. The set keeps a folder once, however many files lie
        // in it.
        names.insert(name.substr(0, slash == name.npos ? slash : slash + 1));
    }
    std::vector<CShellEntry> entries;
    for (const std::wstring& name : names) entries.push_back({{m_path, name}, name.ends_with(L'/')});
    return entries;
} catch (const CFileException&) {
    return {};
}

// Stops at the first hit, which is cheaper than GetChildren with its full list and sorting. A
// folder that can't be read counts as holding none, and archives are told by their name.
bool CShellPidl::HoldsFolder(bool hidden, bool orArchive) const {
    std::error_code failure, ignored;
    for (fs::directory_iterator each(ToUtf8(m_path), failure), end; !failure && each != end; each.increment(failure)) {
        const std::string name = each->path().filename();
        if (!hidden && name.starts_with('.')) continue;
        if (each->is_directory(ignored) || (orArchive && HasArchiveName(FromUtf8(name)))) return true;
    }
    return false;
}
