#pragma once

#include "3dzor/scene/3DZor.h"
#include "3dzor/scene/io/3DIo.h"
#include "3dzor/scene/tree/Scene.h"
#include "tests/TemporaryFolder.h"
#include "zortools/foundation/application/Application.h"

#include <gtest/gtest.h>

/// Reads and writes files as every program does: through the front end and the plug-in that the build made.
class FormatTest : public testing::Test {
protected:
    FormatTest() {
        SetUserPreferencesPath(folder.File(""));
        for (const char* own : {"XDG_RUNTIME_DIR", "XDG_CONFIG_HOME"})
            setenv(own, folder.Path().c_str(), 1); // a converter's
        Init3DZor(0);
    }
    ~FormatTest() override { Close3DZor(0); }

    CRef<C3DScene> Read(const CString& file) {
        importLog = CSceneImportOptions();
        C3DIo io(CFileNameSpec(file, 0), FILE_PARSER_LOADING | FILE_PARSER_SILENT);
        CRef<C3DScene> scene(io.Read(false, &importLog));
        result = io.GetIoError();
        return scene;
    }
    bool Save(C3DScene& scene, const CString& file) {
        CSceneExportOptions options;
        C3DIo io(CFileNameSpec(file, 0), FILE_PARSER_SILENT);
        const bool saved = io.Save(false, &scene, &options);
        result = io.GetIoError();
        return saved;
    }

    TemporaryFolder folder;
    CSceneImportOptions importLog;
    IO_FILE_RESULT result{}; ///< of the last read or save
};
