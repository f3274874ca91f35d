#pragma once

#include "formats/formatpack/truespace/TruespaceChunks.h"
#include "platform/core/Lookup.h"

#include <map>
#include <set>
#include <string>
#include <unordered_map>
#include <utility>

class C3DBaseObject;
class C3DFaceList;
class C3DMaterial;
class C3DScene;
class C3DSceneNode;
class IoFile;

namespace truespace {

/// Makes the scene of what the chunks say, whatever form they have.
class CSceneMaker {
public:
    CSceneMaker(C3DScene& scene, IoFile& file) : m_scene(scene), m_file(file) {}

    void AddGroup(const Chunk& chunk, const Place& place);
    void AddShape(const Chunk& chunk, const Shape& shape);
    void AddMaterial(const Chunk& chunk, const Looks& looks);
    void AddScene(const Chunk& chunk);
    /// Notes a chunk of another type as left out, if it says something of the scene.
    void PassOver(const Chunk& chunk);
    C3DSceneNode* FindNode(int id) const {
        const Node* known = FindValue(m_nodes, id);
        return known ? known->node : nullptr;
    }
    /// To be called when all materials are known.
    void AssignMaterials();

private:
    struct Node {
        C3DSceneNode* node = nullptr;
        C4x4TMatrix<float> inverse; // of the place in the scene
        bool hasInverse = false;
        int depth = 0;
    };
    void AddNode(const Chunk& chunk, const Place& place, C3DBaseObject* object);

    C3DScene& m_scene;
    IoFile& m_file;
    std::unordered_map<int, Node> m_nodes;               // by chunk
    std::map<std::pair<int, int>, uint32_t> m_materials; // by the object's chunk and the number there
    std::unordered_map<std::string, C3DMaterial*> m_knownMaterials;
    std::vector<std::pair<int, C3DFaceList*>> m_meshes; // by chunk
    std::set<CString> m_leftOut;
};

}
