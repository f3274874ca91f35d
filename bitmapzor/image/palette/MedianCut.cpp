/*
 * Chooses a palette by splitting boxes of colour cells, then gives each pixel an entry while
 * spreading the error to its neighbours. ChoosePalette counts the pixels of each cell, splits
 * boxes until there are enough, and returns their means. Dither walks the picture with that
 * palette and asks CNearestEntries for the entry of each colour, which is worked out for a cell's
 * centre and not for the exact colour. Lengths and distances are weighted by 2 for red, 3 for
 * green and 1 for blue.
 */
#include "bitmapzor/image/palette/Quantizers.h"

#include <array>
#include <climits>
#include <cstdlib>

namespace {

using Triple = std::array<int, 3>; // red, green, blue

/// Cells keep all 8 bits of red, and 6 of green and blue.
constexpr Triple kCellWidth{1, 4, 4};
constexpr Triple kLastCell{255, 63, 63};
constexpr size_t kCellCount = 256 * 64 * 64;
/// How much a difference counts to the eye.
constexpr Triple kWeight{2, 3, 1};

Triple ToTriple(rgbPixel pixel) { return {pixel.r, pixel.g, pixel.b}; }
Triple CellOf(const Triple& color) { return {color[0], color[1] >> 2, color[2] >> 2}; }
// Eight bits of red above six of green and six of blue: cell {1, 2, 3} has the number 4096 + 128 +
// 3 = 4227. The largest is kCellCount − 1.
size_t NumberOf(const Triple& cell) { return size_t(cell[0] << 12 | cell[1] << 6 | cell[2]); }
// A cell of green or blue spans four levels: cell 10 holds 40 to 43 and counts as 42.
Triple CenterOf(const Triple& cell) { return {cell[0], cell[1] * 4 + 2, cell[2] * 4 + 2}; }
int WeightedSquare(size_t axis, int difference) { return difference * difference * kWeight[axis] * kWeight[axis]; }

/// The cells from `low` to `high`, both included.
struct Box {
    Triple low, high;
    int volume = 0; // the square of its weighted diagonal
    int usedCells = 0;
    rgbPixel mean{};

    // Measured between the outer cells, so 0 for a box one cell wide. Green cells 10 to 20 make 10
    // × 4 × 3 = 120.
    int Length(size_t axis) const { return (high[axis] - low[axis]) * kCellWidth[axis] * kWeight[axis]; }

    template <class Visit> void ForEachCell(Visit visit) const {
        for (int r = low[0]; r <= high[0]; r++)
            for (int g = low[1]; g <= high[1]; g++)
                for (int b = low[2]; b <= high[2]; b++) visit(Triple{r, g, b});
    }
};

/// The smallest box around the used cells of another.
Box Shrink(const Box& box, const std::vector<uint32_t>& histogram) {
    // Starts inside out, with the corners exchanged, so that the first used cell sets both bounds.
    Box result{box.high, box.low};
    std::array<int64_t, 3> sums{};
    int64_t total = 0;
    box.ForEachCell([&](const Triple& cell) {
        const int64_t count = histogram[NumberOf(cell)];
        if (count == 0) return;
        result.usedCells++;
        total += count;
        for (size_t axis = 0; axis < 3; axis++) {
            result.low[axis] = std::min(result.low[axis], cell[axis]);
            result.high[axis] = std::max(result.high[axis], cell[axis]);
            sums[axis] += count * CenterOf(cell)[axis];
        }
    });
    // Without any pixel the bounds would stay inside out and the mean would divide by zero.
    if (total == 0) return {};

    for (size_t axis = 0; axis < 3; axis++) result.volume += result.Length(axis) * result.Length(axis);
    // Half the total is added to round to the nearest: a sum of 7 over 2 pixels gives (7 + 1) / 2
    // = 4.
    const auto mean = [&](size_t axis) { return uint8_t((sums[axis] + total / 2) / total); };
    result.mean = {mean(0), mean(1), mean(2)};
    return result;
}

size_t AxisToSplit(const Box& box) {
    // Blue must be longer than both others to be split; between red and green, a tie goes to
    // green.
    if (box.Length(2) > box.Length(0) && box.Length(2) > box.Length(1)) return 2;
    return box.Length(1) >= box.Length(0) ? 1 : 0;
}

std::vector<rgbPixel> ChoosePalette(std::span<const rgbPixel> pixels, size_t colors) {
    std::vector<uint32_t> histogram(kCellCount);
    for (const rgbPixel pixel : pixels) histogram[NumberOf(CellOf(ToTriple(pixel)))]++;

    std::vector<Box> boxes{Shrink({{0, 0, 0}, kLastCell}, histogram)};
    while (boxes.size() < colors) {
        // The first half of the palette goes where the colours are many, the rest where they are far apart.
        const bool byVolume = colors < 2 * boxes.size();
        // For 256 colours, up to 128 boxes are ranked by used cells, and from 129 on by volume. A
        // box of a single cell ranks 0 either way, so a best volume of 0 below means that none can
        // be split.
        const auto chosen = std::ranges::max_element(
            boxes, {}, [=](const Box& box) { return byVolume || box.volume == 0 ? box.volume : box.usedCells; });
        if (chosen->volume == 0) break;

        const size_t axis = AxisToSplit(*chosen);
        Box lower = *chosen, upper = *chosen;
        // Cells 3 to 8 become 3 to 5 and 6 to 8. Shrink has left used cells at both ends of the
        // axis, so neither half is empty.
        lower.high[axis] = (chosen->low[axis] + chosen->high[axis]) / 2;
        upper.low[axis] = lower.high[axis] + 1;
        *chosen = Shrink(lower, histogram);
        // Comes after the chosen box is replaced, because push_back may move the boxes and leave
        // `chosen` pointing nowhere.
        boxes.push_back(Shrink(upper, histogram));
    }

    std::vector<rgbPixel> palette;
    for (const Box& box : boxes) palette.push_back(box.mean);
    return palette;
}

/// The nearest palette entry of each cell, found for a block of cells at once when the first of them is asked for.
class CNearestEntries {
public:
    explicit CNearestEntries(std::span<const rgbPixel> palette) : m_palette(palette) {}

    uint8_t Find(const Triple& color) {
        const Triple cell = CellOf(color);
        // Stays valid through FillBlock, which writes to the table but never resizes it, so the
        // return below reads the new value.
        const uint16_t& entry = m_entries[NumberOf(cell)];
        if (entry == kUnknown) FillBlock(cell);
        return uint8_t(entry);
    }

private:
    // Entries end at 255, so this can't be one of them; that is why the table holds 16 bits a
    // cell.
    static constexpr uint16_t kUnknown = 0xFFFF;
    static constexpr Triple kBlockSide{32, 8, 8};

    /// Entries that may be the nearest somewhere in the block: no farther from it than another is from all of it.
    std::vector<uint16_t> FindCandidates(const Box& block) const {
        const Triple low = CenterOf(block.low), high = CenterOf(block.high);
        std::vector<int> gaps;
        int bound = INT_MAX;
        for (const rgbPixel entry : m_palette) {
            int nearest = 0, farthest = 0;
            for (size_t axis = 0; axis < 3; axis++) {
                const int value = ToTriple(entry)[axis];
                // An entry level with the block has no gap on that axis: for reds of 32 to 63, a
                // value of 40 is 0 away at the nearest and 23 at the farthest, before weighting.
                nearest += WeightedSquare(axis, value - std::clamp(value, low[axis], high[axis]));
                farthest += WeightedSquare(axis, std::max(value - low[axis], high[axis] - value));
            }
            gaps.push_back(nearest);
            bound = std::min(bound, farthest);
        }
        // Entries right at the bound stay in, as they may tie for the nearest, and then the lower
        // index has to win.
        std::vector<uint16_t> candidates;
        for (uint16_t i = 0; i < gaps.size(); i++)
            if (gaps[i] <= bound) candidates.push_back(i);
        return candidates;
    }

    void FillBlock(const Triple& within) {
        Box block;
        for (size_t axis = 0; axis < 3; axis++) {
            // Rounds down to the start of the block: red cell 70 gives 70 − 70 % 32 = 64, and the
            // block runs from 64 to 95.
            block.low[axis] = within[axis] - within[axis] % kBlockSide[axis];
            block.high[axis] = block.low[axis] + kBlockSide[axis] - 1;
        }
        const Triple first = CenterOf(block.low);

        // A distance with the entry's index in its low byte: the least is the first of the nearest.
        int best[kBlockSide[0]][kBlockSide[1]][kBlockSide[2]];
        for (auto& plane : best)
            for (auto& row : plane) std::ranges::fill(row, INT_MAX);
        for (const uint16_t candidate : FindCandidates(block)) {
            // Each axis is squared once, so that the inner loop only adds. The greatest distance,
            // 14 × 255², is about 233 million after the shift and fits an int.
            int squares[3][kBlockSide[0]];
            for (size_t axis = 0; axis < 3; axis++)
                for (int i = 0; i < kBlockSide[axis]; i++)
                    squares[axis][i] =
                        WeightedSquare(axis, first[axis] + i * kCellWidth[axis] - ToTriple(m_palette[candidate])[axis])
                        << 8;
            for (int r = 0; r < kBlockSide[0]; r++)
                for (int g = 0; g < kBlockSide[1]; g++)
                    for (int b = 0; b < kBlockSide[2]; b++)
                        best[r][g][b] =
                            std::min(best[r][g][b], squares[0][r] + squares[1][g] + squares[2][b] + candidate);
        }
        // The cast drops the distance and keeps the index in the low byte.
        block.ForEachCell([&](const Triple& cell) {
            m_entries[NumberOf(cell)] =
                uint8_t(best[cell[0] - block.low[0]][cell[1] - block.low[1]][cell[2] - block.low[2]]);
        });
    }

    std::span<const rgbPixel> m_palette;
    std::vector<uint16_t> m_entries = std::vector<uint16_t>(kCellCount, kUnknown);
};

/// Small errors pass whole, larger ones by half, up to 32: a colour that the palette lacks leaves no long smear.
int LimitError(int error) {
    const int size = std::abs(error);
    // Errors of 10, 30 and 100 come out as 10, 23 and 32.
    const int limited = size < 16 ? size : std::min(16 + (size - 16) / 2, 32);
    return error < 0 ? -limited : limited;
}

bool IsNear(const Triple& color, rgbPixel entry) {
    constexpr int kNear = 4;
    return std::abs(color[0] - entry.r) <= kNear && std::abs(color[1] - entry.g) <= kNear &&
           std::abs(color[2] - entry.b) <= kNear;
}

void Dither(std::span<const rgbPixel> pixels, int width, std::span<const rgbPixel> palette,
            std::span<indexedPixel> indices) {
    CNearestEntries nearest(palette);
    std::vector<Triple> errors(size_t(width) + 2), errorsBelow(errors.size()); // a spare column on either side
    int step = 1;
    // The pixels must make up whole rows. As the step changes sign with each row, the neighbours
    // ahead and behind turn round with the walk.
    for (size_t row = 0; row < pixels.size(); row += size_t(width), step = -step) {
        for (int x = step > 0 ? 0 : width - 1; x >= 0 && x < width; x += step) {
            Triple* here = &errors[size_t(x) + 1];
            Triple* below = &errorsBelow[size_t(x) + 1];
            const Triple color = ToTriple(pixels[row + size_t(x)]);
            Triple diffused;
            for (size_t axis = 0; axis < 3; axis++)
                diffused[axis] = std::clamp(color[axis] + LimitError((*here)[axis]), 0, 255);

            const uint8_t plain = nearest.Find(color), dithered = nearest.Find(diffused);
            // A colour that the palette nearly has takes its own entry, whatever error has
            // arrived, so even areas get no stray dots. The error passed on is still that of the
            // dithered entry.
            indices[row + size_t(x)].index = IsNear(color, palette[plain]) ? plain : dithered;

            for (size_t axis = 0; axis < 3; axis++) {
                const int error = diffused[axis] - ToTriple(palette[dithered])[axis];
                // These divisions truncate, and the fourth share takes what is left, so that
                // nothing gets lost: 10 is split into 4, 1, 3 and 2.
                const int ahead = 7 * error / 16, behind = 3 * error / 16, down = 5 * error / 16;
                here[step][axis] += ahead;
                below[-step][axis] += behind;
                below[0][axis] += down;
                below[step][axis] += error - ahead - behind - down;
            }
        }
        errors.swap(errorsBelow);
        // The buffer just used now collects for the row after next; its old errors would otherwise
        // be added a second time.
        std::ranges::fill(errorsBelow, Triple{});
    }
}

}

std::vector<rgbPixel> QuantizeByMedianCut(std::span<const rgbPixel> pixels, int width, int colors,
                                          std::span<indexedPixel> indices) {
    auto palette = ChoosePalette(pixels, size_t(colors));
    Dither(pixels, width, palette, indices);
    return palette;
}
