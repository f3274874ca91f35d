#pragma once

#include <memory>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libavformat/avformat.h>
#include <libswscale/swscale.h>
}

class CFile;

struct AvDeleter {
    void operator()(AVIOContext* stream) const;
    void operator()(AVFormatContext* format) const;
    void operator()(AVCodecContext* codec) const { avcodec_free_context(&codec); }
    void operator()(AVFrame* frame) const { av_frame_free(&frame); }
    void operator()(AVPacket* packet) const { av_packet_free(&packet); }
    void operator()(SwsContext* converter) const { sws_freeContext(converter); }
};
template <class T> using AvPointer = std::unique_ptr<T, AvDeleter>;

/// A stream on a file of ours: libavformat never sees a name, which it might take for an address.
AvPointer<AVIOContext> MakeStream(CFile& file, bool writing);

/// With memory for its pixels; null when there is none.
AvPointer<AVFrame> MakePicture(int width, int height, AVPixelFormat format);

/// Converts the pixels of `from` into the format of `to`, which has the same size and its memory.
bool ConvertPixels(const AVFrame& from, AVFrame& to);
