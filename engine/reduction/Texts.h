#pragma once

enum : unsigned {
    TEXT_LOADING_FILE = 3180,
    TEXT_SAVING_FILE,
    TEXT_OF_FILE, ///< its name, and what there is to say about it
    TEXT_FACES_LEFT,
    TEXT_POINTS_LEFT,
    TEXT_REDUCING_FILE,
    TEXT_FACES_SPARED,
    TEXT_POINTS_SPARED,
    TEXT_SEARCHING_FOLDER,
    TEXT_NO_MODELS,
    TEXT_CANNOT_BE_READ,
    TEXT_NO_FOLDER,
    TEXT_SHARED_BORDER_OPTION = 3193, ///< with the name that the command line has for the remedy
    TEXT_SYMMETRIC_EDGES,
    TEXT_SHARED_BORDER,
    TEXT_NO_GEOMETRY,
    TEXT_NO_SYMMETRY,
    TEXT_KIND_CHANGES,
    TEXT_ONLY_MESHES_STAY,
    // Of the layers below
    TEXT_NO_MEMORY = 5353,
    TEXT_FILE_CHANGED = 9167,
};
