#pragma once
#include "platform/core/Time.h"
#include "zortools/foundation/records/CustomData.h"

/// Type of a tag's value. The low 12 bits say how it is kept, the rest what it means.
enum _TAGDATA_INFO : uint32_t {
    TAGDATA_EMPTY = 0,
    TAGDATA_TEXT = 0x1,
    TAGDATA_FILENAME = 0x1001,
    TAGDATA_UINT = 0x2,
    TAGDATA_INT = 0x2002,
    TAGDATA_BOOL = 0x4002,
    TAGDATA_FILESIZE = 0x8002, ///< in bytes
    TAGDATA_COLOR = 0x10002,   ///< red in the low byte, then green, then blue
    TAGDATA_FLOAT = 0x4,
    TAGDATA_DURATION = 0x20004,   ///< in seconds
    TAGDATA_LENGTH = 0x40004,     ///< in millimetres
    TAGDATA_RESOLUTION = 0x80004, ///< in dots per inch
    TAGDATA_DATE = 0x8,
    TAGDATA_CUSTOMDATA = 0x10,
    TAGDATA_CUSTOMINFO = 0x100010, ///< raw bytes
    TAGDATA_STRINGARRAY = 0x100,
    TAGDATA_UINTARRAY = 0x200,
    TAGDATA_INTARRAY = 0x200200,
    TAGDATA_FLOATARRAY = 0x400,
    TAGDATA_BASE_MASK = 0xFFF,
    TAGDATA_TYPE_MASK = 0xFFFFFF, ///< the other bits are flags of the tag
};

/// The typed value of a tag or of a picture's attribute. Getters don't check the type.
class CTagValue {
public:
    virtual ~CTagValue() = default;

    void Init() { *this = {}; }
    /// An empty text, list or record of that type, or the date as it is. Numbers need a value: their types leave none.
    void InitType(_TAGDATA_INFO type);
    bool IsEmpty() const { return m_type == TAGDATA_EMPTY; }
    _TAGDATA_INFO GetDataType() const { return m_type; }

    void SetText(const CString& text) { Set(TAGDATA_TEXT, m_text, text); }
    void SetFilename(const CString& path) { Set(TAGDATA_FILENAME, m_text, path); }
    void SetUInt(uint32_t value) { Set(TAGDATA_UINT, m_integer, value); }
    void SetInt(int32_t value) { Set(TAGDATA_INT, m_integer, value); }
    void SetBool(bool value) { Set(TAGDATA_BOOL, m_integer, value); }
    void SetFileSize(uint64_t bytes) { Set(TAGDATA_FILESIZE, m_integer, static_cast<int64_t>(bytes)); }
    void SetColor(uint32_t color) { Set(TAGDATA_COLOR, m_integer, color); }
    void SetFloat(float value) { Set(TAGDATA_FLOAT, m_number, value); }
    void SetDuration(float seconds) { Set(TAGDATA_DURATION, m_number, seconds); }
    void SetLength(float millimetres) { Set(TAGDATA_LENGTH, m_number, millimetres); }
    void SetResolution(float dotsPerInch) { Set(TAGDATA_RESOLUTION, m_number, dotsPerInch); }
    void SetDate(CTime date) { Set(TAGDATA_DATE, m_date, date); }
    void SetCustomData(const CCustomData& record) { Set(TAGDATA_CUSTOMDATA, m_customData, record); }
    void SetCustomInfo(const void* bytes, uint32_t size);
    void SetStringArray(const CStringArray& texts) { Set(TAGDATA_STRINGARRAY, m_strings, texts); }
    void SetUIntArray(const CUIntArray& values) { Set(TAGDATA_UINTARRAY, m_uints, values); }
    void SetFloatArray(const CArray<float>& values) { Set(TAGDATA_FLOATARRAY, m_floats, values); }

    /// These append to a value of their kind, and replace any other.
    void AddText(const CString& text);
    void AddUInt(uint32_t value);
    void AddInt(int32_t value);
    void AddFloat(float value);
    void TrimText() { m_text.Trim(); }

    const CString& GetText() const { return m_text; }
    const CString& GetFilename() const { return m_text; }
    uint32_t GetUInt() const { return static_cast<uint32_t>(m_integer); }
    int32_t GetInt() const { return static_cast<int32_t>(m_integer); }
    bool GetBool() const { return m_integer != 0; }
    uint64_t GetFileSize() const { return static_cast<uint64_t>(m_integer); }
    uint32_t GetColor() const { return GetUInt(); }
    float GetFloat() const { return m_number; }
    float GetDuration() const { return m_number; }
    float GetLength() const { return m_number; }
    float GetResolution() const { return m_number; }
    CTime GetDate() const { return m_date; }
    const CCustomData& GetCustomData() const { return m_customData; }
    const void* GetCustomInfo(uint32_t& size) const;
    const CStringArray& GetStringArray() const { return m_strings; }
    const CUIntArray& GetUIntArray() const { return m_uints; }
    const CArray<float>& GetFloatArray() const { return m_floats; }

    /// Reads the value of that type from a record; without one the value is empty and the result false.
    bool GetValueFromData(const CCustomData& record, uint32_t id, _TAGDATA_INFO type);
    /// Reads a `CString` or a 32-bit integer, as the type says; any other type, and null, give false.
    bool GetValueFromVoid(const void* value, _TAGDATA_INFO type);
    bool SetValueToData(CCustomData& record, uint32_t id) const;

    /// Applies the parameters of a tag, such as "(createdate(d))" to a file name, one after the other, and converts the
    /// result; a wanted type of 0 leaves it as it is. False when the value ends in another type.
    bool HandleParametersAndConvertToType(_TAGDATA_INFO wanted, const CString& parameters);

protected:
    /// Applies one parameter and returns the type that the value has then, 0 when it failed. Derived values add their
    /// own parameters.
    virtual _TAGDATA_INFO HandleParameters(const CString& name);

private:
    template <class Value, class Given> void Set(_TAGDATA_INFO type, Value& value, const Given& given) {
        m_type = type;
        value = given;
    }
    bool Convert(_TAGDATA_INFO wanted);
    bool ConvertText(_TAGDATA_INFO wanted);
    CString AsText() const;

    _TAGDATA_INFO m_type = TAGDATA_EMPTY;
    CString m_text;
    int64_t m_integer = 0;
    float m_number = 0;
    CTime m_date;
    CCustomData m_customData;
    CStringArray m_strings;
    CUIntArray m_uints;
    CArray<float> m_floats;
};
