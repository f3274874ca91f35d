#pragma once

#include "engine/reduction/WorkMesh.h"

#include <cstddef>

/// Where two points merge, and the error this brings.
struct CPlacement {
    enum EPlace { Optimal, OnEdge, AtFirst, AtSecond };

    float cost;
    float x, y, z;
    EPlace place;

    static constexpr float kForbidden = 3.4028235e38f;
};

/// Lets two points merge where the error is least, as far as their move factors allow; `onPoints` keeps them to the
/// places they have now.
CPlacement PlacePair(const CWorkPoint& first, const CWorkPoint& second, bool onPoints);

/// The costs of merging a point with each of its neighbours, as PlacePair finds them.
void ComputePairCosts(const CWorkPoint* points, uint32_t point, const uint32_t* neighbours, size_t count, bool onPoints,
                      float* costs);
