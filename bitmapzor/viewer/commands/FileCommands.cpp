#include "bitmapzor/viewer/commands/ViewerCommand.h"

#include "bitmapzor/image/formats/magick/MagickFormats.h"
#include "bitmapzor/image/io/2DIo.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "bitmapzor/viewer/print/PrintBitmapHandler.h"
#include "bitmapzor/viewer/print/PrintBitmapPage.h"
#include "bitmapzor/viewer/print/PrintSetupSheet.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/filetypes/RegisteredFile.h"
#include "zortools/foundation/user/WaitCursor.h"
#include "zortools/ui/controls/FileDialogs.h"

namespace {

/// The viewer's image among the others of its file; alone when those cannot be read, or are a movie's.
class CFramesOfFile : public CFrameBitmap {
public:
    explicit CFramesOfFile(CLayerBitmap& image) : m_image(image) {
        const int count = int(image.GetFileFrameNbr()), current = int(image.GetFileCurrentFrame());
        if (count > 1 && !(image.GetFileKindOf() & FILE_VIDEO)) {
            C2DIo io(image.GetFilename(), FILE_PARSER_LOADING | FILE_PARSER_SILENT | FILE_PARSER_PLAYING);
            bool isWhole = io.PrepareReading() == IO_BITMAP_READY;
            for (int i = 0; i < count && isWhole; i++) {
                CLayerBitmap* frame = i == current ? &image : io.Read(i);
                if (frame) AddTailFrame(frame);
                isWhole = frame;
            }
            if (isWhole) return;
            Release();
        }
        AddTailFrame(&image);
    }
    ~CFramesOfFile() override { Release(); }

private:
    void Release() {
        if (const int index = GetFrameIndex(&m_image); index >= 0) RemoveFrame(index, false);
        RemoveAll();
    }

    CLayerBitmap& m_image;
};

/// Tells of a failure in the status bar.
bool SaveImage(C2DFrameViewer& viewer, C2DIo& io) {
    CLayerBitmap& image = *viewer.GetCurrentBitmap();
    const std::unique_ptr<CFrameBitmap> frames = [&]() -> std::unique_ptr<CFrameBitmap> {
        const CExWaitCursor waiting;
        if (io.HoldsSeveralImages()) return std::make_unique<CFramesOfFile>(image);
        return std::make_unique<CBorrowedFrame>(image);
    }();
    const IoBitmapResult prepared = io.PrepareSaving(*frames, frames->GetFrameNbr());
    if (prepared == IO_BITMAP_READY) {
        const CExWaitCursor waiting;
        if (io.Save(*frames, 0)) return viewer.DocumentSaved(), true;
    }
    if (prepared != IO_BITMAP_STOPPED && io.GetIoError() != IO_CANCELLED) viewer.SetHelp(ViewerText::kNotSaved, true);
    return false;
}

/// Of animated cursors and documents one picture is read, and the others are not counted.
bool MayHoldOtherFrames(const CLayerBitmap& image) {
    const unsigned format = image.GetFilename().GetClass();
    return image.GetFileFrameNbr() > 1 || format == "CURS"_4cc || IsPostScriptClass(format);
}

bool SaveElsewhere(C2DFrameViewer& viewer) { return viewer.RunCommand(ViewerCommand::kSaveAs, OPEN_STACKED); }

/// Shows a file that was just written.
bool ShowSaved(C2DFrameViewer& viewer, const CFileNameSpec& file) {
    return viewer.OpenFile(file, OPENFILE_SILENT | OPENFILE_ADD | OPENFILE_MAKE_CURRENT | OPENFILE_RELOAD) !=
           C2DFrameViewer::kNoFile;
}

/// A picture that was unpacked from a model goes when that is closed, so the user gets a file of their own. The model
/// is saved with the unpacked one, which therefore changes too and stays the one to be edited.
bool SaveUnpacked(C2DFrameViewer& viewer, const CFileNameSpec& file) {
    CLayerBitmap image(*viewer.GetCurrentBitmap());
    if (!SaveElsewhere(viewer)) return false;
    C2DIo io(file, FILE_PARSER_SILENT, &viewer); // the options were asked for just now
    const bool isReady = io.PrepareSaving(image, 1) == IO_BITMAP_READY;
    io.SetSilentMode(false); // this format may hold less than the one that was chosen
    const bool isSaved = isReady && io.Save(image, 0) && ShowSaved(viewer, file);
    viewer.SetHelp(isSaved ? ViewerText::kSaved : ViewerText::kNotSaved, true);
    return isSaved;
}

/// The colours that go on paper. With `onWhite`, transparent borders are cut off and what else is transparent is white.
Bitmap* MakePrintable(const Bitmap& layer, bool onWhite) {
    CRef<Bitmap> copy(layer.Copy());
    if (CRect content; onWhite && copy->HasAlpha() && copy->GetAutoCropRect(content, AUTOCROP_TRANSPARENCY, 0)) {
        copy->Crop(content, 0);
        copy->InvertAlpha();
        copy->Colorize(RGB(255, 255, 255), 1, nullptr);
    }
    return copy->CopyAsType(BITMAP_RGB);
}

class C2DOpen : public CViewerCommand {
public:
    C2DOpen() : CViewerCommand(ViewerCommand::kOpen) {}
    CommandResult OnApplyCommand() override {
        if (const CommandResult refusal = Viewer().AskForSave(false, false)) return refusal;
        CStringArray files;
        fileOpenFiles(&Viewer(), files, C2DFrameViewer::kFileKinds);
        unsigned flags = 0;
        for (const CString& file : files)
            if (Viewer().OpenFile({file, 0}, flags) != C2DFrameViewer::kNoFile) flags = OPENFILE_ADD;
        return COMMAND_DONE;
    }
};

/// Asks for another name where the format cannot be written, or the file may hold more frames than the one shown.
class C2DSave : public CViewerCommand {
public:
    C2DSave() : CViewerCommand(ViewerCommand::kSave) {}
    CommandResult OnApplyCommand() override {
        C2DFrameViewer& viewer = Viewer();
        if (!viewer.SaveEnabled() || !viewer.GetModifiedFlag()) return COMMAND_DONE;
        if (!viewer.GetCurrentLayerBitmap()) return COMMAND_FAILED;
        const CFileNameSpec file = viewer.GetCurrentFilePath();
        if (MayHoldOtherFrames(*viewer.GetCurrentBitmap()) || !fileFindParser(file, FILE_IMAGE | FILE_WRITABLE))
            return SaveElsewhere(viewer) ? COMMAND_DONE : COMMAND_FAILED;
        if (fileIsTemporary(file.GetFileName())) return SaveUnpacked(viewer, file) ? COMMAND_DONE : COMMAND_FAILED;
        if (C2DIo io(file, 0, &viewer); !SaveImage(viewer, io)) return COMMAND_FAILED;
        viewer.InvalidateFile(file, false);
        viewer.SetHelp(ViewerText::kSaved, true);
        return COMMAND_DONE;
    }

    void UpdateState() override { Enable(Viewer().SaveEnabled() && Viewer().GetModifiedFlag()); }
};

class C2DSaveAs : public CViewerCommand {
public:
    C2DSaveAs() : CViewerCommand(ViewerCommand::kSaveAs) {}
    CommandResult OnApplyCommand() override {
        C2DFrameViewer& viewer = Viewer();
        if (!viewer.SaveEnabled()) return COMMAND_DONE;
        if (!viewer.GetCurrentLayerBitmap()) return COMMAND_FAILED;
        C2DIo io(viewer.GetCurrentFilePath(), FILE_PARSER_SHOW_DIALOG, &viewer);
        if (!io.FileDialogBox(C2DFrameViewer::kFileKinds)) return COMMAND_CANCELLED;
        const CLayerBitmap source(viewer.GetCurrentBitmap(), true);
        if (!SaveImage(viewer, io)) return COMMAND_FAILED;
        viewer.InvalidateFile(viewer.GetCurrentFilePath(), true);
        const bool isShown = ShowSaved(viewer, {io.GetCompleteName(), io.GetClass()});
        if (!isShown) viewer.GetCurrentBitmap()->TakeFileOf(source); // which is still the one to be edited
        viewer.SetHelp(isShown ? ViewerText::kSaved : ViewerText::kSavedUnreadable, true);
        return COMMAND_DONE;
    }
};

class C2DPrint : public CViewerCommand {
public:
    C2DPrint() : CViewerCommand(ViewerCommand::kPrint) {}
    CommandResult OnApplyCommand() override {
        const Bitmap* layer = Viewer().GetCurrentLayerBitmap();
        if (!layer) return COMMAND_FAILED;
        CLayerBitmap image(Viewer().GetCurrentBitmap(), true);
        const auto seen = Viewer().GetCurrentBitmap()->GetSeen(*layer);
        if (image.AddLayer(MakePrintable(*seen, Viewer().IsAlphaChannelShown())) < 0) return COMMAND_FAILED;

        CPrintBitmapHandler handler(&image);
        CPrintBitmapPage page(&image, &handler);
        CGenericPrintSetupSheet sheet(0, &handler, &Viewer());
        sheet.AddPage(&page);
        if (sheet.DoModal() != IDOK) return COMMAND_DONE;
        const _PRINT_RESULT result = sheet.DoPrint(false);
        return result == PRINT_DONE ? COMMAND_DONE : result == PRINT_ABORTED ? COMMAND_CANCELLED : COMMAND_FAILED;
    }

    void UpdateState() override { Enable(CPrintGenericHandler::IsPrintPossible()); }
};

}

void C2DCloseViewer::SetNameAndKey(unsigned nameId, unsigned key, unsigned modifiers) {
    m_nameId = nameId;
    m_access.SetKeyAccess(key, modifiers);
}

CommandResult C2DCloseViewer::OnApplyCommand() {
    Viewer().PostCloseWindow();
    return COMMAND_DONE;
}

void AddFileCommands(CBitmapCommands& commands) {
    Append<C2DOpen, C2DSave, C2DSaveAs, C2DPrint, C2DCloseViewer>(commands);
}
