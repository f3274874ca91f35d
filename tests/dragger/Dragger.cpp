// Shows the folder that its argument names as a tree to drag from. It prints where the first entry is on the screen,
// and "none" when that has gone.

#include "zortools/shell/tree/ShellTreeCtrl.h"

#include <QApplication>
#include <QTimer>
#include <QWindow>

#include <iostream>
#include <string>
#include <utility>

int main(int count, char** arguments) {
    const QApplication application(count, arguments);
    CShellTreeCtrl tree;
    const HTREEITEM top = tree.AddRootItem(CShellPidl(FromUtf8(arguments[1])), SHELLTREE_ROOT);
    tree.Expand(top, true);
    tree.setWindowFlag(Qt::FramelessWindowHint); // so that it lies just where it asks
    tree.setGeometry(600, 100, 400, 300);
    tree.show();

    std::string told;
    QTimer watch;
    watch.callOnTimeout([&] {
        if (!tree.windowHandle()->isExposed()) return;
        std::string place = "none";
        if (const HTREEITEM item = tree.GetChildItem(top)) {
            const QRect row = tree.visualItemRect(item);
            const QPoint at = tree.viewport()->mapToGlobal(QPoint(row.left() + 2 * row.height(), row.center().y()));
            place = std::to_string(at.x()) + ' ' + std::to_string(at.y());
        }
        if (std::exchange(told, place) != place) std::cout << place << std::endl;
    });
    watch.start(20);
    return QApplication::exec();
}
