#pragma once

#include "3dzor/scene/Texts.h"
#include "zortools/foundation/text/Texts.h"

enum : unsigned {
    TEXT_FACES_REMOVED = 3136,
    TEXT_INITIALIZING = 3141,
    TEXT_INITIALIZING_MESH = 3144,
    TEXT_POINTS_REMOVED = 3157,
    TEXT_OPTIMIZING_OBJECT = 3159,
    TEXT_UPDATING_MATERIALS = 3169,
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
};
