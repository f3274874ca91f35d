#pragma once

#include "3dzor/mesh/math/Point.h"
#include "platform/core/Array.h"

#include <functional>
#include <span>

/// For each point the first one at the same place; empty when `isCancelledAt`, asked before each, says so.
CUIntArray FindEqualPoints(std::span<const C3DTPoint<float>> points,
                           const std::function<bool(uint32_t point)>& isCancelledAt = {});
