/*
 * Fixture for tests of the image viewer: it brings up the user interface, then makes and shows a
 * viewer of its own for each test. The helpers feed that viewer from the test's folder, from an
 * image in memory or through a file dialog, and read back the pixels of the current layer. Restart
 * swaps in a new viewer while files and settings stay, so a test can see what outlasts a viewer.
 */
#pragma once

#include "bitmapzor/commands/BitmapZorUi.h"
#include "bitmapzor/viewer/commands/ViewerCommand.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "bitmapzor/viewer/frame/2DView.h"
#include "platform/core/Prompt.h"
#include "platform/core/Settings.h"
#include "platform/ui/Controls.h"
#include "tests/bitmapzor/image/io/ImageFileTest.h"
#include "tests/windows/DialogCheck.h"
#include "tests/windows/Driver.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QFileDialog>
#include <QLineEdit>

/// A viewer with the example plug-in's blur.
class CTestViewer : public C2DFrameViewer {
public:
    // Done here, while this class's overrides and members still exist; in a base destructor
    // virtual calls would no longer reach them.
    ~CTestViewer() override { DestroyWindow(); }
    using C2DFrameViewer::OnDropFiles;

    std::function<void()> onLayerChanged = [] {};

protected:
    void LoadPlugins(uint32_t group) override {
        m_plugins.LoadPlugins(GetApplicationPath(true) + L"example-plugins/", group, &GetCommands());
    }
    void OnCurrentLayerChanged(CLayerBitmap* image, unsigned layer) override {
        C2DFrameViewer::OnCurrentLayerChanged(image, layer);
        onLayerChanged();
    }

private:
    CCommandPluginLoader m_plugins;
};

class ViewerTest : protected CZorToolsUiScope, public ImageFileTest {
protected:
    ViewerTest() {
        InitBitmapZorUi();
        // Goes before the first viewer is made, so that no stored values from an earlier test
        // reach it.
        for (const wchar_t* section : {L"2DViewer", L"C2DFrameViewer"})
            CSettings::GetUserSettings().RemoveKey(GetProfileKey(section));
        Restart();
    }
    ~ViewerTest() override {
        // As a member the viewer would otherwise outlive this body, and with it the user interface
        // closed below.
        viewer.reset();
        CloseBitmapZorUi();
    }

    void Restart() {
        // Without this the old viewer would still be alive while the new one is constructed.
        viewer.reset();
        viewer = std::make_unique<CTestViewer>();
        EXPECT_TRUE(viewer->Create());
        Show(*viewer);
        viewer->resize(640, 480);
        Settle();
    }
    // A failed ASSERT leaves just this helper; the calling test goes on.
    void Open(const std::string& name) { ASSERT_NE(viewer->OpenFile({folder.File(name), 0}, 0), viewer->kNoFile); }
    void Open(const std::string& name, const Image& image) {
        ASSERT_TRUE(Save(name, *image));
        Open(name);
    }
    void Insert(Image image) { ASSERT_TRUE(viewer->InsertFile({L"made", 0}, true, image.release())); }
    std::string GetPixels() const { return GetBytes(viewer->GetCurrentLayerBitmap()); }
    C2DView& View() const { return *viewer->GetView(); }
    bool IsEnabled(uint32_t id) const {
        viewer->GetCommands().UpdateState(viewer->FindCommand(id));
        return viewer->FindCommand(id)->IsEnabled();
    }
    // The answer runs later, when the dialog is up, so it holds the path by value.
    CModalAnswers::Answer ChooseFile(const std::string& name) const {
        return [path = folder.Path() / name](QWidget& dialog) {
            dialog.findChild<QLineEdit*>("fileNameEdit")->setText(path.c_str());
            static_cast<QDialog&>(dialog).accept();
        };
    }

    std::unique_ptr<CTestViewer> viewer;
};
