/*
 * Gives the window tests a running set of libraries and a folder of models. The libraries are
 * started one upon the other in the constructor and closed in the opposite order.
 */
#pragma once

#include "3dzor/scene/3DZor.h"
#include "3dzor/viewer/3DZorUi.h"
#include "bitmapzor/image/BitmapZor.h"
#include "engine/reduction/batch/ModelFiles.h"
#include "engine/window/OmbrevaxUi.h"
#include "platform/core/Settings.h"
#include "tests/support/ModelFolder.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/foundation/io/IoOptions.h"
#include "zortools/ui/ZorToolsUi.h"

#include <gmock/gmock.h>

/// Starts the libraries as the desktop program does, with nothing remembered.
class WindowTest : public testing::Test {
protected:
    WindowTest() {
        // Must come before the libraries start, so that they find no choice of an earlier test.
        CSettings::GetUserSettings().RemoveKey(GetProfileKey(L"settings"));
        InitBitmapZor();
        Init3DZor(0);
        Init3DZorUi();
        InitOmbrevaxUi();
    }
    ~WindowTest() override {
        CloseOmbrevaxUi();
        Close3DZorUi();
        Close3DZor(0);
        CloseBitmapZor();
    }

    CRef<C3DScene> Read(const std::string& name) const {
        CIoOptions log(true);
        CString reason;
        CRef<C3DScene> scene = ReadModel(folder.File(name), log, reason);
        // A failed read is reported but does not end the test, so the caller can get an empty
        // reference.
        EXPECT_TRUE(scene) << ToUtf8(reason);
        return scene;
    }

    // Members are made before the constructor's body runs and destroyed after the destructor's, so
    // both outlast the libraries.
    CZorToolsUiScope windows;
    ModelFolder folder;
};
