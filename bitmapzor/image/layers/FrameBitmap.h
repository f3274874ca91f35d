#pragma once

#include "bitmapzor/image/layers/LayerBitmap.h"

/// The frames of an animation or the pages of a file, which it owns; their sizes may differ. A negative index throws
/// std::invalid_argument.
class CFrameBitmap : public CArray<CLayerBitmap*> {
public:
    explicit CFrameBitmap(CLayerBitmap* first = nullptr);
    CFrameBitmap(const CFrameBitmap&) = delete;
    CFrameBitmap& operator=(const CFrameBitmap&) = delete;
    virtual ~CFrameBitmap() { RemoveAll(); }

    /// Replaces the frames by copies of the other's; the attributes stay.
    void Copy(const CFrameBitmap& other);

    void AddTailFrame(CLayerBitmap* frame) { push_back(frame); }
    void AddHeapFrame(CLayerBitmap* frame) { InsertFrame(0, frame); }
    /// Past the end the frame stays the caller's.
    void InsertFrame(int index, CLayerBitmap* frame);
    /// Null past the end.
    CLayerBitmap* GetFrame(int index) const;
    /// -1 for a frame that is not in the list.
    int GetFrameIndex(const CLayerBitmap* frame) const;
    int GetFrameNbr() const { return GetSize(); }
    void RemoveFrame(int index, bool destroy);
    void RemoveAll();
    /// Hands the frames to the caller.
    void DetachAll() { clear(); }

    CCustomData& GetCustomData() { return m_attributes; }
    const CCustomData& GetCustomData() const { return m_attributes; }

private:
    CCustomData m_attributes;
};
