#include "zortools/foundation/files/FileSet.h"
#include "tests/TemporaryFolder.h"

#include <gtest/gtest.h>

TEST(FileSet, KnowsAFileByAnyOfItsNames) {
    const TemporaryFolder folder;
    folder.Write("models/car.obj", "a car");
    folder.Write("copies/car.obj", "a car");
    create_directory_symlink("models", folder.Path() / "link");
    create_hard_link(folder.Path() / "models/car.obj", folder.Path() / "same.obj");
    CFileSet files;
    files.Add(folder.File("models/car.obj"));
    files.Add(folder.File("models/free.obj"));
    for (const char* name : {"models/car.obj", "models/../link/car.obj", "same.obj", "link/free.obj"})
        EXPECT_TRUE(files.Contains(folder.File(name))) << name;
    for (const char* name : {"copies/car.obj", "free.obj", "models/Free.obj"})
        EXPECT_FALSE(files.Contains(folder.File(name))) << name;
    rename(folder.Path() / "copies/car.obj", folder.Path() / "models/car.obj");
    EXPECT_FALSE(files.Contains(folder.File("same.obj"))) << "the number of a replaced file may go to a new one";
    EXPECT_TRUE(files.Contains(folder.File("models/car.obj")));
}
