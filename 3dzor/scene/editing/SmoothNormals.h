#pragma once

#include <numbers>

// How smooth the surface of a mesh is. Files say it by normals or by an angle, of objects or of materials.

class C3DGeomObject;
class C3DMaterial;
class C3DScene;
class CChannel;
class CSpecNormalChannel;

/// The angle of a surface that is smooth all over. Where one bends further, it is two sides of a thin part, whose
/// normals would cancel out.
constexpr float kWidestSmoothAngle = 0.75f * std::numbers::pi_v<float>;

/// Whether the source said up to which angle a surface of the mesh is smooth, rather than flat.
bool HasSmoothAngle(const C3DGeomObject& object, const C3DScene& scene);
/// Up to which angle the faces of that material, which may be null, are smooth: some formats say it of objects, others
/// of materials.
float GetSmoothAngle(const C3DGeomObject& object, const C3DMaterial* material);
/// For formats with one angle for each mesh: that of most faces.
float GetSmoothAngle(const C3DGeomObject& object, const C3DScene& scene);
/// Whether that is not the angle of all.
bool HasSeveralSmoothAngles(const C3DGeomObject& object, const C3DScene& scene);
/// Computes the missing normals of the mesh, smooth up to the angles of its faces.
void CompleteNormals(CSpecNormalChannel& normals, C3DGeomObject& object, const C3DScene& scene);
/// The same for normals that the mesh is to keep. It gets none when the source said neither any nor how smooth it is.
void CompleteNormals(C3DGeomObject& object, const C3DScene& scene);
/// Notes whether the file is to have no normals. Writers then work out none for it, not even to tell an angle.
void GiveUpNormals(C3DScene& scene, bool areGivenUp);
bool HasGivenUpNormals(const C3DScene& scene);
/// Whether the channel holds nothing but what that worked out: what keeps the angle loses nothing without it.
bool SaysOnlyAngle(CChannel& channel);
void SetSaysOnlyAngle(CChannel& channel);

/// For a mesh that is about to change: turns the angle of its source into normals, which no change bends. A large one
/// without any sharp bend only gets a wider angle, which costs nothing. True when the mesh was changed.
bool KeepSmoothness(C3DGeomObject& object, const C3DScene& scene);
/// For formats without normals: gives each mesh that has some the angle which comes nearest to them, or its materials,
/// if theirs differ. An angle of the source that does about as well stays.
void FitSmoothAngles(C3DScene& scene);
