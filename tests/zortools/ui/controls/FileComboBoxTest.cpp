/*
 * Types paths into the combo box and follows its list of matching entries until Return commits a
 * path. A commit goes through OnFileChange, which can turn it down and so leave the earlier file
 * in place.
 */
#include "zortools/ui/controls/FileComboBox.h"

#include "platform/ui/QtText.h"
#include "tests/TemporaryFolder.h"
#include "tests/windows/Driver.h"

#include <QDir>
#include <QListWidget>
#include <gtest/gtest.h>

namespace {

// Refuses each path that contains "refused".
struct CPickyBox : CFileComboBox {
    using CFileComboBox::CFileComboBox;
    bool OnFileChange(const CString& path) override { return path.Find(L"refused") < 0; }
};

TEST(FileComboBox, FollowsTypingAndCommitsOnReturn) {
    const TemporaryFolder folder;
    const QString top = QString::fromStdString(std::filesystem::path(folder.Path()) / "top/");
    for (const char* name : {"Beta/inner", "alpha"}) QDir().mkpath(top + name);
    QFile(top + "c.txt").open(QFile::WriteOnly);
    QWidget window;
    CPickyBox box(&window);
    box.resize(120, 30);
    box.SetFile(FromQString(top + "c.txt"));
    const auto* const list = box.findChild<QListWidget*>();
    // A hidden list reads as empty. Paths are shortened relative to the top folder and slashes are
    // dropped, so folders and files compare by name.
    const auto entries = [&] {
        QStringList names;
        for (int row = 0; list->isVisible() && row < list->count(); ++row)
            names << QDir(top).relativeFilePath(list->item(row)->text());
        return names.join(' ').remove('/').toStdString();
    };
    const auto type = [&](const QString& text) {
        box.SetFocusOnEdit(true);
        TypeText(text);
    };
    Show(window);

    type(top);
    EXPECT_EQ(entries(), ".. alpha Beta c.txt");
    TypeText("B");
    EXPECT_EQ(entries(), "Beta");
    // Down takes Beta, Right opens it, two more steps pass ".." and reach "inner", and Return
    // commits.
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Right, Qt::Key_Down, Qt::Key_Down, Qt::Key_Return}) PressKey(key);
    EXPECT_EQ(box.GetFile(), FromQString(top + "Beta/inner/"));
    EXPECT_TRUE(box.currentText().contains(QChar(0x2026))) << "shortened without the focus";

    type(top + "c.txt");
    EXPECT_EQ(entries(), "");
    // Removes only the last part of the path, back to the slash.
    PressKey(Qt::Key_Backspace, Qt::ControlModifier);
    EXPECT_EQ(box.currentText(), top);
    PressKey(Qt::Key_Escape);
    type(top + "refused");
    PressKey(Qt::Key_Return);
    EXPECT_EQ(box.GetFile(), FromQString(top + "Beta/inner/"));

    // In this mode c.txt is no longer listed.
    box.SetMode(FILE_COMBO_FOLDERS);
    type(top);
    EXPECT_EQ(entries(), ".. alpha Beta");
    TypeText("alpha");
    PressKey(Qt::Key_Return);
    EXPECT_EQ(box.GetFile(), FromQString(top + "alpha/"));
}

}
