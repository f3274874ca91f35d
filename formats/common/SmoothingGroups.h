#pragma once

#include <cstdint>
#include <span>
#include <vector>

class C3DGeomObject;
class C3DScene;
class CChannel;
class CSceneExportOptions;
class CSpecNormalChannel;

/// What the groups of faces are. 0 is none: such a face is flat.
enum class GroupKind {
    Numbers, ///< faces with the same one are smooth together
    Bits,    ///< a face is in several groups, and whatever lies at one place meets there, since points are doubled
};

/// Gives a mesh the normals that its smoothing groups stand for; there is one group for each face. A mesh that is
/// smooth all over only gets an angle that says so.
void ApplySmoothingGroups(C3DGeomObject& object, std::span<const uint32_t> groups, GroupKind kind);

/// Gives the mesh normals that say no more than groups do. It takes the channel.
void AddGroupNormals(C3DGeomObject& object, CSpecNormalChannel* normals);
/// Whether these are such normals, which the way back keeps.
bool SaysOnlyGroups(CChannel& channel);
/// For formats that know sharp and smooth edges: notes in the options when normals say more.
void ReportLostNormals(const C3DScene& scene, CSceneExportOptions& options);

/// The way back, to groups that are bits: faces that share both normals of an edge get the same one, and others at a
/// point where normals differ get another one. Empty for a mesh without normals.
std::vector<uint32_t> MakeSmoothingGroups(const C3DGeomObject& object);
