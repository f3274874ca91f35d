/*
 * Keeps an ordered list of files and, apart from it, a cache of their documents, tied together
 * only by path. Methods that take a file name look up its index and pass it to the version that
 * takes an index, which checks the range. The cache is ordered by age with the newest at the back,
 * and documents leave it through Drop, which decides whether they are deleted. Adding a document
 * or setting the level makes AdjustCache drop the oldest.
 */
#include "zortools/foundation/filetypes/DocumentFileList.h"

#include "zortools/foundation/files/FileSystem.h"

#include <algorithm>

std::unique_ptr<DocumentFileInfo> CDocumentFileList::GetDocumentFileInfo(const CFileNameSpec& file) const {
    return std::make_unique<DocumentFileInfo>(CFileNameSpec(file.GetFileName(), 0));
}

bool CDocumentFileList::InsertFile(unsigned index, const CFileNameSpec& file, void* document, unsigned cacheFlags) {
    return InsertFile(index, GetDocumentFileInfo(file), document, cacheFlags);
}

bool CDocumentFileList::InsertFile(unsigned index, std::unique_ptr<DocumentFileInfo> entry, void* document,
                                   unsigned cacheFlags) {
    // An index equal to the count is allowed and appends. On a refusal the document has not been
    // taken over and remains the caller's.
    if (index > GetFileNbr()) return false;
    // The path is read before the entry is moved into the list, which leaves the pointer empty.
    if (document) AddDocumentToCache(entry->GetFilePath(), document, cacheFlags);
    m_files.insert(m_files.begin() + index, std::move(entry));
    return true;
}

unsigned CDocumentFileList::AddHeapFile(const CFileNameSpec& file, void* document, unsigned cacheFlags) {
    // The files already listed move up by one index. The return value is the new count, not the
    // index of the file.
    InsertFile(0, file, document, cacheFlags);
    return GetFileNbr();
}

unsigned CDocumentFileList::AddTailFile(const CFileNameSpec& file, void* document, unsigned cacheFlags) {
    InsertFile(GetFileNbr(), file, document, cacheFlags);
    return GetFileNbr();
}

bool CDocumentFileList::RemoveFile(unsigned index, bool keepDocument) {
    if (index >= GetFileNbr()) return false;
    // Has to come before the erase, which destroys the entry that holds the path. With
    // `keepDocument` the document is only forgotten, and deleting it is up to the caller.
    RemoveDocumentFromCache(m_files[index]->GetFilePath(), keepDocument);
    m_files.erase(m_files.begin() + index);
    return true;
}

bool CDocumentFileList::RemoveFile(const CFileNameSpec& file, bool keepDocument) {
    // An unknown file gives kNoFile, which the range check of the other version has to turn down;
    // the further versions by name rely on this too.
    return RemoveFile(GetFileIndex(file), keepDocument);
}

void CDocumentFileList::RemoveAll() {
    m_files.clear();
    FreeCache();
}

void CDocumentFileList::FreeCache() {
    while (!m_cache.empty()) Drop(m_cache.begin(), false);
}

bool CDocumentFileList::RenameFile(unsigned index, const CFileNameSpec& newName) {
    if (index >= GetFileNbr()) return false;
    const CString oldName = m_files[index]->GetFilePath();
    // The cache finds documents by path, so one left under the old name would no longer be found
    // for this file.
    for (CachedDocument& cached : m_cache)
        if (cached.path == oldName) cached.path = newName;
    m_files[index]->SetFilePath(newName);
    return true;
}

bool CDocumentFileList::RenameFile(const CFileNameSpec& oldName, const CFileNameSpec& newName) {
    return RenameFile(GetFileIndex(oldName), newName);
}

CFileNameSpec CDocumentFileList::GetFilePath(unsigned index) const {
    return index < GetFileNbr() ? m_files[index]->GetFilePath() : CFileNameSpec();
}

unsigned CDocumentFileList::GetFileIndex(const CFileNameSpec& file) const {
    const auto found = std::ranges::find(
        m_files, file.GetFileName(), [](const auto& f) -> const CString& { return f->GetFilePath().GetFileName(); });
    return found == m_files.end() ? kNoFile : static_cast<unsigned>(found - m_files.begin());
}

CString CDocumentFileList::GetUniqueFileName(const CString& name) const {
    const CString base = name.Find(L'/') < 0 ? fileGetCurrentDirectory() + name : name;
    CString candidate = base;
    // A name is taken when it is on the disk or in the list, as a listed file need not exist yet.
    // Each number is put behind the base, so "a" is followed by "a - 1" and "a - 2", not by "a - 1
    // - 2".
    for (int i = 1; fileExists(candidate) || GetFileIndex(CFileNameSpec(candidate, 0)) != kNoFile; i++)
        candidate.Format(L"%s - %d", base, i);
    return candidate;
}

const void* CDocumentFileList::ReadFile(unsigned index, unsigned flags, CWnd* parent) {
    return index < GetFileNbr() ? ReadDocument(*m_files[index], flags, parent) : nullptr;
}

const void* CDocumentFileList::ReadFile(const CFileNameSpec& file, unsigned flags, CWnd* parent) {
    return ReadFile(GetFileIndex(file), flags, parent);
}

CLayerBitmap* CDocumentFileList::GetFileBitmap(unsigned index, int width, int height, unsigned flags, CWnd* parent) {
    return index < GetFileNbr() ? GetDocumentBitmap(*m_files[index], width, height, flags, parent) : nullptr;
}

CLayerBitmap* CDocumentFileList::GetFileBitmap(const CFileNameSpec& file, int width, int height, unsigned flags,
                                               CWnd* parent) {
    return GetFileBitmap(GetFileIndex(file), width, height, flags, parent);
}

bool CDocumentFileList::InvalidateFile(unsigned index) {
    if (index >= GetFileNbr()) return false;
    // The file stays in the list and only its document goes, even a pinned one. The result is true
    // also when nothing was cached.
    RemoveDocumentFromCache(m_files[index]->GetFilePath(), false);
    return true;
}

void CDocumentFileList::SetCacheLevel(unsigned level) {
    m_cacheLevel = level;
    AdjustCache(level);
}

bool CDocumentFileList::SetDocumentCacheFlag(const CFileNameSpec& file, unsigned cacheFlags) {
    const auto cached = FindDocument(file);
    if (cached == m_cache.end()) return false;
    // FindDocument returns a constant iterator, so the entry is reached by its index to be
    // changed. A document that loses its pin stays until the cache is next adjusted.
    m_cache[static_cast<size_t>(cached - m_cache.begin())].flags = cacheFlags;
    return true;
}

void CDocumentFileList::AddDocumentToCache(const CFileNameSpec& file, void* document, unsigned cacheFlags) {
    // When the same document is added again, only its entry goes; deleting it would leave the new
    // entry with a dead pointer. The entry returns at the back as the newest.
    if (const auto old = FindDocument(file); old != m_cache.end()) Drop(old, old->document == document);
    if (!document) return;
    // Makes room for the one to come: level 3 leaves 2 and ends with 3. Level 0 counts as 1 here,
    // so the newest document stays even then.
    AdjustCache(std::max(m_cacheLevel, 1u) - 1);
    m_cache.push_back({file, document, cacheFlags});
}

void CDocumentFileList::RemoveDocumentFromCache(const CFileNameSpec& file, bool keepDocument) {
    if (const auto cached = FindDocument(file); cached != m_cache.end()) Drop(cached, keepDocument);
}

void* CDocumentFileList::GetCachedDocument(const CFileNameSpec& file) const {
    // A lookup does not move the entry, so age counts from adding and not from the last use.
    const auto cached = FindDocument(file);
    return cached == m_cache.end() ? nullptr : cached->document;
}

CDocumentFileList::Cache::const_iterator CDocumentFileList::FindDocument(const CString& path) const {
    return std::ranges::find(m_cache, path, &CachedDocument::path);
}

void CDocumentFileList::Drop(Cache::const_iterator cached, bool keepDocument) {
    // Copied because the erase ends the iterator. The entry is gone before the document is
    // deleted, so the cache does not hold a dead pointer meanwhile.
    const CachedDocument dropped = *cached;
    m_cache.erase(cached);
    if (!keepDocument && !(dropped.flags & DOCUMENT_BORROWED)) DeleteDocument(dropped.document);
}

/// Drops the oldest documents until `level` are left, the pinned ones aside.
void CDocumentFileList::AdjustCache(unsigned level) {
    const auto isFree = [](const CachedDocument& c) { return !(c.flags & (DOCUMENT_BORROWED | DOCUMENT_PINNED)); };
    // Borrowed and pinned documents are neither counted nor dropped. Of 5 entries with 2 pinned,
    // level 1 drops the 2 oldest of the other 3 and leaves 3 in all.
    for (auto free = std::ranges::count_if(m_cache, isFree); free > level; free--)
        Drop(std::ranges::find_if(m_cache, isFree), false);
}
