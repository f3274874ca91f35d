/*
 * Turns a scene into one array of triangle vertices with the materials and batches to draw them.
 * `Make` collects the meshes, cuts their faces into pieces and counts in parallel the vertices
 * that each piece has per material. It then groups these runs into batches, gives each run its own
 * stretch of the array and has the pieces fill the stretches in parallel. Counting and writing
 * must visit the same faces, or the stretches would not fit. The origin, the textures and spare
 * vertex memory are kept between calls.
 */
#include "3dzor/viewer/render/DrawSceneMaker.h"

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/faces/FetchAhead.h"
#include "3dzor/mesh/faces/GeomInfo.h"
#include "3dzor/mesh/math/PolygonTriangulator.h"
#include "3dzor/scene/editing/FarOrigin.h"
#include "3dzor/scene/editing/TextureTransforms.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "3dzor/scene/tree/UpAxis.h"
#include "zortools/foundation/threads/Parallel.h"

#include <cfloat>
#include <mutex>
#include <unordered_map>

namespace {

using Point = C3DTPoint<float>;
using Matrix = C4x4TMatrix<float>;
using Vertex = CDrawScene::Vertex;

// A mesh of 20000 faces makes pieces of 8192, 8192 and 3616.
constexpr size_t kFacesPerPiece = 8192;

/// The values that a channel has at the corners of faces.
template <class Value> class CCornerValues {
public:
    CCornerValues() = default;
    explicit CCornerValues(const CChannel* channel) {
        // An unusable channel leaves both pointers null, so that it acts like a missing one and
        // callers need no check of their own.
        if (!channel || channel->IsFlagSet(CHANNEL_INVALID) || !channel->GetFaceList() || !channel->GetPointList())
            return;
        m_faces = channel->GetFaceList();
        // Points into the channel's own list, so the list must neither move nor go while this view
        // is in use.
        m_values = static_cast<const Value*>(channel->GetPointList()->ElementAt(0));
    }
    explicit operator bool() const { return m_values; }
    /// Indices of values; none unless the face has one for each of its corners.
    std::span<const int> GetCorners(size_t face, size_t corners) const {
        if (!m_values || face >= size_t(m_faces->GetSize()) || !m_faces->IsValid(face)) return {};
        const std::span<const int> indices = m_faces->GetCorners(face);
        return indices.size() == corners ? indices : std::span<const int>();
    }
    const Value& operator[](int index) const { return m_values[index]; }
    void FetchAhead(size_t face) const {
        if (m_values) ::FetchAhead(*m_faces, face, m_values);
    }

private:
    const CFaceList* m_faces = nullptr;
    const Value* m_values = nullptr;
};

/// The channel of that id, else the object's first one of the type.
const CChannel* FindChannel(const C3DGeomObject& object, unsigned id, _Channel3DType type) {
    const CChannel* channel = object.GetChannelByID(id, type);
    return channel ? channel : object.GetChannelByIndex(0, type);
}

/// An object to draw.
struct CMesh {
    C3DGeomObject* object;
    std::vector<Matrix> matrices;
    // 0 stands for an object shown by one node, whose matrix goes into the vertices. Any other
    // value is an index into the scene's `placings`, and the vertices stay in the object's space.
    size_t placing = 0;
    CCornerValues<Point> normals = {}, smoothNormals = {}; ///< the second ones for corners without any of the first
    CCornerValues<CVCPoint> colors = {};

    /// What goes into the vertices.
    Matrix GetBakedMatrix() const { return placing ? Matrix() : matrices[0]; }
};

std::vector<CMesh> FindMeshes(C3DScene& scene, bool withHidden, const C3DTVector<float>& origin) {
    std::vector<CMesh> meshes;
    std::unordered_map<C3DGeomObject*, size_t> known;
    for (const auto& [node, carried] : WalkGeometry(scene, OBJECT_POLYGON | OBJECT_PATCH)) {
        if (!withHidden && node->IsFlagSet(NODE_HIDDEN)) continue;
        auto* const object = ObjectAs<C3DGeomObject>(node->GetFinalObject());
        if (!object || object->GetFaceNbr() == 0) continue;
        object->Update(&scene);
        // The size before the insertion is the index that a new mesh is about to get. Further
        // nodes with the same object only add a matrix to it.
        const auto [entry, isNew] = known.try_emplace(object, meshes.size());
        if (isNew) meshes.push_back({object, {}});
        Matrix& matrix = meshes[entry->second].matrices.emplace_back();
        node->GetNodeTM(scene.GetTickCount(), matrix);
        // Far from zero a float is coarse: near 1000000 its steps are 0.0625. With the origin
        // there, an object at 1000002.5 moves to 2.5, where small details survive.
        matrix.SetColumn(3, matrix.GetColumn(3) - origin);
    }
    return meshes;
}

/// Gives the mesh the file's own normals, if they are taken, and smooth ones where some are missing. In a draft that
/// stays flat; false then.
bool SetNormals(CMesh& mesh, bool asDraft, bool takesGiven) {
    C3DGeomObject& object = *mesh.object;
    CSpecNormalChannel* const given = takesGiven ? object.GetChannels()->GetSpecNormalChannel() : nullptr;
    bool isComplete = false;
    if (given && !given->IsFlagSet(CHANNEL_INVALID)) {
        const CGeomInfo geom(&object);
        given->ComputeNormals(&geom);
        mesh.normals = CCornerValues<Point>(given);
        const C3DFaceList& faces = *object.GetFaceList();
        // One unset normal, or one valid face that the channel lacks, is enough to fetch smooth
        // normals as well. They are then used only at the corners that need them.
        isComplete = given->GetPointList()->GetNumberOfPoints(POINT_UNSET, true) == 0;
        for (size_t face = 0; isComplete && face < size_t(faces.GetSize()); face++)
            isComplete = !faces.IsValid(face) || given->GetFaceList()->IsValid(face);
    }
    if (!isComplete && !asDraft) mesh.smoothNormals = CCornerValues<Point>(object.GetPointNormalChannel());
    return isComplete || !asDraft;
}

uint32_t PackNormal(float x, float y, float z) {
    const float length = std::sqrt(x * x + y * y + z * z);
    // Written as a negated test so that a length that is not a number fails too, along with zero
    // and infinity.
    if (!(length > FLT_MIN && length < FLT_MAX)) return 0; // the face's own normal is drawn then
    // Each part becomes a signed ten-bit number: 1 gives 511, and -1 gives -511, which is 0x201 in
    // ten bits. The largest part of a unit vector is at least 0.57, so a real normal does not pack
    // to 0, and 0 is free to mean none.
    const auto pack = [scale = 511 / length](float value) { return uint32_t(int(value * scale)) & 0x3FF; };
    return pack(x) | pack(y) << 10 | pack(z) << 20;
}

/// Some faces of one mesh: what one thread turns into vertices.
class CPiece {
public:
    /// The faces of one material.
    struct Run {
        size_t vertexCount = 0;
        // Set by `Make` between the two passes; `Write` moves it on to the end of the run's
        // stretch.
        Vertex* next = nullptr;
        CCornerValues<CUVWPoint> textureCoordinates;
        CRGBColor color{255, 255, 255}; ///< of faces without colours
    };

    CPiece(const CMesh& mesh, size_t firstFace)
        : mesh(mesh), m_faces(*mesh.object->GetFaceList()), m_first(firstFace),
          m_end(std::min(firstFace + kFacesPerPiece, size_t(m_faces.GetSize()))) {}

    // A face of n corners splits into n - 2 triangles, so one with five corners counts 9 vertices.
    void Count() {
        ForEachFace(
            [](size_t, std::span<const int> corners, Run& run) { run.vertexCount += 3 * (corners.size() - 2); });
    }

    void Write() {
        m_points = mesh.object->GetPointList()->GetPoints();
        m_matrix = mesh.GetBakedMatrix();
        m_isMoved = m_matrix != Matrix();
        // `Turn` needs the inverse for the normals.
        m_matrix.GetInverse(m_inverse);
        // Local to the piece, because pieces are written on several threads at once.
        CPolygonTriangulator triangulator;
        ForEachFace([&](size_t face, std::span<const int> corners, Run& run) {
            static constexpr CPolygonTriangulator::Triangle kWhole[] = {{0, 1, 2}};
            FetchAhead(m_faces, face, m_points.data());
            mesh.normals.FetchAhead(face);
            run.textureCoordinates.FetchAhead(face);
            // Taken from the number of corners, as in `Count`, and not from the triangles found,
            // so that the next face starts where its room was reserved.
            Vertex* const end = run.next + 3 * (corners.size() - 2);
            WriteFace(face, corners, corners.size() == 3 ? kWhole : triangulator.Triangulate(corners, m_points), run);
            // A face that meets itself has fewer triangles; the rest get no area.
            const Point point = run.next == end ? Point() : Place(m_points[size_t(corners[0])]);
            while (run.next != end) *run.next++ = {{point.x, point.y, point.z}, 0, {}, {}};
        });
    }

    // Refers into the caller's vector of meshes, which must not grow once pieces exist.
    const CMesh& mesh;
    // `Make` keeps pointers to these runs while it forms batches; the entries of a map stay where
    // they are when others are added.
    std::map<uint32_t, Run> runs; ///< by material id

private:
    // Both passes choose their faces here. A skip rule that held for only one of them would make
    // runs write past their stretch or leave part of it unfilled.
    template <class Body> void ForEachFace(Body body) {
        const std::span<const uint32_t> materials = m_faces.GetMaterials();
        auto run = runs.end();
        for (size_t face = m_first; face < m_end; face++) {
            if (!m_faces.IsValid(face)) continue;
            const std::span<const int> corners = m_faces.GetCorners(face);
            if (corners.size() < 3) continue;
            // Neighbouring faces mostly share a material, so the map is searched only when it
            // changes. In the second pass this finds the run that the first one made.
            if (run == runs.end() || run->first != materials[face]) run = runs.try_emplace(materials[face]).first;
            body(face, corners, run->second);
        }
    }

    void WriteFace(size_t face, std::span<const int> corners, std::span<const CPolygonTriangulator::Triangle> triangles,
                   Run& run) {
        const std::span<const int> normals = mesh.normals.GetCorners(face, corners.size());
        const std::span<const int> smoothNormals = mesh.smoothNormals.GetCorners(face, corners.size());
        const std::span<const int> colors = mesh.colors.GetCorners(face, corners.size());
        const std::span<const int> coordinates = run.textureCoordinates.GetCorners(face, corners.size());
        const uint32_t tint = m_faces.GetFlags()[face] & FACE_LEFT_OUT ? uint32_t(Vertex::TINTED) : 0;
        for (const auto& triangle : triangles)
            for (int i = 0; i < 3; i++) {
                const size_t corner = size_t(triangle[i]);
                // The edge opposite corner i runs between the other two. Along the face's outline
                // the step is 1, or 1 - n where it closes. In a quad's triangle 0, 1, 2, the edge
                // from 2 to 0 has step -2, which is neither 1 nor -3, so it is an inner one.
                const int step = triangle[(i + 2) % 3] - triangle[(i + 1) % 3];
                const bool isInner = step != 1 && step != 1 - int(corners.size());
                const CRGBColor color = colors.empty() ? run.color : mesh.colors[colors[corner]].color;
                const Point point = Place(m_points[size_t(corners[corner])]);
                // The file's normal comes first, then the smooth one; if both give 0, the vertex
                // keeps 0.
                uint32_t normal = normals.empty() ? 0 : Turn(mesh.normals[normals[corner]]);
                if (normal == 0 && !smoothNormals.empty()) normal = Turn(mesh.smoothNormals[smoothNormals[corner]]);
                // The marks take the two bits above the thirty of the normal: an inner edge sets
                // bit 30, a tint bit 31.
                Vertex vertex{{point.x, point.y, point.z},
                              normal | (tint | (isInner ? uint32_t(Vertex::INNER_EDGE) : 0)) << 30,
                              {},
                              {color.r, color.g, color.b, 255}};
                if (!coordinates.empty())
                    run.textureCoordinates[coordinates[corner]].GetUVCoordinate(vertex.texture[0], vertex.texture[1]);
                *run.next++ = vertex;
            }
    }

    Point Place(Point point) const {
        if (m_isMoved) point.MatrixTransform(m_matrix);
        return point;
    }

    uint32_t Turn(const Point& normal) const {
        if (normal.IsFlagSet(POINT_UNSET)) return 0;
        if (!m_isMoved) return PackNormal(normal.x, normal.y, normal.z);
        // Multiplies by the transposed inverse, which keeps normals upright on their faces under
        // uneven scaling. If x is doubled, the normal (1, 1, 0) becomes (0.5, 1, 0) and not (2, 1,
        // 0). Its length does not matter, as `PackNormal` evens it out.
        const auto along = [&](int axis) { return float(Dot(m_inverse.GetColumn(axis), normal)); };
        return PackNormal(along(0), along(1), along(2));
    }

    const CFaceList& m_faces;
    size_t m_first, m_end;
    std::span<const Point> m_points;
    Matrix m_matrix, m_inverse;
    bool m_isMoved = false;
};

/// Calls `body` for every piece, on all cores.
void ForEachPiece(std::vector<CPiece>& pieces, void (CPiece::*body)()) {
    ParallelFor(pieces.size(), 1 + pieces.size() / 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; i++) (pieces[i].*body)();
    });
}

}

/// The vertices of the scene that went last, on whichever thread: fresh memory costs as much as filling it.
struct CDrawSceneMaker::CSpare {
    std::mutex lock;
    CLargeArray<Vertex> vertices;
};

std::shared_ptr<CDrawScene> CDrawSceneMaker::NewScene() {
    if (!m_spare) m_spare = std::make_shared<CSpare>();
    // The deleter shares ownership of the spare, so a scene may outlive its maker.
    std::shared_ptr<CDrawScene> drawn(new CDrawScene, [spare = m_spare](CDrawScene* gone) {
        // Declared before the lock and thus destroyed after it, so the scene is freed when the
        // lock is already open.
        const std::unique_ptr<CDrawScene> owner(gone);
        const std::lock_guard lock(spare->lock);
        if (gone->vertices.capacity() > spare->vertices.capacity()) spare->vertices.swap(gone->vertices);
    });
    const std::lock_guard lock(m_spare->lock);
    // Takes the memory out of the spare, so that two living scenes cannot share it. If the last
    // scene is still in use, the spare may be empty and the array has to grow afresh.
    drawn->vertices.swap(m_spare->vertices);
    drawn->vertices.clear();
    return drawn;
}

std::shared_ptr<const CDrawScene> CDrawSceneMaker::Make(C3DScene& scene, bool asDraft, unsigned dropped) {
    const std::shared_ptr<CDrawScene> drawn = NewScene();
    // The identity must come first: placing 0 means that the matrix is already in the vertices.
    drawn->placings = {{Matrix()}};
    drawn->isZUp = !HasYUp(scene.GetAxesFormat());
    // Looked up once and then kept, so that scenes made by later calls lie in the same space.
    if (!m_origin) m_origin = GetFarOrigin(scene);
    std::vector<CMesh> meshes = FindMeshes(scene, m_showsHidden, *m_origin);
    std::vector<CPiece> pieces;
    for (CMesh& mesh : meshes) {
        if (mesh.matrices.size() > 1) {
            mesh.placing = drawn->placings.size();
            drawn->placings.push_back(mesh.matrices);
        }
        float factor;
        const unsigned colors = mesh.object->GetGlobalVCChannel(factor);
        if (factor != 0 && !(dropped & CHANNEL_VC))
            mesh.colors = CCornerValues<CVCPoint>(FindChannel(*mesh.object, colors, CHANNEL_VC));
        // One mesh left flat marks the whole scene as a draft.
        drawn->isDraft |= !SetNormals(mesh, asDraft, !(dropped & CHANNEL_SPEC_NORMAL));
        for (size_t face = 0; face < size_t(mesh.object->GetFaceNbr()); face += kFacesPerPiece)
            pieces.emplace_back(mesh, face);
    }
    ForEachPiece(pieces, &CPiece::Count);

    // The runs that can be drawn together, by material, placing and whether they have colours.
    std::map<std::tuple<uint32_t, size_t, bool>, std::vector<CPiece::Run*>> batches;
    size_t vertexCount = 0;
    for (CPiece& piece : pieces)
        for (auto& [id, run] : piece.runs) {
            const C3DMaterial* const material = scene.GetMaterialByID(id);
            // Has to wait for the count, which finds out the materials of a piece; the material's
            // map then names the channel to read.
            if (const CMaterialMap* const map = material ? material->GetDiffuseMaps() : nullptr)
                run.textureCoordinates =
                    CCornerValues<CUVWPoint>(FindChannel(*piece.mesh.object, map->GetChannelID(), CHANNEL_UVW));
            batches[{id, piece.mesh.placing, bool(piece.mesh.colors)}].push_back(&run);
            vertexCount += run.vertexCount;
        }

    if (vertexCount > drawn->vertices.capacity()) drawn->vertices.reserve(2 * vertexCount); // for finer levels
    // The array gets its final size before pointers into it are handed out, since growing it later
    // could move the vertices.
    drawn->vertices.resize(vertexCount);
    Vertex* next = drawn->vertices.data();
    std::optional<uint32_t> lastId;
    const bool isTextured = !(dropped & CHANNEL_UVW);
    for (const auto& [key, runs] : batches) {
        const auto [id, placing, hasColors] = key;
        // The batches are sorted by material id first, so each material is added once. Keys with
        // the ids 5, 5 and 7 get the materials 0, 0 and 1. The last id is optional because the
        // first one may have any value, even 0.
        if (std::exchange(lastId, id) != id) {
            const C3DMaterial* const material = scene.GetMaterialByID(id);
            drawn->materials.push_back(material ? MakeMaterial(scene, *material, isTextured) : CDrawScene::Material());
        }
        Vertex* const first = next;
        const auto& [red, green, blue, opacity] = drawn->materials.back().diffuse;
        for (CPiece::Run* const run : runs) {
            // Runs of 9 and 6 vertices start at 0 and 9, and the next one at 15.
            run->next = std::exchange(next, next + run->vertexCount);
            if (hasColors) run->color = {red, green, blue, 255.f}; // else the whole batch has that of the material
        }
        drawn->batches.push_back({drawn->materials.size() - 1, placing, hasColors,
                                  size_t(first - drawn->vertices.data()), size_t(next - first)});
    }
    // Every run has its stretch by now and none overlap, so the threads write without a lock.
    ForEachPiece(pieces, &CPiece::Write);
    return drawn;
}

CDrawScene::Material CDrawSceneMaker::MakeMaterial(const C3DScene& scene, const C3DMaterial& material,
                                                   bool isTextured) {
    const int time = scene.GetTickCount();
    CDrawScene::Material drawn;
    material.FloatGetDiffuseColor(time, drawn.diffuse);
    material.FloatGetSpecularColor(time, drawn.specular);
    const CMaterialMap* const map = isTextured ? material.GetDiffuseMaps() : nullptr;
    if (!map) return drawn;

    // The key holds both paths and, if alpha is ignored, one more line break, so the same pictures
    // with and without alpha are kept as two textures.
    const CString names = map->GetBitmapPath(&scene, false) + L'\n' + map->GetBitmapPath(&scene, true) +
                          (map->IsFlagSet(MAP_IGNORE_ALPHA) ? L"\n" : L"");
    const auto [entry, isNew] = m_textures.try_emplace(names);
    // An entry without a texture is kept as well, so a picture that gave none is not read again
    // for every scene.
    if (isNew) entry->second = ReadDrawTexture(scene, *map);
    drawn.texture = entry->second;
    drawn.textureMatrix = GetTextureMatrix(*map, time);
    if (!drawn.texture) return drawn;
    // A picture takes only the hue of the colour; black has none.
    const float brightest = std::max({drawn.diffuse[0], drawn.diffuse[1], drawn.diffuse[2]});
    const bool isTinted = brightest > 0 && !material.IsFlagSet(MATERIAL_UNTINTED);
    // Dividing by the brightest part turns (0.2, 0.4, 0.1) into (0.5, 1, 0.25). Untinted or black
    // materials get 1 throughout, which leaves the picture as it is. The opacity in the fourth
    // place is not touched.
    for (float& part : std::span(drawn.diffuse, 3)) part = isTinted ? part / brightest : 1;
    return drawn;
}
