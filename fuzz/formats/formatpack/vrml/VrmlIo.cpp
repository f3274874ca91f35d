/*
 * Runs the shared check on VRML, with input mutated by words and nodes.
 */
#include "fuzz/formats/ReaderFuzz.h"
#include "fuzz/WordMutator.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) { return FuzzReader("VRML"_4cc, data, size); }
