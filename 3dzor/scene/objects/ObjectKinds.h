#pragma once

#include "3dzor/scene/objects/GeomObject.h"

/// A polygon mesh.
class C3DObject : public C3DGeomObject {
    DECLARE_SERIAL(C3DObject)
public:
    C3DObject() : C3DGeomObject(OBJECT_POLYGON) {}
    /// Takes over the caller's references.
    C3DObject(C3DPointList* points, C3DFaceList* faces, CDependentChannels* channels)
        : C3DGeomObject(OBJECT_POLYGON, points, faces, channels) {}

    /// Gives a new object lists of that size and, when asked, a texture-coordinate channel of the same shape.
    bool Init(int points, int faces, int pointsPerFace, bool withTextureCoordinates = false, int texturePoints = 0,
              unsigned channelId = unsigned(-1));

protected:
    ~C3DObject() override = default;
    friend struct RuntimeClassOf<C3DObject>;
};

/// The line through the points in their order; a closed one repeats its first point.
class C3DCurve : public C3DGeomObject {
    DECLARE_SERIAL(C3DCurve)
public:
    C3DCurve() : C3DGeomObject(OBJECT_CURVE) {}

    uint32_t GetMaterialID() const { return m_materialId; }
    void SetMaterialID(uint32_t id) { m_materialId = id; }

    void InheritFlags(const C3DBaseObject& source) override;
    void Serialize(CArchiveEx& archive) override;

protected:
    ~C3DCurve() override = default;
    friend struct RuntimeClassOf<C3DCurve>;

private:
    uint32_t m_materialId = 0;
};

/// Only holds the nodes below its own.
class C3DGroup : public C3DBaseObject {
    DECLARE_SERIAL(C3DGroup)
public:
    C3DGroup() : C3DBaseObject(OBJECT_GROUP) {}

protected:
    ~C3DGroup() override = default;
    friend struct RuntimeClassOf<C3DGroup>;
};

/// A mark in space without geometry: its node says where it is.
class C3DDummy : public C3DBaseObject {
    DECLARE_SERIAL(C3DDummy)
public:
    C3DDummy() : C3DBaseObject(OBJECT_DUMMY) {}

protected:
    ~C3DDummy() override = default;
    friend struct RuntimeClassOf<C3DDummy>;
};

class C3DLight : public C3DBaseObject {
    DECLARE_SERIAL(C3DLight)
public:
    C3DLight() : C3DBaseObject(OBJECT_LIGHT) {}

protected:
    ~C3DLight() override = default;
    friend struct RuntimeClassOf<C3DLight>;
};

/// Its parameters are entries of the user data, so copies and streams carry them.
class C3DCamera : public C3DBaseObject {
    DECLARE_SERIAL(C3DCamera)
public:
    C3DCamera();

    int GetProjection() const;
    void SetProjection(int projection) { GetCustomData().SetInt("capj"_4cc, projection); }
    /// The object that the camera looks at, found in the camera's scene by its id; null when there is none.
    C3DBaseObject* GetTarget() const;
    /// 0 without a target.
    uint32_t GetTargetID() const;
    void SetTarget(const C3DBaseObject* target);
    double GetFovx() const { return Get("cafx"_4cc, 0.0); }
    double GetFovy() const { return Get("cafy"_4cc, 0.0); }
    void SetFovx(double x) { Set("cafx"_4cc, x); }
    void SetFovy(double y) { Set("cafy"_4cc, y); }
    void SetFov(double x, double y) { SetFovx(x), SetFovy(y); }
    double GetNearClip() const { return Get("canc"_4cc, 0.001); }
    double GetFarClip() const { return Get("cafc"_4cc, 1000.0); }
    void SetNearClip(double distance) { Set("canc"_4cc, distance); }
    void SetFarClip(double distance) { Set("cafc"_4cc, distance); }
    void SetNearFarClip(double nearest, double farthest) { SetNearClip(nearest), SetFarClip(farthest); }
    double GetFocusDistance() const { return Get("cafd"_4cc, 0.0); }
    void SetFocusDistance(double distance) { Set("cafd"_4cc, distance); }

protected:
    ~C3DCamera() override = default;
    friend struct RuntimeClassOf<C3DCamera>;

private:
    double Get(uint32_t key, double missing) const;
    void Set(uint32_t key, double value) { GetCustomData().SetDouble(key, value); }
};
