#pragma once

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"

#include <vector>

using TinyFaces = std::vector<std::vector<int>>;

inline C3DObject* MakeMesh(const std::vector<C3DTPoint<float>>& points, const TinyFaces& faces) {
    auto* pointList = new C3DPointList;
    for (const auto& point : points) pointList->Add(point);
    auto* faceList = new C3DFaceList;
    faceList->SetSize(int(faces.size()), 3);
    CFace face;
    for (unsigned i = 0; faceList->GetFace(i, face); i++) {
        face.SetCorners(faces[i]);
        face.SetFlags(0); // readers say nothing about the faces they write
    }
    return new C3DObject(pointList, faceList, nullptr);
}

/// A unit square of two triangles in the plane z = 0, with its first corner at the origin.
inline C3DObject* MakeSquare() {
    return MakeMesh({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}, {{0, 1, 2}, {0, 2, 3}});
}

/// Below `parent`, the root for null. The node takes the object.
inline C3DSceneNode* AddNode(C3DScene& scene, const wchar_t* name, C3DBaseObject* object,
                             C3DSceneNode* parent = nullptr) {
    auto* node = new C3DSceneNode;
    node->SetObject(object);
    node->SetName(name);
    scene.AddNode(parent, node);
    return node;
}

inline void Move(C3DSceneNode* node, float x, float y, float z) {
    node->AddKey(0, C3DTranslateKey(C3DTVector<float>(x, y, z)));
}

/// Where the scene shows the first point of the node's mesh.
inline C3DTPoint<float> GetFirstPoint(const C3DSceneNode* node) {
    C4x4TMatrix<float> matrix;
    node->GetNodeTM(0, matrix);
    return C3DTPoint<float>(*node->GetGeomObject()->GetPointList()->GetFirst(), matrix);
}

/// "Car(Wheel Wheel) Road": the names below a node, with those below them in brackets.
inline std::string Outline(const C3DScene& scene, const C3DSceneNode* node = nullptr) {
    std::string text;
    for (const C3DSceneNode* child = scene.GetChildNode(node); child; child = scene.GetRightNode(child)) {
        if (!text.empty()) text += ' ';
        text += ToUtf8(child->GetName());
        if (scene.GetChildNode(child)) text += '(' + Outline(scene, child) + ')';
    }
    return text;
}

/// The cosines between the stored normals at the corners of faces and the normals of these; none for a mesh without
/// any.
inline std::vector<float> GetLeans(const C3DGeomObject& object) {
    std::vector<float> leans;
    const CSpecNormalChannel* normals = object.GetChannels()->GetSpecNormalChannel();
    const auto points = std::as_const(*object.GetPointList()).GetPoints();
    for (size_t face = 0; normals && face < size_t(object.GetFaceNbr()); face++) {
        const auto corners = std::as_const(*object.GetFaceList()).GetCorners(face);
        C3DTVector<float> out = Cross(points[size_t(corners[1])] - points[size_t(corners[0])],
                                      points[size_t(corners[2])] - points[size_t(corners[0])]);
        out.Normalize();
        for (const int corner : std::as_const(*normals->GetFaceList()).GetCorners(face))
            leans.push_back(float(Dot(*normals->GetNormalVectorList()->ElementAt(corner), out)));
    }
    return leans;
}

/// How many corners have a normal that isn't their face's own.
inline int CountBent(const C3DGeomObject& object) {
    return int(std::ranges::count_if(GetLeans(object), [](float cosine) { return cosine < 0.99f; }));
}

inline TinyFaces GetFaces(const C3DGeomObject& object) {
    TinyFaces faces;
    for (int i = 0; i < object.GetFaceNbr(); i++) {
        const auto corners = std::as_const(*object.GetFaceList()).GetCorners(i);
        faces.emplace_back(corners.begin(), corners.end());
    }
    return faces;
}
