#include "zortools/foundation/records/Tree.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    try {
        CMemFile file(std::as_bytes(std::span(data, size)));
        CArchiveEx archive(&file, CArchive::load);
        CTree tree;
        tree.Serialize(archive);
    } catch (const std::runtime_error&) {
    }
    return 0;
}
