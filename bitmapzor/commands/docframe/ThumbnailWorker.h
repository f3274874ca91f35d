#pragma once

#include "platform/core/Text.h"
#include "zortools/foundation/graphics/Rect.h"

#include <condition_variable>
#include <functional>
#include <memory>
#include <optional>
#include <thread>

class C2DIo;
class CDocumentFileList;
class CLayerBitmap;
class NTBitmap;

/// A layer or frame that is not named: the standard layer, the frame that a reader gives first.
constexpr unsigned kDefaultPart = 0xFFFFFFFF;

/// One thumbnail to make.
struct ThumbnailJob {
    CString path;
    unsigned layer = kDefaultPart;
    unsigned frame = kDefaultPart;
    CSize size;
    CDocumentFileList* documents = nullptr; ///< of the control, if it has one
    bool isInCache = false;                 ///< `documents` holds the file loaded
    unsigned generation = 0;                ///< changes when files may have changed on disk
};

/// The thread of a thumbnail control. It works only on a job that the control has given it, so what it reads can be
/// changed safely after `WaitUntilIdle`. A derived class says how a thumbnail is made; `CloseThread` comes before its
/// destructor.
class CThreadImagesCtrlInfo {
public:
    CThreadImagesCtrlInfo();
    virtual ~CThreadImagesCtrlInfo();

    /// The layer, scaled to fit the size; null when the picture is another frame, or has no such layer.
    static std::unique_ptr<NTBitmap> GetNTBitmapFromLayer(const CLayerBitmap* image, unsigned layer, unsigned frame,
                                                          const CSize& size);

    /// `onDone` is called on the thread after each job.
    void StartThread(std::function<void()> onDone);
    /// Lets the job at hand finish.
    void CloseThread();
    bool IsRunning() const { return m_thread.joinable(); }

    /// For an idle thread.
    void Give(ThumbnailJob job);
    void WaitUntilIdle();
    /// Of the last job; null when it failed.
    std::unique_ptr<NTBitmap> TakeThumbnail();

protected:
    // These run on the thread, which is a silent one.
    virtual std::unique_ptr<NTBitmap> MakeThumbnail(const ThumbnailJob& job) = 0;
    virtual void OnThreadEnd() {}

private:
    void Run(const std::function<void()>& onDone);

    std::mutex m_lock;
    std::condition_variable m_changed;
    std::optional<ThumbnailJob> m_job;
    std::unique_ptr<NTBitmap> m_thumbnail;
    bool m_stop = false;
    std::thread m_thread;
};

/// Makes the thumbnails of image files.
class CThreadThumbnailInfo : public CThreadImagesCtrlInfo {
public:
    CThreadThumbnailInfo();
    ~CThreadThumbnailInfo() override;

protected:
    std::unique_ptr<NTBitmap> MakeThumbnail(const ThumbnailJob& job) override;
    void OnThreadEnd() override;

private:
    CLayerBitmap* Read(const ThumbnailJob& job);

    std::unique_ptr<C2DIo> m_reader; // stays open for the next frame or layer of its file
    ThumbnailJob m_readerJob;
};
