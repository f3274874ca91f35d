#pragma once

enum : unsigned {
    TEXT_OF_FILE = 3182, ///< its name, and what there is to say about it
    TEXT_SYMMETRIC_EDGES = 3194,
    TEXT_SHARED_BORDER,
    TEXT_NO_SYMMETRY = 3197,
};
