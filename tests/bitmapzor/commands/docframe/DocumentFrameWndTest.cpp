/*
 * Runs a document frame through opening, adding, stepping, removing and renaming files, and checks
 * its file list, its thumbnails and the questions it asks. CNameList supplies the documents and
 * CFilesFrame counts loads and questions, answering each question as the test has set. A table of
 * actions serves two tests, one on a modified frame and one on a frame without a left pane. The
 * remaining tests cover picking thumbnails and the width of the pane.
 */
#include "bitmapzor/commands/frame/CommandView.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "tests/bitmapzor/commands/docframe/FilesFrame.h"
#include "tests/windows/Driver.h"

#include <QAbstractItemView>
#include <gtest/gtest.h>

namespace {

class CNameList : public CDocumentFileList {
public:
    // The list has to be emptied here, since DeleteDocument no longer reaches this class once the
    // base destructor runs.
    ~CNameList() override { RemoveAll(); }

protected:
    void DeleteDocument(void* document) override { delete static_cast<CString*>(document); }
    const void* ReadDocument(const DocumentFileInfo& file, unsigned, CWnd*) override {
        const CString& name = file.GetFilePath();
        if (name == L"bad") return nullptr;
        auto* const document = new CString(name);
        // The cache takes over the string and frees it later through DeleteDocument.
        AddDocumentToCache(file.GetFilePath(), document, 0);
        return document;
    }
    CLayerBitmap* GetDocumentBitmap(const DocumentFileInfo& file, int width, int height, unsigned, CWnd*) override {
        // The list has to read a document into the cache before it asks for its picture.
        EXPECT_TRUE(IsInCache(file.GetFilePath()));
        auto* const picture = new CLayerBitmap;
        picture->AddLayer(new rgbBitmap(width, height / 2));
        return picture;
    }
};

}

CFilesFrame::CFilesFrame(unsigned mode) {
    SetFlag(mode, true);
    SetViewer(new CCommandView);
    EXPECT_TRUE(Create());
    resize(700, 450);
    Show(*this);
}

CDocumentFileList* CFilesFrame::CreateDocumentList() { return new CNameList; }

bool CFilesFrame::LoadCurrentFile(const CFileNameSpec& file) {
    Settle(); // as a progress window would
    // A failed read returns before the count, so loads holds successful loads only.
    if (!GetFileList()->ReadFile(file, 0, this)) return false;
    ++loads;
    DocumentChanged();
    return true;
}

// Only a modified frame counts a question and gets the chosen answer, an unmodified one simply
// goes ahead.
CommandResult CFilesFrame::AskForSave(bool, bool) { return GetModifiedFlag() ? ++questions, answer : COMMAND_DONE; }

std::string CFilesFrame::Files() const {
    std::string files;
    for (unsigned i = 0; i < GetFileNbr(); ++i) {
        const std::string name = ToUtf8(GetFilePath(i));
        // Case matters in this comparison: with "[a]bA" only the first file is the current one.
        files += GetFilePath(i) == GetCurrentFilePath().GetFileName() ? '[' + name + ']' : name;
        if (GetFileBar()) {
            // The thumbnails must show the same files in the same order as the frame.
            EXPECT_EQ(GetFileBar()->GetThumbnailList()->GetFilePath(i), GetFilePath(i));
        }
    }
    return files;
}

namespace {

// One action on a frame that holds "[a]b", the files expected once it has been carried out, and
// whether a modified frame must ask first. Actions that leave the document of a current, such as
// adding a file or removing b, do not ask.
const struct Change {
    const char* name;
    void (*run)(CFilesFrame&);
    const char* files; // from "[a]b"
    bool asks;
} kChanges[] = {
    {"open replaces all", [](CFilesFrame& f) { f.Open(L"c"); }, "[c]", true},
    {"open an open file", [](CFilesFrame& f) { f.Open(L"b", OPENFILE_SILENT); }, "a[b]", true},
    {"add", [](CFilesFrame& f) { f.Open(L"A", OPENFILE_ADD); }, "[a]bA", false},
    {"reload", [](CFilesFrame& f) { f.Open(L"a", OPENFILE_RELOAD); }, "[a]b", true},
    {"reload another", [](CFilesFrame& f) { f.Open(L"b", OPENFILE_RELOAD); }, "[a]b", false},
    {"insert",
     [](CFilesFrame& f) {
         // Goes in at position 1, between a and b, and becomes current.
         f.InsertFile({L"c", 0}, true, nullptr, 1);
     },
     "a[c]b", true},
    {"insert what cannot be read",
     [](CFilesFrame& f) {
         f.InsertFile({L"bad", 0}, true);
     },
     "[a]b", true},
    {"step",
     [](CFilesFrame& f) {
         f.SetCurrentFile({L"b", 0}, true);
     },
     "a[b]", true},
    {"remove and go on",
     [](CFilesFrame& f) {
         f.RemoveFile({L"a", 0}, true, true);
     },
     "[b]", true},
    {"remove",
     [](CFilesFrame& f) {
         // With false as second argument no other file is opened, so b stays in the list but is
         // not current.
         f.RemoveFile({L"a", 0}, false, true);
     },
     "b", true},
    {"remove another",
     [](CFilesFrame& f) {
         f.RemoveFile({L"b", 0}, true, true);
     },
     "[a]", false},
    {"rename",
     [](CFilesFrame& f) {
         f.RenameFile({L"a", 0}, {L"A", 0});
     },
     "[A]b", false},
};

TEST(DocumentFrameWnd, NeverDropsChangesUnasked) {
    for (const CommandResult answer : {COMMAND_DONE, COMMAND_CANCELLED}) {
        for (const Change& change : kChanges) {
            SCOPED_TRACE(change.name);
            CFilesFrame frame;
            frame.Open(L"a");
            frame.Open(L"b", OPENFILE_ADD);
            Settle(); // the thumbnails begin
            frame.SetModifiedFlag(true);
            frame.answer = answer;
            change.run(frame);
            // The bool compares as 0 or 1, so asking twice for one action fails too.
            EXPECT_EQ(frame.questions, change.asks);
            const bool refused = change.asks && answer != COMMAND_DONE;
            EXPECT_EQ(frame.Files(), refused ? "[a]b" : change.files);
            // When the question was answered with COMMAND_DONE the changed document may be gone.
            // In the other cases it must still be modified and in the cache, even under a new name
            // after the rename, and a must not have been loaded again.
            if (!refused && change.asks) continue;
            EXPECT_TRUE(frame.GetModifiedFlag());
            EXPECT_TRUE(frame.GetFileList()->IsInCache(frame.GetCurrentFilePath()));
            EXPECT_EQ(frame.loads, 1);
        }
    }
}

TEST(DocumentFrameWnd, WorksWithoutALeftPane) {
    for (const Change& change : kChanges) {
        CFilesFrame frame(FRAME_NO_LEFT_PANE);
        frame.Open(L"a");
        frame.Open(L"b", OPENFILE_ADD);
        change.run(frame);
        // Asking for thumbnails has no effect in this mode, and the viewer stays a direct child of
        // the frame.
        frame.ShowThumbnails(LEFTBAR_SHOW);
        EXPECT_EQ(frame.Files(), change.files) << change.name;
        EXPECT_EQ(frame.GetViewerParent(), &frame);
    }
}

TEST(DocumentFrameWnd, FollowsThePickedThumbnail) {
    CFilesFrame frame;
    frame.Open(L"a");
    // A single file needs no thumbnails, so the bar appears only with the second.
    EXPECT_FALSE(frame.GetFileBar()->isVisible());
    frame.Open(L"b", OPENFILE_ADD);
    CImagesCtrl& list = *frame.GetFileBar()->GetThumbnailList();
    ASSERT_TRUE(WaitFor([&] { return list.isVisible() && list.GetThumbnail(0); }));
    const auto pick = [&](int item) { Click(list.GetView()->viewport(), list.GetItemRect(item).center()); };
    pick(1);
    EXPECT_TRUE(WaitFor([&] { return frame.Files() == "a[b]"; }));
    EXPECT_EQ(frame.windowTitle(), "b");
    SaveScreenshot(frame, "document-frame");

    frame.SetModifiedFlag(true);
    frame.answer = COMMAND_CANCELLED;
    pick(0);
    EXPECT_TRUE(WaitFor([&] { return frame.questions == 1; }));
    EXPECT_EQ(frame.Files(), "a[b]");
    // The click had selected a. After the refusal the selection must go back to b, or the list and
    // the frame would disagree.
    EXPECT_TRUE(list.IsFileSelected(L"b"));
}

TEST(DocumentFrameWnd, RemembersTheWidthOfAHiddenPane) {
    // Each run is the whole life of one frame. It returns the width found at the start, so a width
    // set in one run shows only in the next.
    const auto run = [](int widthToSet, _LeftBarShowMode atEnd) {
        CFilesFrame frame;
        frame.ShowThumbnails(LEFTBAR_TOGGLE);
        Settle();
        const int width = frame.GetFileBar()->width();
        frame.SetLeftPaneWidth(widthToSet);
        frame.ShowThumbnails(atEnd);
        return width;
    };
    // Resets a width that earlier runs may have left behind, so that the next one starts from 250.
    run(-1, LEFTBAR_SHOW);
    // Finds 250, sets 320 and hides the pane. The next run finds 320 nevertheless and resets it
    // with -1, so the last finds 250 again.
    EXPECT_EQ(run(320, LEFTBAR_HIDE), 250);
    EXPECT_EQ(run(-1, LEFTBAR_SHOW), 320);
    EXPECT_EQ(run(-1, LEFTBAR_SHOW), 250);
}

}
