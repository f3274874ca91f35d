#pragma once

/// The texts of the scene library that readers and writers use.
enum CommonText : unsigned {
    TEXT_TOO_MANY_FACES = 9142, ///< object, limit
    TEXT_TOO_MANY_POINTS = 9143,
    TEXT_WRONG_UV_COUNT = 9145,     ///< object
    TEXT_INVALID_VALUES = 9149,     ///< object, number
    TEXT_CUT_SHORT = 9151,          ///< faces that were read
    TEXT_FORMAT_CANNOT_HOLD = 9154, ///< list
    TEXT_LIGHTS_AND_CAMERAS = 9155, ///< number
    TEXT_DAMAGED_PART = 9160,       ///< byte
    TEXT_LOST_OF_MATERIALS = 9161,  ///< list
    TEXT_SMOOTHING_GROUPS = 9162,
    TEXT_TEXTURE_NAMES_CUT = 9164, ///< the first name, before and after
    TEXT_OTHER_TEXTURES = 9165,
    TEXT_OTHER_PLACES = 9166, ///< of textures
    TEXT_TOO_MANY_COPIES = 9169,
    TEXT_MULTIPLIES = 9170,
    TEXT_PARTS_LEFT_OUT = 9171, ///< list
    TEXT_HIDDEN = 9172,
    TEXT_OPACITY = 9173,
    TEXT_EXACT_COLORS = 9175,
    TEXT_TEXTURES = 9176,
    TEXT_TINTS = 9185,
    TEXT_SECOND_COORDINATES = 9190,
    TEXT_OBJECT = 9210,
    TEXT_DEFAULT_MATERIAL = 9326,
    TEXT_MATERIAL = 9332,
};
