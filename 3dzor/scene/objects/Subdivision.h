#pragma once

class C3DObject;

/// Splits every face of a mesh that consists of triangles, or of quadrangles, into four of the same kind, as often as
/// `levels` says. Inner points move towards a smooth surface; open borders and channel values stay where they are.
void Subdivide(C3DObject& mesh, int levels);
