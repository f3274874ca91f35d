/*
 * Carries a c4d document through real files and back, so that tests can look at either side. The
 * static helpers fill nodes of the document; Import saves it as "in.c4d" and reads that into a
 * scene, while Export saves a scene as "out.c4d" and loads that file as a document again. Logs and
 * counts land in fields which the next call replaces, so a test has to look at them before it
 * reads or saves again. GetWorld reduces a scene to rounded numbers, by which two scenes compare
 * with EXPECT_EQ.
 */
#pragma once

#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/c4d/Document.h"
#include "platform/c4d/Material.h"
#include "platform/c4d/Object.h"
#include "platform/c4d/Tags.h"
#include "tests/3dzor/scene/TestScenes.h"
#include "tests/formats/FormatTest.h"

#include <gmock/gmock.h>

/// Builds a document, reads it as a file, and looks into what was written.
class CinemaTest : public FormatTest {
protected:
    using Node = c4d::Node;

    /// A quadrangle of side 1 and a triangle beside it, which look along +z.
    static Node& AddMesh(Node& parent, const wchar_t* name, const c4d::Placement& placement = {}) {
        Node& mesh = AddObject(parent, c4d::TYPE_POLYGON, name, placement);
        // A triangle repeats its third corner as the fourth: {1, 4, 2, 2} joins the points 1, 4
        // and 2 and shares the edge between 1 and 2 with the quadrangle.
        AddPolygons(mesh, std::vector<c4d::Polygon>{{0, 1, 2, 3}, {1, 4, 2, 2}});
        AddPoints(mesh, std::vector<c4d::Vector>{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 0, 0}});
        return mesh;
    }
    /// A quadrangle and a triangle that bend where they meet, and are smooth there but for the edges of that number.
    static Node& AddFold(Node& parent, const wchar_t* name, int32_t edgeBreak) {
        Node& mesh = AddObject(parent, c4d::TYPE_POLYGON, name);
        AddPolygons(mesh, std::vector<c4d::Polygon>{{0, 1, 2, 3}, {1, 4, 2, 2}});
        // Raising point 4 to z 0.8 tilts the triangle by atan(0.8), about 39 degrees, against the
        // flat quadrangle.
        AddPoints(mesh, std::vector<c4d::Vector>{{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}, {2, 0, 0.8}});
        mesh.Append(c4d::TAGS, c4d::TAG_PHONG).Set(c4d::PHONG_EDGE_BREAKS, c4d::Int(1));
        // The number stands as first and last of the range, so a single edge is selected.
        const c4d::Token selection =
            c4d::Chunk(c4d::CHUNK_SELECTION, 1, c4d::Int(1), c4d::Int(edgeBreak), c4d::Int(edgeBreak), c4d::Int(0));
        mesh.GetChunk().Add(c4d::Chunk(c4d::CHUNK_EDGE_BREAKS, 0, selection));
        return mesh;
    }
    static Node& AddCube(Node& parent, const wchar_t* name, const c4d::Placement& placement = {}) {
        Node& cube = AddObject(parent, c4d::TYPE_CUBE, name, placement);
        cube.Set(c4d::CUBE_SIZE, c4d::Value(c4d::Vector{2, 2, 2}));
        return cube;
    }
    // Takes four triples for each polygon, even for a triangle, so the two polygons of AddMesh
    // need eight.
    static void AddUvws(Node& object, const wchar_t* name, const std::vector<c4d::Triple>& uvws) {
        SetUvws(object.Append(c4d::TAGS, c4d::TAG_UVW, name), uvws);
    }
    static void AddNormals(Node& object, const wchar_t* name, const std::vector<c4d::Triple>& normals) {
        SetNormals(object.Append(c4d::TAGS, c4d::TAG_NORMALS, name), normals);
    }
    static void AddWeights(Node& object, const wchar_t* name, const std::vector<float>& weights) {
        SetWeights(object.Append(c4d::TAGS, c4d::TAG_VERTEX_MAP, name), weights);
    }
    static void AddPolygonSelection(Node& object, const wchar_t* name, const std::vector<c4d::Range>& ranges) {
        SetPolygonSelection(object.Append(c4d::TAGS, c4d::TAG_POLYGON_SELECTION, name), ranges);
    }
    Node& AddInstance(const wchar_t* name, Node& target, const c4d::Placement& placement = {}) {
        Node& instance = AddObject(root, c4d::TYPE_INSTANCE, name, placement);
        instance.Set(c4d::INSTANCE_LINK, target.MakeLink());
        return instance;
    }

    CRef<C3DScene> Import(unsigned flags = 0) {
        importLog = CSceneImportOptions(flags);
        C3DIo io(CFileNameSpec(folder.Write("in.c4d", document->Save()), 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        CRef<C3DScene> scene(io.Read(false, &importLog));
        result = io.GetIoError();
        return scene;
    }
    std::string GetWarnings() const { return ToUtf8(importLog.GetLogText(IoLogInfo::warning | IoLogInfo::error)); }

    /// The document in the written file "out.c4d".
    std::unique_ptr<c4d::Document> Export(C3DScene& scene, unsigned flags = 0) {
        // Hidden nodes are always written here; a test that wants them left out has to save with
        // options of its own.
        CSceneExportOptions options(flags | EXPORT_HIDDEN_OBJECTS);
        C3DIo io(CFileNameSpec(folder.File("out.c4d"), 0), FILE_PARSER_SILENT);
        // An ASSERT cannot stand in a function that returns a value, so after a failed save the
        // loading below still runs.
        EXPECT_TRUE(io.Save(false, &scene, &options));
        exportWarnings = ToUtf8(options.GetLogText(IoLogInfo::warning));
        writtenPoints = options.m_writtenPoints;
        size_t faultAt;
        return c4d::Document::Load(folder.Read("out.c4d"), faultAt);
    }

    static C3DSceneNode* Find(const C3DScene& scene, const wchar_t* name) {
        for (const auto& [node, object] : WalkNodes(scene))
            if (node->GetName() == name) return node;
        return nullptr;
    }
    // The name must belong to a node with geometry, since neither pointer is checked.
    static C3DGeomObject& GetMesh(const C3DScene& scene, const wchar_t* name) {
        return *Find(scene, name)->GetGeomObject();
    }

    /// For each node with faces: the middle of its corners in the world, and the sum of its faces' areas as a vector
    /// (which tells their sides), to hundredths.
    static std::map<std::string, std::array<long, 6>> GetWorld(const C3DScene& scene) {
        std::map<std::string, std::array<long, 6>> world;
        for (const auto& [node, mesh] : WalkGeometry(scene, OBJECT_POLYGON)) {
            C4x4TMatrix<float> matrix;
            node->GetNodeTM(0, matrix);
            const auto place = [&](int i) { return Position(*mesh->GetPointList()->ElementAt(i), matrix); };
            const auto corners = double(mesh->GetFaceList()->GetCornerCount());
            Position sum, area;
            CFace face;
            for (unsigned i = 0; mesh->GetFaceList()->GetFace(i, face); i++) {
                for (int j = 0; j < face.GetSize(); j++) {
                    sum += place(face[j]) / corners;
                    // Half the sum of the cross products along the border is the area vector. A
                    // mirroring matrix reverses the turn of the corners, which the sign of its
                    // determinant undoes: the unit square gives 2 * 0.5 = 1 along z, and mirrored
                    // along x it gives -2 * -0.5 = 1.
                    area +=
                        Cross(place(face[j]), place(face.GetNextIndex(j))) * std::copysign(0.5, matrix.Determinant());
                }
            }
            // Nodes of the same name share one entry and the last one walked wins, so names must
            // differ where each node counts.
            for (int i = 0; i < 6; i++)
                world[ToUtf8(node->GetName())][i] = std::lround(100 * (i < 3 ? sum[i] : area[i - 3]));
        }
        return world;
    }

    std::unique_ptr<c4d::Document> document = c4d::Document::Create();
    // Bound once, after the document that must be declared before it. A test that assigns another
    // document must not use root or AddInstance afterwards.
    Node& root = document->GetRoot();
    std::string exportWarnings;
    int64_t writtenPoints = 0;
};
