#pragma once

#include "bitmapzor/commands/docframe/FileRebar.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "zortools/foundation/filetypes/DocumentFileList.h"

class CCustomSplitterWnd;

/// The mode bits of a document frame, beside `CustomFrameMode`.
enum DocumentFrameMode : unsigned {
    FRAME_READ_SILENTLY = 0x10, ///< for `LoadCurrentFile` to heed
    FRAME_NO_LEFT_PANE = 0x100, ///< set before `Create`
    FRAME_THUMBNAILS_SHOWN = 0x1000,
    FRAME_AUTO_THUMBNAILS = 0x10000, ///< they appear with the second file
};

enum OpenFileFlags : unsigned {
    OPENFILE_SILENT = 0x1,
    OPENFILE_ADD = 0x2, ///< to the open files; else a new file replaces them all
    OPENFILE_MAKE_CURRENT = 0x4,
    OPENFILE_RELOAD = 0x8,
};

/// A frame that shows one document of a list of open files, with their thumbnails in a pane on the left. Nothing here
/// drops a modified document without `AskForSave`, except where a parameter says so. Indexes are `kNoFile` for failure.
class CDocumentFrameWnd : public CCommandFrameWnd {
    Q_OBJECT
public:
    static constexpr unsigned kNoFile = CDocumentFileList::kNoFile;

    explicit CDocumentFrameWnd(QWidget* parent = nullptr) : CCommandFrameWnd(parent) {}
    ~CDocumentFrameWnd() override;

    /// Returns the file's index. One that cannot be loaded leaves the list again.
    unsigned OpenFile(CFileNameSpec file, unsigned flags);
    /// `document` (may be null) is the file already loaded; it is the list's only after success. `kNoFile` appends.
    bool InsertFile(CFileNameSpec file, bool makeCurrent, void* document = nullptr, unsigned index = kNoFile);
    bool RemoveFile(CFileNameSpec file, bool openNext, bool askSave);
    bool RenameFile(CFileNameSpec from, CFileNameSpec to);
    /// Makes the thumbnail again and, unless `thumbnailOnly`, drops the loaded document.
    bool InvalidateFile(CFileNameSpec file, bool thumbnailOnly);
    unsigned SetCurrentFile(CFileNameSpec file, bool askSave);
    /// Only the name, which is also the title.
    bool SetCurrentFilePath(const CFileNameSpec& file);
    bool SetEmptyFile() { return OnSetEmptyFile() && SetCurrentFilePath({}); }

    CFileNameSpec GetCurrentFilePath() const { return m_currentFile; }
    CString GetCurrentFileName() const;
    CString GetFilePath(unsigned index) const { return m_documents->GetFilePath(index).GetFileName(); }
    unsigned GetFileNbr() const { return m_documents->GetFileNbr(); }
    unsigned FindFile(const CFileNameSpec& file) const { return m_documents->GetFileIndex(file); }
    /// Hold `PauseThumbnails` while you change the list, have it read a file, or change a document.
    CDocumentFileList* GetFileList() const { return m_documents.get(); }
    [[nodiscard]] CImagesCtrl::CPause PauseThumbnails() const;

    /// Null without a left pane.
    CFileRebar* GetFileBar() const { return m_fileBar; }
    /// The splitter, or the frame itself without a left pane.
    QWidget* GetViewerParent() const;
    /// 0 hides the pane; -1 shows it as wide as it was.
    void SetLeftPaneWidth(int width);
    void ShowThumbnails(_LeftBarShowMode mode);
    /// The pane is shown as long as the rebar holds a band.
    void UpdateFileBarState();
    void ThumbnailSelectionIsChanging() { OnBeforeChangingFile(); }

    virtual bool EnableThumbnailsList() const { return true; }
    virtual CFileThumbnailList* CreateThumbnailList() const { return new CFileThumbnailList; }

protected:
    /// The frame owns what these make.
    virtual CDocumentFileList* CreateDocumentList() = 0;
    virtual CCustomSplitterWnd* CreateSplitterBar() const;
    virtual CFileRebar* CreateFilesBar() const { return new CFileRebar; }
    /// Reads the file through the list and shows it; it reports its own failures.
    virtual bool LoadCurrentFile(const CFileNameSpec& file) = 0;
    /// Shows no document any more; false refuses.
    virtual bool OnSetEmptyFile() = 0;

    virtual void OnBeforeChangingFile() {}
    virtual void OnFilesChanged() {}
    /// After the list has taken the file.
    virtual void OnInsertFile(const CFileNameSpec& /*file*/, unsigned /*index*/) {}
    /// These two come before the list changes.
    virtual void OnRemoveFile(const CString& /*path*/) {}
    virtual void OnRenameFile(const CString& /*oldPath*/, const CString& /*newPath*/) {}
    virtual void OnSetCurrentFilePath(const CFileNameSpec& /*file*/) {}

    void RemoveFiles();
    /// After a derived frame has changed the list itself.
    void FilesChanged();
    unsigned GetViewerID() const;

    /// Needs the viewer: `SetViewer` comes before.
    bool OnCreate() override;
    virtual bool OnCreateClient();
    void OnFirstDisplay() override;
    void OnDestroy() override;

private:
    bool IsCurrent(const CFileNameSpec& file) const { return file.GetFileName() == m_currentFile.GetFileName(); }
    bool MayDropDocument() { return AskForSave(false, false) == COMMAND_DONE; }
    bool Load(const CFileNameSpec& file);
    int GetLeftPaneWidth() const;

    CFileNameSpec m_currentFile;
    std::unique_ptr<CDocumentFileList> m_documents;
    CFileRebar* m_fileBar = nullptr;
    CCustomSplitterWnd* m_splitter = nullptr;
};
