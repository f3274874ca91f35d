#pragma once

#include "platform/core/Archive.h"

/// The archive that every `Serialize` gets: one that also carries a pointer for the objects below the one that set it.
class CArchiveEx : public CArchive {
public:
    using CArchive::CArchive;

    void* GetData() const { return m_data; }
    void SetData(void* data) { m_data = data; }

    template <class T>
    requires std::is_arithmetic_v<T> CArchiveEx& operator<<(T value) {
        CArchive::operator<<(value);
        return *this;
    }
    template <class T>
    requires std::is_arithmetic_v<T> CArchiveEx& operator>>(T& value) {
        CArchive::operator>>(value);
        return *this;
    }

    CArchiveEx& operator<<(const CStringA& text) { return WriteString(text), *this; }
    CArchiveEx& operator<<(const CStringW& text) { return WriteString(text), *this; }
    CArchiveEx& operator>>(CStringA& text) { return ReadString(text), *this; }
    CArchiveEx& operator>>(CStringW& text) { return ReadString(text), *this; }

    CArchiveEx& operator<<(CObject* object) { return WriteObject(object), *this; }
    CArchiveEx& operator>>(CObject*& object) { return object = ReadObject(), *this; }

private:
    void* m_data = nullptr; // never owned
};
