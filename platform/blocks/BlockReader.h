#pragma once

#include "platform/blocks/BlockError.h"
#include "platform/core/Words.h"

#include <array>
#include <optional>
#include <vector>

struct BlockToken {
    enum Kind { END, OPEN, CLOSE, WORD, STRING, NUMBER };
    Kind kind = END;
    std::string_view text{}; ///< empty for a number that was stored in binary
    double number = 0;       ///< of such a number
};

/// Cuts the bytes of a file into tokens.
class CBlockScanner {
public:
    virtual ~CBlockScanner() = default;
    virtual BlockToken Scan() = 0;
    virtual size_t Position() const = 0;
    /// No more values than this can follow.
    virtual size_t MostValuesLeft() const = 0;
};

/// Commas and semicolons only separate; comments ("//", "#") and identifiers in angle brackets are passed over.
class CTextScanner : public CBlockScanner {
public:
    /// The text must outlive the tokens.
    CTextScanner(std::string_view text, size_t start) : m_text(text), m_at(std::min(start, text.size())) {}

    BlockToken Scan() override;
    size_t Position() const override { return m_at; }
    size_t MostValuesLeft() const override { return (m_text.size() - m_at) / 2; }

private:
    void SkipToToken();

    std::string_view m_text;
    size_t m_at;
};

/// The head of `type name { values children }`. A reference, `{ name }`, has no type.
struct BlockHead {
    std::string_view type;
    std::string name;

    bool Is(std::string_view other) const { return IsSameWord(type, other); }
};

/// Reads nested blocks that nobody vouches for, from front to back. Throws `CBlockError`.
class CBlockReader {
public:
    /// Blocks that are entered lie no deeper than this.
    static constexpr int kDeepest = 256;

    explicit CBlockReader(CBlockScanner& scanner) : m_scanner(scanner), m_next(scanner.Scan()) {}

    /// Calls `body(head)` inside each further child of the present block, or each block of the file. What the body
    /// leaves unread of a child is skipped.
    template <class Body> void ForEachChild(Body body) {
        while (const std::optional<BlockHead> head = Enter()) {
            body(*head);
            Leave();
        }
    }

    bool HasNumber() const { return m_next.kind == BlockToken::NUMBER; }
    bool HasString() const { return m_next.kind == BlockToken::STRING; }
    double Number();
    float Float();
    /// A whole number of 32 bits; negative ones wrap around.
    uint32_t Word();
    std::string_view String();
    /// The number of things that follow, each of at least so many values.
    uint32_t Count(size_t valuesEach = 1);
    std::vector<float> Floats(size_t count);
    template <size_t N> void Read(std::array<float, N>& values) {
        for (float& value : values) value = Float();
    }

    [[noreturn]] void Fail(BlockFault fault) const { throw CBlockError(fault, m_scanner.Position()); }

private:
    BlockToken Take();
    std::optional<BlockHead> Enter();
    void Leave();

    CBlockScanner& m_scanner;
    BlockToken m_next;
    int m_depth = 0;
};
