#pragma once

#include <string_view>

/// The channels that a new file lists, and its items may name by their index.
// clang-format off
inline constexpr std::string_view kLxoChannels[] = {
    "aa", "aaFilter", "adaptive", "alpha", "ambColor", "ambRad", "angle", "aniso", "apertureX", "apertureY",
    "attenuate", "autoFade", "azimuth", "base", "blend", "bloom", "bloomRad", "bloomThr", "blueInv", "bucketX",
    "bucketY", "bump", "bumpAmp", "causEnable", "causLocal", "causTotal", "clamp", "clumpSize", "clumps", "coatAmt",
    "cone", "curls", "currentE", "currentS", "curves", "day", "dblSided", "density", "depthMax", "diffAmt", "diffCol",
    "dirMult", "disc", "dispEnable", "dispRate", "dispRatio", "dispSmooth", "disperse", "displace", "display",
    "dissolve", "dist", "distort", "drawSize", "edge", "edgeMin", "effect", "enable", "exitCol", "fStop", "fast",
    "filename", "fineRate", "fineThresh", "flex", "focalLen", "focusDist", "fogColor", "format", "fps", "furOnly",
    "gamma", "globCaus", "globEnable", "globLimit", "globRange", "globRays", "globSubs", "globSuper", "gndExp",
    "greenInv", "growthJitter", "guideBlend", "guideLength", "guideRange", "guides", "haze", "height", "indMult",
    "indSat", "indType", "invert", "irrCache", "irrGrads", "irrRate", "irrRatio", "irrRays", "irrVals", "lat",
    "length", "lon", "lumiCol", "max", "maxSegment", "min", "normalize", "north", "nrmJitter", "occlRange",
    "occlRays", "offsetX", "offsetY", "opacity", "order", "physical", "pos", "posJitter", "projAxis", "projType",
    "radiance", "radius", "rate", "rayShadow", "rayThresh", "redInv", "refIndex", "reflAmt", "reflBlur", "reflCol",
    "reflDepth", "reflFres", "reflRays", "reflType", "refrDepth", "render", "resX", "resY", "rootBend", "rot",
    "rough", "sameSurf", "samples", "scattering", "scatteringColor", "sceneE", "sceneS", "sclJitter", "seed",
    "shadCast", "shadRecv", "shadType", "shadeRate", "shift", "skyExp", "smAngle", "specAmt", "specCol", "specFres", "spread",
    "stripRot", "subsAmt", "subsCol", "subsDist", "subsPhase", "subsSmps", "sunPos", "tanShade", "taper", "tileU",
    "tileV", "time", "timeSys", "timeZone", "toneAmt", "tranAmt", "tranCol", "tranDist", "tranRays", "tranRough",
    "type", "visCam", "visInd", "visRefl", "visRefr", "visible", "volumetrics", "vrad", "vsamples", "white", "width",
    "wrapU", "wrapV", "yOffset",
};
// clang-format on
