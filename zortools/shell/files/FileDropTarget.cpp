/*
 * Filters the drag events of registered windows and leaves it to a subclass to accept and carry
 * out the drop. Entering examines the data and keeps the result in the members; moves and the drop
 * itself then derive the effect from it through the same function. Real files go to the subclass
 * in one call, virtual ones one by one. Leaving and dropping both end by clearing the flags and
 * the folder.
 */
#include "zortools/shell/files/FileDropTarget.h"

#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/shell/files/FileDragSource.h"
#include "zortools/shell/files/ShellOperations.h"

#include <QDropEvent>
#include <QRegularExpression>
#include <QUrl>
#include <QWidget>

namespace {

/// The name that a format gives to its contents; empty for other formats.
CString GetVirtualName(const QString& format) {
    static const QRegularExpression pattern(R"re(^application/octet-stream; ?name="(.+)"$)re");
    return FromUtf8(pattern.match(format).captured(1).toStdString());
}

// Gives the parent with its slash: "/a/b" and "/a/b/" both give "/a/". With its last slash left
// on, a dragged folder would count as its own parent.
CString GetFolder(CString path) {
    fileRemoveSlashTermination(path);
    return path.Left(path.ReverseFind(L'/') + 1);
}

void Answer(QDropEvent& event, Qt::DropAction effect) {
    event.setDropAction(effect);
    event.setAccepted(effect != Qt::IgnoreAction);
}

}

void CFileDropTarget::Register(CWnd* window) {
    window->setAcceptDrops(true);
    window->installEventFilter(this);
}

bool CFileDropTarget::eventFilter(QObject* object, QEvent* event) {
    const QEvent::Type type = event->type();
    if (type != QEvent::DragEnter && type != QEvent::DragMove && type != QEvent::Drop && type != QEvent::DragLeave)
        return false;
    // Rests on `Register`, which puts the filter on a `CWnd`.
    auto* const window = static_cast<CWnd*>(object);
    // A leave event is no `QDropEvent`, so it has to be dealt with before the cast below.
    if (type == QEvent::DragLeave) {
        OnDragLeave(window);
        return true;
    }

    auto& drop = *static_cast<QDropEvent*>(event);
    // The drop does what was last shown: Ctrl is often let go with the button.
    if (type != QEvent::Drop) m_isControlDown = drop.modifiers() & Qt::ControlModifier;
    if (type == QEvent::DragEnter) { // accepted wherever it is, or no moves would follow
        drop.setAccepted(IsFileDrop(*drop.mimeData()) && BeginDrag(window, drop.position().toPoint()));
    } else if (type == QEvent::DragMove) {
        Answer(drop, OnDragOver(window, drop));
    } else {
        Answer(drop, OnDropEx(window, drop));
        // Qt sends no leave event after a drop.
        OnDragLeave(window);
    }
    return true;
}

bool CFileDropTarget::IsFileDrop(const QMimeData& data) {
    CStringArray files;
    Qt::DropAction preferred;
    m_flags = GetFilesFromHDrop(&data, files, preferred) > 0 ? unsigned(DRAG_FILES) : 0;
    // Of three URLs with one on the web only two are files here, and as 2 is less than 3 the move
    // is ruled out.
    m_canMove = !files.empty() && std::ssize(files) >= data.urls().size();
    m_folder = files.empty() ? CString() : GetFolder(files[0]);
    for (const CString& file : files)
        if (GetFolder(file) != m_folder) m_flags |= DRAG_SEVERAL_FOLDERS;
    for (const QString& format : data.formats())
        if (!GetVirtualName(format).IsEmpty()) m_flags |= DRAG_VIRTUAL_FILES;
    return m_flags != 0;
}

Qt::DropAction CFileDropTarget::OnDragOver(CWnd* window, const QDropEvent& event) {
    if (m_flags == 0) return Qt::IgnoreAction;
    // The user's wish comes first, then the override's say, then the limits. Files of one folder
    // without Ctrl start as a move; if the source offers only copying, that becomes a copy, and if
    // it does not offer that either, the drop is refused.
    Qt::DropAction effect = m_isControlDown || m_flags & DRAG_SEVERAL_FOLDERS ? Qt::CopyAction : Qt::MoveAction;
    if (!CanDrop(window, m_flags, effect, event.position().toPoint())) return Qt::IgnoreAction;
    if (!m_canMove || !event.possibleActions().testFlag(effect)) effect = Qt::CopyAction;
    return event.possibleActions().testFlag(effect) ? effect : Qt::IgnoreAction;
}

Qt::DropAction CFileDropTarget::OnDropEx(CWnd* window, const QDropEvent& event) {
    const Qt::DropAction effect = OnDragOver(window, event);
    if (effect == Qt::IgnoreAction) return effect;
    const QPoint point = event.position().toPoint();
    CStringArray files;
    if (Qt::DropAction preferred; GetFilesFromHDrop(event.mimeData(), files, preferred) > 0)
        return DropFiles(window, files, effect, point) ? effect : Qt::IgnoreAction;

    // One refusal makes the source see the whole drop as ignored, even when earlier files arrived.
    // So does a drop in which no format delivers bytes.
    bool hasDropped = false;
    for (const QString& format : event.mimeData()->formats()) {
        const CString name = GetVirtualName(format);
        const QByteArray bytes = name.IsEmpty() ? QByteArray() : event.mimeData()->data(format);
        if (bytes.isEmpty()) continue; // the source didn't deliver
        CMemFile contents(std::as_bytes(std::span(bytes)));
        hasDropped = DropCFile(window, contents, name, point);
        if (!hasDropped) break;
    }
    return hasDropped ? effect : Qt::IgnoreAction;
}

void CFileDropTarget::OnDragLeave(CWnd* window) {
    // Without flags `OnDragOver` refuses until the next enter event. `EndDrag` runs after the
    // clearing, so it finds no source folder.
    m_flags = 0;
    m_folder.Empty();
    EndDrag(window);
}

bool CFileDropTarget::DoFileDrop(const CStringArray& files, const CString& folder, Qt::DropAction effect) {
    return ShellCopyFiles(files, folder, effect == Qt::MoveAction ? SHELL_MOVE : 0);
}

bool CFileDropTarget::CopyFileW(CFile& contents, const CString& folder, const CString& name, bool askOverwrite) try {
    // Either separator ends a path, so "docs\a.txt" becomes "a.txt"; a name with neither stays
    // whole. "." and ".." are refused below since they name folders.
    const CString baseName = name.Mid(std::max(name.ReverseFind(L'/'), name.ReverseFind(L'\\')) + 1);
    if (folder.IsEmpty() || baseName.IsEmpty() || baseName == L"." || baseName == L"..") return false;
    const CString target = fileMakeAbsolutePath(folder, baseName);
    if (askOverwrite && fileExists(target) && !fileAskForReplace(target)) return true;
    CSafeFile file(target);
    std::byte block[16384];
    while (const size_t count = contents.Read(block, sizeof block)) file.Write(block, count);
    // Reached only after the last block, since a `CFileException` on the way goes straight to the
    // handler.
    file.Commit();
    return true;
} catch (const CFileException&) {
    return false;
}
