/*
 * Holds the thumbnails of a frame's open files in a pane beside the document. Changes of the list
 * come down from the frame and are passed on to the thumbnails; the user's pick goes the other
 * way, through `OnNotice` to the frame's `SetCurrentFile`. The frame must have changed its list
 * before it tells the pane of a new file, because the pane reads the number of files from there.
 */
#include "bitmapzor/commands/docframe/FileRebar.h"

#include "bitmapzor/commands/docframe/DocumentFrameWnd.h"
#include "platform/core/Settings.h"
#include "platform/ui/Controls.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QAbstractItemView>

namespace {

constexpr unsigned kImagesListText = 7258;
constexpr int kBarWidth = 250;
const CSize kThumbnailSize(150, 150);
constexpr wchar_t kBandCountEntry[] = L"BandCount", kBandEntry[] = L"Band-%d";

}

void CFileThumbnailList::SetInfo(CDocumentFrameWnd* frame, unsigned id) {
    // Connected only at the first call; a second connection would handle each notice twice.
    if (!std::exchange(m_frame, frame))
        connect(this, &CImagesCtrl::ImagesCtrlNotify, this, &CFileThumbnailList::OnNotice);
    SetControlId(this, id);
    SetFileList(frame->GetFileList(), kThumbnailSize);
}

void CFileThumbnailList::OnNotice(Notice notice) {
    if (m_frame->IsCreationFlagSet(FRAME_DESTROYED)) return;
    if (notice == kSelectionChanging) return m_frame->ThumbnailSelectionIsChanging();
    if (GetSelectedItem() == kNoItem) return;
    const CFileNameSpec picked(GetFilePath(GetSelectedItem()), 0);
    if (m_frame->GetCommands().CloseCommands(VALIDATION_ASK_YES_NO, true) == COMMAND_DONE &&
        m_frame->SetCurrentFile(picked, true) != CDocumentFrameWnd::kNoFile)
        return;
    // The pick failed or the user refused, so the selection returns to the current file. It is set
    // under the control's notify lock and so does not come back here as a new pick.
    if (!SelectFile(m_frame->GetCurrentFilePath(), true)) SelectItems(ListUnselectAll);
}

CFileRebar::CFileRebar(unsigned captionId) : m_captionId(captionId ? captionId : kImagesListText) {}

bool CFileRebar::Init(CDocumentFrameWnd* frame, CWnd* parent, unsigned id) {
    m_frame = frame;
    if (!Create(parent ? parent : frame, kBarWidth, id)) return false;
    if (!frame->EnableThumbnailsList()) return true;
    m_thumbnails = frame->CreateThumbnailList();
    m_thumbnails->setParent(this);
    m_thumbnails->hide();
    m_thumbnails->GetView()->setAccessibleName(ToQString(LoadStringW(m_captionId)));
    // The flags come before `SetInfo`, which inserts the files and needs to know that each gets
    // one item.
    m_thumbnails->SetFlags(IMAGES_SINGLE_SELECTION | IMAGES_ITEM_PER_FILE | IMAGES_ONLY_WHILE_VISIBLE);
    m_thumbnails->SetInfo(frame, unsigned(GetBarCount() + 1));
    return true;
}

void CFileRebar::OnFirstDisplay(bool showThumbnails) {
    if (showThumbnails) ShowThumbnails(LEFTBAR_SHOW);
    const CString section = m_frame->GetClassNameW();
    // The thumbnails' band is added above, so that it counts here. The sizes of another number of
    // bands would not fit, and are left unread.
    if (GetBarCount() < 2 || GetProfileInt(section, kBandCountEntry, 0) != GetBarCount()) return;
    for (int band = 0; band < GetBarCount(); ++band)
        SetBandLength(band, GetProfileInt(section, FormatString(kBandEntry, band), 0));
}

void CFileRebar::OnDestroy() {
    EndTask(true);
    const CString section = m_frame->GetClassNameW();
    WriteProfileInt(section, kBandCountEntry, GetBarCount());
    for (int band = 0; GetBarCount() > 1 && band < GetBarCount(); ++band)
        WriteProfileInt(section, FormatString(kBandEntry, band), GetBandLength(band));
}

void CFileRebar::ShowThumbnails(_LeftBarShowMode mode) {
    const bool shown = m_frame->IsFlagSet(FRAME_THUMBNAILS_SHOWN);
    // `LEFTBAR_TOGGLE` equals neither state, so it gets past this test and always changes the
    // state.
    if (!m_thumbnails || mode == (shown ? LEFTBAR_SHOW : LEFTBAR_HIDE)) return;
    m_frame->SetFlag(FRAME_THUMBNAILS_SHOWN, !shown);
    if (shown)
        RemoveBar(m_thumbnails);
    else
        AddNewBar(m_thumbnails, LoadStringW(m_captionId), BAND_FULL_HEIGHT);
}

void CFileRebar::InsertFile(const CString& path, unsigned index) {
    if (!m_thumbnails) return;
    m_thumbnails->InsertFile(path, index);
    // The list already holds the new file, so the second one makes 2 > 1. The call goes through
    // the frame, which opens the pane as well.
    if (m_frame->IsFlagSet(FRAME_AUTO_THUMBNAILS) && m_frame->GetFileNbr() > 1) m_frame->ShowThumbnails(LEFTBAR_SHOW);
}

void CFileRebar::RemoveFile(const CString& path) {
    if (m_thumbnails) m_thumbnails->RemoveFile(path);
}

void CFileRebar::RenameFile(const CString& oldPath, const CString& newPath) {
    if (m_thumbnails) m_thumbnails->RenameFile(oldPath, newPath);
}

void CFileRebar::InvalidateFile(const CString& path, const CLayerBitmap* bitmap) {
    if (m_thumbnails) m_thumbnails->InvalidateFile(path, bitmap);
}

void CFileRebar::SetCurrentFile(const CString& path) {
    if (m_thumbnails) m_thumbnails->SelectFile(path, true);
}

void CFileRebar::FilesChanged() {
    if (m_thumbnails) m_thumbnails->SetFileList(m_frame->GetFileList(), kThumbnailSize);
}

void CFileRebar::EndTask(bool stop) {
    if (m_thumbnails) stop ? m_thumbnails->WhileEndOfThread() : m_thumbnails->WhileBitmapNotComputed();
}
