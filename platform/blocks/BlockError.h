#pragma once

#include "platform/core/Text.h"

#include <stdexcept>

/// Why a file of blocks can't be read, or what is missing from what was read. Each is the number of its text.
enum class BlockFault : unsigned {
    NotThisFormat = 14510,
    EndsEarly,
    BadValue,
    BadCount,
    BadIndex,
    TooDeep,
    BadPacking,
    TooManyCopies,
    BinaryForm,
    OldVersion,
    LeftOut,
    TooMuchPacked,
};

/// Ends the reading of a file of blocks; `what()` is the sentence for the user.
class CBlockError : public std::runtime_error {
public:
    explicit CBlockError(BlockFault fault, size_t position = 0);

    BlockFault m_fault;
};
