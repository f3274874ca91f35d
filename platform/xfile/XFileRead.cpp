/*
 * Loads a .x file in two passes. The first walks the nested blocks and collects frames and meshes
 * in one flat list, linked by index, and materials in another; names lead to both, so that
 * references can be resolved. The second starts from the file as a nameless frame, multiplies the
 * matrices down the tree and copies each mesh to its place in the nested result. The materials are
 * taken in between, because that renumbers the faces' attributes, which the copies inherit.
 */
#include "platform/core/Lookup.h"
#include "platform/xfile/XFile.h"
#include "platform/xfile/XScanner.h"
#include "platform/xfile/XVertexData.h"

#include <unordered_map>

namespace {

/// A point is a row and stands on the left.
using Matrix = std::array<double, 16>;
constexpr Matrix kIdentity{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};

// As points are rows, the first matrix takes effect first. Element i lies in row i / 4 and column
// i % 4: product[6] is row 1 of the first times column 2 of the second.
Matrix Multiply(const Matrix& first, const Matrix& second) {
    Matrix product{};
    for (size_t i = 0; i < 16; i++)
        for (size_t k = 0; k < 4; k++) product[i] += first[i / 4 * 4 + k] * second[k * 4 + i % 4];
    return product;
}

XVector Move(const XVector& p, const Matrix& m) {
    XVector moved;
    for (size_t i = 0; i < 3; i++)
        moved[i] = static_cast<float>(p[0] * m[i] + p[1] * m[4 + i] + p[2] * m[8 + i] + m[12 + i]);
    return moved;
}

/// The length is of no matter.
XVector TurnNormal(const XVector& n, const Matrix& m) {
    // A normal needs the transposed inverse to stay upright on its face under uneven scaling, and
    // that is the cofactors divided by the determinant. Doubling x gives cofactors 1, 2, 2 and
    // determinant 2, so the factors are 0.5, 1, 1. Counting rows and columns modulo 3 yields each
    // cofactor with its sign.
    const auto cofactor = [&m](size_t row, size_t column) {
        const auto at = [&](size_t r, size_t c) { return m[(row + r) % 3 * 4 + (column + c) % 3]; };
        return at(1, 1) * at(2, 2) - at(1, 2) * at(2, 1);
    };
    // Its sign matters for mirroring matrices. For a flattening one it is 0, and the cofactors are
    // then used undivided.
    const double determinant = m[0] * cofactor(0, 0) + m[1] * cofactor(0, 1) + m[2] * cofactor(0, 2);
    XVector turned;
    for (size_t i = 0; i < 3; i++)
        turned[i] = static_cast<float>((n[0] * cofactor(0, i) + n[1] * cofactor(1, i) + n[2] * cofactor(2, i)) /
                                       (determinant != 0 ? determinant : 1));
    return turned;
}

/// A frame or a mesh.
struct Object {
    Matrix matrix = kIdentity;
    // Indices into the loader's m_objects rather than pointers, which would not survive its
    // growth.
    std::vector<size_t> children{};
    std::string name{};
    std::unique_ptr<XMesh> mesh{}; // its attributes number the materials of the file
    // Set once a reference names the object; Load then takes it off the top level.
    bool isReferenced = false;
};

// Good for a single Load, which moves the materials and the skipped types out of the members.
class CLoader {
public:
    // The allowance grows with the input: if the scanner reports 100 values left, it is 1048576 +
    // 16 * 100 = 1050176.
    CLoader(CBlockScanner& scanner, std::set<std::string>& leftOut)
        : m_in(scanner), m_leftOut(leftOut), m_allowance(kCopiesOfSmallFiles + kCopies * scanner.MostValuesLeft()) {}

    XScene Load();

private:
    // References can make much of little: the result has at most so many points, corners and frames.
    static constexpr size_t kCopiesOfSmallFiles = 1 << 20, kCopies = 16;

    void NoteSkipped(const BlockHead& head);
    Object ReadFrame(const std::string& name);
    Object ReadMesh(const std::string& name);
    void ReadFaces(XMesh& mesh);
    bool ReadNormals(XMesh& mesh);
    bool ReadTextureCoords(XMesh& mesh);
    bool ReadVertexColors(XMesh& mesh);
    bool ReadMaterialList(XMesh& mesh);
    uint32_t ReadMaterial(const std::string& name);
    uint32_t FindMaterial(const std::string& name);

    void Place(const Object& object, const Matrix& above, int depth, std::vector<XFrame>& siblings);
    XMesh Place(const XMesh& mesh, const Matrix& matrix);
    void Spend(size_t amount);
    std::vector<XMaterial> TakeListedMaterials();

    struct Material {
        std::optional<XMaterial> values; // missing as long as it is only referred to
        // Set by a mesh's material list; materials without it do not reach the scene.
        bool isListed = false;
    };

    CBlockReader m_in;
    std::set<std::string>& m_leftOut;
    size_t m_allowance;
    // An object stands behind all its children, because it is added only when it has been read to
    // its end.
    std::vector<Object> m_objects;
    std::unordered_map<std::string, size_t> m_objectsByName; // those that are complete, so that none holds itself
    std::vector<Material> m_materials;
    std::unordered_map<std::string, uint32_t> m_materialsByName;
    std::set<std::string> m_skipped;
};

XScene CLoader::Load() {
    // The file is read like a frame without a name, so Place hands what it holds straight to the
    // scene's top level.
    Object file = ReadFrame({});
    // What frames refer to stands where they put it.
    std::erase_if(file.children, [this](size_t child) { return m_objects[child].isReferenced; });
    const bool hasPivots =
        std::ranges::any_of(m_objects, [](const Object& object) { return object.matrix != kIdentity; });
    XScene scene{{}, TakeListedMaterials(), std::move(m_skipped), hasPivots};
    Place(file, kIdentity, 0, scene.frames);
    return scene;
}

/// But for what only repeats the mesh, or how it is to be read.
void CLoader::NoteSkipped(const BlockHead& head) {
    for (const char* type : {"", "template", "Header", "VertexDuplicationIndices", "FaceAdjacency", "XSkinMeshHeader",
                             "AnimTicksPerSecond"})
        if (head.Is(type)) return;
    m_skipped.emplace(head.type);
}

Object CLoader::ReadFrame(const std::string& name) {
    Object frame{.name = name};
    m_in.ForEachChild([&](const BlockHead& head) {
        if (head.Is("Frame") || head.Is("Mesh")) {
            // The child must be read before its index is taken from the size of m_objects, since
            // its own children are added to that list meanwhile.
            Object child = head.Is("Frame") ? ReadFrame(head.name) : ReadMesh(head.name);
            frame.children.push_back(m_objects.size());
            // A later object of the same name takes over the references that follow it.
            if (!head.name.empty()) m_objectsByName[head.name] = m_objects.size();
            m_objects.push_back(std::move(child));
        } else if (head.Is("FrameTransformMatrix")) {
            for (double& value : frame.matrix) value = m_in.Number();
        } else if (head.Is("Material")) {
            ReadMaterial(head.name);
        } else if (head.Is("AnimationSet") || head.Is("PatchMesh") || head.Is("PatchMesh9")) {
            m_leftOut.emplace(head.type);
        } else if (const size_t* known = FindValue(m_objectsByName, head.name); known && head.type.empty()) {
            // A block with a name but no type is a reference. Only the index is shared, so the
            // object is placed anew for each frame that names it.
            frame.children.push_back(*known);
            m_objects[*known].isReferenced = true;
        } else {
            NoteSkipped(head);
        }
    });
    return frame;
}

Object CLoader::ReadMesh(const std::string& name) {
    Object object{.name = name};
    XMesh& mesh = *(object.mesh = std::make_unique<XMesh>());
    mesh.points.resize(m_in.Count(3));
    for (XVector& point : mesh.points) m_in.Read(point);
    ReadFaces(mesh);

    // Sets from FVFData wait until all blocks are read, so that those of MeshTextureCoords come
    // before them in any order of the file. What exceeds kMostTextureSets is dropped.
    std::vector<XTextureSet> furtherSets;
    m_in.ForEachChild([&](const BlockHead& head) {
        // Each reader tells whether its data was kept. Other types count as kept here, since
        // NoteSkipped deals with them.
        const bool isKept = head.Is("MeshTextureCoords")  ? ReadTextureCoords(mesh)
                            : head.Is("MeshVertexColors") ? ReadVertexColors(mesh)
                            : head.Is("MeshMaterialList") ? ReadMaterialList(mesh)
                            : head.Is("MeshNormals")      ? ReadNormals(mesh)
                            : head.Is("FVFData")          ? ReadFvfData(m_in, mesh, furtherSets)
                            : head.Is("DeclData")         ? ReadDeclData(m_in, mesh)
                            : head.Is("SkinWeights")      ? false
                                                          : (NoteSkipped(head), true);
        if (!isKept) m_leftOut.emplace(head.type);
    });
    for (XTextureSet& set : furtherSets)
        if (mesh.textureSets.size() < XMesh::kMostTextureSets) mesh.textureSets.push_back(std::move(set));
    return object;
}

// The corners of all faces form one flat list that the sizes cut up: sizes 3 and 4 mean corners 0
// to 2 and 3 to 6. A bad point index ends the whole load, whereas a misfit in the normals only
// loses that block.
void CLoader::ReadFaces(XMesh& mesh) {
    mesh.sizes.resize(m_in.Count());
    for (uint32_t& size : mesh.sizes) {
        size = m_in.Count();
        for (uint32_t i = 0; i < size; i++) {
            const uint32_t point = m_in.Word();
            if (point >= mesh.points.size()) m_in.Fail(BlockFault::BadIndex);
            mesh.corners.push_back(static_cast<int>(point));
        }
    }
    mesh.attributes.assign(mesh.sizes.size(), XMesh::kNoMaterial);
}

// Collects into local lists and moves them over at the end, so that a block that does not fit
// leaves the mesh as it was. Faces must agree with the mesh's in number and size, because
// normalCorners is cut up by the same sizes. A block without faces is no loss and counts as kept.
bool CLoader::ReadNormals(XMesh& mesh) {
    std::vector<XVector> normals(m_in.Count(3));
    for (XVector& normal : normals) m_in.Read(normal);
    const uint32_t count = m_in.Count();
    if (count != mesh.sizes.size()) return count == 0;
    std::vector<int> corners;
    for (const uint32_t size : mesh.sizes) {
        if (m_in.Count() != size) return false;
        for (uint32_t i = 0; i < size; i++) {
            const uint32_t normal = m_in.Word();
            if (normal >= normals.size()) return false;
            corners.push_back(static_cast<int>(normal));
        }
    }
    mesh.normals = std::move(normals);
    mesh.normalCorners = std::move(corners);
    return true;
}

bool CLoader::ReadTextureCoords(XMesh& mesh) {
    const uint32_t count = m_in.Count(2);
    if (count != mesh.points.size()) return count == 0;
    XTextureSet set{2, std::vector<XVector>(count)};
    // Braces guarantee that the two reads happen from left to right.
    for (XVector& value : set.values) value = {m_in.Float(), m_in.Float(), 0};
    // A first set of width 0 is replaced where it stands, so that these coordinates become set 0.
    if (!mesh.textureSets.empty() && mesh.textureSets[0].width == 0)
        mesh.textureSets[0] = std::move(set);
    else if (mesh.textureSets.size() < XMesh::kMostTextureSets)
        mesh.textureSets.push_back(std::move(set));
    else
        return false;
    return true;
}

bool CLoader::ReadVertexColors(XMesh& mesh) {
    bool fits = true;
    for (uint32_t left = m_in.Count(5); left > 0; left--) {
        const uint32_t point = m_in.Word();
        XColor color;
        m_in.Read(color);
        // Only the first entry makes this grow. Points without an entry stay white, and a block
        // without entries leaves the mesh without colours.
        mesh.colors.resize(mesh.points.size(), {1, 1, 1, 1});
        if (point < mesh.points.size())
            mesh.colors[point] = color;
        else
            fits = false;
    }
    return fits;
}

bool CLoader::ReadMaterialList(XMesh& mesh) {
    m_in.Word(); // the number of materials, which their blocks tell as well
    // The indices count within this list; `materials` translates them into positions in
    // m_materials.
    std::vector<uint32_t> indices(m_in.Count()), materials;
    for (uint32_t& index : indices) index = m_in.Word();
    m_in.ForEachChild([&](const BlockHead& head) {
        if (head.Is("Material")) materials.push_back(ReadMaterial(head.name));
        if (head.type.empty()) materials.push_back(FindMaterial(head.name));
    });
    for (const uint32_t material : materials) m_materials[material].isListed = true;
    if (materials.empty()) return true;

    Spend(mesh.attributes.size()); // a mesh may have any number of short lists
    bool fits = true;
    for (size_t face = 0; face < mesh.attributes.size(); face++) {
        // A short list repeats its last index: 0, 1 over four faces gives 0, 1, 1, 1. An empty
        // list gives every face the first material.
        const uint32_t index = indices.empty() ? 0 : indices[std::min(face, indices.size() - 1)];
        if (index < materials.size())
            mesh.attributes[face] = materials[index];
        else
            fits = false;
    }
    return fits;
}

uint32_t CLoader::ReadMaterial(const std::string& name) {
    XMaterial material{.name = name};
    m_in.Read(material.diffuse);
    material.power = m_in.Float();
    m_in.Read(material.specular);
    m_in.Read(material.emissive);
    m_in.ForEachChild([&](const BlockHead& head) {
        // The first texture name wins; a further one is noted as skipped.
        if (!head.Is("TextureFilename") || !m_in.HasString() || !material.texture.empty()) return NoteSkipped(head);
        CStringA texture = m_in.String();
        texture.Replace("\\\\", "\\");
        material.texture = texture.Str().c_str(); // binary files may count the final zero
    });

    // Meshes may repeat a material in full. Another one takes over its name from here on.
    const std::optional<XMaterial> known = m_materials[FindMaterial(name)].values;
    // `known` is a copy, since the next FindMaterial may enlarge m_materials. A material repeated
    // with equal values keeps its index. One with other values gets a new index, while meshes read
    // earlier keep the old one. A name that was only referred to has no values yet and is filled
    // in place.
    if (known && (name.empty() || known != material)) m_materialsByName.erase(name);
    const uint32_t index = FindMaterial(name);
    m_materials[index].values = std::move(material);
    return index;
}

// A reference may come before its material. The entry then has no values until ReadMaterial
// supplies them, and TakeListedMaterials reports it if that does not happen.
uint32_t CLoader::FindMaterial(const std::string& name) {
    const auto [found, isNew] = m_materialsByName.try_emplace(name, static_cast<uint32_t>(m_materials.size()));
    if (isNew) m_materials.emplace_back();
    return found->second;
}

// Compares before it subtracts, because the unsigned allowance would wrap round below zero.
void CLoader::Spend(size_t amount) {
    if (amount > m_allowance) m_in.Fail(BlockFault::TooManyCopies);
    m_allowance -= amount;
}

/// A mesh that a frame holds alone, or as the only one without a name, becomes the frame's own; several without one
/// take its name. A frame without a name is left out, as is one without meshes.
void CLoader::Place(const Object& object, const Matrix& above, int depth, std::vector<XFrame>& siblings) {
    // References can chain frames deeper than the blocks themselves are nested, so the recursion
    // needs its own limit.
    if (depth > CBlockReader::kDeepest) m_in.Fail(BlockFault::TooDeep);
    // Frames that end up empty cost something too: ten frames in a row that each refer twice to
    // the one before already lead to 1024 visits of the first.
    Spend(1);
    if (object.mesh) {
        if (!object.mesh->points.empty()) siblings.push_back({object.name, Place(*object.mesh, above), {}});
        return;
    }
    // The frame's own matrix comes first, then those of the frames around it.
    const Matrix matrix = Multiply(object.matrix, above);
    std::vector<XFrame> children;
    // A frame without a name passes its parent's list down, so its children land one level higher,
    // already moved by its matrix.
    for (const size_t child : object.children)
        Place(m_objects[child], matrix, depth + 1, object.name.empty() ? siblings : children);
    if (children.empty()) return;
    // Losing its name makes a lone mesh the only unnamed child, which the count below then picks.
    if (object.children.size() == 1 && m_objects[object.children[0]].mesh) children[0].name.clear();
    XFrame frame{object.name, {}, {}};
    // Only meshes can be unnamed here, as nameless frames never add themselves. In a frame Arm
    // with the meshes "" and "Hand", the first becomes Arm's own and Hand stays a child.
    const auto isUnnamed = [](const XFrame& child) { return child.name.empty(); };
    if (std::ranges::count_if(children, isUnnamed) == 1) {
        const auto own = std::ranges::find_if(children, isUnnamed);
        frame.mesh = std::move(own->mesh);
        children.erase(own);
    }
    for (XFrame& child : children)
        if (isUnnamed(child)) child.name = object.name;
    frame.children = std::move(children);
    siblings.push_back(std::move(frame));
}

// Faces keep their order of corners below a mirroring frame, as they do when the file is drawn.
XMesh CLoader::Place(const XMesh& mesh, const Matrix& matrix) {
    // Charged before the copy, so that too large a result fails before it takes the memory.
    Spend(mesh.points.size() + mesh.normals.size() + mesh.sizes.size() + mesh.corners.size());
    // A copy, because references may place the same mesh again elsewhere.
    XMesh placed = mesh;
    for (XVector& point : placed.points) point = Move(point, matrix);
    for (XVector& normal : placed.normals) normal = TurnNormal(normal, matrix);
    return placed;
}

std::vector<XMaterial> CLoader::TakeListedMaterials() {
    std::vector<XMaterial> materials;
    // Maps positions in m_materials to those in the result: if the second of three is not listed,
    // 0 and 2 become 0 and 1. Entries without values keep kNoMaterial, and so do the faces that
    // used them.
    std::vector<uint32_t> numbers(m_materials.size(), XMesh::kNoMaterial);
    for (size_t i = 0; i < m_materials.size(); i++) {
        if (!m_materials[i].values) {
            m_leftOut.insert("Material");
        } else if (m_materials[i].isListed) {
            numbers[i] = static_cast<uint32_t>(materials.size());
            materials.push_back(std::move(*m_materials[i].values));
        }
    }
    // Must run only once, since it overwrites the old numbers with the new ones.
    for (const Object& object : m_objects) {
        if (!object.mesh) continue;
        for (uint32_t& attribute : object.mesh->attributes)
            if (attribute != XMesh::kNoMaterial) attribute = numbers[attribute];
    }
    return materials;
}

}

XScene LoadXScene(std::string_view file, std::set<std::string>& leftOut) {
    std::string unpacked;
    // What OpenXFile returns lives until the end of this statement, and so throughout Load;
    // `unpacked` outlives both.
    return CLoader(*OpenXFile(file, unpacked), leftOut).Load();
}
