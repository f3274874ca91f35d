#pragma once

#include "bitmapzor/commands/core/Undo.h"
#include "bitmapzor/image/pixels/Bitmap.h"
#include "zortools/foundation/filetypes/FileNameSpec.h"

#include <vector>

class C2DFrameViewer;
class CBitmapCommand;
class CLayerBitmap;

/// Which file, frame and layer the viewer shows.
class C2DFrameUndo : public CUndoAction {
public:
    static constexpr uint32_t kType = "2DFR"_4cc;

    C2DFrameUndo(const C2DFrameViewer* viewer, unsigned flags);
    static std::unique_ptr<C2DFrameUndo> CreateUndoFrame(const C2DFrameViewer* viewer);
    static std::unique_ptr<C2DFrameUndo> CreateRedoFrame(const C2DFrameViewer* viewer);

    const CFileNameSpec& GetFilePath() const { return m_file; }
    unsigned GetFrame() const { return m_frame; }
    unsigned GetLayer() const { return m_layer; }

private:
    CFileNameSpec m_file;
    unsigned m_frame, m_layer;
};

/// Full copies of layers, as they were before or after a command.
class CLayerUndo : public CUndoAction {
public:
    static constexpr uint32_t kType = "LAUN"_4cc;

    CLayerUndo(CBitmapCommand* command, const Bitmap* layer, int layerIndex, unsigned flags);
    /// A `first` of −1 is 0, a `last` of −1 the last layer.
    CLayerUndo(CBitmapCommand* command, const CLayerBitmap* image, int first, int last, unsigned flags);

    // Null when memory runs out.
    static std::unique_ptr<CLayerUndo> CreateUndoLayer(CBitmapCommand* command, const CLayerBitmap* image, int first,
                                                       int last);
    static std::unique_ptr<CLayerUndo> CreateRedoLayer(CBitmapCommand* command, const CLayerBitmap* image, int first,
                                                       int last);
    static std::unique_ptr<CLayerUndo> CreateRedoLayer(CBitmapCommand* command, const Bitmap* layer, int layerIndex);

    /// Puts new copies in the place of these layers, as often as it is asked.
    void RestoreBitmap(CLayerBitmap* image) const;

private:
    struct LayerUndoInfo {
        CRef<const Bitmap> layer;
        unsigned index;
    };

    void Record(const Bitmap* layer, int index);

    std::vector<LayerUndoInfo> m_layers;
};
