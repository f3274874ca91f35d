#pragma once

#include <algorithm>
#include <cctype>
#include <cstdint>
#include <cstring>
#include <random>
#include <string>

extern "C" __attribute__((weak)) size_t LLVMFuzzerMutate(uint8_t* data, size_t size, size_t maxSize);

enum class EPiece { Number, Name, Node };

struct CPiece {
    EPiece kind;
    size_t begin, end;
};

/// The word at that place of a text or behind it, with the braces that follow it.
inline CPiece FindPiece(const std::string& text, size_t place) {
    const auto isOfWord = [&](size_t at) {
        return isalnum(uint8_t(text[at])) || (text[at] && std::strchr("+-._", text[at]));
    };
    while (place < text.size() && !isOfWord(place)) ++place;
    while (place > 0 && isOfWord(place - 1)) --place;
    size_t end = place;
    while (end < text.size() && isOfWord(end)) ++end;
    int depth = 0;
    for (size_t at = text.find_first_not_of(" \t\r\n", end); at < text.size(); ++at) {
        depth += (text[at] == '{') - (text[at] == '}');
        if (depth <= 0 && text[at] != '}') break;
        if (depth == 0) return {EPiece::Node, place, at + 1};
    }
    const bool isNumber = place < end && !isalpha(uint8_t(text[place]));
    return {isNumber ? EPiece::Number : EPiece::Name, place, end};
}

/// Readers of a strict language refuse nearly every text in which a byte has changed. So most changes put a copy of a
/// number, a name or a node over another one, or before it.
extern "C" size_t LLVMFuzzerCustomMutator(uint8_t* data, size_t size, size_t maxSize, unsigned seed) {
    std::minstd_rand random(seed);
    const std::string before(reinterpret_cast<const char*>(data), size);
    for (int tries = random() % 10 ? 10 : 0; tries > 0 && size > 0; --tries) {
        const CPiece from = FindPiece(before, random() % size), to = FindPiece(before, random() % size);
        if (from.kind != to.kind) continue;
        constexpr const char* kOddNumbers[] = {"0", "-1", "1e30", "1e-30", "65536", "2147483647", "4294967295"};
        const bool isOdd = from.kind == EPiece::Number && random() % 4 == 0;
        std::string text = isOdd ? kOddNumbers[random() % std::size(kOddNumbers)]
                                 : before.substr(from.begin, from.end - from.begin);
        const bool replaces = from.kind == EPiece::Name || random() % 8;
        text = before.substr(0, to.begin) + text + (replaces ? "" : " ") + before.substr(replaces ? to.end : to.begin);
        if (text == before || text.size() > maxSize) continue;
        std::ranges::copy(text, data);
        return text.size();
    }
    return LLVMFuzzerMutate(data, size, maxSize);
}
