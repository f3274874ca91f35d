/*
 * Makes palette pictures from other bitmaps and looks after their palettes. Create chooses the
 * route: a palette picture that fits already is reused, then ExactReduce tries the picture's own
 * colours if the flags ask for it, and last a quantizer picks a palette and writes its indices
 * straight into the new bitmap. ExactReduce gets its colours from GetColorNbr.
 */
#include "bitmapzor/image/palette/IndexedBitmap.h"

#include "bitmapzor/image/palette/Quantizers.h"
#include "zortools/foundation/containers/HashTable.h"
#include "zortools/foundation/text/UserTexts.h"

#include <bit>
#include <unordered_map>

namespace {

constexpr rgbPixel kBlack{0, 0, 0}, kWhite{255, 255, 255};

indexedBitmap* NewOfSize(const Bitmap& model, unsigned flags) {
    const BitmapType type = flags & INDEXED_MONOCHROME ? BITMAP_MONOCHROME : BITMAP_INDEXED;
    return static_cast<indexedBitmap*>(Bitmap::CreateBitmap(type, model.GetWidth(), model.GetHeight()));
}

uint8_t Brightness(rgbPixel color) { return std::max({color.r, color.g, color.b}); }

/// Gives index 0, which turns black, to the darker of two colours. One colour alone goes to what is nearer.
void PutDarkFirst(indexedBitmap& bitmap, size_t colorsFound) {
    rgbPixel* palette = bitmap.GetLut();
    const auto luma = [](rgbPixel color) { return Luma(color.r, color.g, color.b); };
    // Flipping the lowest bit swaps indices 0 and 1. A single colour has put all pixels at 0: a
    // luma of 200 moves them to 1, white, and one of 100 leaves them black.
    if (colorsFound == 1 ? luma(palette[0]) >= 128 : luma(palette[0]) > luma(palette[1]))
        for (indexedPixel& pixel : bitmap.GetPixels()) pixel.index ^= 1;
}

}

indexedBitmap::indexedBitmap(BitmapType type, int width, int height) : Bitmap(type, sizeof(Pixel)) {
    // The base version is enough here, as the member initializers have cleared the palette.
    Bitmap::InitBitmap(width, height);
}

void indexedBitmap::InitBitmap(int width, int height) {
    Bitmap::InitBitmap(width, height);
    if (IsEmpty()) return;
    m_palette = {};
    m_colorCount = 0;
    m_mode = 0;
}

void indexedBitmap::Inherit(const Bitmap* model) {
    if (const auto* indexed = dynamic_cast<const indexedBitmap*>(model)) {
        m_palette = indexed->m_palette;
        m_colorCount = indexed->m_colorCount;
        m_mode = indexed->m_mode;
    }
    Bitmap::Inherit(model);
}

void indexedBitmap::GetTypeName(CString& name) const {
    Bitmap::GetTypeName(name);
    name = FormatString(name.GetString(), m_colorCount);
}

void indexedBitmap::SetLut(const rgbPixel* table, int count) {
    if (count > kMaxColors) return;
    // A negative count copies nothing. With a single colour the second entry counts as well, and
    // keeps the value it had.
    std::copy_n(table, std::max(count, 0), m_palette.begin());
    m_colorCount = uint16_t(std::max(count, 2));
}

uint16_t indexedBitmap::GetFormatedColorNbr(uint8_t& bits) const {
    // The width of half the count is the exponent: 200 colours give the width of 100, 7 bits, and
    // so 128; 256 give 8 bits and 256.
    bits = uint8_t(std::bit_width(unsigned(m_colorCount) / 2));
    return uint16_t(1 << bits);
}

uint8_t indexedBitmap::FindNearestColor(rgbPixel color) const {
    const auto distance = [=](rgbPixel entry) { return SquaredDistance(entry, color); };
    const auto used = std::span(m_palette).first(m_colorCount);
    // With an empty palette the search ends where it starts, and the answer is 0.
    return uint8_t(std::ranges::min_element(used, {}, distance) - used.begin());
}

int indexedBitmap::GetColorNbr(const Bitmap* source, bool stopAbove256, CHashTable<uint32_t>* colors) {
    if (!source) return 0;
    if (source->GetBaseClass() == BITMAP_INDEXED) return static_cast<const indexedBitmap*>(source)->m_colorCount;

    const auto rgb = source->As<rgbBitmap>();
    // One bit for each 24-bit colour, 2 MB in all, so that a repeated pixel never reaches the hash
    // table.
    std::vector<bool> seen(1 << 24);
    // Colours that the table held before count too, also towards the limit.
    int count = colors ? int(colors->GetCount()) : 0;
    for (int y = 0; y < rgb->GetHeight(); y++) {
        for (const rgbPixel pixel : std::span(rgb->GetLine(y), size_t(rgb->GetWidth()))) {
            const uint32_t color = PackColor(pixel);
            if (seen[color]) continue;
            seen[color] = true;
            count += !colors || colors->Insert(color);
        }
        // Looked at after each row, so the table may hold more than 256 colours by the time this
        // gives up.
        if (stopAbove256 && count > kMaxColors) return -1;
    }
    return count;
}

indexedBitmap* indexedBitmap::ExactReduce(const rgbBitmap* source, unsigned flags) {
    CHashTable<uint32_t> colors;
    const int count = GetColorNbr(source, true, &colors);
    if (!source || count < 0 || (flags & INDEXED_MONOCHROME && count > 2)) return nullptr;

    std::vector<rgbPixel> palette;
    for (const auto& [color] : colors) palette.push_back(UnpackColor(color));
    // A lone colour gets a grey partner opposite its red, 55 for a red of 200. The two can't be
    // equal, since 255 − r is never r.
    if (count == 1) {
        const uint8_t opposite = 255 - palette[0].r;
        palette.push_back({opposite, opposite, opposite});
    }
    // Create relies on this order when it overwrites entries 0 and 1 with black and white: a lone
    // grey of 200 sorts behind its partner of 55, gets index 1 and turns white.
    std::ranges::stable_sort(palette, {}, Brightness);
    std::unordered_map<uint32_t, uint8_t> indices;
    for (size_t i = 0; i < palette.size(); i++) indices.emplace(PackColor(palette[i]), uint8_t(i));

    CRef result(NewOfSize(*source, flags));
    result->SetLut(palette.data(), int(palette.size()));
    result->m_mode = INDEXED_EXACT_ONLY;
    std::ranges::transform(source->GetPixels(), result->GetPixels().begin(),
                           [&](rgbPixel pixel) { return indexedPixel{indices[PackColor(pixel)]}; });
    return result.Detach();
}

indexedBitmap* indexedBitmap::Create(Bitmap* source, bool keep, int colors, unsigned flags) {
    if (!source || colors > kMaxColors) return nullptr;
    const bool monochrome = flags & INDEXED_MONOCHROME, exact = flags & (INDEXED_EXACT_ONLY | INDEXED_TRY_EXACT);
    colors = monochrome ? 2 : std::max(colors, 2);

    if (!monochrome && source->GetBaseClass() == BITMAP_INDEXED) {
        auto* indexed = static_cast<indexedBitmap*>(source);
        if (exact || indexed->m_colorCount == colors)
            return keep ? indexed : static_cast<indexedBitmap*>(indexed->Copy());
    }

    const auto rgb = source->As<rgbBitmap>();
    CRef result(exact ? ExactReduce(rgb.Get(), flags) : nullptr);
    if (!result) {
        // A failed INDEXED_TRY_EXACT goes on to a quantizer only when INDEXED_QUANTIZE is set as
        // well.
        if (flags & INDEXED_EXACT_ONLY || !(flags & INDEXED_QUANTIZE)) return nullptr;
        result = CRef(NewOfSize(*rgb, flags));
        const auto palette = flags & INDEXED_DITHER
                                 ? QuantizeByMedianCut(rgb->GetPixels(), rgb->GetWidth(), colors, result->GetPixels())
                                 : QuantizeByMoments(rgb->GetPixels(), colors, result->GetPixels());
        std::ranges::copy(palette, result->m_palette.begin());
        // The quantizer may find fewer colours than were asked for; the entries left over stay
        // black and still count.
        result->m_colorCount = uint16_t(colors);
        result->m_mode = flags;
        // Has to come before the palette is overwritten below, as it compares the colours that the
        // quantizer chose.
        if (monochrome) PutDarkFirst(*result, palette.size());
    }
    if (monochrome) {
        result->m_palette[0] = kBlack;
        result->m_palette[1] = kWhite;
    }
    return result.Detach();
}
