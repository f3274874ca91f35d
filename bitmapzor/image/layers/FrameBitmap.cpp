/*
 * Maintains a list of raw frame pointers and deletes the frames it still holds. Inserting,
 * removing and fetching by index share one check that throws on a negative index, while an index
 * past the end is tolerated.
 */
#include "bitmapzor/image/layers/FrameBitmap.h"

#include <stdexcept>

namespace {

int NotNegative(int index) {
    if (index < 0) throw std::invalid_argument("negative frame index");
    return index;
}

}

CFrameBitmap::CFrameBitmap(CLayerBitmap* first) {
    if (first) AddTailFrame(first);
}

void CFrameBitmap::Copy(const CFrameBitmap& other) {
    CFrameBitmap copies;
    copies.reserve(other.size());
    for (const CLayerBitmap* frame : other) copies.AddTailFrame(new CLayerBitmap(frame, false));
    // The old frames end up in the local list, whose destructor deletes them; until this swap an
    // exception leaves the current frames untouched.
    swap(copies);
}

void CFrameBitmap::InsertFrame(int index, CLayerBitmap* frame) {
    if (NotNegative(index) <= GetSize()) InsertAt(index, frame);
}

CLayerBitmap* CFrameBitmap::GetFrame(int index) const {
    return NotNegative(index) < GetSize() ? GetAt(index) : nullptr;
}

int CFrameBitmap::GetFrameIndex(const CLayerBitmap* frame) const {
    const auto found = std::find(begin(), end(), frame);
    return found == end() ? -1 : int(found - begin());
}

void CFrameBitmap::RemoveFrame(int index, bool destroy) {
    if (NotNegative(index) >= GetSize()) return;
    if (destroy) delete GetAt(index);
    RemoveAt(index);
}

void CFrameBitmap::RemoveAll() {
    for (CLayerBitmap* frame : *this) delete frame;
    clear();
}
