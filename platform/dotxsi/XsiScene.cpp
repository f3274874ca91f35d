/*
 * Compares names without regard to case and finds shaders and attributes by name, giving null for
 * what is not there.
 */
#include "platform/dotxsi/XsiScene.h"

#include "platform/core/Lookup.h"
#include "platform/core/Words.h"

#include <algorithm>

bool XsiNoCase::operator()(std::string_view a, std::string_view b) const {
    return std::ranges::lexicographical_compare(a, b, {}, ToAsciiLower, ToAsciiLower);
}

const XsiShader* XsiShaderMaterial::GetShader(std::string_view port, const XsiShader* of) const {
    // Two steps: the port gives a shader's name, in any case of letters, and that name must then
    // match exactly.
    const XsiNamed<std::string>& connections = of ? of->shaders : ports;
    const std::string* const shader = FindValue(connections, port);
    return shader ? FindValue(shaders, *shader) : nullptr;
}

const XsiAttribute* XsiFaceList::GetAttribute(std::string_view wanted) const {
    // The first of equal names wins.
    const auto found = std::ranges::find(attributes, wanted, &XsiAttribute::name);
    return found == attributes.end() ? nullptr : &*found;
}
