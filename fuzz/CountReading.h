#pragma once

#include <cstdint>
#include <iostream>

/// Notes whether an input could be read, and returns that. The end of a run tells how many could: where few did, most
/// of what stands behind the reader has seen no test. So targets return -1 for the others: libFuzzer keeps none of
/// these to change them further.
inline bool CountReading(bool isRead) {
    static struct CCount {
        ~CCount() { std::cerr << read << " of " << inputs << " inputs were read\n"; }
        uint64_t inputs = 0, read = 0;
    } count;
    count.inputs++;
    count.read += isRead;
    return isRead;
}
