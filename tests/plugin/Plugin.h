#pragma once

#include "zortools/foundation/io/FileParser.h"

#include <string>

/// What the parsers of the test plug-in can do.
class CTestParser : public CFileParser {
public:
    using CFileParser::CFileParser;
    virtual bool Read(const std::string& text) = 0;
};
