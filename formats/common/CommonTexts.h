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
    TEXT_TINTS = 9156,
    TEXT_SECOND_COORDINATES = 9158,
    TEXT_DAMAGED_PART = 9160,      ///< byte
    TEXT_LOST_OF_MATERIALS = 9161, ///< list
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
    TEXT_DIVISION = 9178,
    TEXT_NAMES = 9179,
    TEXT_ANIMATIONS = 9180,
    TEXT_LINES = 9181,
    TEXT_POINTS = 9183,
    TEXT_CURVES = 9184,
    TEXT_SURFACES = 9185,
    TEXT_DECIMALS = 9186, ///< the largest difference
    TEXT_SURROUNDINGS = 9187,
    TEXT_TEXTURE_STRENGTH = 9188,
    TEXT_GLOW = 9189,
    TEXT_UNIT = 9191,
    TEXT_INSTANCES = 9192,
    TEXT_SHADERS = 9193,
    TEXT_REFLECTIONS = 9195,
    TEXT_LIGHTS = 9199,
    TEXT_LIBRARY_NOT_READ = 9200, ///< path
    TEXT_OBJECT = 9210,
    TEXT_DEFAULT_MATERIAL = 9326,
    TEXT_MATERIAL = 9332,
};
