#pragma once

#include "bitmapzor/commands/docframe/ImagesCtrl.h"
#include "platform/core/Wnd.h"
#include "zortools/ui/frames/CustomReBar.h"

class CDocumentFrameWnd;

enum _LeftBarShowMode { LEFTBAR_HIDE = 0, LEFTBAR_SHOW = 1, LEFTBAR_TOGGLE = 2 };

/// The thumbnails of a frame's open files; the one that the user picks becomes the current document.
class CFileThumbnailList : public CImagesCtrl {
    Q_OBJECT
public:
    using CImagesCtrl::CImagesCtrl;
    /// Binds it to the frame, and lists the frame's files.
    void SetInfo(CDocumentFrameWnd* frame, unsigned id);

private:
    void OnNotice(Notice notice);

    CDocumentFrameWnd* m_frame = nullptr;
};

/// The left pane of a document frame: a band of thumbnails, and what bands a derived class adds. Without a thumbnail
/// list, what concerns it does nothing.
class CFileRebar : public CCustomVReBar {
    Q_OBJECT
public:
    /// The number of the band's caption; 0 for the usual one.
    explicit CFileRebar(unsigned captionId = 0);

    /// A null parent is the frame. The thumbnails become a band only by `ShowThumbnails`.
    virtual bool Init(CDocumentFrameWnd* frame, CWnd* parent, unsigned id);
    /// Gives the bands their remembered sizes, if there are as many as last time.
    void OnFirstDisplay(bool showThumbnails);
    /// Remembers the sizes, and ends the thumbnails' thread.
    void OnDestroy();
    void ShowThumbnails(_LeftBarShowMode mode);
    CFileThumbnailList* GetThumbnailList() const { return m_thumbnails; }

    void InsertFile(const CString& path, unsigned index);
    void RemoveFile(const CString& path);
    void RenameFile(const CString& oldPath, const CString& newPath);
    void InvalidateFile(const CString& path, const CLayerBitmap* bitmap);
    void SetCurrentFile(const CString& path);
    void FilesChanged();
    /// Waits for the thumbnail at hand; with `stop` no other follows.
    void EndTask(bool stop);

protected:
    CDocumentFrameWnd* GetFrame() const { return m_frame; }

private:
    unsigned m_captionId;
    CDocumentFrameWnd* m_frame = nullptr;
    CFileThumbnailList* m_thumbnails = nullptr;
};
