/*
 * Puts test meshes into a scene as top-level nodes and hands it to an optimizer, so that tests can
 * reduce several objects together.
 */
#pragma once

#include "engine/reduction/scene/SceneOptimizer.h"
#include "tests/engine/reduction/TestMeshes.h"

/// A node for each mesh, and an optimizer for them.
struct CTestScene {
    explicit CTestScene(std::initializer_list<CTestMesh> meshes) {
        for (const CTestMesh& mesh : meshes) {
            auto* node = new C3DSceneNode;
            node->SetObject(mesh.Make().Detach());
            node->SetName(L"Mesh");
            scene->AddNode(nullptr, node);
        }
        optimizer.SetScene(*scene, false);
    }
    int CountAll() const { return int(scene->GetFaceNbr()); }

    // Declared before the optimizer, so it is destroyed after it.
    CRef<C3DScene> scene{new C3DScene};
    CSceneOptimizer optimizer;
};
