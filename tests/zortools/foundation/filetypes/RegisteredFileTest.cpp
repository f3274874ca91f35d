#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/files/ExtensionList.h"
#include "zortools/foundation/filetypes/FileNameSpec.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::Each;
using testing::ElementsAre;

namespace {

class RegisteredFile : public testing::Test {
protected:
    RegisteredFile() { fileReleaseRegisteredFiles(); }

    static void Register(unsigned classCode, const wchar_t* extensions, unsigned properties) {
        fileRegisterFile({L"Test files", extensions, classCode, properties,
                          properties & FILE_READABLE ? FILE_BY_PLUGIN : FILE_BY_NOBODY,
                          properties & FILE_WRITABLE ? FILE_BY_PLUGIN : FILE_BY_NOBODY});
    }
};

}

TEST_F(RegisteredFile, KnowsAFileByItsExtension) {
    const struct {
        const wchar_t* name;
        unsigned classCode;
    } cases[] = {
        {L"/a/b.BMP", "BMP "_4cc},
        {L"b.bmp", "BMP "_4cc},
        {L"b.mov", "MOV "_4cc},
        {L"b.wmv", "MPG4"_4cc},
        {L"dir.bmp/readme", 0},
        {L"b.unheard", 0},
        {L"b", 0},
        {L"", 0},
    };
    for (const auto& c : cases) EXPECT_EQ(fileGetClass(c.name), c.classCode) << ToUtf8(c.name);
    EXPECT_EQ(fileGetKindOf(L"b.bmp"), unsigned(FILE_IMAGE));
    EXPECT_EQ(fileGetMainExtension(L"b.dib"), L".bmp");
    EXPECT_EQ(fileGetMainExtension(L"b.unheard"), L"b.unheard");
    EXPECT_EQ(fileGetLoader(L"b.zip"), FILE_BY_LIBRARY);
    EXPECT_TRUE(CFileNameSpec(L"b.bmp", 0).IsDefaultParserChoice());
    EXPECT_FALSE(CFileNameSpec(L"b.bmp", "RLA "_4cc).IsDefaultParserChoice());
}

TEST_F(RegisteredFile, TriesPreferredFormatsFirstAndIdleOnesLast) {
    EXPECT_EQ(fileGetClass(L"scene.ma"), "MAYA"_4cc);
    Register("WRIT"_4cc, L".ma", FILE_3D | FILE_WRITABLE);
    EXPECT_EQ(fileGetClass(L"scene.ma"), "WRIT"_4cc) << "nothing here reads or writes the other one";
    Register("READ"_4cc, L".ma", FILE_3D | FILE_READABLE);
    EXPECT_EQ(fileGetClass(L"scene.ma"), "WRIT"_4cc);
    EXPECT_EQ(fileFindParser(L"scene.ma", FILE_READABLE), "READ"_4cc);
    EXPECT_EQ(fileFindParser(L"scene.ma", FILE_READABLE | FILE_WRITABLE), 0u);
    Register("BEST"_4cc, L".ma", FILE_3D | FILE_READABLE | FILE_PREFERRED);
    EXPECT_EQ(fileGetClass(L"scene.ma"), "BEST"_4cc);
    EXPECT_EQ(fileGetParserCount(L".MA"), 4u);
}

TEST_F(RegisteredFile, KeepsTheReaderThatASecondRecordLacks) {
    Register("TEST"_4cc, L".jpeg|.JPG|.jpe", FILE_IMAGE | FILE_READABLE);
    Register("TEST"_4cc, L".jpeg|.jpg|.jpe", FILE_IMAGE | FILE_WRITABLE);
    CFileExt type;
    ASSERT_TRUE(fileGetExtensionInfo("TEST"_4cc, type));
    EXPECT_EQ(type.m_loader, FILE_BY_PLUGIN);
    EXPECT_EQ(type.m_properties, FILE_IMAGE | FILE_READABLE | FILE_WRITABLE);
    EXPECT_EQ(type.m_extensions, L".jpg|.jpeg|.jpe");
    EXPECT_EQ(type.m_description, L"JPG - Test files");

    fileRegisterFile(type);
    ASSERT_TRUE(fileGetExtensionInfo("TEST"_4cc, type));
    EXPECT_EQ(type.m_description, L"JPG - Test files");
}

TEST_F(RegisteredFile, GivesUpAbilitiesOrTheWholeFormat) {
    constexpr unsigned both = FILE_READABLE | FILE_WRITABLE;
    Register("ONE "_4cc, L".one|.both", FILE_3D | both);
    Register("TWO "_4cc, L".both", FILE_3D | both);
    fileUnregisterFile(L"a.one", FILE_READABLE);
    EXPECT_EQ(fileGetLoader(L"a.one"), FILE_BY_NOBODY);
    EXPECT_EQ(fileGetProperties(L"a.one"), FILE_3D | FILE_WRITABLE | FILE_SAVE_OPTIONS);
    fileUnregisterFile(L"a.one", both);
    EXPECT_EQ(fileGetClass(L"a.one"), 0u);
    EXPECT_EQ(fileGetClass(L"a.both"), "TWO "_4cc) << "another format keeps the extension";
}

TEST_F(RegisteredFile, ListsFormatsForADialog) {
    Register("TWO "_4cc, L".two", FILE_3D | FILE_READABLE | FILE_WRITABLE);
    Register("ONE "_4cc, L".one|.uno", FILE_3D | FILE_WRITABLE);
    Register("READ"_4cc, L".read", FILE_3D | FILE_READABLE);
    std::vector<unsigned> classes;
    for (const CFileExt& type : fileGetRegisteredFiles(FILE_3D | FILE_WRITABLE)) classes.push_back(type.m_class);
    EXPECT_THAT(classes, ElementsAre("ONE "_4cc, "TWO "_4cc));

    CStringArray extensions;
    EXPECT_EQ(fileGetExtensionArray("ONE "_4cc, extensions, true), 2);
    EXPECT_THAT(extensions, ElementsAre(L"*.one", L"*.uno"));
    EXPECT_EQ(fileGetExtensionArrayByProperty(FILE_3D | FILE_WRITABLE, extensions, false, true), 4);
}

TEST(ExtensionList, TidiesWhatAUserTyped) {
    const struct {
        const wchar_t* typed;
        const wchar_t* extensions;
        const wchar_t* patterns;
    } cases[] = {
        {L" BMP, .jpg;*.tif tga bmp", L"*.bmp *.jpg *.tif *.tga", L"*bmp* *.jpg* *.tif* *tga*"},
        {L"", L"", L""},
        {L"a?c", L"*.a?c", L"a?c"},
        {L"x \"my, file\" y", L"*.x *.\"my *.file\" *.y", L"*x* my, file *y*"},
        {L"\"\" \"open", L"*.\"\" *.\"open", L"open"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(fileCleanExtensionList(c.typed, true), c.extensions);
        EXPECT_EQ(fileCleanExtensionList(c.typed, false), c.patterns);
    }
    CHashTable<CString> set;
    CString list = L"obj obj 3ds";
    EXPECT_EQ(fileGetHashFromExtensionList(list, set, true), 2);
    EXPECT_TRUE(fileMatchWilcards(L"Car.3DS", set));
    EXPECT_FALSE(fileMatchWilcards(L"car.obj.mtl", set));
}
