/*
 * Connects a CFile to libavformat through read, write and seek callbacks, and supplies the helpers
 * that free, allocate and convert the library's objects. The callbacks turn exceptions into error
 * codes. MakeStream keeps just a pointer to the file, so the file must outlive the stream.
 */
#include "bitmapzor/modules/avi/Libav.h"

#include "platform/core/File.h"

namespace {

// No exception may pass through the library.

int ReadBytes(void* file, uint8_t* bytes, int count) try {
    const size_t read = static_cast<CFile*>(file)->Read(bytes, size_t(count));
    // The library expects the end of the file as an error code, not as a count of zero.
    return read ? int(read) : AVERROR_EOF;
} catch (const std::exception&) {
    return AVERROR(EIO);
}

int WriteBytes(void* file, uint8_t* bytes, int count) try {
    static_cast<CFile*>(file)->Write(bytes, size_t(count));
    return count;
} catch (const std::exception&) {
    return AVERROR(EIO);
}

int64_t Seek(void* opaque, int64_t offset, int from) try {
    CFile& file = *static_cast<CFile*>(opaque);
    // A question for the length, which must not move the position.
    if (from & AVSEEK_SIZE) return int64_t(file.GetLength());
    // The force flag may be combined with the origin and would spoil the comparisons below.
    from &= ~AVSEEK_FORCE;
    return int64_t(file.Seek(offset, from == SEEK_SET ? CFile::begin : from == SEEK_CUR ? CFile::current : CFile::end));
} catch (const std::exception&) {
    return AVERROR(EIO);
}

}

void AvDeleter::operator()(AVIOContext* stream) const {
    // The library may have replaced the buffer that MakeStream allocated, so the current one is
    // freed, and before the stream that points to it.
    av_free(stream->buffer);
    avio_context_free(&stream);
}

void AvDeleter::operator()(AVFormatContext* format) const {
    // An input format is set on contexts opened for reading, which need closing as well as
    // freeing.
    if (format->iformat)
        avformat_close_input(&format);
    else
        avformat_free_context(format);
}

AvPointer<AVIOContext> MakeStream(CFile& file, bool writing) {
    constexpr int kBufferSize = 1 << 16;
    auto* buffer = static_cast<uint8_t*>(av_malloc(kBufferSize));
    AVIOContext* stream =
        buffer ? avio_alloc_context(buffer, kBufferSize, writing, &file, ReadBytes, WriteBytes, Seek) : nullptr;
    // Without a stream nothing else owns the buffer; av_free accepts null.
    if (!stream) av_free(buffer);
    return AvPointer<AVIOContext>(stream);
}

AvPointer<AVFrame> MakePicture(int width, int height, AVPixelFormat format) {
    AvPointer<AVFrame> picture(av_frame_alloc());
    if (!picture) return nullptr;
    picture->width = width;
    picture->height = height;
    picture->format = format;
    // The size and format must be set by now, as they determine how much memory is allocated.
    return av_frame_get_buffer(picture.get(), 0) < 0 ? nullptr : std::move(picture);
}

bool ConvertPixels(const AVFrame& from, AVFrame& to) {
    const AvPointer<SwsContext> converter(sws_getContext(
        from.width, from.height, AVPixelFormat(from.format), to.width, to.height, AVPixelFormat(to.format),
        SWS_BICUBIC | SWS_ACCURATE_RND | SWS_FULL_CHR_H_INT, nullptr, nullptr, nullptr));
    return converter && sws_scale(converter.get(), from.data, from.linesize, 0, from.height, to.data, to.linesize) > 0;
}
