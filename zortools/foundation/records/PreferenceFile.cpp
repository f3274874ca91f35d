#include "platform/core/SafeFile.h"
#include "zortools/foundation/records/CustomData.h"

#include <filesystem>
#include <stdexcept>

// A preference file is a 32-bit count and that many entries.

namespace {

struct Entry {
    uint32_t key1;
    uint32_t key2;
    CCustomData record;

    bool HasKeys(uint32_t wanted1, uint32_t wanted2) const { return key1 == wanted1 && key2 == wanted2; }
};

/// Hands the entries over until `use` returns false.
template <class Use> void ReadEntries(CFile& file, Use use) {
    CArchiveEx archive(&file, CArchive::load);
    int32_t count;
    archive >> count;
    for (; count > 0; --count) {
        Entry entry;
        archive >> entry.key1 >> entry.key2;
        entry.record.Serialize(archive);
        if (!use(std::move(entry))) return;
    }
}

void WriteEntries(CFile& file, std::vector<Entry>& entries) {
    CArchiveEx archive(&file, CArchive::store);
    archive << int32_t(entries.size());
    for (Entry& entry : entries) {
        archive << entry.key1 << entry.key2;
        entry.record.Serialize(archive);
    }
    archive.Close();
}

/// The other entries of the old file. One that is damaged is set aside, and what could be read of it stays in use.
std::vector<Entry> ReadOtherEntries(const CString& path, uint32_t key1, uint32_t key2) {
    std::vector<Entry> entries;
    CFile file;
    CFileException reason(CFileException::none);
    if (!file.Open(path, CFile::modeRead, &reason)) {
        if (reason.m_cause == CFileException::fileNotFound) return entries;
        throw reason;
    }
    bool isDamaged = false;
    try {
        ReadEntries(file, [&](Entry&& entry) {
            if (!entry.HasKeys(key1, key2)) entries.push_back(std::move(entry));
            return true;
        });
    } catch (const CFileException& failure) {
        if (failure.m_systemError != 0) throw; // the disk's fault: the file may be sound
        isDamaged = true;
    } catch (const CArchiveException&) {
        isDamaged = true;
    }
    if (isDamaged) std::filesystem::rename(ToUtf8(path), ToUtf8(path) + ".damaged");
    return entries;
}

} // namespace

bool CCustomData::LoadFromPrefs(const CString& path, uint32_t key1, uint32_t key2) {
    RemoveAll();
    bool found = false;
    try {
        CFile file(path, CFile::modeRead);
        ReadEntries(file, [&](Entry&& entry) {
            found = entry.HasKeys(key1, key2);
            if (found) *this = std::move(entry.record);
            return !found;
        });
    } catch (const std::runtime_error&) { // missing or damaged: the caller has his defaults
    }
    return found;
}

bool CCustomData::SaveToPrefs(const CString& path, uint32_t key1, uint32_t key2) const {
    try {
        std::vector<Entry> entries = ReadOtherEntries(path, key1, key2);
        entries.push_back({key1, key2, *this});
        std::filesystem::create_directories(std::filesystem::absolute(ToUtf8(path)).parent_path());
        CSafeFile file(path);
        WriteEntries(file, entries);
        file.Commit();
        return true;
    } catch (const std::runtime_error&) {
        return false;
    }
}
