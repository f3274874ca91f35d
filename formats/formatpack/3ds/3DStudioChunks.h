#pragma once

#include "3dzor/mesh/math/Point.h"
#include "platform/core/ByteReader.h"
#include "platform/core/Numbers.h"
#include "platform/core/Text.h"

#include <cmath>
#include <string>

/// The chunks that 3D Studio files consist of: each has an id, a length that counts this header of 6 bytes too, fields
/// of its own and often further chunks. All numbers are little-endian.
enum class StudioChunk : uint16_t {
    VERSION = 0x0002,
    COLOR_F = 0x0010,
    COLOR_24 = 0x0011,
    LIN_COLOR_24 = 0x0012,
    INT_PERCENTAGE = 0x0030,
    FLOAT_PERCENTAGE = 0x0031,
    MASTER_SCALE = 0x0100, ///< inches a unit

    MAIN = 0x4D4D,
    PROJECT = 0xC23D,
    EDITOR = 0x3D3D,
    MESH_VERSION = 0x3D3E,
    // Of the background
    USE_PICTURE = 0x1101,
    USE_COLOR = 0x1201,
    USE_GRADIENT = 0x1301,
    USE_FOG = 0x2201,
    USE_DISTANCE_CUE = 0x2301,
    USE_LAYERED_FOG = 0x2303,

    NAMED_OBJECT = 0x4000,
    OBJECT_HIDDEN = 0x4010,
    TRIANGLE_MESH = 0x4100,
    POINT_ARRAY = 0x4110,
    FACE_ARRAY = 0x4120,
    MATERIAL_GROUP = 0x4130,
    TEXTURE_COORDINATES = 0x4140,
    SMOOTHING_GROUPS = 0x4150,
    MESH_MATRIX = 0x4160,
    LIGHT = 0x4600,
    CAMERA = 0x4700,

    SHAPES = 0x2D2D,
    SHAPE_POLYGON = 0x5000,
    SHAPE_ORIGIN = 0x5020,

    MATERIAL = 0xAFFF,
    MATERIAL_NAME = 0xA000,
    AMBIENT = 0xA010,
    DIFFUSE = 0xA020,
    SPECULAR = 0xA030,
    SHININESS = 0xA040,
    SHININESS_STRENGTH = 0xA041,
    TRANSPARENCY = 0xA050,
    SHADING = 0xA100,
    TEXTURE_MAP = 0xA200,
    SPECULAR_MAP = 0xA204,
    OPACITY_MAP = 0xA210,
    BUMP_MAP = 0xA230,
    MAP_NAME = 0xA300,
    MAP_OLD_TILING = 0xA350,
    MAP_TILING = 0xA351,
    MAP_U_SCALE = 0xA354,
    MAP_V_SCALE = 0xA356,
    MAP_U_OFFSET = 0xA358,
    MAP_V_OFFSET = 0xA35A,
    MAP_ANGLE = 0xA35C, ///< in degrees

    KEYFRAMER = 0xB000,
    KEYFRAMER_HEADER = 0xB00A,
    SEGMENT = 0xB008,
    CURRENT_FRAME = 0xB009,
    OBJECT_TAG = 0xB002,
    CAMERA_TAG = 0xB003,
    SPOTLIGHT_TAG = 0xB007, ///< the last of the tags of cameras, lights and their targets
    NODE_ID = 0xB030,
    NODE_HEADER = 0xB010,
    INSTANCE_NAME = 0xB011,
    NODE_PIVOT = 0xB013,
    BOUNDING_BOX = 0xB014,
    POSITION_TRACK = 0xB020,
    ROTATION_TRACK = 0xB021,
    SCALE_TRACK = 0xB022,
    MORPH_TRACK = 0xB026,
    HIDE_TRACK = 0xB029,
};

constexpr unsigned kStudioClass = "3DST"_4cc;
constexpr size_t kStudioHeaderSize = 6;
constexpr const char* kStudioDummy = "$$$DUMMY"; // the name of nodes that only hold others
constexpr unsigned kStudioNoParent = 0xFFFF;

/// Infinite or missing numbers become 0.
inline float ReadFinite(CByteReader& in) {
    const float value = in.F32();
    return std::isfinite(value) ? value : 0;
}
inline C3DTPoint<float> ReadVector(CByteReader& in) {
    const float x = ReadFinite(in), y = ReadFinite(in);
    return {x, y, ReadFinite(in)};
}

/// Reads what a file has, however much its chunks claim to hold, and remembers whether something was missing.
class CStudioReader {
public:
    bool IsDamaged() const { return m_isDamaged; }

    /// Calls visit(id, in) for every chunk up to the end of `parent`.
    template <class Visit> void ForChunks(CByteReader& parent, const Visit& visit) {
        while (parent.BytesLeft() >= kStudioHeaderSize) {
            const auto id = parent.Read<StudioChunk>();
            CByteReader in = ReadBody(parent);
            if (parent.Failed()) return;
            visit(id, in);
            m_isDamaged |= in.Failed();
        }
    }
    /// What the header, of which the id is read already, announces.
    CByteReader ReadBody(CByteReader& parent) {
        const uint32_t length = parent.U32();
        if (length < kStudioHeaderSize) m_isDamaged = true, parent.Fail("chunk without a length");
        return parent.Sub(Limit(length - kStudioHeaderSize, parent, 1));
    }
    /// A number of records, and at most as many as there are.
    size_t ReadCount(CByteReader& in, size_t recordSize) { return Limit(in.U16(), in, recordSize); }

private:
    size_t Limit(size_t claimed, const CByteReader& in, size_t recordSize) {
        const size_t present = in.BytesLeft() / recordSize;
        if (claimed <= present) return claimed;
        m_isDamaged = true;
        return present;
    }

    bool m_isDamaged = false;
};

/// Writes chunks one after the other, and within one another: out.Write(id, [&] { out.Write(...); });
class CStudioWriter {
public:
    const std::string& GetBytes() const { return m_bytes; }

    template <class Content> void Write(StudioChunk id, const Content& writeContent) {
        const size_t start = m_bytes.size();
        Put(id, uint32_t(0));
        writeContent();
        const auto length = static_cast<uint32_t>(m_bytes.size() - start);
        std::memcpy(&m_bytes[start + sizeof id], &length, sizeof length);
    }

    template <class... Value> void Put(const Value&... values) { (PutOne(values), ...); }
    void PutBytes(std::string_view bytes) { m_bytes += bytes; }

private:
    template <class Value> void PutOne(const Value& value) {
        static_assert(std::endian::native == std::endian::little && std::is_trivially_copyable_v<Value>);
        m_bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
    }
    /// With its zero byte.
    void PutOne(const std::string& text) {
        m_bytes.append(text.c_str(), std::char_traits<char>::length(text.c_str()) + 1);
    }
    void PutOne(const C3DTPoint<float>& vector) { Put(vector.x, vector.y, vector.z); }

    std::string m_bytes;
};
