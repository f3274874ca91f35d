#pragma once

struct CVrmlDocument;
class CVrmlScene;

/// Adds a group for each Separator, and for each shape a node that carries all transformations in force. With
/// OMBREVAX_VRML_TRACE in the environment, it prints the properties in force at each shape. Throws `CVrmlError`.
void ConvertVrml1(const CVrmlDocument& document, CVrmlScene& scene);
