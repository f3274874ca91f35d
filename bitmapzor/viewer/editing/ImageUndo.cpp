/*
 * Records what undo and redo need: the place the viewer was at, or copies of an image's layers.
 * Undo and redo records hold the same data and differ only in their flags. The data is taken in
 * the constructor, so a record must be made before the change it is to reverse. Restoring puts in
 * new copies, so the record keeps its own.
 */
#include "bitmapzor/viewer/editing/ImageUndo.h"

#include "bitmapzor/image/layers/LayerBitmap.h"
#include "bitmapzor/viewer/Texts.h"
#include "bitmapzor/viewer/editing/BitmapCommand.h"
#include "bitmapzor/viewer/frame/2DFrameViewer.h"
#include "zortools/foundation/text/UserTexts.h"

namespace {

// Copying layers can take much memory. If it runs out the result is null, and the caller has to do
// without this step; other exceptions pass through.
template <class... Arguments> std::unique_ptr<CLayerUndo> TryToRecord(Arguments... arguments) {
    try {
        return std::make_unique<CLayerUndo>(arguments...);
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}

}

C2DFrameUndo::C2DFrameUndo(const C2DFrameViewer* viewer, unsigned flags)
    : CUndoAction(kType, nullptr, LoadStringW(ViewerText::kImageSelection), flags),
      m_file(viewer->GetCurrentFilePath()), m_frame(viewer->GetCurrentFrame()), m_layer(viewer->GetCurrentLayer()) {}

std::unique_ptr<C2DFrameUndo> C2DFrameUndo::CreateUndoFrame(const C2DFrameViewer* viewer) {
    return std::make_unique<C2DFrameUndo>(viewer, UNDO_STEP | UNDO_KEEPS_DOCUMENT);
}

std::unique_ptr<C2DFrameUndo> C2DFrameUndo::CreateRedoFrame(const C2DFrameViewer* viewer) {
    return std::make_unique<C2DFrameUndo>(viewer, REDO_STEP | UNDO_KEEPS_DOCUMENT);
}

CLayerUndo::CLayerUndo(CBitmapCommand* command, const Bitmap* layer, int layerIndex, unsigned flags)
    : CUndoAction(kType, command, {}, flags) {
    Record(layer, layerIndex);
}

// A `last` of -1 means up to the final layer, and a negative `first` counts as 0. With three
// layers, 0 and -1 record layers 0, 1 and 2. An empty image, or a `last` below `first`, records
// nothing.
CLayerUndo::CLayerUndo(CBitmapCommand* command, const CLayerBitmap* image, int first, int last, unsigned flags)
    : CUndoAction(kType, command, {}, flags) {
    if (last == -1) last = image->GetSize() - 1;
    for (int index = std::max(first, 0); index <= last; ++index) Record(image->GetLayer(unsigned(index)), index);
}

// Copies the pixels, so later changes to the layer do not reach the record. Null layers are
// skipped, which is why the index is stored with each copy: its place in `m_layers` may differ.
void CLayerUndo::Record(const Bitmap* layer, int index) {
    if (layer) m_layers.push_back({CRef<const Bitmap>(layer->Copy()), unsigned(index)});
}

std::unique_ptr<CLayerUndo> CLayerUndo::CreateUndoLayer(CBitmapCommand* command, const CLayerBitmap* image, int first,
                                                        int last) {
    return TryToRecord(command, image, first, last, UNDO_STEP);
}

std::unique_ptr<CLayerUndo> CLayerUndo::CreateRedoLayer(CBitmapCommand* command, const CLayerBitmap* image, int first,
                                                        int last) {
    return TryToRecord(command, image, first, last, REDO_STEP);
}

std::unique_ptr<CLayerUndo> CLayerUndo::CreateRedoLayer(CBitmapCommand* command, const Bitmap* layer, int layerIndex) {
    return TryToRecord(command, layer, layerIndex, REDO_STEP);
}

// Layers that the image no longer has are passed over, and a null image is left at that.
void CLayerUndo::RestoreBitmap(CLayerBitmap* image) const {
    for (const auto& [layer, index] : m_layers)
        if (image && image->GetLayer(index)) image->ReplaceLayer(index, layer->Copy(), true);
}
