#pragma once

#include "platform/c4d/Node.h"

/// What standard materials keep beside their parameters.
namespace c4d {

enum Channel { COLOR = 0, LUMINANCE = 1, TRANSPARENCY = 2, BUMP = 6, ALPHA = 7, SPECULAR = 8 };

/// A new last material of the document, with all channels off.
Node& AddMaterial(Document& document, std::wstring_view name);

bool IsChannelOn(const Node& material, Channel channel);
void SetChannelOn(Node& material, Channel channel, bool on);

/// The file of the picture that a parameter links; empty when it links no shader, or one of another kind.
std::wstring GetBitmapFile(const Node& material, int32_t shaderKey);
void AddBitmapShader(Node& material, int32_t shaderKey, std::wstring_view file);

}
