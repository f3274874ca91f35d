// Shows picture files in the image viewer: imageviewer [FILE...]
//
// The commands of the plug-ins in the folder "example-plugins" beside the program join its menus.

#include "bitmapzor/commands/BitmapZorUi.h"
#include "bitmapzor/image/BitmapZor.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "zortools/foundation/application/Application.h"
#include "zortools/ui/ZorToolsUi.h"

#include <QApplication>
#include <QScopeGuard>
#include <filesystem>

/// Takes its commands from that folder, and not from the one of the file formats.
class CExampleViewer : public C2DFrameViewer {
public:
    ~CExampleViewer() override { DestroyWindow(); }

protected:
    void LoadPlugins(uint32_t group) override {
        m_examples.LoadPlugins(GetApplicationPath(true) + L"example-plugins/", group, &GetCommands());
    }

private:
    CCommandPluginLoader m_examples;
};

int main(int argc, char** argv) {
    QApplication application(argc, argv);
    const CZorToolsUiScope windows;
    InitBitmapZor();
    InitBitmapZorUi();
    const auto close = qScopeGuard([] {
        CloseBitmapZorUi();
        CloseBitmapZor();
    });

    CExampleViewer viewer;
    if (!viewer.Create()) return 1;
    viewer.show();
    for (int i = 1; i < argc; ++i)
        viewer.OpenFile({FromUtf8(std::filesystem::absolute(argv[i]).native()), 0},
                        i == 1 ? 0 : unsigned(OPENFILE_ADD));
    return application.exec();
}
