/*
 * Makes thumbnails one at a time on a thread of its own. `Give` stores a job and wakes `Run`,
 * which has `MakeThumbnail` do the work, stores the result, clears the job and calls `onDone`;
 * `TakeThumbnail` then hands the result over. A job stays in `m_job` while it is worked on, so an
 * empty `m_job` is what `WaitUntilIdle` waits for.
 */
#include "bitmapzor/commands/docframe/ThumbnailWorker.h"

#include "bitmapzor/dialogs/display/NTBitmap.h"
#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "zortools/foundation/filetypes/DocumentFileList.h"
#include "zortools/foundation/threads/SignalStack.h"
#include "zortools/foundation/threads/ThreadMarks.h"

namespace {

constexpr unsigned kReadSilently = 1; // for a document list

}

CThreadImagesCtrlInfo::CThreadImagesCtrlInfo() = default;

CThreadImagesCtrlInfo::~CThreadImagesCtrlInfo() { CloseThread(); }

std::unique_ptr<NTBitmap> CThreadImagesCtrlInfo::GetNTBitmapFromLayer(const CLayerBitmap* image, unsigned layer,
                                                                      unsigned frame, const CSize& size) {
    // `kDefaultPart` accepts whichever frame the picture holds; any other number must match it.
    if (!image || (frame != kDefaultPart && frame != image->GetFileCurrentFrame())) return nullptr;
    const Bitmap* const source = layer == kDefaultPart ? image->GetStandardLayer(true) : image->GetLayer(layer);
    // Scaling works on a copy, so the picture's own layer keeps its size.
    const CRef<Bitmap> copy(source ? image->GetSeen(*source)->Copy() : nullptr);
    if (!copy || !copy->Scale(size.cx, size.cy, true)) return nullptr;
    return std::make_unique<NTBitmap>(&*copy, true);
}

void CThreadImagesCtrlInfo::StartThread(std::function<void()> onDone) {
    if (IsRunning()) return;
    m_stop = false;
    m_thread = std::thread([this, onDone = std::move(onDone)] { Run(onDone); });
}

void CThreadImagesCtrlInfo::CloseThread() {
    if (!IsRunning()) return;
    {
        const std::lock_guard lock(m_lock);
        m_stop = true;
    }
    m_changed.notify_all();
    m_thread.join();
}

void CThreadImagesCtrlInfo::Give(ThumbnailJob job) {
    const std::lock_guard lock(m_lock);
    m_job = std::move(job);
    m_changed.notify_all();
}

void CThreadImagesCtrlInfo::WaitUntilIdle() {
    std::unique_lock lock(m_lock);
    m_changed.wait(lock, [this] { return !m_job; });
}

std::unique_ptr<NTBitmap> CThreadImagesCtrlInfo::TakeThumbnail() {
    const std::lock_guard lock(m_lock);
    return std::move(m_thumbnail);
}

void CThreadImagesCtrlInfo::Run(const std::function<void()>& onDone) {
    InstallSignalStack();
    SetSilentThread(true);
    std::unique_lock lock(m_lock);
    for (;;) {
        m_changed.wait(lock, [this] { return m_job || m_stop; });
        // A job already given is done even after a stop, so the loop ends only when no job is
        // left.
        if (!m_job) break;
        // The slow work runs unlocked. `*m_job` can still be read, because `Give` is for an idle
        // thread and only this loop clears the job.
        lock.unlock();
        std::unique_ptr<NTBitmap> thumbnail;
        try {
            thumbnail = MakeThumbnail(*m_job);
        } catch (...) { // a file that cannot be read has no thumbnail, whatever the reason
        }
        lock.lock();
        m_thumbnail = std::move(thumbnail);
        m_job.reset();
        m_changed.notify_all();
        // `m_lock` is held here and is not recursive, so the callback must not call `Give`,
        // `WaitUntilIdle` or `TakeThumbnail` directly.
        onDone();
    }
    lock.unlock();
    OnThreadEnd();
}

CThreadThumbnailInfo::CThreadThumbnailInfo() = default;

CThreadThumbnailInfo::~CThreadThumbnailInfo() { CloseThread(); }

void CThreadThumbnailInfo::OnThreadEnd() { m_reader.reset(); }

std::unique_ptr<NTBitmap> CThreadThumbnailInfo::MakeThumbnail(const ThumbnailJob& job) {
    const std::unique_ptr<CLayerBitmap> image(Read(job));
    return GetNTBitmapFromLayer(image.get(), job.layer, job.frame, job.size);
}

CLayerBitmap* CThreadThumbnailInfo::Read(const ThumbnailJob& job) {
    const CFileNameSpec file(job.path, 0);
    if (job.isInCache && job.frame == kDefaultPart)
        return job.documents->GetFileBitmap(file, job.size.cx, job.size.cy, kReadSilently, nullptr);
    // Successive jobs for one file share the reader: frames 0, 1 and 2 open it once. A new path or
    // generation opens it afresh.
    if (!m_reader || job.path != m_readerJob.path || job.generation != m_readerJob.generation) {
        m_reader.reset();
        auto reader =
            std::make_unique<C2DIo>(file, FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_FAST_PREVIEW);
        if (reader->PrepareReading() != IO_BITMAP_READY) return nullptr;
        reader->SetNeededBitmapSize(job.size.cx, job.size.cy);
        reader->SetBackgroundColor(RGB(255, 255, 255));
        // Kept only once it is ready, so after a failure `m_reader` is null and the next job tries
        // to open its file again.
        m_reader = std::move(reader);
        m_readerJob = job;
    }
    return m_reader->Read(job.frame == kDefaultPart ? 0 : int(job.frame));
}
