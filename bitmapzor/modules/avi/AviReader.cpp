/*
 * Decodes the first video stream of an AVI file and returns its pictures by frame number. Packets
 * go into the decoder with their positions queued beside them, and each picture that comes out
 * takes the oldest position. The reader holds two pictures, the shown one and the next, because
 * only the position of the next tells how long the shown one lasts. ReadFrame lets MoveNear choose
 * between decoding on, seeking to a key frame and opening the file again, then steps forward to
 * the wanted frame.
 */
#include "bitmapzor/modules/avi/AviReader.h"

#include "bitmapzor/modules/avi/Libav.h"
#include "platform/core/File.h"
#include "zortools/foundation/threads/ThreadMarks.h"

#include <algorithm>
#include <climits>
#include <cstring>
#include <deque>

namespace {

class CAviReader : public CMovieReader {
public:
    explicit CAviReader(CFile& file) : m_file(file) {}

    /// Starts from the file's beginning, and decodes the first picture.
    bool Open();
    int GetFrameNbr() const override { return m_frameCount; }
    double GetFrameDuration() const override { return m_frameDuration; }
    bool ReadFrame(int index, MovieFrame& frame) override;

private:
    bool OpenDecoder();
    bool SendPacket();
    bool DecodeNext();
    bool MoveNear(int index);
    bool CopyShown(MovieFrame& frame) const;

    CFile& m_file;
    // Members are destroyed in reverse order, so the decoder and the format go before the stream
    // that the format reads through.
    AvPointer<AVIOContext> m_bytes;
    AvPointer<AVFormatContext> m_format;
    AvPointer<AVCodecContext> m_decoder;
    AVStream* m_stream = nullptr;
    int m_frameCount = 0;
    double m_frameDuration = 1. / 25;
    int64_t m_start = 0;
    bool m_canSeek = false;
    std::deque<int64_t> m_sent; // positions of the packets whose pictures are still in the decoder

    // A picture is shown until the position of the next one: a movie may leave frames out.
    AvPointer<AVFrame> m_shown{av_frame_alloc()}, m_next{av_frame_alloc()};
    int64_t m_shownPosition = -1, m_nextPosition = -1; // −1: there is none
};

bool CAviReader::Open() {
    // The format must go before m_bytes is replaced, for the same reason.
    m_format.reset();
    m_sent.clear();
    m_shownPosition = m_nextPosition = -1;
    m_file.SeekToBegin();
    m_bytes = MakeStream(m_file, false);
    AVFormatContext* format = m_bytes && m_shown && m_next ? avformat_alloc_context() : nullptr;
    if (!format) return false;
    format->pb = m_bytes.get();
    format->format_whitelist = av_strdup("avi"); // subtitles could bring in other readers
    // On failure this call frees the context itself, so m_format takes it over only afterwards.
    if (avformat_open_input(&format, "", av_find_input_format("avi"), nullptr) < 0) return false;
    m_format.reset(format);

    const std::span streams(format->streams, format->nb_streams);
    const auto video =
        std::ranges::find(streams, AVMEDIA_TYPE_VIDEO, [](AVStream* s) { return s->codecpar->codec_type; });
    if (video == streams.end()) return false;
    m_stream = *video;
    for (AVStream* stream : streams)
        if (stream != m_stream) stream->discard = AVDISCARD_ALL;
    const int64_t count = m_stream->nb_frames > 0 ? m_stream->nb_frames : avformat_index_get_entries_count(m_stream);
    m_frameCount = int(std::clamp<int64_t>(count, 1, INT_MAX));
    if (const AVRational step = m_stream->time_base; step.num > 0 && step.den > 0) m_frameDuration = av_q2d(step);
    // The first packet with a timestamp sets the start, and so has position 0.
    m_start = AV_NOPTS_VALUE;
    if (!OpenDecoder() || !DecodeNext()) return false;
    // Seeking would pass over changes of the palette, and lose count of pictures that are stored out of order.
    m_canSeek =
        m_next->format != AV_PIX_FMT_PAL8 && !m_decoder->has_b_frames && avformat_index_get_entries_count(m_stream) > 0;
    return true;
}

bool CAviReader::OpenDecoder() {
    constexpr int64_t kPixelsOfAnyFile = 4096 * 2304, kPixelsPerByte = 1024;
    const AVCodec* codec = avcodec_find_decoder(m_stream->codecpar->codec_id);
    m_decoder.reset(codec ? avcodec_alloc_context3(codec) : nullptr);
    if (!m_decoder || avcodec_parameters_to_context(m_decoder.get(), m_stream->codecpar) < 0) return false;
    // The decoder refuses larger pictures, so a small file can't claim huge buffers. Up to 9216
    // bytes the floor of 9437184 pixels holds; a file of 100000 bytes may have 102400000.
    m_decoder->max_pixels =
        std::clamp<int64_t>(int64_t(m_file.GetLength()) * kPixelsPerByte, kPixelsOfAnyFile, INT_MAX);
    return avcodec_open2(m_decoder.get(), codec, nullptr) >= 0;
}

bool CAviReader::SendPacket() {
    const AvPointer<AVPacket> packet(av_packet_alloc());
    if (!packet || av_read_frame(m_format.get(), packet.get()) < 0)
        return avcodec_send_packet(m_decoder.get(), nullptr) >= 0;
    if (packet->stream_index != m_stream->index || packet->size == 0 || packet->dts == AV_NOPTS_VALUE) return true;
    if (m_start == AV_NOPTS_VALUE) m_start = packet->dts;
    // Without reordering, a position still waiting belongs to a packet that gave no picture. Kept,
    // it would shift all later positions.
    if (!m_decoder->has_b_frames) m_sent.clear();
    if (avcodec_send_packet(m_decoder.get(), packet.get()) >= 0)
        m_sent.push_back(std::max<int64_t>(packet->dts - m_start, 0));
    return true; // a damaged packet leaves the picture before it
}

bool CAviReader::DecodeNext() {
    // Set first, so that the end, an error and a cancelled thread all leave no next picture.
    m_nextPosition = -1;
    while (!ShouldCancelThread()) {
        const int result = avcodec_receive_frame(m_decoder.get(), m_next.get());
        if (result >= 0) {
            // Without a queued position, the picture is taken to follow the shown one directly.
            m_nextPosition = m_sent.empty() ? m_shownPosition + 1 : m_sent.front();
            if (!m_sent.empty()) m_sent.pop_front();
            return true;
        }
        if (result == AVERROR_EOF || !SendPacket()) break;
    }
    return false;
}

/// Brings the decoder to a place at or before a frame.
bool CAviReader::MoveNear(int index) {
    const bool passed = index < m_shownPosition || !m_format;
    const AVIndexEntry* key =
        m_canSeek && m_format ? avformat_index_get_entry_from_timestamp(m_stream, m_start + index, AVSEEK_FLAG_BACKWARD)
                              : nullptr;
    // Without a key frame to go to, decoding on reaches a later frame, but an earlier one needs a
    // new start.
    if (!key) return !passed || Open();
    // Seeking pays only if it skips something: with pictures 10 and 11 decoded and frame 30
    // wanted, a key frame at 24 is worth it, one at 8 is not.
    if (!passed && key->timestamp - m_start <= std::max(m_shownPosition, m_nextPosition)) return true;

    if (av_seek_frame(m_format.get(), m_stream->index, key->timestamp, AVSEEK_FLAG_BACKWARD) < 0) return Open();
    // Pictures from before the jump must leave the decoder together with their positions, or old
    // ones would be matched to new packets.
    avcodec_flush_buffers(m_decoder.get());
    m_sent.clear();
    m_shownPosition = -1;
    return DecodeNext() || Open();
}

bool CAviReader::ReadFrame(int index, MovieFrame& frame) {
    if (index < 0 || index >= m_frameCount) return false;
    const bool moved = MoveNear(index);
    // With pictures at 0, 3 and 4, frame 2 stops with 0 shown and 3 next. The second condition
    // accepts a first picture even if it lies past the index.
    while (moved && m_nextPosition >= 0 && (m_nextPosition <= index || m_shownPosition < 0)) {
        std::swap(m_shown, m_next);
        m_shownPosition = m_nextPosition;
        DecodeNext();
    }
    if (!moved || ShouldCancelThread()) {
        // MoveNear tests m_format before it uses m_stream, which points into it.
        m_format.reset(); // the next call starts afresh
        return false;
    }
    // The last picture normally serves for the frames after it. If the duration is shorter than
    // the frame count, those frames fail instead.
    const bool cutShort = index > m_shownPosition && m_nextPosition < 0 && m_stream->duration < m_stream->nb_frames;
    return m_shownPosition >= 0 && !cutShort && CopyShown(frame);
}

bool CAviReader::CopyShown(MovieFrame& frame) const {
    frame.width = m_shown->width;
    frame.height = m_shown->height;
    frame.indexed = m_shown->format == AV_PIX_FMT_PAL8;
    AvPointer<AVFrame> rgb;
    if (frame.indexed) {
        std::memcpy(frame.palette.data(), m_shown->data[1], sizeof frame.palette);
        // Clears the top byte, where the decoder keeps alpha.
        for (uint32_t& color : frame.palette) color &= 0xFFFFFF;
    } else {
        rgb = MakePicture(frame.width, frame.height, AV_PIX_FMT_RGB24);
        if (!rgb || !ConvertPixels(*m_shown, *rgb)) return false;
    }
    const AVFrame& source = frame.indexed ? *m_shown : *rgb;
    const size_t rowSize = frame.GetRowSize();
    frame.pixels.resize(rowSize * frame.height);
    // Rows are copied singly, as the decoder may pad its own.
    for (ptrdiff_t y = 0; y < frame.height; y++)
        std::memcpy(&frame.pixels[y * rowSize], source.data[0] + y * source.linesize[0], rowSize);
    return true;
}

}

// The reader keeps a reference to the file, which must outlive it. Null if not even a first
// picture can be decoded.
std::unique_ptr<CMovieReader> OpenAviReader(CFile& file) {
    auto reader = std::make_unique<CAviReader>(file);
    return reader->Open() ? std::move(reader) : nullptr;
}
