#pragma once

#include "zortools/ui/dialogs/ZorDialog.h"

class CFrameBitmap;
class CLayerBitmap;

/// Base of the dialogs of picture writers. Their data has two parts: the format's own options, and the attributes that
/// travel with the image, which lie nested in them. Frames and image are borrowed, and may be null.
class CIOBmapOptions : public CZorDialog {
    Q_OBJECT
public:
    /// The image is the first frame; throws std::invalid_argument for a list without frames.
    CIOBmapOptions(CFrameBitmap* frames, CCustomData* options, CWnd* parent);
    CIOBmapOptions(CLayerBitmap* image, CCustomData* options, CWnd* parent)
        : CZorDialog(options, parent), m_image(image) {}

    void InitData(CCustomData& options) final;
    void SaveData(CCustomData& options) final;

protected:
    virtual void InitData(CCustomData& options, CCustomData& attributes) = 0;
    /// `attributes` starts empty, and replaces the nested record.
    virtual void SaveData(CCustomData& options, CCustomData& attributes) = 0;

    CFrameBitmap* m_frames = nullptr;
    CLayerBitmap* m_image;
};
