#pragma once

#include "bitmapzor/commands/docframe/ThumbnailWorker.h"
#include "platform/core/Array.h"
#include "zortools/ui/controls/list/CustomListCtrl.h"

#include <QPersistentModelIndex>
#include <QPointer>
#include <list>

class CFileNameSpec;
class CFrameBitmap;

enum _IMAGESCTRL_FLAGS : unsigned {
    IMAGES_ITEM_PER_FRAME = 0x02, ///< its standard layer
    IMAGES_SINGLE_SELECTION = 0x04,
    IMAGES_FIRST_LAYER = 0x08,
    IMAGES_FIRST_LAYER_IF_ANIMATED = 0x10,
    IMAGES_ITEM_PER_FILE = 0x20,
    IMAGES_ONLY_WHILE_VISIBLE = 0x40, ///< a hidden control makes no thumbnails
    IMAGES_GROUPS = 0x80,             ///< a group for each file, under its path
};

/// Thumbnails of files, or of the frames and layers of pictures. A thread makes them one after the other, those in
/// view first; a file that cannot be read keeps a plain item. An index past the end does nothing.
class CImagesCtrl : public CCustomListCtrl {
    Q_OBJECT
public:
    enum Notice { kSelectionChanged = 1, kSelectionChanging = 2 };
    static constexpr unsigned kNoItem = 0xFFFFFFFF;

    /// While one lives, the thread does nothing, also in nested event loops: documents may change or go.
    class CPause {
    public:
        /// Null pauses nothing.
        explicit CPause(CImagesCtrl* control);
        ~CPause();
        CPause(const CPause&) = delete;
        CPause& operator=(const CPause&) = delete;

    private:
        QPointer<CImagesCtrl> m_control;
    };

    /// Without a worker it takes the one for image files.
    explicit CImagesCtrl(std::unique_ptr<CThreadImagesCtrlInfo> worker = {}, QWidget* parent = nullptr);
    ~CImagesCtrl() override;

    void SetFlag(unsigned flags, bool on) { SetFlags(on ? m_flags | flags : m_flags & ~flags); }
    void SetFlags(unsigned flags);
    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    CSize GetThumbnailSize() const { return m_size; }

    // These replace all items; null does nothing. The document list is borrowed.
    void SetFileList(const CArray<CFileNameSpec>* files, const CSize& size);
    void SetFileList(CDocumentFileList* documents, const CSize& size);
    void SetFrames(const CFrameBitmap* frames, const CSize& size);

    /// `kNoItem` appends.
    unsigned InsertFile(const CString& path, unsigned index) { return InsertLayer(path, nullptr, index, kDefaultPart); }
    bool RemoveFile(const CString& path);
    bool RenameFile(const CString& oldPath, const CString& newPath);
    /// Makes the thumbnail again: at once from the picture, or without one from the file.
    void InvalidateFile(const CString& path, const CLayerBitmap* bitmap) {
        InvalidateFile(FindFileIndex(path), bitmap);
    }
    void InvalidateFile(unsigned index, const CLayerBitmap* bitmap);
    bool ReplaceThumbnail(const CString& path, std::unique_ptr<NTBitmap> thumbnail);
    bool ReplaceThumbnail(unsigned index, std::unique_ptr<NTBitmap> thumbnail);

    unsigned FindFileIndex(const CString& path) const;
    CString GetFilePath(unsigned index) const;
    /// Null until it is made.
    const NTBitmap* GetThumbnail(unsigned index) const;
    /// Whether some thumbnail is still to be made.
    bool HasPendingThumbnails() const;

    unsigned GetSelectedItem() const;
    int GetSelectedIndexes(CUIntArray& indexes) const;
    bool IsFileSelected(const CString& path) const { return IsItemSelected(int(FindFileIndex(path))); }
    // These three notify nobody.
    bool SelectFile(const CString& path, bool select);
    void SelectIndex(unsigned index, bool select);
    void SelectFrame(unsigned layer, unsigned frame, bool select);
    void SelectItems(_LIST_SELECTION_MODE mode) override;

    /// Null does nothing.
    void SetThumbnailThread(std::unique_ptr<CThreadImagesCtrlInfo> worker);
    /// The thread stays idle until the event loop runs again.
    void WhileBitmapNotComputed() { m_worker->WaitUntilIdle(); }
    /// No more thumbnails are made after this.
    void WhileEndOfThread() { m_worker->CloseThread(); }

Q_SIGNALS:
    /// `kSelectionChanging` at the start of a burst of changes, `kSelectionChanged` when it has come to rest.
    void ImagesCtrlNotify(CImagesCtrl::Notice notice);

protected:
    virtual CString GetThumbnailItemName(const CString& path, unsigned frame);
    virtual CString GetThumbnailItemName(const CString& path, const CLayerBitmap* bitmap, unsigned layer,
                                         unsigned frame);

    void Init(const CSize& size);
    void DeleteAllItems();
    /// Inserts the items of a file, at most 30 frames: those around `frame`, or else from all over. Returns the first.
    unsigned InsertLayer(const CString& path, const CLayerBitmap* bitmap, unsigned index, unsigned frame);
    /// Of the selected item, or the first; false when several are selected.
    bool ReplaceCurrentThumbnail(std::unique_ptr<NTBitmap> thumbnail);
    void LockNotify(bool lock) { m_notifyLock += lock ? 1 : -1; }

    void showEvent(QShowEvent*) override { Wake(); }
    void resizeEvent(QResizeEvent*) override { Wake(); }

private:
    struct Item;

    Item* GetItem(unsigned index) const { return static_cast<Item*>(GetItemData(int(index))); }
    void SetThumbnail(unsigned index, std::unique_ptr<NTBitmap> thumbnail);
    void DropJobOf(unsigned index);
    void Wake();
    void GiveNextJob();
    void OnJobDone();
    void OnSelectionChanged();
    void OnSelectionSettled();

    std::unique_ptr<CThreadImagesCtrlInfo> m_worker;
    std::list<Item> m_items;
    CDocumentFileList* m_documents = nullptr;
    CSize m_size;
    unsigned m_flags = 0;
    int m_groupCount = 0;

    QTimer m_wakeTimer;
    int m_pauses = 0;
    bool m_jobIsOut = false;
    QPersistentModelIndex m_jobItem; // invalid when its thumbnail is no longer wanted
    unsigned m_generation = 0;
    int m_searchStart = -1; // the top left item at the last search
    int m_searched = 0;     // how many from there need no thumbnail

    QTimer m_selectionTimer;
    int m_notifyLock = 0;
    QPersistentModelIndex m_settledSelection;
};
