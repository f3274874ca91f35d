#pragma once
#include "platform/core/Wnd.h"
#include "zortools/foundation/filetypes/FileNameSpec.h"
#include "zortools/foundation/records/CustomData.h"
#include "zortools/foundation/threads/CriticalSection.h"

#include <memory>
#include <vector>

class CLayerBitmap;

/// One file of a list; lists of their own kinds of documents may derive from it.
class DocumentFileInfo {
public:
    explicit DocumentFileInfo(const CFileNameSpec& path = {}) : m_path(path) {}
    virtual ~DocumentFileInfo() = default;
    const CFileNameSpec& GetFilePath() const { return m_path; }
    void SetFilePath(const CFileNameSpec& path) { m_path = path; }

private:
    CFileNameSpec m_path;
};

enum DocumentCacheFlags : unsigned {
    DOCUMENT_BORROWED = 0x1, ///< neither evicted nor ever deleted by the list
    DOCUMENT_PINNED = 0x2,   ///< not evicted, but deleted with its file
};

/// The files that a document window steps through, with the documents used last kept loaded. What a document is, and
/// how it is read, is left to the derived class, whose destructor calls `RemoveAll`.
class CDocumentFileList {
public:
    static constexpr unsigned kNoFile = 0xFFFFFFFF;

    /// `cacheLevel`: how many documents stay loaded, the pinned ones aside.
    explicit CDocumentFileList(unsigned cacheLevel = 4) : m_cacheLevel(cacheLevel) {}
    virtual ~CDocumentFileList() = default;
    CDocumentFileList(const CDocumentFileList&) = delete;
    CDocumentFileList& operator=(const CDocumentFileList&) = delete;

    /// False past the end. A document that is given belongs to the list from now on, as the flags say.
    bool InsertFile(unsigned index, const CFileNameSpec& file, void* document = nullptr, unsigned cacheFlags = 0);
    bool InsertFile(unsigned index, std::unique_ptr<DocumentFileInfo> entry, void* document = nullptr,
                    unsigned cacheFlags = 0);
    /// These return the number of files.
    unsigned AddHeapFile(const CFileNameSpec& file, void* document = nullptr, unsigned cacheFlags = 0);
    unsigned AddTailFile(const CFileNameSpec& file, void* document = nullptr, unsigned cacheFlags = 0);
    /// With `keepDocument` a loaded document goes back to the caller.
    bool RemoveFile(unsigned index, bool keepDocument = false);
    bool RemoveFile(const CFileNameSpec& file, bool keepDocument = false);
    void RemoveAll();
    /// A loaded document stays loaded under the new name.
    bool RenameFile(unsigned index, const CFileNameSpec& newName);
    bool RenameFile(const CFileNameSpec& oldName, const CFileNameSpec& newName);

    unsigned GetFileNbr() const { return static_cast<unsigned>(m_files.size()); }
    CFileNameSpec GetFilePath(unsigned index) const;
    unsigned GetFileIndex(const CFileNameSpec& file) const;
    /// A name for a new document that neither the disk nor the list has.
    CString GetUniqueFileName(const CString& name) const;

    /// Null when the file is not in the list or cannot be read.
    const void* ReadFile(unsigned index, unsigned flags, CWnd* parent);
    const void* ReadFile(const CFileNameSpec& file, unsigned flags, CWnd* parent);
    /// A picture of the file, which the caller owns.
    CLayerBitmap* GetFileBitmap(unsigned index, int width, int height, unsigned flags, CWnd* parent);
    CLayerBitmap* GetFileBitmap(const CFileNameSpec& file, int width, int height, unsigned flags, CWnd* parent);

    /// Has the file read again next time; false when it is not in the list.
    bool InvalidateFile(unsigned index);
    bool InvalidateFile(const CFileNameSpec& file) { return InvalidateFile(GetFileIndex(file)); }
    bool IsInCache(const CFileNameSpec& file) const { return FindDocument(file) != m_cache.end(); }
    void SetCacheLevel(unsigned level);
    /// False when the file has no loaded document.
    bool SetDocumentCacheFlag(const CFileNameSpec& file, unsigned cacheFlags);

    CCustomData& GetCustomData() { return m_customData; }

protected:
    virtual std::unique_ptr<DocumentFileInfo> GetDocumentFileInfo(const CFileNameSpec& file) const;
    virtual void DeleteDocument(void* document) = 0;
    virtual const void* ReadDocument(const DocumentFileInfo& file, unsigned flags, CWnd* parent) = 0;
    virtual CLayerBitmap* GetDocumentBitmap(const DocumentFileInfo& file, int width, int height, unsigned flags,
                                            CWnd* parent) = 0;

    /// Null past the end.
    const DocumentFileInfo* GetEntry(unsigned index) const {
        return index < GetFileNbr() ? m_files[index].get() : nullptr;
    }
    /// Null when the file has no loaded document.
    void* GetCachedDocument(const CFileNameSpec& file) const;
    /// Replaces the document loaded for the file.
    void AddDocumentToCache(const CFileNameSpec& file, void* document, unsigned cacheFlags);
    void RemoveDocumentFromCache(const CFileNameSpec& file, bool keepDocument);
    /// Lets go of every loaded document, the pinned ones too.
    void FreeCache();

    CXCriticalSection m_lock; ///< for derived classes that read documents in several threads

private:
    struct CachedDocument {
        CString path;
        void* document;
        unsigned flags;
    };
    using Cache = std::vector<CachedDocument>;

    Cache::const_iterator FindDocument(const CString& path) const;
    void Drop(Cache::const_iterator cached, bool keepDocument);
    void AdjustCache(unsigned level);

    CCustomData m_customData;
    unsigned m_cacheLevel;
    Cache m_cache; // the oldest first
    std::vector<std::unique_ptr<DocumentFileInfo>> m_files;
};
