/*
 * Keeps three things in step: the list of open files, the thumbnails in the left pane and the name
 * of the current file. A change goes to the list first and then to the pane. Switching to another
 * file ends in `Load`, which has the derived frame read and show it. The public methods that
 * change the list pause the thumbnail thread, which works on the same list; these pauses nest.
 */
#include "bitmapzor/commands/docframe/DocumentFrameWnd.h"

#include "platform/core/Settings.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/ui/frames/CustomSplitterWnd.h"

namespace {

constexpr unsigned kFirstPaneId = 0xE900;
constexpr int kDefaultPaneWidth = 250;
constexpr wchar_t kPaneWidthEntry[] = L"leftpane";

}

// The members die before Qt deletes the child widgets, so without the `delete` the pane would
// outlive the list.
CDocumentFrameWnd::~CDocumentFrameWnd() {
    DestroyWindow();
    delete m_fileBar; // before the documents that it knows of
}

CCustomSplitterWnd* CDocumentFrameWnd::CreateSplitterBar() const { return new CCustomSplitterWnd; }

bool CDocumentFrameWnd::OnCreate() {
    // The pane lists `GetFileList()` while it is being created, so the list must exist before
    // `OnCreateClient`.
    m_documents.reset(CreateDocumentList());
    return m_documents && CCommandFrameWnd::OnCreate() && OnCreateClient();
}

bool CDocumentFrameWnd::OnCreateClient() {
    if (IsFlagSet(FRAME_NO_LEFT_PANE)) return CreateView(nullptr, kFirstPaneId);
    m_splitter = CreateSplitterBar();
    setCentralWidget(m_splitter);
    m_fileBar = CreateFilesBar();
    if (!m_fileBar->Init(this, m_splitter, kFirstPaneId)) return false;
    // A hidden pane counts as 0 wide. `UpdateFileBarState` below then neither takes it for shown
    // nor writes its width over the remembered one.
    m_fileBar->hide();
    if (!CreateView(m_splitter, GetViewerID())) return false;
    m_splitter->setChildrenCollapsible(false);
    m_splitter->setStretchFactor(0, 0);
    m_splitter->setStretchFactor(1, 1);
    UpdateFileBarState();
    return true;
}

void CDocumentFrameWnd::OnFirstDisplay() {
    if (m_fileBar) m_fileBar->OnFirstDisplay(false);
    CCommandFrameWnd::OnFirstDisplay();
}

void CDocumentFrameWnd::OnDestroy() {
    if (m_fileBar) {
        if (GetLeftPaneWidth() > 0) WriteProfileInt(GetClassNameW(), kPaneWidthEntry, 0);
        m_fileBar->OnDestroy();
    }
    CCommandFrameWnd::OnDestroy(); // an open command ends while its document is there
    if (m_documents) m_documents->RemoveAll();
}

CImagesCtrl::CPause CDocumentFrameWnd::PauseThumbnails() const {
    return CImagesCtrl::CPause(m_fileBar ? m_fileBar->GetThumbnailList() : nullptr);
}

unsigned CDocumentFrameWnd::OpenFile(CFileNameSpec file, unsigned flags) {
    const auto pause = PauseThumbnails();
    const bool isNew = FindFile(file) == kNoFile;
    // A new file without `OPENFILE_ADD` replaces the whole list, and a reload of the current file
    // replaces its document. In both cases the user is asked here, before anything is dropped.
    const bool dropsDocument = isNew ? !(flags & OPENFILE_ADD) : (flags & OPENFILE_RELOAD) && IsCurrent(file);
    if (dropsDocument) {
        if (!MayDropDocument() || (!m_currentFile.GetFileName().IsEmpty() && !SetEmptyFile())) return kNoFile;
        isNew ? RemoveFiles() : DocumentChanged();
    }
    if (FindFile(file) == kNoFile) { // looked up again: saving may have renamed a file
        m_documents->AddTailFile(file);
        if (m_fileBar) m_fileBar->InsertFile(file, kNoFile);
        OnInsertFile(file, kNoFile);
    } else if (flags & OPENFILE_RELOAD) {
        InvalidateFile(file, false);
    }

    // With no flag but `OPENFILE_SILENT` the file becomes the current one. `OPENFILE_ADD` alone
    // makes it so only in a list of one: as the third file it is just listed, and its index
    // returned.
    const bool becomesCurrent = !(flags & ~OPENFILE_SILENT) || (flags & OPENFILE_MAKE_CURRENT) || GetFileNbr() <= 1;
    // A refusal to drop the present document leaves the file in the list without making it
    // current. After a drop the user is not asked again.
    if (!dropsDocument && !(becomesCurrent && MayDropDocument())) return FindFile(file);
    SetFlag(FRAME_READ_SILENTLY, flags & OPENFILE_SILENT);
    return SetCurrentFile(file, false);
}

/// Makes a file of the list the current one, or else takes it out of the list.
bool CDocumentFrameWnd::Load(const CFileNameSpec& file) {
    const bool loaded = LoadCurrentFile(file);
    if (loaded) SetCurrentFilePath(file);
    // After a failure `m_currentFile` still names the former file, so the selection goes back to
    // that one.
    if (m_fileBar) m_fileBar->SetCurrentFile(m_currentFile);
    if (!loaded) RemoveFile(file, false, false);
    return loaded;
}

unsigned CDocumentFrameWnd::SetCurrentFile(CFileNameSpec file, bool askSave) {
    if (FindFile(file) == kNoFile) return kNoFile;
    const auto pause = PauseThumbnails();
    OnBeforeChangingFile();
    return (!askSave || MayDropDocument()) && Load(file) ? FindFile(file) : kNoFile;
}

bool CDocumentFrameWnd::SetCurrentFilePath(const CFileNameSpec& file) {
    // `IsCurrent` compares names alone, so a change of class under the same name still has to get
    // through.
    if (IsCurrent(file) && file.GetClass() == m_currentFile.GetClass()) return true;
    m_currentFile = file;
    setWindowTitle(ToQString(file.GetFileName()));
    OnSetCurrentFilePath(file);
    return true;
}

CString CDocumentFrameWnd::GetCurrentFileName() const { return fileStripPath(m_currentFile); }

bool CDocumentFrameWnd::InsertFile(CFileNameSpec file, bool makeCurrent, void* document, unsigned index) {
    if (FindFile(file) != kNoFile) return false;
    const auto pause = PauseThumbnails();
    // The document is only borrowed until the file is in place, so on failure it remains the
    // caller's.
    if (!m_documents->InsertFile(index == kNoFile ? GetFileNbr() : index, file, document, DOCUMENT_BORROWED))
        return false;
    if (makeCurrent) {
        OnBeforeChangingFile();
        if (!MayDropDocument()) {
            m_documents->RemoveFile(file);
            return false;
        }
        if (!Load(file)) return false;
    }
    if (document) m_documents->SetDocumentCacheFlag(file, DOCUMENT_PINNED);
    if (m_fileBar) m_fileBar->InsertFile(file, index);
    // The selection made by `Load` found no thumbnail, as the item is inserted only one line
    // above.
    if (m_fileBar && makeCurrent) m_fileBar->SetCurrentFile(file);
    OnInsertFile(file, index);
    return true;
}

bool CDocumentFrameWnd::RemoveFile(CFileNameSpec file, bool openNext, bool askSave) {
    const auto pause = PauseThumbnails();
    const bool wasCurrent = IsCurrent(file);
    if (wasCurrent && askSave) {
        if (!MayDropDocument()) return false;
        file = m_currentFile; // saving may have renamed it
    }
    const unsigned index = FindFile(file);
    if (index == kNoFile) return false;
    OnRemoveFile(file);
    m_documents->RemoveFile(index);
    if (m_fileBar) m_fileBar->RemoveFile(file);
    if (!wasCurrent) return true;
    SetModifiedFlag(false);
    // The follower now has the removed file's index, and after the last one the choice wraps to
    // the first: with three files, removing index 1 opens the former third, removing index 2 opens
    // index 0.
    const CFileNameSpec next = m_documents->GetFilePath(index < GetFileNbr() ? index : 0);
    if (!openNext || SetCurrentFile(next, false) == kNoFile) SetEmptyFile();
    return true;
}

void CDocumentFrameWnd::RemoveFiles() {
    const auto pause = PauseThumbnails();
    DocumentChanged();
    m_documents->RemoveAll();
    if (m_fileBar) m_fileBar->FilesChanged();
}

void CDocumentFrameWnd::FilesChanged() {
    if (m_fileBar) m_fileBar->FilesChanged();
    OnFilesChanged();
}

bool CDocumentFrameWnd::RenameFile(CFileNameSpec from, CFileNameSpec to) {
    if (from.GetFileName() == to.GetFileName() && from.GetClass() == to.GetClass()) return true;
    const auto pause = PauseThumbnails();
    OnRenameFile(from, to);
    m_documents->RenameFile(from, to);
    if (m_fileBar) m_fileBar->RenameFile(from, to);
    if (IsCurrent(from)) SetCurrentFilePath(to);
    return true;
}

bool CDocumentFrameWnd::InvalidateFile(CFileNameSpec file, bool thumbnailOnly) {
    if (FindFile(file) == kNoFile) return false;
    const auto pause = PauseThumbnails();
    if (!thumbnailOnly) m_documents->InvalidateFile(file);
    if (m_fileBar) m_fileBar->InvalidateFile(file, nullptr);
    return true;
}

QWidget* CDocumentFrameWnd::GetViewerParent() const {
    return m_splitter ? static_cast<QWidget*>(m_splitter) : const_cast<CDocumentFrameWnd*>(this);
}

unsigned CDocumentFrameWnd::GetViewerID() const { return m_splitter ? kFirstPaneId + 1 : kFirstPaneId; }

// A pane squeezed to nothing still counts as shown, hence at least 1. `isHidden` rather than
// visibility lets a pane count before the frame itself is on screen.
int CDocumentFrameWnd::GetLeftPaneWidth() const { return m_fileBar->isHidden() ? 0 : std::max(m_fileBar->width(), 1); }

void CDocumentFrameWnd::SetLeftPaneWidth(int width) {
    if (!m_fileBar) return;
    const int current = GetLeftPaneWidth();
    // -1 leaves a shown pane alone. A hidden one gets the stored width, or 250 if none above 0 is
    // stored.
    if (width == -1) {
        if (current > 0) return;
        width = GetProfileInt(GetClassNameW(), kPaneWidthEntry, 0);
        if (width <= 0) width = kDefaultPaneWidth;
    }
    if (width == 0 && current > 0) WriteProfileInt(GetClassNameW(), kPaneWidthEntry, current);
    m_fileBar->setVisible(width > 0);
    if (width > 0) m_splitter->setSizes({width, std::max(m_splitter->width() - width, 1)});
}

void CDocumentFrameWnd::UpdateFileBarState() {
    if (!m_fileBar) return;
    const bool hasBands = m_fileBar->GetBarCount() > 0;
    m_splitter->SetFlag(SPLITTER_LOCKED, !hasBands);
    SetLeftPaneWidth(hasBands ? -1 : 0);
}

void CDocumentFrameWnd::ShowThumbnails(_LeftBarShowMode mode) {
    if (!m_fileBar) return;
    m_fileBar->ShowThumbnails(mode);
    UpdateFileBarState();
}
