#include "zortools/foundation/filetypes/DocumentFileList.h"

#include "tests/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Its documents are the numbers 1, 2, ... in place of pointers.
class CNumberList : public CDocumentFileList {
public:
    using CDocumentFileList::CDocumentFileList;
    ~CNumberList() override { RemoveAll(); }

    void Add(const wchar_t* name, int document, unsigned flags = 0) {
        AddTailFile(CFileNameSpec(name, 0), reinterpret_cast<void*>(document), flags);
    }
    bool Has(const wchar_t* name) const { return IsInCache(CFileNameSpec(name, 0)); }

    std::vector<int> deleted;

protected:
    void DeleteDocument(void* document) override { deleted.push_back(int(reinterpret_cast<intptr_t>(document))); }
    const void* ReadDocument(const DocumentFileInfo& file, unsigned, CWnd*) override {
        AddDocumentToCache(file.GetFilePath(), reinterpret_cast<void*>(99), 0);
        return reinterpret_cast<void*>(99);
    }
    CLayerBitmap* GetDocumentBitmap(const DocumentFileInfo&, int, int, unsigned, CWnd*) override { return nullptr; }
};

}

TEST(DocumentFileList, DropsTheOldestDocuments) {
    CNumberList list(2);
    list.Add(L"a", 1);
    list.Add(L"pinned", 2, DOCUMENT_PINNED);
    list.Add(L"borrowed", 3, DOCUMENT_BORROWED);
    list.Add(L"b", 4);
    EXPECT_THAT(list.deleted, IsEmpty());
    list.Add(L"c", 5);
    EXPECT_THAT(list.deleted, ElementsAre(1));
    list.SetCacheLevel(1);
    EXPECT_THAT(list.deleted, ElementsAre(1, 4));
    list.RemoveAll();
    EXPECT_THAT(list.deleted, ElementsAre(1, 4, 2, 5)) << "the borrowed one stays its owner's";
}

TEST(DocumentFileList, KeepsADocumentWithItsFile) {
    CNumberList list;
    list.Add(L"a", 1);
    list.Add(L"b", 2);
    const CFileNameSpec a(L"a", 0), b(L"b", 0), c(L"c", "BMP "_4cc);
    EXPECT_FALSE(list.InsertFile(3, c));
    EXPECT_TRUE(list.InsertFile(2, c));
    EXPECT_EQ(list.GetFileIndex(CFileNameSpec(L"c", 0)), 2u);
    EXPECT_TRUE(list.GetFilePath(0).IsSameFile(a));
    EXPECT_FALSE(list.GetFilePath(2).IsSameFile(c)) << "the list goes by the extension";

    EXPECT_TRUE(list.RenameFile(a, CFileNameSpec(L"z", 0)));
    EXPECT_TRUE(list.Has(L"z"));
    EXPECT_FALSE(list.RenameFile(a, b));
    EXPECT_TRUE(list.InvalidateFile(b));
    EXPECT_THAT(list.deleted, ElementsAre(2));
    EXPECT_TRUE(list.ReadFile(b, 0, nullptr));
    EXPECT_TRUE(list.ReadFile(b, 0, nullptr));
    EXPECT_THAT(list.deleted, ElementsAre(2)) << "the same document again is no reason to delete it";
    EXPECT_TRUE(list.RemoveFile(0, true));
    EXPECT_FALSE(list.Has(L"z"));
    EXPECT_THAT(list.deleted, ElementsAre(2));
    EXPECT_EQ(list.ReadFile(a, 0, nullptr), nullptr);
}

TEST(DocumentFileList, FindsAFreeName) {
    TemporaryFolder folder;
    const CString name = folder.Write("Copy", "");
    CNumberList list;
    list.Add(name + L" - 1", 1);
    EXPECT_EQ(list.GetUniqueFileName(name), name + L" - 2");
    EXPECT_EQ(list.GetUniqueFileName(folder.File("New")), folder.File("New"));
}
