/*
 * Reads picture files for a list that several threads may use, and keeps the results in the cache
 * of the base class by path. An entry can name a whole file, one layer or one frame, so a cached
 * picture is used again only if it fits the entry. ReadDocument does the reading, and the other
 * loaders go through it or through the base class. Callers get borrowed pointers, except from
 * GetDocumentBitmap.
 */
#include "bitmapzor/dialogs/files/LayerFileList.h"

#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QGuiApplication>
#include <QThread>

namespace {

LayerFileInfo AsLayerFile(const DocumentFileInfo& file) {
    // An entry that is not a LayerFileInfo stands for the whole file, with any layer and any
    // frame.
    const auto* entry = dynamic_cast<const LayerFileInfo*>(&file);
    return entry ? *entry : LayerFileInfo(file.GetFilePath());
}

bool Fits(const CLayerBitmap& picture, const LayerFileInfo& entry) {
    if (entry.GetFrameIndex() != LayerFileInfo::kAny)
        return unsigned(entry.GetFrameIndex()) == picture.GetFileCurrentFrame();
    return entry.GetLayerIndex() < picture.GetSize();
}

CLayerBitmap* Read(const CFileNameSpec& file, int frame, bool quietly) {
    // Qt's windows may be used only from the thread of the application object, so other threads
    // read without a wait cursor or a parent window.
    const bool withWindows = !quietly && qGuiApp && qGuiApp->thread() == QThread::currentThread();
    const CExWaitCursor waiting(withWindows);
    C2DIo io(file, FILE_PARSER_LOADING | (quietly ? unsigned(FILE_PARSER_SILENT) : 0),
             withWindows ? CCustomFrameWnd::GetMainFrame() : nullptr);
    return io.PrepareReading() == IO_BITMAP_READY ? io.Read(frame) : nullptr;
}

}

std::unique_ptr<DocumentFileInfo> CLayerFileList::GetDocumentFileInfo(const CFileNameSpec& file) const {
    return std::make_unique<LayerFileInfo>(file.GetFileName());
}

void CLayerFileList::DeleteDocument(void* document) { delete static_cast<CLayerBitmap*>(document); }

const void* CLayerFileList::ReadDocument(const DocumentFileInfo& file, unsigned flags, CWnd*) {
    const CXSingleLock lock(m_lock);
    const LayerFileInfo entry = AsLayerFile(file);
    const CFileNameSpec& path = entry.GetFilePath();
    if (const void* cached = GetCachedDocument(path); cached && Fits(*static_cast<const CLayerBitmap*>(cached), entry))
        return cached;

    // The cache is asked by path alone. If it holds frame 1 and the entry names frame 3, the old
    // picture must go before the new one takes its place.
    RemoveDocumentFromCache(path, false);
    // An entry without a frame has kAny, which is -1, and reads frame 0.
    CLayerBitmap* picture = Read(path, std::max(entry.GetFrameIndex(), 0), flags & kReadQuietly);
    AddDocumentToCache(path, picture, 0);
    return picture;
}

CLayerBitmap* CLayerFileList::GetDocumentBitmap(const DocumentFileInfo& file, int, int, unsigned flags, CWnd* parent) {
    const CXSingleLock lock(m_lock); // until the copy is made, as another thread's reading could end the picture
    // ReadDocument takes m_lock again on this thread, so the lock must allow that.
    const auto* picture = static_cast<const CLayerBitmap*>(ReadDocument(file, flags, parent));
    return picture ? picture->Copy(BITMAP_ALL_TYPES) : nullptr;
}

const CLayerBitmap* CLayerFileList::LoadLayerBitmap(unsigned index, unsigned flags, CWnd* parent) {
    return static_cast<const CLayerBitmap*>(ReadFile(index, flags, parent));
}

const CLayerBitmap* CLayerFileList::LoadLayerBitmap(const CFileNameSpec& file, unsigned flags, CWnd* parent) {
    return LoadLayerBitmap(GetFileIndex(file), flags, parent);
}

const Bitmap* CLayerFileList::LoadBitmap(unsigned index) {
    const CXSingleLock lock(m_lock);
    const CLayerBitmap* picture = LoadLayerBitmap(index, kReadQuietly, nullptr);
    if (!picture) return nullptr;
    const LayerFileInfo entry = AsLayerFile(*GetEntry(index));
    // ReadDocument does not test a picture it has just read. Without this check, layer 5 of a file
    // with three layers would be asked for.
    if (!Fits(*picture, entry)) return nullptr;
    return entry.GetLayerIndex() == LayerFileInfo::kAny ? picture->GetStandardLayer(true)
                                                        : picture->GetLayer(unsigned(entry.GetLayerIndex()));
}
