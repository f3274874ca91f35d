/*
 * Builds standard materials and reads or changes their channel switches and bitmap links. The
 * switches lie in a chunk of their own, while a picture is reached through a parameter that links
 * a shader in the material's list.
 */
#include "platform/c4d/Material.h"

#include "platform/c4d/Document.h"

namespace c4d {
namespace {

constexpr int kChannels = 14;

// Counts the switches alone, not the chunks between them: `ALPHA` = 7 is the eighth bool. Null
// when the material has no such chunk or too few switches.
Token* FindSwitch(const Node& material, Channel channel) {
    Token* channels = material.GetChunk().Find(TYPE_MATERIAL);
    return channels ? channels->FindValue(Token::BOOL, channel) : nullptr;
}

}

Node& AddMaterial(Document& document, std::wstring_view name) {
    Node& material = document.GetRoot().Append(MATERIALS, TYPE_MATERIAL, name);
    const Token noPreview{Token::PICTURE};
    Token channels = Chunk(TYPE_MATERIAL);
    for (int i = 0; i < kChannels; i++) channels.Add(Bool(false), Chunk(CHUNK_CHANNEL));
    material.GetChunk().Add(Chunk(CHUNK_MATERIAL_NAME, 2, Text(name), noPreview, noPreview, noPreview, Bool(false)),
                            std::move(channels));
    return material;
}

bool IsChannelOn(const Node& material, Channel channel) {
    const Token* on = FindSwitch(material, channel);
    return on && on->GetInt();
}

void SetChannelOn(Node& material, Channel channel, bool on) {
    // Without a stored switch nothing happens.
    if (Token* stored = FindSwitch(material, channel)) *stored = Bool(on);
}

std::wstring GetBitmapFile(const Node& material, int32_t shaderKey) {
    const Node* shader = material.Follow(material.Get(shaderKey));
    return shader && shader->GetType() == TYPE_BITMAP_SHADER ? shader->Get(BITMAP_FILE).GetText() : std::wstring();
}

// Each call appends another shader; one linked before stays in the list, but the parameter now
// leads to the new one.
void AddBitmapShader(Node& material, int32_t shaderKey, std::wstring_view file) {
    Node& shader = material.Append(SHADERS, CHUNK_SHADER);
    shader.SetType(CHUNK_SHADER, TYPE_BITMAP_SHADER, L"Bitmap");
    shader.Set(BITMAP_FILE, Text(file, Token::FILE_NAME));
    material.Set(shaderKey, shader.MakeLink());
}

}
