#pragma once

#include "3dzor/scene/tree/SceneNode.h"

#include <vector>

/// The transformations of a subtree's nodes, asked for in the order of the tree: each is made from its parent's, so
/// that deep trees cost no more than flat ones.
class CNodeTransforms {
public:
    CNodeTransforms(int time, bool withRoot) : m_time(time), m_withRoot(withRoot) {}
    /// Gives the transformations within `top`, which itself and its ancestors have no part in.
    CNodeTransforms(int time, const C3DSceneNode* top) : m_time(time), m_withRoot(false) { m_path.push_back({top}); }

    /// As `C3DSceneNode::GetNodeTM`.
    C4x4TMatrix<float> GetNodeTM(const C3DSceneNode* node);

private:
    struct CAncestor {
        const C3DSceneNode* node;
        C4x4TMatrix<float> matrix{}; // without the node's pivot, which its children don't inherit
    };

    int m_time;
    bool m_withRoot;
    std::vector<CAncestor> m_path; // from the first node asked for down to the last one
};
