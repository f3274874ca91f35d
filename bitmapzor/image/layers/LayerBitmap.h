#pragma once

#include "bitmapzor/image/layers/ImageAttributes.h"
#include "bitmapzor/image/pixels/Bitmap.h"
#include "zortools/foundation/filetypes/FileNameSpec.h"

class CFileStamp;
class CTagInfo;
class CTags;

/// Joined to a mask of types, these state which layers something needs.
constexpr uint32_t LAYERS_NEED_ALL = 0x10000000;
constexpr uint32_t LAYERS_NEED_ONE = 0x20000000;

/// A picture as a document: layers of one size (colours, alpha, depth, ...) and a record of attributes. It holds one
/// reference to each layer. A `mask` joins BitmapType values. Indices past the end give null, 0 or nothing.
class CLayerBitmap : public CArray<Bitmap*> {
public:
    CLayerBitmap() = default;
    /// Empty without a source.
    CLayerBitmap(const CLayerBitmap* source, bool attributesOnly);
    /// Copies have pixels of their own.
    CLayerBitmap(const CLayerBitmap& other) : CLayerBitmap(&other, false) {}
    CLayerBitmap& operator=(const CLayerBitmap& other);
    virtual ~CLayerBitmap() { RemoveAll(); }

    /// Holds the very layers of the other without references of its own: call DetachAll on one of the two.
    void SmartCopy(const CLayerBitmap& other);
    /// A new document with the attributes and copies of the matching layers.
    CLayerBitmap* Copy(uint32_t mask) const;
    /// Adds copies of the matching layers, if their size fits; returns how many matched.
    int CopyLayers(const CLayerBitmap& source, uint32_t mask, bool append);

    int GetWidth() const { return empty() ? 0 : front()->GetWidth(); }
    int GetHeight() const { return empty() ? 0 : front()->GetHeight(); }
    size_t GetMemorySize() const;

    /// These take over the caller's reference, unless they return -1: for null, and for another size than the first
    /// layer's. Else AddLayer returns the index, InsertLayer the number of layers.
    int AddLayer(Bitmap* layer);
    int InsertLayer(Bitmap* layer, unsigned index);
    /// Adds a layer of zeros. With `unique`, one of that type that is there stays instead, or with `replace` yields its
    /// place. False when the type cannot be made.
    bool CreateLayer(BitmapType type, bool unique, bool replace);
    /// Takes over the reference unless the index is past the end. Returns the former layer, unless it was to `release`
    /// it.
    Bitmap* ReplaceLayer(unsigned index, Bitmap* layer, bool release);

    Bitmap* GetLayer(unsigned index) const { return index < size() ? (*this)[index] : nullptr; }
    BitmapType GetLayerType(unsigned index) const { return index < size() ? (*this)[index]->GetType() : BITMAP_NONE; }
    Bitmap* GetLayerByType(uint32_t mask) const { return GetLayer(FindLayer(mask)); }
    int GetLayers(uint32_t mask, CArray<int>& indices) const;
    int GetLayersNumber(uint32_t mask) const;
    /// The layer to show. Where there are only channels: the first with `fallback`, else null.
    Bitmap* GetStandardLayer(bool fallback) const;
    /// The layer that tells the picture's transparency: a mask, or else one of colours and alpha; null without either.
    Bitmap* GetTransparency() const;
    /// What makes a layer of this size transparent: its own alpha, or the picture's where it has only colours; null for
    /// neither.
    const Bitmap* GetTransparencyOf(const Bitmap& layer) const;
    /// The layer as the picture shows it, with that transparency.
    CRef<const Bitmap> GetSeen(const Bitmap& layer) const;
    /// Removes all others, unless there is none.
    Bitmap* KeepStandardLayer(bool fallback);
    Bitmap* DetachStandardLayer(bool fallback);
    /// Sees to a layer with colours and alpha, joined from the standard layer and a mask if need be; false when there
    /// is nothing to join. `invert` turns the alpha round, also of a layer that was there.
    bool MakeRGBALayer(bool invert);

    void RemoveLayer(unsigned index) { DeleteMe(DetachLayer(index)); }
    int RemoveLayersByType(uint32_t mask);
    void RemoveAll();
    /// These hand the references to the caller.
    void DetachAll() { clear(); }
    bool DetachBitmap(const Bitmap* layer);
    Bitmap* DetachLayer(unsigned index);
    Bitmap* DetachLayerByType(uint32_t mask) { return DetachLayer(FindLayer(mask)); }

    /// `need`: a mask with LAYERS_NEED_ALL or LAYERS_NEED_ONE; without either, nothing is needed.
    bool HasNeededLayers(uint32_t need) const { return MissingLayerNbr(need) == 0; }
    int MissingLayerNbr(uint32_t need) const;
    static int NeededLayerNbr(uint32_t need);

    /// Normalises the rectangle.
    bool IsInBitmap(CRect& rect) const;
    /// A new document of what the matching layers have in the rectangle; null when that is nothing.
    CLayerBitmap* Crop(uint32_t mask, const CRect& rect) const;
    /// As Bitmap's, for all layers or, on failure, for none. The orientation attribute goes.
    bool Reverse(bool leftToRight, bool upsideDown);
    bool Rotate(double degrees, uint32_t cornerColor, bool keepSize, bool crop);

    // Attributes

    CCustomData& GetCustomData() { return m_attributes; }
    const CCustomData& GetCustomData() const { return m_attributes; }

    void SetFilename(const CFileNameSpec& file);
    CFileNameSpec GetFilename() const;
    unsigned GetFileKindOf() const;
    /// Which frame of how many in its file this picture is; 0 of 1 at first.
    void SetFileFrameInfo(unsigned current, unsigned count);
    unsigned GetFileCurrentFrame() const;
    unsigned GetFileFrameNbr() const;
    /// Stands for the same frame of the same file as the other from now on.
    void TakeFileOf(const CLayerBitmap& other);
    /// The state of the file that it was read from or saved as; its copies learn of a newer state of that file.
    void NoteFile(const CFileStamp& file);
    /// Whether another program has changed the file of that name since.
    bool HasFileChanged(const CString& path) const;

    /// False when the attribute is unknown or absent, or cannot take the wanted form. `parameters` are a tag's.
    static bool GetImageAttribute(const CCustomData& record, uint32_t code, CTagValue& value, _TAGDATA_INFO wanted,
                                  const CString& parameters = {});
    /// Converts the value to the attribute's type; false, with the record as it was, when that fails.
    static bool SetImageAttribute(CCustomData& record, uint32_t code, CTagValue value);
    static bool HasImageAttribute(const CCustomData& record, uint32_t code) { return record.HasData(code); }
    static void RemoveAttribute(CCustomData& record, uint32_t code) { record.RemoveCustom(code); }
    /// When the photograph was taken, or else digitised.
    static bool GetImageDate(const CCustomData& record, CTime& date);
    /// Walks the attributes that the user sees, from position 0; returns the next position, or -1 at the end.
    static int GetNextImageAttribute(const CCustomData& record, int position, uint32_t& code, CString& label,
                                     CString& text);
    /// Fixes the order of that walk, by group and by label in the present language; else its first use does.
    static void InitAttributeTable();
    /// Registers a tag such as "<bmapArtist>" for each attribute that the user sees.
    static void InitTags(CTags& tags);
    /// The value of such a tag; false for a tag of another class.
    static bool GetDataFromTag(const CCustomData& record, const CTagInfo& tag, CTagValue& value, _TAGDATA_INFO wanted);

    bool GetImageAttribute(uint32_t code, CTagValue& value, _TAGDATA_INFO wanted) const {
        return GetImageAttribute(m_attributes, code, value, wanted);
    }
    bool SetImageAttribute(uint32_t code, const CTagValue& value) {
        return SetImageAttribute(m_attributes, code, value);
    }
    bool HasImageAttribute(uint32_t code) const { return HasImageAttribute(m_attributes, code); }
    void RemoveAttribute(uint32_t code) { RemoveAttribute(m_attributes, code); }
    bool GetImageDate(CTime& date) const { return GetImageDate(m_attributes, date); }
    void RemoveProfilesData();

private:
    /// The number of layers when none matches.
    unsigned FindLayer(uint32_t mask) const;
    Bitmap* CreateRGBABitmap(bool invert) const;
    template <class Change> bool Reorient(Change change);

    CCustomData m_attributes;
    std::shared_ptr<CFileStamp> m_file; // shared with copies; null when there is none
};
