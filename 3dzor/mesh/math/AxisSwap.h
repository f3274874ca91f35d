#pragma once

/// An axis-swap code exchanges at most two axes, and then negates at most one.
enum AxisSwap : int {
    SWAP_XY = 0x1,
    SWAP_XZ = 0x2,
    SWAP_YZ = 0x4,
    SWAP_NEGATE_X = 0x10,
    SWAP_NEGATE_Y = 0x20,
    SWAP_NEGATE_Z = 0x40,
    SWAP_Y_UP_TO_Z_UP = SWAP_YZ | SWAP_NEGATE_Y, ///< (x, y, z) becomes (x, -z, y)
    SWAP_Z_UP_TO_Y_UP = SWAP_YZ | SWAP_NEGATE_Z, ///< (x, y, z) becomes (x, z, -y)
};

/// Turns a scene whose up axis is not y upright on import, and back on export.
enum _UP_AXIS_MODE : unsigned {
    UP_AXIS_KEEP = 0,
    UP_AXIS_Z = 1, ///< a quarter turn about x
    UP_AXIS_X = 2, ///< a quarter turn about y, then one about x
};
