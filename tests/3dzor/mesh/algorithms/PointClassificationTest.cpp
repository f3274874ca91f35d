/*
 * Checks the flags that a point list derives for its points from the faces around them: unused, on
 * a border, at a corner, in a flat place or between materials. Each test builds a small mesh, runs
 * one or more of the classifying calls and compares the indices or the number of flagged points.
 * Borders need the edge graph of the faces and materials need the point material graph, so these
 * are built first.
 */
#include "3dzor/mesh/math/Matrix.h"
#include "tests/3dzor/mesh/TestMesh.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numbers>

using testing::ElementsAre;

namespace {

constexpr double kDegree = std::numbers::pi / 180;

class CMaterialFaces : public CFaceList {
public:
    // The default constructor lets MakeFaces create the list. The materials test then writes one
    // material for each face into it.
    CMaterialFaces() : CFaceList(nullptr, true) {}
};

/// Points that have the flag.
std::vector<int> GetFlagged(const C3DPointList& points, _POINT_PROPERTIES flag) {
    std::vector<int> flagged;
    for (int i = 0; i < points.GetSize(); i++)
        if (points[i]->IsFlagSet(flag)) flagged.push_back(i);
    return flagged;
}

}

TEST(PointClassification, UnusedPoints) {
    const auto faces = MakeFaces({{0, 1, 2}, {2, 3, 4}});
    faces->SetFaceFlag(1, FACE_SKIPPED, true);
    const auto points = MakePoints(5);
    points->ElementAt(0)->SetFlag(POINT_REMOVED, true);
    // Points 3 and 4 belong to the skipped face alone, while 2 is also in face 0. With true the
    // flag that point 0 already had survives; with false it is cleared, as face 0 uses the point.
    points->SetInvalidPoints(*faces, true);
    EXPECT_THAT(GetFlagged(*points, POINT_REMOVED), ElementsAre(0, 3, 4));
    points->SetInvalidPoints(*faces, false);
    EXPECT_THAT(GetFlagged(*points, POINT_REMOVED), ElementsAre(3, 4));
}

TEST(PointClassification, BordersAndTheirCorners) {
    CRef<CFaceList> faces;
    CRef<C3DPointList> points;
    // Three fields a side give 16 points in rows of four, so 5, 6, 9 and 10 are the inner ones.
    MakeGrid(3, faces, points);
    const CGeomInfo info(faces.Get(), points.Get());
    faces->InitEdgeToFaceGraph(&info);
    points->SetBorderPointsStatus(faces->GetEdgeGraph(), true);
    EXPECT_EQ(points->GetNumberOfPoints(POINT_BORDER, true), 12);
    EXPECT_THAT(GetFlagged(*points, POINT_NEAR_BORDER), ElementsAre(5, 6, 9, 10));
    EXPECT_EQ(points->GetNumberOfPoints(POINT_SHARED_EDGE, true), 12); // all but the four corners
    EXPECT_EQ(points->Set2DCornerPointsStatus(faces->GetEdgeGraph(), 30 * kDegree), 4);
    EXPECT_THAT(GetFlagged(*points, POINT_2D_CORNER), ElementsAre(0, 3, 12, 15));
}

TEST(PointClassification, BendsAndFlatPlaces) {
    CRef<CFaceList> faces;
    CRef<C3DPointList> points;
    MakeGrid(4, faces, points);
    C4x4TMatrix<float> tilt; // flatness must survive rounding
    tilt.SetRotation(0.7, 1, 2, 3);
    // The fold has to come before the tilt, since it tests x in the untilted grid.
    for (C3DTPoint<float>& p : points->GetPoints()) {
        if (p.x > 2) p.z = (p.x - 2) * 0.2f; // folded along x = 2, by 11.3 degrees
        p.MatrixTransform(tilt);
    }
    const CGeomInfo info(faces.Get(), points.Get());
    points->InitShareCoplanarFacesFlag(&info, 0);
    EXPECT_EQ(points->GetNumberOfPoints(POINT_SHARE_COPLANAR_FACES, true), 25 - 4 - 5); // corners, fold
    points->InitShareCoplanarFacesFlag(&info, 12 * kDegree);
    EXPECT_EQ(points->GetNumberOfPoints(POINT_SHARE_COPLANAR_FACES, true), 25 - 4);

    // The fold of 11.3 degrees lies between the two limits, so its five points count at 10 degrees
    // and none does at 12.
    EXPECT_EQ(points->Set3DCornerPointsStatus(faces.Get(), 10 * kDegree), 5);
    EXPECT_THAT(GetFlagged(*points, POINT_3D_CORNER), ElementsAre(2, 7, 12, 17, 22));
    EXPECT_EQ(points->Set3DCornerPointsStatus(faces.Get(), 12 * kDegree), 0);
    EXPECT_EQ(points->Set3DCornerPointsStatus(nullptr, 0), 0);
}

TEST(PointClassification, MeetingMaterials) {
    const auto faces = MakeFaces<CMaterialFaces>({{0, 1, 2}, {2, 1, 3}, {3, 1, 4}, {4, 0, 1}});
    const uint32_t materials[] = {3, 5, 5, 9};
    std::copy_n(materials, 4, faces->GetMaterials().begin());
    // Keeps material 9 out of the graph, although face 3 touches points 0, 1 and 4.
    faces->SetFaceFlag(3, FACE_INVALID, true);
    const auto points = MakePoints(5);
    const CGeomInfo info(faces.Get(), points.Get());
    points->InitPointMaterialGraph(&info);
    int count;
    const uint32_t* around = points->GetMaterialsConnectedToPoint(1, count);
    EXPECT_THAT(std::vector(around, around + count), ElementsAre(3, 5, 5));
    EXPECT_EQ(points->GetNumberOfMaterialsConnectedToPoint(2), 2);
    // Both faces at point 3 have material 5. A point with a single material gets no list, just the
    // count 1.
    EXPECT_EQ(points->GetMaterialsConnectedToPoint(3, count), nullptr);
    EXPECT_EQ(points->GetNumberOfMaterialsConnectedToPoint(3), 1);
    EXPECT_TRUE(points->InitShareSeveralMaterialsFlag());
    EXPECT_THAT(GetFlagged(*points, POINT_SHARE_SEVERAL_MATERIALS), ElementsAre(1, 2));
    *points = *MakePoints(5); // other points, though as many
    // The assignment has dropped the graph, so point 2 falls from two materials to one.
    EXPECT_EQ(points->GetNumberOfMaterialsConnectedToPoint(2), 1);
    points->InitPointMaterialGraph(&info);
    points->DeletePointMaterialGraph();
    points->DeletePointMaterialGraph();
    EXPECT_FALSE(points->InitShareSeveralMaterialsFlag());
}
