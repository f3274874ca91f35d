/*
 * Opens a file, tells its version by the first bytes and hands out its whole text, unpacked if it
 * is gzip. The constructor only peeks at the start, so `HasVersion` can answer without the rest
 * being read. `Unpack` replaces that start by the unpacked one, after which `HasVersion` judges
 * the real header. `ReadText` calls `Unpack` itself and then insists on the right header.
 */
#include "formats/formatpack/vrml/syntax/VrmlFile.h"

#include <climits>
#include <memory>

#define ZLIB_CONST
#include <zlib.h>

#include "formats/common/ParserFile.h"
#include "platform/core/Unpacking.h"

namespace {

constexpr size_t kLongestHeader = 64;

bool IsGzip(std::string_view bytes) { return bytes.starts_with("\x1F\x8B"); }

// Only the beginning is compared, so a comment may follow on the same line. Inventor's text files
// pass as VRML 1.0.
bool HasHeader(std::string_view text, VrmlVersion version) {
    if (version == VRML_97) return text.starts_with("#VRML V2.0 utf8");
    return text.starts_with("#VRML V1.0 ascii") || text.starts_with("#Inventor V2.1 ascii") ||
           text.starts_with("#Inventor V2.0 ascii");
}

void CheckHeader(std::string_view text, VrmlVersion version) {
    if (HasHeader(text, version)) return;
    if (!text.starts_with('#')) throw CVrmlError{LoadStringW(VRML_NO_HEADER)};
    text = text.substr(0, kLongestHeader);
    // Cuts at the first character that is not printable ASCII, the line end included, so that the
    // message shows one clean line.
    const auto end = std::ranges::find_if(text, [](char c) { return c < ' ' || c > '~'; });
    throw CVrmlError{FormatString(VRML_OTHER_HEADER, FromNarrowText({text.begin(), end}).Trim())};
}

std::string Inflate(std::string_view packed) {
    // By zlib's convention, 16 added to the window bits makes it accept gzip wrapping only.
    constexpr int kGzipOnly = 16;
    constexpr size_t kStep = 1 << 18;
    const uint64_t most = GetMostUnpacked(packed.size());

    z_stream stream{};
    if (inflateInit2(&stream, MAX_WBITS + kGzipOnly) != Z_OK) throw std::bad_alloc();
    // Serves only to call `inflateEnd` on every way out, exceptions included.
    const std::unique_ptr<z_stream, int (*)(z_stream*)> ending(&stream, inflateEnd);
    std::string text, piece(kStep, '\0');
    for (;;) {
        ThrowIfCancelled();
        // Tested once per piece, so the text can pass the limit by at most 262144 bytes.
        if (text.size() > most) throw CVrmlError{LoadStringW(VRML_TOO_LARGE)};
        // zlib counts input in a uInt, so larger data is offered in portions.
        const uInt offered = uInt(std::min<size_t>(packed.size(), UINT_MAX));
        stream.next_in = reinterpret_cast<const Bytef*>(packed.data());
        stream.avail_in = offered;
        stream.next_out = reinterpret_cast<Bytef*>(piece.data());
        stream.avail_out = kStep;
        const int result = inflate(&stream, Z_NO_FLUSH);
        packed.remove_prefix(offered - stream.avail_in);
        text.append(piece, 0, kStep - stream.avail_out);
        if (result == Z_OK) continue;
        // A file cut short ends here too: once its input is used up, `inflate` makes no progress
        // and returns Z_BUF_ERROR.
        if (result != Z_STREAM_END) throw CVrmlError{LoadStringW(VRML_DAMAGED_GZIP)};
        // Gzip allows several members in a row, whose texts are joined. Other bytes behind a
        // member are ignored.
        if (!IsGzip(packed)) return text;
        inflateReset(&stream); // a further member
    }
}

}

CVrmlFile::CVrmlFile(const CString& fileName, VrmlVersion version)
    : m_file(fileName, CParserFile::READ, IoFile::TEXT), m_version(version), m_start(kLongestHeader, '\0') {
    const uint64_t position = m_file.FileGetPosition();
    // A file shorter than the header buffer leaves only the bytes that it has.
    m_start.resize(m_file.FileBufferRead(m_start.data(), m_start.size()));
    m_file.FileSeek(int64_t(position));
}

bool CVrmlFile::HasVersion() const {
    return HasHeader(m_start, m_version) || (m_version == VRML_97 && IsGzip(m_start));
}

void CVrmlFile::Unpack() {
    if (!IsGzip(m_start)) return;
    m_inflated = Inflate(m_file.GetText());
    m_start = m_inflated->substr(0, kLongestHeader);
}

std::string_view CVrmlFile::ReadText() {
    Unpack();
    const std::string_view text = m_inflated ? *m_inflated : m_file.GetText();
    CheckHeader(text, m_version);
    return text;
}
