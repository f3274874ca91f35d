/*
 * Creates, copies, mixes and stores the values of animation keys, from plain numbers to rotations.
 * `CreateKey` picks the class from the high half of a 64-bit id, and two keys work together only
 * when their whole ids are equal. `Evaluate` turns a time into a weight and hands it to the
 * class's `Mix`; `Copy` makes a default key and fills it through the virtual `Assign`. Rotation
 * and vector keys treat their angle, axis or vector as the source that `m_matrix` is rebuilt from.
 */
#include "3dzor/scene/animation/Keyframe.h"

#include "3dzor/mesh/math/Geometry.h"
#include "3dzor/mesh/math/MatrixDecomposition.h"
#include "zortools/foundation/containers/ArchiveEx.h"

namespace {

/// The other key as the wanted class, or null when it belongs to another parameter.
template <class Key> const Key* Match(const Key& key, const C3DKeyframe& other) {
    // Equal ids alone don't prove the type, as the constructors take any id; the cast settles it.
    return other.GetClassID() == key.GetClassID() ? dynamic_cast<const Key*>(&other) : nullptr;
}

// Computing in double keeps a falling unsigned value from wrapping: 10 to 4 at 0.5 gives 7.
// Integers lose their fraction: 0 to 3 at 0.5 gives 1.
template <class T> T Interpolate(T from, T to, double weight) { return T(from + (double(to) - from) * weight); }
CRGBColor Interpolate(const CRGBColor& from, const CRGBColor& to, double weight) {
    return {Interpolate(from.r, to.r, weight), Interpolate(from.g, to.g, weight), Interpolate(from.b, to.b, weight),
            Interpolate(from.a, to.a, weight)};
}

template <class T> void SerializeValue(CArchiveEx& archive, T& value) {
    if constexpr (std::is_arithmetic_v<T>) {
        if (archive.IsStoring())
            archive << value;
        else
            archive >> value;
    } else {
        value.Serialize(archive);
    }
}

}

std::unique_ptr<C3DTCBCurve> C3DTCBCurve::CreateCurve(uint32_t curveClass) {
    return curveClass == kClassId ? std::make_unique<C3DTCBCurve>() : nullptr;
}

void C3DTCBCurve::Serialize(CArchiveEx& archive) {
    for (float* value : {&tension, &continuity, &bias, &easeTo, &easeFrom}) SerializeValue(archive, *value);
}

C3DKeyframe::C3DKeyframe(const C3DKeyframe& other) : m_id(other.m_id), m_data(other.m_data) {
    if (other.m_curve) SetKeyCurve(*other.m_curve);
}

std::unique_ptr<C3DKeyframe> C3DKeyframe::CreateKey(uint64_t id, uint32_t curveClass) {
    std::unique_ptr<C3DKeyframe> key;
    // The low half plays no part in the choice but stays in the key's id: `kPivotKey` gives a
    // `C3DVectorKey` that matches only keys with that same id.
    switch (uint32_t(id >> 32)) {
    case " INT"_4cc: key = std::make_unique<C3DTypeKey<int>>(id); break;
    case "UINT"_4cc: key = std::make_unique<C3DTypeKey<unsigned>>(id); break;
    case "FLOA"_4cc: key = std::make_unique<C3DTypeKey<float>>(id); break;
    case "DOUB"_4cc: key = std::make_unique<C3DTypeKey<double>>(id); break;
    case "COLO"_4cc: key = std::make_unique<C3DTypeKey<CRGBColor>>(id); break;
    case "MATR"_4cc: key = std::make_unique<C3DMatrixKey>(id); break;
    case "ROTA"_4cc: key = std::make_unique<C3DRotateKey>(id); break;
    case "SCAL"_4cc: key = std::make_unique<C3DScaleKey>(id); break;
    case "TRAN"_4cc: key = std::make_unique<C3DTranslateKey>(id); break;
    case "VECT"_4cc: key = std::make_unique<C3DVectorKey>(id); break;
    default: return nullptr;
    }
    if (curveClass) key->CreateCurve(curveClass);
    return key;
}

std::unique_ptr<C3DKeyframe> C3DKeyframe::Copy() const {
    auto copy = CreateKey(m_id);
    if (copy) copy->Assign(*this);
    return copy;
}

C3DKeyCurve* C3DKeyframe::CreateCurve(uint32_t curveClass) {
    SetKeyCurve(C3DKeyCurve::CreateCurve(curveClass));
    return m_curve.get();
}

bool C3DKeyframe::Assign(const C3DKeyframe& other) {
    if (m_id != other.m_id) return false;
    if (&other != this) m_curve = other.m_curve ? other.m_curve->Copy() : nullptr;
    return true;
}

bool C3DKeyframe::Evaluate(const C3DKeyframe& previous, const C3DKeyframe& next, int t, const CTimeRange& range) {
    // The ids are compared before `Mix` can change anything. In a range of 100 to 300, time 150
    // gives 50 / 200 = 0.25, and the ends give 0 and 1. A range of a single time has length 1,
    // hence weight 0.
    return range.IsInInterval(t) && previous.m_id == m_id && next.m_id == m_id &&
           Mix(previous, next, (double(t) - range.GetStart()) / range.GetLength());
}

void C3DKeyframe::Serialize(CArchiveEx& archive) {
    if (archive.IsStoring()) {
        archive << m_id;
        m_data.Serialize(archive);
        archive << (m_curve ? m_curve->GetClassID() : 0u);
    } else {
        uint64_t id;
        uint32_t curveClass;
        archive >> id;
        // The key being loaded was already created with its id; a different one stops the load
        // before user data or curve is touched.
        if (id != m_id) throw CArchiveException(CArchiveException::badIndex);
        m_data.Serialize(archive);
        archive >> curveClass;
        // Class 0, written for a key without a curve, drops any curve the key had.
        CreateCurve(curveClass);
    }
    if (m_curve) m_curve->Serialize(archive);
}

template <class T> bool C3DTypeKey<T>::Assign(const C3DKeyframe& other) {
    // Matching comes before the base call, which replaces the curve, so a refused key leaves
    // everything as it was.
    const auto* key = Match(*this, other);
    if (!key || !C3DKeyframe::Assign(other)) return false;
    m_value = key->m_value;
    return true;
}

template <class T> bool C3DTypeKey<T>::Mix(const C3DKeyframe& previous, const C3DKeyframe& next, double weight) {
    const auto *from = Match(*this, previous), *to = Match(*this, next);
    if (from && to) m_value = Interpolate(from->m_value, to->m_value, weight);
    return from && to;
}

template <class T> bool C3DTypeKey<T>::operator==(const C3DKeyframe& other) const {
    const auto* key = Match(*this, other);
    return key && key->m_value == m_value;
}

template <class T> void C3DTypeKey<T>::Serialize(CArchiveEx& archive) {
    C3DKeyframe::Serialize(archive);
    SerializeValue(archive, m_value);
}

// The member bodies are defined in this source file, so other files can link only to the types
// instantiated here. A new value type also needs its case in `CreateKey`.
template class C3DTypeKey<int>;
template class C3DTypeKey<unsigned>;
template class C3DTypeKey<float>;
template class C3DTypeKey<double>;
template class C3DTypeKey<CRGBColor>;

void C3DMatrixKey::SwapCoordinates(unsigned code, bool adjust) {
    m_matrix = adjust ? AdjustMatrix(code, m_matrix) : SwapMatrix(code, m_matrix);
}

bool C3DMatrixKey::Assign(const C3DKeyframe& other) {
    const auto* key = Match(*this, other);
    if (!key || !C3DKeyframe::Assign(other)) return false;
    m_matrix = key->m_matrix;
    return true;
}

// The rotation and vector keys inherit this: two rotations with different angles and axes are
// equal when their matrices are.
bool C3DMatrixKey::operator==(const C3DKeyframe& other) const {
    const auto* key = Match<C3DMatrixKey>(*this, other);
    return key && key->m_matrix == m_matrix;
}

void C3DMatrixKey::Serialize(CArchiveEx& archive) {
    C3DKeyframe::Serialize(archive);
    for (auto& row : m_matrix.m)
        for (float& element : row) SerializeValue(archive, element);
}

void C3DRotateKey::SetRotation(double angle, const C3DTVector<float>& axis) {
    m_angle = angle;
    m_axis = axis;
    m_matrix.SetRotation(angle, axis);
}

void C3DRotateKey::SetQuaternion(const CQuaternion& rotation) {
    rotation.GetAxisAngle(m_axis, m_angle);
    m_matrix = C4x4TMatrix<float>(rotation);
}

void C3DRotateKey::SwapCoordinates(unsigned code) {
    int first, second, negated;
    if (!GetXYZSwap(code, first, second, negated)) return;
    C3DTVector<float> axis = m_axis;
    // Exchanging two axes is a reflection, which reverses the sense of a turn; negating the axis
    // makes up for it, and the angle stays. With x and y exchanged, (1, 0, 0) becomes (0, -1, 0).
    if (first >= 0) {
        axis = -axis;
        std::swap(axis[first], axis[second]);
    }
    // Mirroring reverses the turn too. Negating the mirrored component and then the whole axis
    // changes just the other two: with z mirrored, (1, 2, 3) becomes (-1, -2, 3).
    for (int i = 0; i < 3 && negated >= 0; i++)
        if (i != negated) axis[i] = -axis[i];
    SetRotation(m_angle, axis);
}

bool C3DRotateKey::Assign(const C3DKeyframe& other) {
    const auto* key = Match(*this, other);
    if (!key || !C3DMatrixKey::Assign(other)) return false;
    m_angle = key->m_angle;
    m_axis = key->m_axis;
    return true;
}

bool C3DRotateKey::Mix(const C3DKeyframe& previous, const C3DKeyframe& next, double weight) {
    const auto *from = Match(*this, previous), *to = Match(*this, next);
    if (from && to) SetQuaternion(CQuaternion::Slerp(from->GetQuaternion(), to->GetQuaternion(), float(weight)));
    return from && to;
}

void C3DRotateKey::Serialize(CArchiveEx& archive) {
    // Goes past `C3DMatrixKey::Serialize`, so the matrix isn't stored; loading rebuilds it from
    // angle and axis.
    C3DKeyframe::Serialize(archive);
    SerializeValue(archive, m_angle);
    m_axis.Serialize(archive);
    if (archive.IsLoading()) SetRotation(m_angle, m_axis);
}

// A virtual call in the `C3DVectorKey` constructor ends here even for a `C3DScaleKey`, which
// therefore sets its vector in its own constructor.
void C3DVectorKey::UpdateMatrix() { m_matrix.SetTranslation(m_vector); }
void C3DScaleKey::UpdateMatrix() { m_matrix.SetScale(m_vector); }

void C3DVectorKey::SetVector(const C3DTVector<float>& vector) {
    m_vector = vector;
    UpdateMatrix();
}

void C3DVectorKey::SwapCoordinates(unsigned code) {
    m_vector.SwapCoordinates(code);
    UpdateMatrix();
}

bool C3DVectorKey::Assign(const C3DKeyframe& other) {
    const auto* key = Match(*this, other);
    if (!key || !C3DMatrixKey::Assign(other)) return false;
    SetVector(key->m_vector);
    return true;
}

bool C3DVectorKey::Mix(const C3DKeyframe& previous, const C3DKeyframe& next, double weight) {
    const auto *from = Match(*this, previous), *to = Match(*this, next);
    if (!from || !to) return false;
    C3DTVector<float> vector;
    for (int i = 0; i < 3; i++) vector[i] = Interpolate(from->m_vector[i], to->m_vector[i], weight);
    // Through `SetVector`, so that the matrix follows, as a scaling for scale keys.
    SetVector(vector);
    return true;
}

void C3DVectorKey::Serialize(CArchiveEx& archive) {
    C3DKeyframe::Serialize(archive);
    m_vector.Serialize(archive);
    if (archive.IsLoading()) UpdateMatrix();
}
