#pragma once

#include "platform/xfile/XMesh.h"

class CBlockReader;

// The two blocks that hold further values of a mesh's points as words. Each is read from behind its brace; false means
// that its values do not fit the points, and the mesh is as it was.

/// Its texture sets follow set 0 when that comes from MeshTextureCoords, so they are appended to `furtherSets`.
bool ReadFvfData(CBlockReader& in, XMesh& mesh, std::vector<XTextureSet>& furtherSets);
bool ReadDeclData(CBlockReader& in, XMesh& mesh);

/// Of the elements of DeclData.
enum XElementType : uint32_t { X_FLOAT2 = 1, X_FLOAT3 = 2, X_FLOAT4 = 3, X_PACKED_COLOR = 4 };
enum XElementUsage : uint32_t { X_NORMAL = 3, X_TEXTURE_SET = 5, X_COLOR = 10 };
