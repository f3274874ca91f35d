#include "zortools/foundation/records/CustomData.h"

#include "fuzz/CountReading.h"

/// Whatever a record is read from, each of its values can be asked for, and it is stored and read back as it is.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    CCustomData record;
    try {
        CMemFile file(std::as_bytes(std::span(data, size)));
        CArchiveEx archive(&file, CArchive::load);
        record.Serialize(archive);
    } catch (const std::runtime_error&) {
        CountReading(false);
        return 0;
    }
    CountReading(true);
    uint32_t kind;
    for (uint32_t index = 0, count = std::min(record.GetIDCount(), 100u); index < count; ++index) {
        const uint32_t id = record.GetIDByIndex(index, kind);
        CString text;
        CStringArray texts;
        CCustomData nested, merged;
        record.GetString(id, text);
        record.GetStringArray(id, texts);
        if (record.GetCustomData(id, nested)) merged.Copy(nested, CCustomData::keepPresent);
        if (record.GetPtr(id)) __builtin_trap();
    }

    CMemFile file;
    CArchiveEx out(&file, CArchive::store);
    record.Serialize(out);
    out.Close();
    file.SeekToBegin();
    CArchiveEx in(&file, CArchive::load);
    CCustomData again;
    again.Serialize(in);
    if (!again.IsEqual(record)) __builtin_trap();
    return 0;
}
