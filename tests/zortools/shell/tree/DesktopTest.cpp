// What needs a real pointer and a window manager: see tests/OnDesktop.sh.

#include "tests/windows/Driver.h"
#include "tests/zortools/shell/ShellTest.h"
#include "zortools/shell/tree/ShellTreeCtrl.h"

#include <QCursor>
#include <QGuiApplication>
#include <QProcess>

namespace {

/// This process has the tree that takes the drop; the one that is dragged from belongs to another.
class Desktop : public ShellTest {
protected:
    void SetUp() override {
        if (QGuiApplication::platformName() != "xcb") GTEST_SKIP() << "needs a desktop";
        folder.Write("from/" + name + "/model", "v");
        target = tree.AddRootItem(CShellPidl(MakeFolder("to")), SHELLTREE_ROOT);
        tree.setWindowFlag(Qt::FramelessWindowHint);
        tree.setGeometry(100, 100, 400, 300);
        Show(tree);
        source.start(DRAGGER, {(folder.Path() / "from").c_str()});
    }
    void TearDown() override {
        source.kill();
        source.waitForFinished();
    }

    static void Do(const QString& input) { ASSERT_EQ(QProcess::execute("xdotool", input.split(' ')), 0); }
    QString AskSource() {
        return WaitFor([&] { return source.canReadLine(); }) ? source.readLine().trimmed() : "";
    }

    void DragAcross(bool withControl) {
        Do("mousemove " + AskSource() + " mousedown 1 sleep 0.2"); // anything quicker is a click
        if (withControl) Do("keydown ctrl");
        const QPoint at = tree.viewport()->mapToGlobal(tree.visualItemRect(target).center());
        int step = 0;
        EXPECT_TRUE(WaitFor([&] {
            if (tree.GetDropTarget() == target) return true;
            Do(QString("mousemove %1 %2").arg(at.x() + ++step % 2).arg(at.y()));
            return false;
        }));
        QCursor::pos(); // once the server has answered this, the source has our consent
        Do("mouseup 1");
        EXPECT_TRUE(WaitFor([&] { return tree.GetDropTarget() == nullptr; }));
        if (withControl) Do("keyup ctrl");
    }

    const std::string name = kOddName;
    CShellTreeCtrl tree;
    HTREEITEM target = nullptr;
    QProcess source;
};

TEST_F(Desktop, AFolderMovesFromTheTreeOfAnotherProgram) {
    DragAcross(false);
    EXPECT_THAT(List(), testing::ElementsAre("from", "to/" + name + "/model"));
    EXPECT_TRUE(tree.ItemHasChildren(target));
    EXPECT_EQ(AskSource(), "none");
}

TEST_F(Desktop, WithControlItIsCopied) {
    DragAcross(true);
    EXPECT_THAT(List(), testing::ElementsAre("from/" + name + "/model", "to/" + name + "/model"));
}

}
