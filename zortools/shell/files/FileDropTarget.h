#pragma once

#include "platform/core/Array.h"
#include "platform/core/Wnd.h"

#include <QObject>

class CFile;
class QDropEvent;
class QMimeData;

enum FileDragFlags : unsigned {
    DRAG_FILES = 0x1,
    DRAG_VIRTUAL_FILES = 0x2, ///< contents with a name, as browsers and mail programs drag them
    DRAG_SEVERAL_FOLDERS = 0x10000,
};

/// Takes files that are dragged onto a window. Those of one folder are moved, with Ctrl copied; all others are copied.
/// The source is told what really happened, as it may delete what it takes for moved.
class CFileDropTarget : public QObject {
public:
    void Register(CWnd* window);

protected:
    /// Whether the point takes the drop; may change the effect.
    virtual bool CanDrop(CWnd* window, unsigned dragFlags, Qt::DropAction& effect, const QPoint& point) = 0;
    /// True when all files arrived with that effect.
    virtual bool DropFiles(CWnd* /*window*/, const CStringArray& /*files*/, Qt::DropAction /*effect*/,
                           const QPoint& /*point*/) {
        return false;
    }
    /// One virtual file; false stops the drop.
    virtual bool DropCFile(CWnd* /*window*/, CFile& /*contents*/, const CString& /*name*/, const QPoint& /*point*/) {
        return false;
    }
    virtual bool BeginDrag(CWnd* /*window*/, const QPoint& /*point*/) { return true; }
    /// After a drop as after leaving.
    virtual void EndDrag(CWnd* /*window*/) {}

    // For the overrides
    virtual bool DoFileDrop(const CStringArray& files, const CString& folder, Qt::DropAction effect);
    /// Writes the contents into the folder, under the last part of the name. A "No" to replacing counts as done.
    static bool CopyFileW(CFile& contents, const CString& folder, const CString& name, bool askOverwrite);
    /// Of the first dragged file.
    const CString& GetSourceFolder() const { return m_folder; }
    bool IsControlDown() const { return m_isControlDown; }

    bool eventFilter(QObject* window, QEvent* event) override;

private:
    bool IsFileDrop(const QMimeData& data);
    Qt::DropAction OnDragOver(CWnd* window, const QDropEvent& event);
    Qt::DropAction OnDropEx(CWnd* window, const QDropEvent& event);
    void OnDragLeave(CWnd* window);

    unsigned m_flags = 0;
    CString m_folder;
    bool m_isControlDown = false;
    bool m_canMove = false; // all that is dragged is a file here; the source would delete what we skip
};
