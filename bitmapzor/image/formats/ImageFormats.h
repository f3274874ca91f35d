#pragma once

#include <memory>

class C2DParser;
class CFileIo;

/// Tells the registry which of the formats that it knows by name the library's own parsers read and write.
void RegisterImageFormats();

/// The library's parser for the format and direction of a front end; null when it has none.
std::unique_ptr<C2DParser> CreateImageParser(CFileIo& io);
