/*
 * Runs the shared check of model readers on CN4D.
 */
#include "fuzz/formats/ReaderFuzz.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) { return FuzzReader("CN4D"_4cc, data, size); }
