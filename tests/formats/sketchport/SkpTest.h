/*
 * Gives the skp reader and writer tests a model to fill, a way to read it through a file, and
 * short views of the resulting scene. Tree and Meshes walk a scene in the same order, so a name's
 * place in the one tells the index in the other.
 */
#pragma once

#include "3dzor/mesh/channels/DependentChannels.h"
#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/math/Matrix.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/SceneWalks.h"
#include "platform/skp/ModelFile.h"
#include "tests/formats/FormatTest.h"
#include "tests/platform/skp/ModelMaker.h"

#include <gmock/gmock.h>

class SkpTest : public FormatTest, protected ModelMaker {
protected:
    // The value() call throws if the model cannot be written, so a bad fixture does not pass for a
    // reader failure.
    CRef<C3DScene> ReadModel() { return Read(folder.Write("model.skp", skp::WriteModel(model).value())); }

    /// The names as the check after reading sorts them, with children in brackets and a "~" before hidden nodes.
    static std::string Tree(const C3DScene& scene, const C3DSceneNode* parent = nullptr) {
        std::string text;
        for (const C3DSceneNode* node = scene.GetChildNode(parent); node; node = scene.GetRightNode(node)) {
            text +=
                (text.empty() ? "" : ", ") + std::string(node->IsFlagSet(NODE_HIDDEN), '~') + ToUtf8(node->GetName());
            if (scene.GetChildNode(node)) text += " (" + Tree(scene, node) + ")";
        }
        return text;
    }
    static std::vector<C3DSceneNode*> Meshes(const C3DScene& scene) {
        std::vector<C3DSceneNode*> nodes;
        for (const auto& [node, mesh] : WalkGeometry(scene, OBJECT_POLYGON)) nodes.push_back(node);
        return nodes;
    }
    static C3DTPoint<float> PointInWorld(const C3DSceneNode& node, int point) {
        C4x4TMatrix<float> matrix;
        // Matrices are taken at time 0, where the writer tests also set their keys.
        node.GetNodeTM(0, matrix);
        return {node.GetGeomObject()->GetPointList()->GetPoints()[point], matrix};
    }
    static std::string Warnings(const CIoOptions& log) {
        return ToUtf8(log.GetLogText(IoLogInfo::warning | IoLogInfo::error));
    }

    const std::string png = "\x89PNG picture", jpeg = "\xFF\xD8 picture";
    // Refers into model itself, so it stays valid after model = {}, which assigns in place.
    skp::Entities& top = model.entities;
};
