#include "formats/cinemaport/MeshExport.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/tree/Scene.h"
#include "formats/cinemaport/Conversions.h"
#include "formats/cinemaport/MaterialExport.h"

namespace cinema {
namespace {

/// Four values for each face, from its last corner to its first; zeros where the channel has none.
template <class Value> std::vector<c4d::Triple> GetCornerValues(const CFaceList& faces, const Value& value) {
    std::vector<c4d::Triple> values(4 * size_t(faces.GetSize()));
    for (size_t face = 0; face < size_t(faces.GetSize()); face++) {
        if (!faces.IsValid(face)) continue;
        const std::span<const int> corners = faces.GetCorners(face);
        for (size_t i = 0; i < std::min<size_t>(corners.size(), 4); i++)
            values[4 * face + i] = value(corners[corners.size() - 1 - i]);
    }
    return values;
}

void ExportUvw(const C3DGeomObject& mesh, c4d::Node& object) {
    CUVWFaceList* faces;
    CUVWPointList* list;
    for (int i = 0; mesh.GetChannels()->GetUVWChannelByIndex(i, faces, list); i++) {
        const auto points = std::as_const(*list).GetPoints();
        AddUvws(object, L"uvw0", GetCornerValues(*faces, [&](int j) {
                    return c4d::Triple{points[j].u, points[j].v, 0};
                }));
    }
}

void ExportNormals(const C3DGeomObject& mesh, c4d::Node& object) {
    CNormalFaceList* faces;
    C3DVectorList* list;
    if (!mesh.GetChannels()->GetSpecNormalChannel(faces, list)) return;
    const auto normals = std::as_const(*list).GetPoints();
    AddNormals(object, L"normal0", GetCornerValues(*faces, [&](int i) {
                   const C3DTVector<float>& n = normals[i];
                   return n.IsOneFlagSet(POINT_REMOVED | POINT_UNSET) ? c4d::Triple{} : c4d::Triple{n.x, n.y, n.z};
               }));
}

void ExportWeights(C3DGeomObject& mesh, c4d::Node& object) {
    const CGeomInfo geom(&mesh);
    for (int i = 0; CChannel* channel = mesh.GetChannelByIndex(i, CHANNEL_WEIGHT); i++) {
        const CRef<CWeightPointList> list(static_cast<CWeightChannel*>(channel)->GetWeightPointOnlyList(&geom));
        std::vector<float> weights;
        for (const CWeightPoint& point : std::as_const(*list).GetPoints()) weights.push_back(point.weight);
        weights.resize(mesh.GetPointNbr());
        AddWeights(object, L"weight" + std::to_wstring(i), weights);
    }
}

void ExportPhong(const C3DGeomObject& mesh, c4d::Node& object) {
    c4d::Node& tag = object.Append(c4d::TAGS, c4d::TAG_PHONG);
    tag.Set(c4d::PHONG_ON, c4d::Int(1));
    tag.Set(c4d::PHONG_LIMITED, c4d::Int(1));
    tag.Set(c4d::PHONG_ANGLE, c4d::Real(mesh.GetSmoothAngle()));
}

/// A selection and a texture tag for each run of faces with one material.
void ExportMaterialRuns(const C3DScene& scene, const C3DFaceList& faces, c4d::Node& object,
                        const CinemaDocContext& context) {
    const std::span<const uint32_t> ids = faces.GetMaterials();
    int selections = 0;
    for (size_t first = 0, end = 0; first < ids.size(); first = end) {
        while (end < ids.size() && ids[end] == ids[first]) end++;
        const auto material = context.materialOfId.find(ids[first]);
        if (material == context.materialOfId.end()) continue;
        c4d::Texture texture = ExportMapping(scene.GetMaterialByID(ids[first]));
        texture.material = material->second;
        texture.restriction = L"PolySel." + std::to_wstring(selections++);
        const c4d::Range run{int32_t(first), int32_t(end - 1)};
        AddPolygonSelection(object, texture.restriction, {&run, 1});
        AddTexture(object, texture);
    }
}

void ExportPolygons(const C3DFaceList& faces, c4d::Node& object) {
    std::vector<c4d::Polygon> polygons(faces.GetSize());
    for (size_t face = 0; face < polygons.size(); face++) {
        const std::span<const int> corners = faces.GetCorners(face);
        for (size_t i = 0; i < 4 && !corners.empty(); i++)
            polygons[face][i] = corners[corners.size() - 1 - std::min(i, corners.size() - 1)];
    }
    AddPolygons(object, polygons);
}

void ExportPoints(const C3DGeomObject& mesh, c4d::Node& object) {
    std::vector<c4d::Vector> points(mesh.GetPointNbr());
    for (size_t i = 0; i < points.size(); i++) points[i] = ToDocument(*mesh.GetPointList()->ElementAt(int(i)));
    AddPoints(object, points);
}

}

void ExportMesh(const C3DScene& scene, C3DGeomObject& mesh, c4d::Node& object, const CinemaDocContext& context,
                CWarnings& warnings) {
    if (mesh.GetChannelByIndex(0, CHANNEL_VC)) warnings.List(TEXT_COLORS_LOST, GetLabel(object));
    ExportUvw(mesh, object);
    ExportNormals(mesh, object);
    ExportWeights(mesh, object);
    ExportPhong(mesh, object);
    if (const C3DFaceList* faces = mesh.GetFaceList()) {
        ExportMaterialRuns(scene, *faces, object, context);
        ExportPolygons(*faces, object);
    } else {
        AddPolygons(object, {});
    }
    ExportPoints(mesh, object);
}

void ExportSpline(const C3DGeomObject& curve, c4d::Node& spline) {
    const c4d::Segment segment{curve.GetPointNbr(), false};
    AddSegments(spline, {&segment, 1});
    ExportPoints(curve, spline);
}

}
