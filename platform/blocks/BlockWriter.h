#pragma once

#include "platform/core/Numbers.h"

#include <concepts>
#include <functional>
#include <string>
#include <string_view>

/// Receives a written file piece by piece.
using BlockSink = std::function<void(std::string_view)>;

/// Writes nested blocks as indented text. Separators are the caller's, for formats differ in them.
class CBlockWriter {
public:
    /// A text in quotes. Strings know no escapes, so quotes and control characters in it become "_".
    struct Quoted {
        std::string_view text;
    };

    CBlockWriter(const BlockSink& sink, std::string_view header) : m_sink(sink), m_text(header) { m_text += "\n\n"; }

    /// Writes a block, whose content `body()` writes.
    template <class Body> void Block(std::string_view head, Body body) {
        Line(head, " {");
        m_depth++;
        body();
        m_depth--;
        Line("}");
    }
    /// Real numbers have a point and no exponent, and read back as they were.
    void Line(const auto&... parts) {
        BeginLine();
        Add(parts...);
        EndLine();
    }
    void BeginLine() { m_text.append(m_depth, ' '); }
    void Add(const auto&... parts) { (Append(parts), ...); }
    void EndLine();
    /// Hands over the rest.
    void Finish();

private:
    void Append(std::string_view text) { m_text += text; }
    void Append(Quoted quoted);
    void Append(float value);
    void Append(std::integral auto value) { AppendNumber(m_text, value); }

    const BlockSink& m_sink;
    std::string m_text;
    size_t m_depth = 0;
};
