/*
 * Loads the bytes as a serialized tree and drops it again. A std::runtime_error counts the input
 * as unread and returns -1.
 */
#include "zortools/foundation/records/Tree.h"

#include "fuzz/CountReading.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    try {
        CMemFile file(std::as_bytes(std::span(data, size)));
        CArchiveEx archive(&file, CArchive::load);
        CTree tree;
        tree.Serialize(archive);
        CountReading(true);
    } catch (const std::runtime_error&) {
        CountReading(false);
        return -1;
    }
    return 0;
}
