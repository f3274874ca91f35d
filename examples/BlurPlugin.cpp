// A command plug-in for the image viewer: a blur with a dialog, both previews and undo.

#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/core/CommandPluginLoader.h"
#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/editing/2DParamDlg.h"
#include "bitmapzor/viewer/editing/BitmapCommand.h"
#include "bitmapzor/viewer/editing/ImageUndo.h"
#include "platform/core/TextTable.h"
#include "zortools/foundation/filetypes/PluginInterface.h"
#include "zortools/foundation/text/UserTexts.h"

DECLARE_ZORTOOLS_PLUGIN();

namespace {

// The numbers run on from 62900, so kAllLayers is 62903. Add new texts at the end, or the later
// ones get other numbers.
enum Text : unsigned { kName = 62900, kHelp, kRadius, kAllLayers };

constexpr TextEntry kTexts[] = {
    {kName, L"&Blur...", L"&Flou..."},
    {kHelp, L"Blurs the image", L"Rend l'image floue"},
    {kRadius, L"&Radius", L"&Rayon"},
    {kAllLayers, L"All &layers", L"Tous les &calques"},
};
const CTextTable table(kTexts);

constexpr float kUsualRadius = 2;

class CBlurCommand : public CBitmapCommand {
public:
    CString GetName() const override { return LoadStringW(kName); }
    CCommandID GetCommandID() const override {
        return {"BITM"_4cc, "XMPL"_4cc, COMMAND_DIALOG, "FTSH"_4cc, "BLUR"_4cc};
    }
    // For other kinds of help the && stops early: the result is false and text stays untouched.
    bool OnGetHelp(HelpInfo kind, CString& text) const override {
        return kind == HELP_DESCRIPTION && GetCommandHelp(kind, text, kHelp);
    }
    bool HasDialog() override { return true; }

    bool OnOpenDialog(CLayerBitmap* image) override {
        auto* dialog = new C2DParamDlg(this, image);
        // The radius runs from 0.1 to 50 and starts at 2. Parameter 1 and check 1 come back in
        // OnApplyCommand under the keys PAR1 and CHK1, so numbers and keys must change together.
        dialog->InitParamInfo(1, PARAM_DECIMAL | PARAM_PIXELS, 0.1, 50, kUsualRadius, kRadius);
        dialog->InitCheck(1, false, kAllLayers);
        dialog->EnablePreview(!IsScripting(), 500);
        return dialog->OpenDialog(0, 0);
    }

    // It makes a new image, so that a cancel half-way leaves all layers as they were.
    CommandResult OnApplyCommand(CLayerBitmap* input, CLayerBitmap*& output) override {
        float radius;
        bool allLayers;
        m_parameters.GetFloat("PAR1"_4cc, radius, kUsualRadius);
        m_parameters.GetBool("CHK1"_4cc, allLayers);
        CUIntArray layers;
        // This comes before the copy, so a failure here leaves output unset. The undo step below
        // takes front() and back(), which need at least one index.
        if (!GetLayers(input, layers, allLayers ? LAYERS_ALL : LAYERS_CURRENT)) return COMMAND_FAILED;

        output = input->Copy(BITMAP_ALL_TYPES);
        for (const unsigned index : layers) {
            Bitmap* layer = output->GetLayer(index);
            ComputeBitmap(int(index), layer);
            if (!layer || !layer->Blur(0, radius)) return COMMAND_FAILED;
        }
        // Undo is taken from the input, which still has the old pixels, and redo from the blurred
        // copy, so this has to follow the loop. The range goes from the first to the last index: 0
        // to 2 for three layers, or twice the same index for a single one.
        if (const int first = int(layers.front()), last = int(layers.back()); GetCommandMgr()->CanStoreUndoRedo()) {
            auto undo = CLayerUndo::CreateUndoLayer(this, input, first, last);
            if (!undo) return COMMAND_FAILED;
            GetCommandMgr()->AddUndoRedo(std::move(undo), CLayerUndo::CreateRedoLayer(this, output, first, last));
        }
        return COMMAND_DONE;
    }
};

}

extern "C" int InitCommandPlugin(CommandPluginInfo* info) {
    info->commands.push_back(std::make_unique<CBlurCommand>());
    return 1;
}
