#pragma once

#include "engine/reduction/workmesh/WorkMesh.h"

#include <cstddef>

/// Where two points merge, and what that costs: its error, and a trifle for the length of the edge.
struct CPlacement {
    enum EPlace { Optimal, OnEdge, AtFirst, AtSecond };

    float cost;
    float x, y, z;
    EPlace place;

    static constexpr float kForbidden = 3.4028235e38f;
    static constexpr float kHighestSurcharge = 1e-6f; ///< by which a cost can be above its error
};

/// Lets two points merge where the error is least, as far as their move factors and leeway allow; `onPoints` keeps them
/// to the places they have now.
CPlacement PlacePair(const CWorkPoint& first, const CWorkPoint& second, bool onPoints);

/// The summed squared distances from the planes of both points alone, less what rounding may have made of none.
float GetError(const CPlacement& placement, const CWorkPoint& first, const CWorkPoint& second);

/// The costs of merging a point with each of its neighbours, as PlacePair finds them.
void ComputePairCosts(const CWorkPoint* points, uint32_t point, const uint32_t* neighbours, size_t count, bool onPoints,
                      float* costs);
