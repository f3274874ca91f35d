#pragma once

#include "formats/formatpack/vrml/syntax/VrmlNode.h"
#include "platform/core/WriterName.h"

/// The built-in class of that name, or null. Of VRML97, only the classes and fields that reach a scene are built in.
const CVrmlClass* FindVrmlClass(std::string_view name, VrmlVersion version);

/// What our own files say in their Info.
constexpr std::string_view kVrmlMark = "Scene created with " WRITER_NAME;
