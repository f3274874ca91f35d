/*
 * Keeps the rendered pictures of commands in memory, and between runs in a preferences file. The
 * `CCommandMgr` functions at the end all work on the one `cache` object: a request loads the file
 * once, renders what is missing and returns a pointer into the map. Closing writes the map back if
 * it is marked as modified and empties the object, so a later request would load the file again.
 */
#include "bitmapzor/commands/core/CommandMgr.h"
#include "bitmapzor/commands/core/CommandPictures.h"
#include "bitmapzor/dialogs/display/QtImage.h"
#include "bitmapzor/image/pixels/TypedBitmaps.h"
#include "platform/core/Lookup.h"
#include "zortools/foundation/application/Version.h"

#include <QImage>
#include <unistd.h>

namespace {

// The file is a preferences file with one record: the build's date and time, then entries under 0, 1, 2, ...
constexpr uint32_t kRecordKey1 = "BMAP"_4cc, kRecordKey2 = "CAC1"_4cc, kBuildDate = "STP1"_4cc, kBuildTime = "STP2"_4cc;
constexpr uint32_t kCommand = "CMDI"_4cc, kWidth = "WIDH"_4cc, kHeight = "HEIG"_4cc, kBackground = "BKCL"_4cc,
                   kType = "TYPE"_4cc, kPixels = "PXLS"_4cc;

// The key of the map. All fields take part in the comparison, so one command at 20 and at 30
// pixels, or on two backgrounds, has separate entries.
struct CCommandBitmapCache {
    uint32_t command = 0;
    int32_t width = 0, height = 0;
    COLORREF background = 0;
    uint32_t type = 0;

    auto operator<=>(const CCommandBitmapCache&) const = default;
    CCommandBitmapCache GetVariant(unsigned variant) const {
        return {command, width, height, background, (type & ~COMMAND_BITMAP_VARIANTS) | variant};
    }
};

// One picture in two forms: `GetBitmapObject` hands out the bitmap, which is also what gets saved,
// and `GetBitmap` the image.
struct CachedPicture {
    CRef<rgbaBitmap> bitmap;
    QImage image;
};

/// Of this library.
std::pair<CString, CString> GetBuildStamp() {
    std::pair<CString, CString> stamp;
    GetBuildTime(stamp.first, stamp.second, GetLibraryPath(reinterpret_cast<void*>(&GetBuildStamp)));
    return stamp;
}

CString GetCachePath() { return GetCommonPreferencesPath(true) + GetInternalProductName() + L".cache.prefs"; }

class CPictureCache {
public:
    /// Makes what is missing.
    const CachedPicture* Get(const CZorCommand& command, const CCommandBitmapCache& key) {
        Load();
        // A command that yields no image leaves nothing in the map, so the result is null and the
        // next request tries again.
        if (!m_pictures.contains(key)) Make(command, key);
        return FindValue(m_pictures, key);
    }

    void Remove(const CCommandBitmapCache& key) {
        // Without this, a later load would put the entry from the file back.
        Load();
        m_pictures.erase(key);
    }

    void Reset(uint64_t stamp) {
        // The same stamp again does nothing, nor does 0 on a fresh cache, whose stamp is 0.
        if (std::exchange(m_resetStamp, stamp) == stamp) return;
        m_pictures.clear();
        ::unlink(ToUtf8(GetCachePath()).c_str());
        // Counts as loaded because the file is gone, and as modified so that `Close` writes a new
        // one.
        m_loaded = m_modified = true;
    }

    void Close() {
        if (m_modified) Save();
        *this = {};
    }

private:
    void Store(const CCommandBitmapCache& key, const QImage& image) {
        m_pictures[key] = {CRef(static_cast<rgbaBitmap*>(FromQImage(image, BITMAP_RGBA))), image};
        m_modified = true;
    }

    void Make(const CZorCommand& command, const CCommandBitmapCache& key) {
        const QImage image = key.width > 0 && key.height > 0 ? command.GetBitmap({key.width, key.height}) : QImage();
        if (image.isNull()) return;
        // The normal picture is stored whichever variant was asked for, and the pale one is
        // derived from it without rendering the command again.
        Store(key.GetVariant(COMMAND_BITMAP_NORMAL), image);
        if (key.type & COMMAND_BITMAP_WITH_PALE) Store(key.GetVariant(COMMAND_BITMAP_PALE), MakePale(image));
    }

    void Load() {
        CCustomData record;
        // The flag is set before reading, so a missing file is tried only once.
        if (std::exchange(m_loaded, true) || !record.LoadFromPrefs(GetCachePath(), kRecordKey1, kRecordKey2)) return;
        std::pair<CString, CString> build;
        record.GetString(kBuildDate, build.first);
        record.GetString(kBuildTime, build.second);
        // Pictures from another build are ignored, and the mark makes `Close` replace their file.
        m_modified = build != GetBuildStamp();
        if (m_modified) return;
        // Reading ends at the first missing number, so `Save` must number the entries without
        // gaps.
        for (uint32_t number = 0; record.HasData(number); ++number)
            if (CCustomData entry; record.GetCustomData(number, entry)) LoadEntry(entry);
    }

    void LoadEntry(const CCustomData& entry) {
        CCommandBitmapCache key;
        if (!entry.GetUInt(kCommand, key.command) || !entry.GetLong(kWidth, key.width) ||
            !entry.GetLong(kHeight, key.height) || !entry.GetULong(kBackground, key.background) ||
            !entry.GetUInt(kType, key.type))
            return;
        const uint32_t size = entry.GetDataSize(kPixels);
        // The size must fit before anything is read into the bitmap. The product is taken in 64
        // bits, since 65536 by 65536 would wrap to 0 in 32.
        if (key.width <= 0 || key.height <= 0 || uint64_t(key.width) * uint64_t(key.height) * sizeof(rgbaPixel) != size)
            return;
        const CRef bitmap(new rgbaBitmap(key.width, key.height));
        if (entry.GetBinary(kPixels, bitmap->GetLine(0), size)) m_pictures[key] = {bitmap, ToQImage(*bitmap)};
    }

    void Save() const {
        CCustomData record;
        const auto [date, time] = GetBuildStamp();
        record.SetString(kBuildDate, date);
        record.SetString(kBuildTime, time);
        uint32_t number = 0;
        for (const auto& [key, picture] : m_pictures) {
            CCustomData entry;
            entry.SetUInt(kCommand, key.command);
            entry.SetLong(kWidth, key.width);
            entry.SetLong(kHeight, key.height);
            entry.SetULong(kBackground, key.background);
            entry.SetUInt(kType, key.type);
            entry.SetBinary(kPixels, picture.bitmap->GetLine(0), uint32_t(picture.bitmap->GetMemorySize()));
            record.SetCustomData(number++, entry);
        }
        record.SaveToPrefs(GetCachePath(), kRecordKey1, kRecordKey2);
    }

    std::map<CCommandBitmapCache, CachedPicture> m_pictures;
    bool m_loaded = false, m_modified = false;
    uint64_t m_resetStamp = 0;
};

CPictureCache cache;

const CachedPicture* GetPicture(const CZorCommand* command, const CSize& size, COLORREF background, unsigned type) {
    return command ? cache.Get(*command, {command->GetID(), size.cx, size.cy, background, type}) : nullptr;
}

}

// The image stays the cache's own: the pointer holds until the entry is removed or the cache is
// reset or closed. Null without a command or a picture.
const QImage* CCommandMgr::GetBitmap(const CZorCommand* command, const CSize& size, COLORREF background,
                                     unsigned type) {
    const CachedPicture* picture = GetPicture(command, size, background, type);
    return picture ? &picture->image : nullptr;
}

const rgbaBitmap* CCommandMgr::GetBitmapObject(const CZorCommand* command, const CSize& size, COLORREF background,
                                               unsigned type) {
    const CachedPicture* picture = GetPicture(command, size, background, type | COMMAND_BITMAP_OBJECT);
    return picture ? &*picture->bitmap : nullptr;
}

void CCommandMgr::RemoveBitmapFromCache(const CZorCommand* command, const CSize& size, COLORREF background,
                                        unsigned type) {
    if (!command || !(type & (COMMAND_BITMAP_ONLY_NORMAL | COMMAND_BITMAP_WITH_PALE))) return;
    const CCommandBitmapCache key{command->GetID(), size.cx, size.cy, background, type};
    cache.Remove(key.GetVariant(COMMAND_BITMAP_NORMAL));
    // With `COMMAND_BITMAP_ONLY_NORMAL` the pale variant stays in the cache.
    if (!(type & COMMAND_BITMAP_ONLY_NORMAL)) cache.Remove(key.GetVariant(COMMAND_BITMAP_PALE));
}

void CCommandMgr::ResetBitmapCache(uint64_t stamp) { cache.Reset(stamp); }
void CCommandMgr::CloseBitmapCache() { cache.Close(); }
