#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

/// Makes one outline of a flat polygon with holes: each hole is joined to it by a bridge that is run there and back.
///
/// `corners` holds the outline and then hole after hole; `holeStarts` tells, in ascending order, where each hole
/// begins. Holes may run either way round; one that lies outside is passed over. The result names positions in
/// `corners`. The time goes with the number of corners times that of holes.
std::vector<uint32_t> JoinHoles(std::span<const std::array<float, 3>> corners, std::span<const uint32_t> holeStarts);
