#pragma once

enum : unsigned {
    TEXT_OF_FILE = 3182,              ///< its name, and what there is to say about it
    TEXT_SHARED_BORDER_OPTION = 3193, ///< with the name that the command line has for the remedy
    TEXT_SYMMETRIC_EDGES,
    TEXT_SHARED_BORDER,
    TEXT_NO_SYMMETRY = 3197,
};
