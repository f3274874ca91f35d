#include "fuzz/formats/ReaderFuzz.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/filetypes/Zip.h"

#include <filesystem>

namespace {

/// Archives hold models of a format that has no reader: here they are OBJ files.
void Init() {
    InitReaders();
    CFileExt type;
    if (!fileGetExtensionInfo("WAVF"_4cc, type)) std::abort();
    type.m_extensions += L"|.dae";
    fileRegisterFile(type);
}

std::string TakeText(std::string_view& input) {
    const std::string text(input.substr(0, input.find('\0')));
    input.remove_prefix(std::min(text.size() + 1, input.size()));
    return text;
}

/// The checksums of an archive would refuse nearly every change, so the input is what it holds: the name of each file
/// and its text, with a zero behind both.
void WriteArchive(const CString& path, std::string_view input, const TemporaryFolder& folder) {
    CZip archive;
    archive.Open(path, CZip::CREATE);
    for (int count = 0; !input.empty() && count < 10; count++) {
        const CString name = FromUtf8(TakeText(input));
        archive.AddNewFile(folder.Write(std::to_string(count), TakeText(input)), name.GetString(), 0);
    }
    archive.Close();
}

}

/// Input that begins as an archive does is taken as it is.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    [[maybe_unused]] static const bool isReady = (Init(), true);
    const std::string input(reinterpret_cast<const char*>(data), size);
    const TemporaryFolder folder;
    const CString path = folder.File("model.kmz");
    try {
        if (input.starts_with("PK"))
            folder.Write("model.kmz", input);
        else
            WriteArchive(path, input, folder);
    } catch (const CFileException&) {
        return 0; // a name that no archive can hold
    }
    return FuzzFile("KMZI"_4cc, path);
}
