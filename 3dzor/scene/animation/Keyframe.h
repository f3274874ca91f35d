#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/mesh/math/Point.h"
#include "3dzor/mesh/math/Quaternion.h"
#include "3dzor/scene/animation/TimeRange.h"
#include "platform/core/Numbers.h"
#include "zortools/foundation/graphics/RGBColor.h"
#include "zortools/foundation/records/CustomData.h"

#include <cstdint>
#include <memory>

class CArchiveEx;

/// Names an animated parameter: the class of its value in the high half, the parameter's own name in the low half.
constexpr uint64_t KeyId(uint32_t valueClass, uint32_t name = 0) { return uint64_t(valueClass) << 32 | name; }

constexpr uint64_t kMatrixKey = KeyId("MATR"_4cc);
constexpr uint64_t kTranslationKey = KeyId("TRAN"_4cc, "TRAN"_4cc);
constexpr uint64_t kRotationKey = KeyId("ROTA"_4cc);
constexpr uint64_t kScaleKey = KeyId("SCAL"_4cc);
constexpr uint64_t kPivotKey = KeyId("VECT"_4cc, "PIVO"_4cc);

/// Tension, continuity and bias of a key, kept for the formats that know them; interpolation doesn't use them.
struct C3DTCBCurve {
    static constexpr uint32_t kClassId = "TCB "_4cc;
    float tension = 0;
    float continuity = 0;
    float bias = 0;
    float easeTo = 25;
    float easeFrom = 25;

    /// A default curve; null for another class.
    static std::unique_ptr<C3DTCBCurve> CreateCurve(uint32_t curveClass);
    std::unique_ptr<C3DTCBCurve> Copy() const { return std::make_unique<C3DTCBCurve>(*this); }
    uint32_t GetClassID() const { return kClassId; }
    void Serialize(CArchiveEx& archive);
};
using C3DKeyCurve = C3DTCBCurve;

/// The value of one parameter at one time.
class C3DKeyframe {
public:
    C3DKeyframe() = default;
    explicit C3DKeyframe(uint64_t id) : m_id(id) {}
    C3DKeyframe(const C3DKeyframe& other);
    C3DKeyframe& operator=(const C3DKeyframe&) = delete; // `Assign` says whether it fitted
    virtual ~C3DKeyframe() = default;

    /// A key of the class that the id names, with that class's default value; null for an unknown class.
    static std::unique_ptr<C3DKeyframe> CreateKey(uint64_t id, uint32_t curveClass = 0);
    /// The same value and curve; the user data stays behind.
    std::unique_ptr<C3DKeyframe> Copy() const;

    uint64_t GetClassID() const { return m_id; }
    uint32_t GetTypeID() const { return uint32_t(m_id >> 32); }
    uint32_t GetContentID() const { return uint32_t(m_id); }
    CCustomData& GetCustomData() { return m_data; }
    const CCustomData& GetCustomData() const { return m_data; }

    C3DKeyCurve* GetKeyCurve() const { return m_curve.get(); }
    void SetKeyCurve(const C3DKeyCurve& curve) { m_curve = curve.Copy(); }
    void SetKeyCurve(std::unique_ptr<C3DKeyCurve> curve) { m_curve = std::move(curve); }
    /// A new default curve of that class, or none for another class.
    C3DKeyCurve* CreateCurve(uint32_t curveClass);

    /// Takes the other key's value and curve; false, and nothing changes, when it belongs to another parameter.
    virtual bool Assign(const C3DKeyframe& other);
    /// Takes the value at `t` between two keys that lie at the ends of `range`; false when there is none.
    bool Evaluate(const C3DKeyframe& previous, const C3DKeyframe& next, int t, const CTimeRange& range);
    /// Same parameter, same value; curves and user data may differ.
    virtual bool operator==(const C3DKeyframe& other) const { return m_id == other.m_id; }
    virtual void Serialize(CArchiveEx& archive);

private:
    /// Takes what lies between two keys of the same parameter, `weight` of the way; false when one is of another class.
    virtual bool Mix(const C3DKeyframe& /*previous*/, const C3DKeyframe& /*next*/, double /*weight*/) { return true; }

    uint64_t m_id = 0;
    CCustomData m_data;
    std::unique_ptr<C3DKeyCurve> m_curve;
};

/// A key holding a plain value: int, unsigned, float, double or `CRGBColor`.
template <class T> class C3DTypeKey : public C3DKeyframe {
public:
    explicit C3DTypeKey(uint64_t id, T value = T()) : C3DKeyframe(id), m_value(value) {}

    const T& GetValue() const { return m_value; }
    void SetValue(const T& value) { m_value = value; }

    bool Assign(const C3DKeyframe& other) override;
    bool operator==(const C3DKeyframe& other) const override;
    void Serialize(CArchiveEx& archive) override;

private:
    bool Mix(const C3DKeyframe& previous, const C3DKeyframe& next, double weight) override;

    T m_value;
};

/// A transformation. The classes below give it by simpler values and keep its matrix up to date.
class C3DMatrixKey : public C3DKeyframe {
public:
    explicit C3DMatrixKey(uint64_t id = kMatrixKey) : C3DKeyframe(id), m_matrix(true) {}
    explicit C3DMatrixKey(const C4x4TMatrix<float>& matrix) : C3DKeyframe(kMatrixKey), m_matrix(matrix) {}

    const C4x4TMatrix<float>& ToMatrix() const { return m_matrix; }
    void SetMatrix(const C4x4TMatrix<float>& matrix) { m_matrix = matrix; }
    /// Exchanges and mirrors axes; with `adjust` on both sides of the matrix, so that it moves swapped points.
    void SwapCoordinates(unsigned code, bool adjust);

    bool Assign(const C3DKeyframe& other) override;
    bool operator==(const C3DKeyframe& other) const override;
    void Serialize(CArchiveEx& archive) override;

protected:
    C4x4TMatrix<float> m_matrix;

private:
    /// Matrices are not interpolated: the previous one holds until the next.
    bool Mix(const C3DKeyframe& previous, const C3DKeyframe&, double) override { return Assign(previous); }
};

/// An angle in radians about an axis.
class C3DRotateKey : public C3DMatrixKey {
public:
    explicit C3DRotateKey(uint64_t id = kRotationKey) : C3DMatrixKey(id) {}
    C3DRotateKey(float angle, const C3DTVector<float>& axis) : C3DMatrixKey(kRotationKey) { SetRotation(angle, axis); }

    void SetRotation(double angle, const C3DTVector<float>& axis);
    /// Returns the axis.
    C3DTVector<float> GetRotation(double& angle) const {
        angle = m_angle;
        return m_axis;
    }
    void SetQuaternion(const CQuaternion& rotation);
    CQuaternion GetQuaternion() const { return CQuaternion(m_axis, m_angle); }
    void SwapCoordinates(unsigned code);

    bool Assign(const C3DKeyframe& other) override;
    void Serialize(CArchiveEx& archive) override;

private:
    bool Mix(const C3DKeyframe& previous, const C3DKeyframe& next, double weight) override;

    double m_angle = 0;
    C3DTVector<float> m_axis{1.0f, 0.0f, 0.0f};
};

/// A vector that moves by its components.
class C3DVectorKey : public C3DMatrixKey {
public:
    explicit C3DVectorKey(uint64_t id) : C3DMatrixKey(id) {}
    C3DVectorKey(uint64_t id, const C3DTVector<float>& vector) : C3DMatrixKey(id) { SetVector(vector); }

    const C3DTVector<float>& GetVector() const { return m_vector; }
    const float* GetVectorPtr() const { return &m_vector.x; }
    void SetVector(const C3DTVector<float>& vector);
    void SwapCoordinates(unsigned code);

    bool Assign(const C3DKeyframe& other) override;
    void Serialize(CArchiveEx& archive) override;

protected:
    virtual void UpdateMatrix();
    C3DTVector<float> m_vector{0.0f, 0.0f, 0.0f};

private:
    bool Mix(const C3DKeyframe& previous, const C3DKeyframe& next, double weight) override;
};

class C3DTranslateKey : public C3DVectorKey {
public:
    explicit C3DTranslateKey(uint64_t id = kTranslationKey) : C3DVectorKey(id) {}
    explicit C3DTranslateKey(const C3DTVector<float>& vector) : C3DVectorKey(kTranslationKey, vector) {}
};

/// A vector that scales by its components.
class C3DScaleKey : public C3DVectorKey {
public:
    explicit C3DScaleKey(uint64_t id = kScaleKey) : C3DVectorKey(id) { m_vector = C3DTVector<float>(1.0f, 1.0f, 1.0f); }
    explicit C3DScaleKey(const C3DTVector<float>& vector) : C3DScaleKey() { SetVector(vector); }

protected:
    void UpdateMatrix() override;
};
