/*
 * Keeps the state of one texture of a material and turns its keys into a transformation of texture
 * coordinates. Setters write a key of one kind at a given time, getters evaluate that kind and
 * fall back to a neutral value where there is none, and GetMatrix joins the kinds into one matrix
 * in a fixed order. The picture's load state hangs on the two file names, so a changed name
 * discards it. An exchange of the scene's axes has a key of its own, which Serialize must treat
 * specially on both ways.
 */
#include "3dzor/scene/materials/MaterialMap.h"

#include "3dzor/mesh/channels/Channel.h"
#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/scene/Texts.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/UserTexts.h"

namespace {

/// A stream holds only the vector of the axis exchange's key, so the matrix stands in the key's user data too.
constexpr uint32_t kAxisExchange = "SWAP"_4cc;

// The name comes back unchanged unless the folder is an existing directory, so a wrong reference
// path does no harm to it.
CString MakeRelative(const CString& name, const CString& folder) {
    return fileIsDirectory(folder, false) ? fileMakeRelativePath(folder, name, false, true) : name;
}

/// The value of a vector parameter, or the one that it has without keys.
C3DTVector<float> GetVector(const CMaterialMap& map, int t, C3DVectorKey&& key) {
    map.Evaluate(t, key);
    return key.GetVector();
}

const C3DTVector<float> kNoTiling(1.0f, 1.0f, 1.0f);

}

// An empty name is replaced by a text for the user, so only the default constructor starts with an
// empty one.
CMaterialMap::CMaterialMap(const CString& file, unsigned channelId, MapType type, MapProjection projection)
    : m_fileName(file.IsEmpty() ? LoadStringW(TEXT_UNNAMED_MATERIAL, L"Unnamed material") : file),
      m_channelId(channelId), m_type(type), m_projection(projection) {}

// The comparison comes after the name was made relative. Setting the same file again therefore
// keeps the loaded picture, and also the memory of a failed try; a different name resets the state
// to `notTried`.
void CMaterialMap::SetFileName(const CString& name, const CString& referencePath) {
    const CString relative = MakeRelative(name, referencePath);
    if (relative != m_fileName) m_texture = {};
    m_fileName = relative;
}

void CMaterialMap::SetAlphaFileName(const CString& name, const CString& referencePath) {
    const CString relative = MakeRelative(name, referencePath);
    if (relative != m_alphaFileName) m_texture = {};
    m_alphaFileName = relative;
}

// Only an entry for this id among the UVW channels counts. An id that the renumbering doesn't list
// stays as it is.
void CMaterialMap::ChangeChannelID(const CChannelRenumbering& renumbering) {
    if (const auto* info = renumbering.Find({m_channelId, CHANNEL_UVW})) m_channelId = info->id;
}

bool CMaterialMap::GetRotation(int t, CQuaternion& rotation) const {
    C3DRotateKey key;
    const bool found = Evaluate(t, key);
    rotation = found ? key.GetQuaternion() : CQuaternion();
    return found;
}

void CMaterialMap::SetRotation(int t, const CQuaternion& rotation) {
    CreateKey<C3DRotateKey>(t, kRotationKey).SetQuaternion(rotation);
}

// The new rotation is multiplied on the right of the key's present one. Quaternion products depend
// on their order, so the two must not be swapped.
void CMaterialMap::Rotate(int t, const CQuaternion& rotation) {
    auto& key = CreateKey<C3DRotateKey>(t, kRotationKey);
    key.SetQuaternion(key.GetQuaternion() * rotation);
}

// Without a rotation key all three angles are 0.
void CMaterialMap::GetHPBRotation(int t, C3DTVector<float>& angles) const {
    CQuaternion rotation;
    double heading = 0, pitch = 0, bank = 0;
    if (GetRotation(t, rotation)) rotation.GetHPBAngles(heading, pitch, bank);
    angles = {heading, pitch, bank};
}

void CMaterialMap::SetHPBRotation(int t, const C3DTVector<float>& angles) {
    SetRotation(t, CQuaternion(double(angles.x), double(angles.y), double(angles.z)));
}

// Each kind of key that exists is multiplied on the right: rotation, free matrix, translation,
// scale, then the axis exchange. Another order gives another mapping. At the end the translation
// column is itself sent through the exchange, because CTextureProjection takes that column out and
// adds it to a point before the rest of the matrix is applied.
void CMaterialMap::GetMatrix(int t, C4x4TMatrix<float>& matrix) const {
    matrix.SetIdentity();
    const auto apply = [&](C3DMatrixKey&& key) {
        const bool found = Evaluate(t, key);
        if (found) matrix *= key.ToMatrix();
        return found;
    };
    apply(C3DRotateKey());
    apply(C3DMatrixKey());
    apply(C3DTranslateKey());
    apply(C3DScaleKey());
    C3DVectorKey exchange(kAxisExchangeKey);
    if (!Evaluate(t, exchange)) return;
    matrix *= exchange.ToMatrix();
    matrix.SetTranslation(C3DTPoint<float>(matrix.GetColumn(3), exchange.ToMatrix()));
}

void CMaterialMap::SetMatrix(int t, const C4x4TMatrix<float>& matrix) {
    CreateKey<C3DMatrixKey>(t, kMatrixKey).SetMatrix(matrix);
}

void CMaterialMap::GetTranslation(int t, C3DTVector<float>& translation) const {
    translation = GetVector(*this, t, C3DTranslateKey());
}
void CMaterialMap::SetTranslation(int t, const C3DTVector<float>& translation) {
    CreateKey<C3DVectorKey>(t, kTranslationKey).SetVector(translation);
}
void CMaterialMap::Translate(int t, const C3DTVector<float>& translation) {
    auto& key = CreateKey<C3DVectorKey>(t, kTranslationKey);
    key.SetVector(key.GetVector() + translation);
}

void CMaterialMap::GetScale(int t, C3DTVector<float>& scale) const { scale = GetVector(*this, t, C3DScaleKey()); }
void CMaterialMap::SetScale(int t, const C3DTVector<float>& scale) {
    CreateKey<C3DVectorKey>(t, kScaleKey).SetVector(scale);
}
// Multiplies component by component: a scale of (2, 1, 1) with factors (3, 1, 1) becomes (6, 1,
// 1).
void CMaterialMap::Scale(int t, const C3DTVector<float>& factors) {
    auto& key = CreateKey<C3DVectorKey>(t, kScaleKey);
    const C3DTVector<float>& scale = key.GetVector();
    key.SetVector({scale.x * factors.x, scale.y * factors.y, scale.z * factors.z});
}

// Without a key the tile is 1 in each direction, since 0 would collapse the coordinates that
// CTextureProjection multiplies by it.
void CMaterialMap::GetTile(int t, C3DTVector<float>& tile) const {
    tile = GetVector(*this, t, C3DVectorKey(kTileKey, kNoTiling));
}
void CMaterialMap::SetTile(int t, const C3DTVector<float>& tile) {
    CreateKey<C3DVectorKey>(t, kTileKey).SetVector(tile);
}

// Maps without projection or with the object's own coordinates don't depend on the scene's axes
// and are left alone, as they are for a code that GetXYZSwap refuses. A negative `first` or
// `negated` skips its step.
void CMaterialMap::SwapCoordinates(unsigned code) {
    int first, second, negated;
    if (m_projection <= PROJECTION_UV || !GetXYZSwap(code, first, second, negated)) return;
    C4x4TMatrix<float> exchange;
    if (first >= 0) {
        const C3DTVector<float> column = exchange.GetColumn(first);
        exchange.SetColumn(first, exchange.GetColumn(second));
        exchange.SetColumn(second, column);
    }
    // The sign changes after the exchange, so `negated` means the column in its new place: with
    // first 1, second 2 and negated 2, column 2 ends as the negative of the old column 1.
    if (negated >= 0) exchange.SetColumn(negated, -exchange.GetColumn(negated));
    auto& key = CreateKey<C3DMatrixKey>(0, kAxisExchangeKey);
    // Multiplying onto the key's matrix lets several exchanges in a row add up.
    key.SetMatrix(key.ToMatrix() * exchange);
}

// The load state is left out, so a map whose picture is loaded equals one that never tried.
bool CMaterialMap::operator==(const CMaterialMap& other) const {
    return m_type == other.m_type && m_axis == other.m_axis && m_projection == other.m_projection &&
           m_channelId == other.m_channelId && m_fileName == other.m_fileName &&
           m_alphaFileName == other.m_alphaFileName && m_flags == other.m_flags && C3DKeyframable::operator==(other);
}

void CMaterialMap::Serialize(CArchiveEx& archive) {
    const auto findExchange = [this] { return static_cast<C3DMatrixKey*>(GetKey(0, KEY_AT, kAxisExchangeKey)); };
    if (archive.IsStoring()) {
        // The matrix must be in the user data before SerializeKeys writes the keys.
        if (auto* key = findExchange())
            key->GetCustomData().SetBinary(kAxisExchange, &key->ToMatrix(), sizeof key->ToMatrix());
        SerializeKeys(archive);
        // Going through a copy of the texture reduces the state to what is worth storing: `loaded`
        // and `notFound` are written as 0, only `unusable` keeps its 2. The order and the integer
        // types must match the reading below.
        archive << m_fileName << int(m_type) << int(m_projection) << int(m_axis) << uint32_t(Texture(m_texture).state)
                << m_channelId;
        return;
    }
    SerializeKeys(archive);
    if (auto* key = findExchange()) {
        C4x4TMatrix<float> exchange;
        // Without this step the key would have only what its vector says; if the user data is
        // absent, it stays that way.
        if (key->GetCustomData().GetBinary(kAxisExchange, &exchange, sizeof exchange)) key->SetMatrix(exchange);
    }
    int type, projection, axis;
    uint32_t state;
    archive >> m_fileName >> type >> projection >> axis >> state >> m_channelId;
    m_type = MapType(type);
    m_projection = MapProjection(projection);
    m_axis = MapAxis(axis);
    // Any picture from before is dropped. Only `unusable` is taken from the stream; another value
    // means that the file is tried again.
    m_texture = {};
    if (state == unusable) m_texture.state = unusable;
}
