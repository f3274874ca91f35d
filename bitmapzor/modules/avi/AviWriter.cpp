/*
 * Encodes movie frames with libavcodec and lets libavformat pack them into an AVI file on a CFile.
 * Create opens the encoder first, because the stream's parameters are copied from it, and then
 * writes the header. WriteFrame turns each frame into a picture in the encoder's pixel format and
 * hands it to Encode, which moves finished packets into the file. Finish has to come last: it
 * drains the encoder and writes the trailer.
 */
#include "bitmapzor/modules/avi/AviWriter.h"

#include "bitmapzor/modules/avi/Libav.h"
#include "platform/core/Numbers.h"

#include <algorithm>
#include <cstring>
#include <optional>

extern "C" {
#include <libavutil/opt.h>
}

namespace {

struct Encoding {
    MovieCompressor compressor;
    AVCodecID codec;
    AVPixelFormat pixels;
};
constexpr Encoding kEncodings[] = {
    {{"MJPG"_4cc, L"Motion JPEG", 24}, AV_CODEC_ID_MJPEG, AV_PIX_FMT_YUVJ420P},
    {{"cvid"_4cc, L"Cinepak", 24}, AV_CODEC_ID_CINEPAK, AV_PIX_FMT_RGB24},
    {{"msvc"_4cc, L"Video 1", 15}, AV_CODEC_ID_MSVIDEO1, AV_PIX_FMT_RGB555},
};

// A handler outside the table means uncompressed video: 8 bits keep the palette, and any other
// depth becomes 24-bit BGR.
Encoding ChooseEncoding(const MovieSettings& settings) {
    for (const Encoding& encoding : kEncodings)
        if (encoding.compressor.handler == settings.handler) return encoding;
    return {{}, AV_CODEC_ID_RAWVIDEO, settings.bits == 8 ? AV_PIX_FMT_PAL8 : AV_PIX_FMT_BGR24};
}

AvPointer<AVFrame> ToPicture(const MovieFrame& frame, bool bottomUp) {
    auto picture = MakePicture(frame.width, frame.height, frame.indexed ? AV_PIX_FMT_PAL8 : AV_PIX_FMT_RGB24);
    if (!picture) return nullptr;
    const size_t rowSize = frame.GetRowSize();
    for (ptrdiff_t y = 0; y < frame.height; y++)
        std::memcpy(picture->data[0] + (bottomUp ? frame.height - 1 - y : y) * picture->linesize[0],
                    &frame.pixels[y * rowSize], rowSize);
    // A PAL8 picture keeps its palette in the second plane, with alpha in the top byte; that byte
    // is set so that the colours are opaque.
    if (frame.indexed)
        std::ranges::transform(frame.palette, reinterpret_cast<uint32_t*>(picture->data[1]),
                               [](uint32_t color) { return color | 0xFF000000; });
    return picture;
}

class CAviWriter : public CMovieWriter {
public:
    bool Create(CFile& file, const MovieSettings& settings);
    bool WriteFrame(const MovieFrame& frame, int position) override;
    // The null picture makes the encoder give up the packets it still holds. The stream remembers
    // failed writes in its error field, so that is checked after the trailer too.
    bool Finish() override { return Encode(nullptr) && av_write_trailer(m_format.get()) >= 0 && m_bytes->error == 0; }

private:
    bool OpenEncoder(const MovieSettings& settings);
    bool Encode(const AVFrame* picture);
    /// Full frames are stored from the bottom row up, which every player understands.
    bool IsBottomUp() const { return m_encoder->codec_id == AV_CODEC_ID_RAWVIDEO; }

    // Declared before m_format and so destroyed after it, as the format keeps a plain pointer to
    // this stream.
    AvPointer<AVIOContext> m_bytes;
    AvPointer<AVFormatContext> m_format;
    AvPointer<AVCodecContext> m_encoder;
    // Position of the first frame written, which becomes time zero.
    std::optional<int64_t> m_start;
};

bool CAviWriter::OpenEncoder(const MovieSettings& settings) {
    const Encoding encoding = ChooseEncoding(settings);
    const AVCodec* codec = avcodec_find_encoder(encoding.codec);
    m_encoder.reset(codec ? avcodec_alloc_context3(codec) : nullptr);
    if (!m_encoder) return false;
    m_encoder->width = settings.width;
    m_encoder->height = settings.height;
    m_encoder->pix_fmt = encoding.pixels;
    // One tick lasts one frame, so timestamps are plain frame numbers.
    m_encoder->time_base = {1, settings.rate};
    m_encoder->gop_size = m_encoder->keyint_min = std::max(settings.keyFrames, 1);
    if (settings.quality < 0 && settings.dataRate > 0) {
        // From kilobytes to bits per second: 150 gives 150 * 1024 * 8 = 1228800.
        m_encoder->bit_rate = int64_t(settings.dataRate) * 1024 * 8;
        // The tolerance is an int, while twice the bit rate may not fit in one.
        m_encoder->bit_rate_tolerance = int(std::min<int64_t>(m_encoder->bit_rate * 2, INT_MAX));
    } else {
        constexpr int kFinest = 2, kCoarsest = 31, kBest = 10000;
        const int quality = settings.quality < 0 ? kBest : std::min(settings.quality, kBest);
        m_encoder->flags |= AV_CODEC_FLAG_QSCALE;
        // Maps quality 0..10000 onto quantizers 31..2, where lower is finer: 5000 gives 31 - 29 *
        // 5000 / 10000 = 17. A negative quality without a data rate counts as the best.
        m_encoder->global_quality = FF_QP2LAMBDA * (kCoarsest - (kCoarsest - kFinest) * quality / kBest);
    }
    return avcodec_open2(m_encoder.get(), codec, nullptr) >= 0;
}

bool CAviWriter::Create(CFile& file, const MovieSettings& settings) {
    m_bytes = MakeStream(file, true);
    AVFormatContext* format = nullptr;
    if (!m_bytes || !OpenEncoder(settings) || avformat_alloc_output_context2(&format, nullptr, "avi", nullptr) < 0)
        return false;
    m_format.reset(format);
    format->pb = m_bytes.get();
    // Keeps the muxer's version out of the file.
    format->flags |= AVFMT_FLAG_BITEXACT;
    // Has to agree with the row order that ToPicture uses, and has to be set before the header is
    // written.
    av_opt_set_int(format->priv_data, "flipped_raw_rgb", IsBottomUp(), 0);
    AVStream* stream = avformat_new_stream(format, nullptr);
    if (!stream || avcodec_parameters_from_context(stream->codecpar, m_encoder.get()) < 0) return false;
    // A wish only: avformat_write_header may choose another time base, which is why Encode
    // rescales.
    stream->time_base = m_encoder->time_base;
    return avformat_write_header(format, nullptr) >= 0;
}

bool CAviWriter::WriteFrame(const MovieFrame& frame, int position) {
    if (frame.width != m_encoder->width || frame.height != m_encoder->height) return false;
    AvPointer<AVFrame> picture = ToPicture(frame, IsBottomUp());
    if (!picture) return false;
    if (picture->format != m_encoder->pix_fmt) {
        AvPointer<AVFrame> converted = MakePicture(frame.width, frame.height, m_encoder->pix_fmt);
        if (!converted || !ConvertPixels(*picture, *converted)) return false;
        picture = std::move(converted);
    }
    if (!m_start) m_start = position;
    // Skipped positions stay as gaps: frames at 40 and 43 get the times 0 and 3.
    picture->pts = position - *m_start;
    // Encoders working at a fixed quality may take it from the picture instead of the context.
    picture->quality = m_encoder->global_quality;
    return Encode(picture.get());
}

// One picture may yield no packet or several, so packets are fetched until the encoder asks for
// more input (EAGAIN) or, after a null picture, has none left (EOF).
bool CAviWriter::Encode(const AVFrame* picture) {
    const AvPointer<AVPacket> packet(av_packet_alloc());
    if (!packet || avcodec_send_frame(m_encoder.get(), picture) < 0) return false;
    int result;
    while ((result = avcodec_receive_packet(m_encoder.get(), packet.get())) >= 0) {
        av_packet_rescale_ts(packet.get(), m_encoder->time_base, m_format->streams[0]->time_base);
        if (av_write_frame(m_format.get(), packet.get()) < 0) return false;
    }
    return result == AVERROR(EAGAIN) || result == AVERROR_EOF;
}

}

// Offers just the table entries whose encoder this build of the library has. The list is built
// once and lives as long as the program, so the span stays valid.
std::span<const MovieCompressor> GetAviCompressors() {
    static const auto installed = [] {
        std::vector<MovieCompressor> compressors;
        for (const Encoding& encoding : kEncodings)
            if (avcodec_find_encoder(encoding.codec)) compressors.push_back(encoding.compressor);
        return compressors;
    }();
    return installed;
}

std::unique_ptr<CMovieWriter> CreateAviWriter(CFile& file, const MovieSettings& settings) {
    auto writer = std::make_unique<CAviWriter>();
    return writer->Create(file, settings) ? std::move(writer) : nullptr;
}
