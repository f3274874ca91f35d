#pragma once

#include "platform/dotxsi/XsiScene.h"

#include <unordered_map>

class C3DObject;
class C3DScene;
class CStdioFileEx;

/// What the conversions of one read share.
struct CXsiReadContext {
    // The ids of every mesh's first channel of the kind, so that all materials find it.
    static constexpr uint32_t kTextureChannel = 1, kColorChannel = 2;

    XsiScene& source;
    const CStdioFileEx& file; ///< decodes names
    C3DScene& scene;
    /// The file's writer is known to put the index arrays of polygon lists in another order.
    bool hasShiftedArrays = false;
    std::unordered_map<size_t, uint32_t> materialIds{}; ///< by the material's number in the source

    /// The scene's material for one of the source, made when it is first asked for.
    uint32_t GetMaterialID(size_t number);
    /// A new object, or null for a mesh without faces. Channels that are dropped are noted in the source's `leftOut`.
    C3DObject* ConvertMesh(const XsiMesh& mesh);
};
