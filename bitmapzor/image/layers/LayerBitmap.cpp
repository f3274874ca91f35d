/*
 * Manages the layers of a picture as an array of counted pointers, and keeps its attributes and
 * file stamp alongside. Layers from callers enter through InsertLayer, which holds them to one
 * size, and leave through the Detach methods, which pass the reference on, or through
 * DeleteBitmap, which gives it up. Searches by type rest on FindLayer, whose answer for no match
 * is an index past the end that GetLayer turns into null. Operations that can fail midway work on
 * copies first and touch the document afterwards.
 */
#include "bitmapzor/image/layers/LayerBitmap.h"

#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/files/FileStamp.h"

#include <bit>

CLayerBitmap::CLayerBitmap(const CLayerBitmap* source, bool attributesOnly) {
    if (!source) return;
    // A full copy goes through the assignment operator; the other way leaves the document without
    // layers, for the caller to fill.
    if (!attributesOnly) {
        *this = *source;
        return;
    }
    m_attributes = source->m_attributes;
    m_file = source->m_file;
}

CLayerBitmap& CLayerBitmap::operator=(const CLayerBitmap& other) {
    // The new layers are made before anything here changes, so assigning a document to itself
    // works. After the swap the local holds the former layers, and its destructor releases them. A
    // layer that cannot be copied is left out, so the result may have fewer layers than the
    // source.
    CLayerBitmap copies;
    copies.reserve(other.size());
    for (const Bitmap* layer : other)
        if (Bitmap* copy = layer->Copy()) copies.push_back(copy);
    m_attributes = other.m_attributes;
    m_file = other.m_file;
    swap(copies);
    return *this;
}

void CLayerBitmap::SmartCopy(const CLayerBitmap& other) {
    // Without this test RemoveAll would release the layers that are about to be taken over.
    if (this == &other) return;
    RemoveAll();
    Append(other);
    m_attributes = other.m_attributes;
    m_file = other.m_file;
}

CLayerBitmap* CLayerBitmap::Copy(uint32_t mask) const {
    auto copy = std::make_unique<CLayerBitmap>(this, true);
    copy->CopyLayers(*this, mask, true);
    return copy.release();
}

int CLayerBitmap::CopyLayers(const CLayerBitmap& source, uint32_t mask, bool append) {
    std::vector<CRef<Bitmap>> copies; // first, as the source may be this document
    for (const Bitmap* layer : source)
        if (layer->GetType() & mask) copies.emplace_back(layer->Copy());
    if (!append) RemoveAll();
    // Each CRef owns its copy. A copy that was added gets a second reference for the document; one
    // that was turned down is freed with the vector. The returned count includes those.
    for (const auto& copy : copies)
        if (AddLayer(copy.Get()) >= 0) copy->AddRef();
    return int(copies.size());
}

size_t CLayerBitmap::GetMemorySize() const {
    size_t total = 0;
    for (const Bitmap* layer : *this) total += layer->GetMemorySize();
    return total;
}

int CLayerBitmap::AddLayer(Bitmap* layer) { return InsertLayer(layer, unsigned(size())) < 0 ? -1 : GetUpperBound(); }

int CLayerBitmap::InsertLayer(Bitmap* layer, unsigned index) {
    // An empty document takes a layer of any size, and that layer then sets the size for later
    // ones.
    if (!layer || (!empty() && (layer->GetWidth() != GetWidth() || layer->GetHeight() != GetHeight()))) return -1;
    InsertAt(int(std::min<size_t>(index, size())), layer);
    return GetSize();
}

bool CLayerBitmap::CreateLayer(BitmapType type, bool unique, bool replace) {
    // Without `unique` the index lies past the end, so the new layer is appended whatever
    // `replace` says.
    const unsigned index = unique ? FindLayer(type) : unsigned(size());
    if (index < size() && !replace) return true;
    Bitmap* layer = Bitmap::CreateBitmap(type, GetWidth(), GetHeight());
    if (!layer) return false;
    if (index < size())
        ReplaceLayer(index, layer, true);
    else
        push_back(layer);
    return true;
}

Bitmap* CLayerBitmap::ReplaceLayer(unsigned index, Bitmap* layer, bool release) {
    if (index >= size() || !layer) return nullptr;
    // The former layer's reference passes to the caller here, or is given up below. No size is
    // compared, so the caller must bring a layer that fits the others.
    Bitmap* former = std::exchange((*this)[index], layer);
    if (!release) return former;
    former->DeleteBitmap();
    return nullptr;
}

unsigned CLayerBitmap::FindLayer(uint32_t mask) const {
    return unsigned(std::find_if(begin(), end(), [=](Bitmap* layer) { return layer->GetType() & mask; }) - begin());
}

int CLayerBitmap::GetLayers(uint32_t mask, CArray<int>& indices) const {
    indices.RemoveAll();
    for (int i = 0; i < GetSize(); i++)
        if (GetAt(i)->GetType() & mask) indices.Add(i);
    return indices.GetSize();
}

int CLayerBitmap::GetLayersNumber(uint32_t mask) const {
    CArray<int> indices;
    return GetLayers(mask, indices);
}

Bitmap* CLayerBitmap::GetStandardLayer(bool fallback) const {
    // Full colour comes before palette and grey, and a layer with its own alpha before its plain
    // counterpart. The last mask catches the remaining picture types.
    constexpr uint32_t kBestFirst[] = {BITMAP_RGBA, BITMAP_RGB, BITMAP_INDEXED,
                                       BITMAP_GA,   BITMAP_G8,  BITMAP_PICTURE_TYPES};
    for (const uint32_t mask : kBestFirst)
        if (Bitmap* layer = GetLayerByType(mask)) return layer;
    return fallback ? GetLayer(0) : nullptr;
}

Bitmap* CLayerBitmap::GetTransparency() const {
    if (Bitmap* mask = GetLayerByType(BITMAP_ALPHA)) return mask;
    const auto found = std::ranges::find_if(
        *this, [](const Bitmap* layer) { return layer->GetType() & BITMAP_PICTURE_TYPES && layer->HasAlpha(); });
    return found == end() ? nullptr : *found;
}

const Bitmap* CLayerBitmap::GetTransparencyOf(const Bitmap& layer) const {
    if (layer.HasAlpha()) return &layer;
    const Bitmap* mask = layer.GetType() & BITMAP_PICTURE_TYPES ? GetTransparency() : nullptr;
    // A mask of another size cannot be matched pixel by pixel and counts as no transparency.
    return mask && mask->GetWidth() == layer.GetWidth() && mask->GetHeight() == layer.GetHeight() ? mask : nullptr;
}

CRef<const Bitmap> CLayerBitmap::GetSeen(const Bitmap& layer) const {
    const Bitmap* mask = GetTransparencyOf(layer);
    // A layer with alpha of its own, or one that nothing makes transparent, is shown as it is;
    // otherwise a new bitmap joins its colours with the mask.
    if (!mask || mask == &layer) return CRef<const Bitmap>::Share(&layer);
    return CRef<const Bitmap>(
        rgbaBitmap::CreateRGBABitmap(layer.As<rgbBitmap>().Get(), mask->As<alphaBitmap>().Get(), false));
}

Bitmap* CLayerBitmap::KeepStandardLayer(bool fallback) {
    Bitmap* kept = DetachStandardLayer(fallback);
    AddLayer(kept);
    return kept;
}

Bitmap* CLayerBitmap::DetachStandardLayer(bool fallback) {
    Bitmap* kept = GetStandardLayer(fallback);
    // The layer is taken out first so that RemoveAll does not release it. With null, DetachBitmap
    // finds nothing and the layers stay.
    if (DetachBitmap(kept)) RemoveAll();
    return kept;
}

Bitmap* CLayerBitmap::CreateRGBABitmap(bool invert) const {
    const Bitmap* color = GetStandardLayer(false);
    const Bitmap* alpha = GetLayerByType(BITMAP_ALPHA);
    if (!alpha) alpha = GetLayerByType(BITMAP_G8);
    // In a picture whose standard layer is itself the grey one, that layer would be both colour
    // and mask, so nothing is joined.
    if (!color || !alpha || alpha == color) return nullptr;
    return rgbaBitmap::CreateRGBABitmap(color->As<rgbBitmap>().Get(), alpha, invert);
}

bool CLayerBitmap::MakeRGBALayer(bool invert) {
    for (const BitmapType type : {BITMAP_RGBA, BITMAP_MAGICK}) {
        Bitmap* layer = GetLayerByType(type);
        if (!layer || !layer->HasAlpha()) continue;
        if (invert) layer->InvertAlpha();
        return true;
    }
    // CreateRGBABitmap gives null when there is nothing to join, and AddLayer answers that with
    // -1.
    return AddLayer(CreateRGBABitmap(invert)) >= 0;
}

int CLayerBitmap::RemoveLayersByType(uint32_t mask) {
    int count = 0;
    for (; Bitmap* layer = DetachLayerByType(mask); count++) layer->DeleteBitmap();
    return count;
}

void CLayerBitmap::RemoveAll() {
    for (Bitmap* layer : *this) layer->DeleteBitmap();
    clear();
}

bool CLayerBitmap::DetachBitmap(const Bitmap* layer) {
    return DetachLayer(unsigned(std::find(begin(), end(), layer) - begin())) != nullptr;
}

Bitmap* CLayerBitmap::DetachLayer(unsigned index) {
    Bitmap* layer = GetLayer(index);
    if (layer) RemoveAt(int(index));
    return layer;
}

int CLayerBitmap::MissingLayerNbr(uint32_t need) const {
    uint32_t present = 0;
    for (const Bitmap* layer : *this) present |= layer->GetType();
    // With LAYERS_NEED_ONE a single match is enough. Otherwise the types present are struck out
    // and the rest counted: LAYERS_NEED_ALL with BITMAP_RGB and BITMAP_ALPHA, where only an RGB
    // layer is there, leaves one bit and returns 1.
    if (need & LAYERS_NEED_ONE) return need & present ? 0 : 1;
    return NeededLayerNbr(need & ~present);
}

int CLayerBitmap::NeededLayerNbr(uint32_t need) {
    if (need & LAYERS_NEED_ONE) return 1;
    return need & LAYERS_NEED_ALL ? std::popcount(need & BITMAP_ALL_TYPES) : 0;
}

bool CLayerBitmap::IsInBitmap(CRect& rect) const {
    rect.NormalizeRect();
    // An empty rectangle counts as inside wherever it lies.
    return rect.IsRectEmpty() || CRect(0, 0, GetWidth(), GetHeight()).Contains(rect);
}

CLayerBitmap* CLayerBitmap::Crop(uint32_t mask, const CRect& rect) const {
    if (!GetLayerByType(mask)) return nullptr;
    CRect inside;
    // The rectangle is cut to the picture: in one of 100 by 80, (90, 70, 120, 100) becomes (90,
    // 70, 100, 80). If the two do not meet, it goes on unchanged and the layer's own Crop decides.
    if (!inside.IntersectRect(rect.Normalized(), {0, 0, GetWidth(), GetHeight()})) inside = rect;
    std::unique_ptr<CLayerBitmap> part(Copy(mask));
    for (Bitmap* layer : *part)
        if (!layer->Crop(inside, 0)) return nullptr;
    return part.release();
}

// A single layer is changed in place, which saves a copy. Several are changed as copies, and their
// pixels are moved over only when all have succeeded. The layer objects stay the same, so pointers
// to them remain valid.
template <class Change> bool CLayerBitmap::Reorient(Change change) {
    if (size() == 1) {
        if (!change(*front())) return false;
    } else {
        CLayerBitmap changed(*this); // a stop halfway must not leave layers of two sizes
        // A layer that could not be copied would shift the pairing by index below.
        if (changed.size() != size()) return false;
        for (Bitmap* layer : changed)
            if (!change(*layer)) return false;
        for (size_t i = 0; i < size(); i++) {
            (*this)[i]->GetPixelsFrom(changed[i]);
            (*this)[i]->Inherit(changed[i]);
        }
    }
    // The attribute described how the pixels lay before the change and would no longer fit them.
    RemoveAttribute(ATTRIBUTE_ORIENTATION);
    return true;
}

bool CLayerBitmap::Reverse(bool leftToRight, bool upsideDown) {
    return Reorient([=](Bitmap& layer) { return layer.Reverse(leftToRight, upsideDown); });
}

bool CLayerBitmap::Rotate(double degrees, uint32_t cornerColor, bool keepSize, bool crop) {
    return Reorient([=](Bitmap& layer) { return layer.Rotate(degrees, cornerColor, keepSize, crop); });
}

void CLayerBitmap::TakeFileOf(const CLayerBitmap& other) {
    SetFilename(other.GetFilename());
    SetFileFrameInfo(other.GetFileCurrentFrame(), other.GetFileFrameNbr());
    m_file = other.m_file;
}

void CLayerBitmap::NoteFile(const CFileStamp& file) {
    // For the same path the shared stamp is overwritten, so copies of this document see the new
    // state. For another path a new stamp is made, and the copies keep the old one.
    if (m_file && fileIsSameFile(file.GetPath(), m_file->GetPath()))
        *m_file = file;
    else
        m_file = std::make_shared<CFileStamp>(file);
}

bool CLayerBitmap::HasFileChanged(const CString& path) const {
    return m_file && m_file->IsOutdated() && fileIsSameFile(path, m_file->GetPath());
}
