#pragma once

#include <cmath>
#include <cstdint>

/// How a size is meant: which elements it counts, and whether it is a share of those that may go or a number.
enum _SIZE_MODE : unsigned {
    SIZE_BY_RATIO = 0x1,
    SIZE_BY_COUNT = 0x2,
    SIZE_FACES = 0x10,
    SIZE_POINTS = 0x20,
    SIZE_NO_SNAP = 0x100,  ///< of a multiresolution object: may end above an asked count
    SIZE_OF_SCENE = 0x200, ///< a count is the total of a scene, by whichever rule that is shared out
};

inline unsigned AsRatio(unsigned sizeMode) { return (sizeMode & ~SIZE_BY_COUNT) | SIZE_BY_RATIO; }
inline unsigned AsCount(unsigned sizeMode) { return (sizeMode & ~SIZE_BY_RATIO) | SIZE_BY_COUNT; }

/// The object's share where the whole scene has `ratio`: with `progressive`, one that is small goes later than others.
inline double GetRatioOfObject(bool progressive, double ratio, double threshold) {
    return !progressive ? ratio : ratio > threshold ? 1 : ratio / threshold;
}

/// How many elements have to go so that a size is left: a share of the `from` that may go, or a number of the `from`
/// that there are. A size of 0 asks for as many as possible.
inline size_t CountToRemove(size_t from, double size, unsigned sizeMode) {
    if (size <= 0) return SIZE_MAX;
    const double left = std::floor(sizeMode & SIZE_BY_RATIO ? double(from) * size : size);
    return left < double(from) ? from - size_t(left) : 0;
}
