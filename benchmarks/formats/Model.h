/*
 * Supplies the benchmarks of file formats with a mesh that can be saved and read repeatedly. The
 * constructor builds the mesh and saves it once, so reading and asking for the size work right
 * away. Saving and reading throw when they fail, so a failure can't pass for a fast result.
 */
#pragma once

#include "3dzor/mesh/faces/3DFaceList.h"
#include "3dzor/mesh/points/3DPointList.h"
#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/objects/ObjectKinds.h"
#include "3dzor/scene/tree/Scene.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"

#include <cmath>

/// A wavy square of about as many triangles as asked for, in memory and as a file.
class CModel {
public:
    CModel(int64_t triangles, const char* file) : m_file(m_folder.File(file)), m_scene(C3DScene::Create()) {
        SetUserPreferencesPath(m_folder.File(""));
        Init3DZor(0);
        // A cell has two triangles: 2,000,000 of them give 1000 cells and 1001 points along a
        // side. At least one cell is kept, because the coordinates are divided by `size`.
        const int size = std::max(1, int(std::sqrt(double(triangles) / 2))), row = size + 1;
        auto* points = new C3DPointList;
        points->SetSize(row * row);
        for (int i = 0; i < points->GetSize(); i++) {
            const double x = double(i % row) / size, y = double(i / row) / size;
            points->GetPoints()[i] = {x, y, 0.1 * std::sin(20 * x) * std::cos(17 * y)};
        }
        auto* faces = new C3DFaceList;
        int* corner = faces->SetTriangles(size_t(size) * size * 2).data();
        for (int i = 0; i < size * size; i++) {
            // The first point of cell `i`: with 1000 cells a side, cell 2003 is in row 2, column 3
            // and starts at point 2 * 1001 + 3 = 2005.
            const int first = i / size * row + i % size;
            for (const int point : {first, first + 1, first + row + 1, first, first + row + 1, first + row})
                *corner++ = point;
        }
        auto* node = new C3DSceneNode;
        node->SetObject(new C3DObject(points, faces, nullptr));
        m_scene->AddNode(nullptr, node);
        Save();
    }
    ~CModel() { Close3DZor(0); }

    void Save() {
        C3DIo io(CFileNameSpec(m_file, 0), FILE_PARSER_SILENT);
        if (!io.Save(false, m_scene.Get(), nullptr)) throw std::runtime_error("can't write the file");
    }
    /// Without the check of the scene, which is not the reader's.
    void Read() const {
        CSceneImportOptions options(IMPORT_NO_CHECK);
        C3DIo io(CFileNameSpec(m_file, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        // The CRef takes the scene that was read and releases it at the end of the condition, so
        // the release is part of the reading time.
        if (!CRef(io.Read(false, &options))) throw std::runtime_error("can't read the file");
    }
    int64_t GetSize() const { return int64_t(std::filesystem::file_size(ToUtf8(m_file))); }

private:
    // Has to stay declared before `m_file`, whose initializer asks it for the path.
    TemporaryFolder m_folder;
    CString m_file;
    CRef<C3DScene> m_scene;
};
