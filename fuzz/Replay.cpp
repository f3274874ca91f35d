// Stands in for libFuzzer in the build of the tests: gives a target an empty input, and each file that is named.
#include <cstdint>
#include <fstream>
#include <iostream>
#include <iterator>
#include <string>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size);
extern "C" __attribute__((weak)) int LLVMFuzzerInitialize(int* argc, char*** argv);

static void Run(const std::string& bytes) {
    LLVMFuzzerTestOneInput(reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size());
}

int main(int argc, char** argv) {
    if (LLVMFuzzerInitialize) LLVMFuzzerInitialize(&argc, &argv);
    Run({});
    for (int i = 1; i < argc; i++) {
        std::cout << argv[i] << std::endl;
        std::ifstream file(argv[i], std::ios::binary);
        if (!file) return 1;
        Run({std::istreambuf_iterator<char>(file), {}});
    }
}
