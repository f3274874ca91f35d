/*
 * Reads the input as RTF into a document, then writes that document as RTF and reads the result
 * into it once more.
 */
#include "zortools/ui/controls/richedit/Rtf.h"

#include <QGuiApplication>
#include <QTextDocument>

extern "C" int LLVMFuzzerInitialize(int* argc, char*** argv) {
    setenv("QT_QPA_PLATFORM", "offscreen", 1);
    // Stays for the whole process, since Qt needs the application object for the fonts of a
    // document.
    static const auto* const application = new QGuiApplication(*argc, *argv);
    return !application;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    QTextDocument document;
    // The header is supplied here, so the input is just what follows it.
    ReadRtf("{\\rtf1" + std::string(data, data + size), document);
    ReadRtf(WriteRtf(document), document);
    return 0;
}
