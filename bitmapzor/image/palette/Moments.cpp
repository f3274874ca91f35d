/*
 * Chooses a palette by cutting the colour cube into boxes whose pixels vary little, and gives each
 * pixel the entry of its cell without dithering. CMomentTable sums up the pixels once, so that Cut
 * can judge each position by a few additions. QuantizeByMoments keeps cutting the box of greatest
 * variance, then takes the means as palette and marks the cells of each box with its index. The
 * boxes never overlap and together fill the cube, so each pixel finds one entry.
 */
#include "bitmapzor/image/palette/Quantizers.h"

#include <array>
#include <optional>

namespace {

/// 32 cells an axis, behind an empty plane from which the running sums start.
constexpr int kSide = 33;
constexpr std::array<size_t, 3> kStride{kSide * kSide, kSide, 1};
constexpr size_t kCellCount = kSide * kSide * kSide;

size_t NumberOf(int r, int g, int b) { return size_t((r * kSide + g) * kSide + b); }
// Eight levels share a cell: 0 to 7 go to cell 1, and 255 to 31 + 1 = 32.
size_t CellOf(rgbPixel pixel) { return NumberOf(pixel.r / 8 + 1, pixel.g / 8 + 1, pixel.b / 8 + 1); }

/// Sums over some pixels.
struct Moments {
    int64_t count = 0, r = 0, g = 0, b = 0, squares = 0;

    void Add(const Moments& other, int sign = 1) {
        count += sign * other.count;
        r += sign * other.r;
        g += sign * other.g;
        b += sign * other.b;
        squares += sign * other.squares;
    }
    /// The part of `squares` that the mean colour accounts for.
    double Explained() const {
        // Needs at least one pixel; Cut passes over positions that leave a half empty.
        return (double(r) * double(r) + double(g) * double(g) + double(b) * double(b)) / double(count);
    }
    rgbPixel Mean() const {
        return count ? rgbPixel{uint8_t(r / count), uint8_t(g / count), uint8_t(b / count)} : rgbPixel{};
    }
};

/// The cells above `low` up to `high`.
struct Box {
    std::array<int, 3> low{}, high{kSide - 1, kSide - 1, kSide - 1};
    double variance = 0;
};

/// Gives the moments of any box from eight running sums.
class CMomentTable {
public:
    explicit CMomentTable(std::span<const rgbPixel> pixels) {
        for (const rgbPixel p : pixels) m_sums[CellOf(p)].Add({1, p.r, p.g, p.b, p.r * p.r + p.g * p.g + p.b * p.b});
        // Each pass sums along one axis, and after the third a cell holds the sum of all cells up
        // to it on every axis. Cells must ascend, as each adds its finished predecessor; plane 0
        // has none.
        for (const size_t stride : kStride)
            for (size_t cell = 0; cell < kCellCount; cell++)
                if (cell / stride % kSide != 0) m_sums[cell].Add(m_sums[cell - stride]);
    }

    Moments Sum(const Box& box) const {
        Moments sum;
        // Corners with an odd number of low sides are subtracted. On one axis, low 4 and high 9
        // give the sum up to 9 less that up to 4, which is cells 5 to 9.
        for (unsigned corner = 0; corner < 8; corner++) {
            size_t cell = 0;
            int sign = 1;
            for (size_t axis = 0; axis < 3; axis++) {
                const bool low = corner >> axis & 1;
                cell += kStride[axis] * size_t(low ? box.low[axis] : box.high[axis]);
                if (low) sign = -sign;
            }
            sum.Add(m_sums[cell], sign);
        }
        return sum;
    }

private:
    std::vector<Moments> m_sums = std::vector<Moments>(kCellCount);
};

/// Cuts a box where its halves vary least, and returns the upper one; nothing when all its pixels lie in one cell.
std::optional<Box> Cut(Box& box, const CMomentTable& table) {
    const Moments whole = table.Sum(box);
    double bestScore = 0;
    size_t bestAxis = 0;
    int bestPosition = 0;
    for (size_t axis = 0; axis < 3; axis++) {
        for (Box part = box; ++part.low[axis] < box.high[axis];) {
            const Moments upper = table.Sum(part);
            Moments lower = whole;
            lower.Add(upper, -1);
            if (lower.count == 0 || upper.count == 0) continue;
            // The squares of both halves add up to the same total at any position, so the highest
            // score leaves the least variance.
            if (const double score = lower.Explained() + upper.Explained(); score > bestScore) {
                bestScore = score;
                bestAxis = axis;
                bestPosition = part.low[axis];
            }
        }
    }
    // A box that can't be cut keeps this 0, and so isn't picked again while another still varies.
    box.variance = 0;
    if (bestScore == 0) return std::nullopt;

    Box upper = box;
    box.high[bestAxis] = upper.low[bestAxis] = bestPosition;
    for (Box* half : {&box, &upper}) {
        const Moments moments = table.Sum(*half);
        half->variance = double(moments.squares) - moments.Explained();
    }
    return upper;
}

}

std::vector<rgbPixel> QuantizeByMoments(std::span<const rgbPixel> pixels, int colors, std::span<indexedPixel> indices) {
    const CMomentTable table(pixels);
    // Any variance above 0 will do to get the first box past the check below.
    std::vector<Box> boxes{Box{.variance = 1}};
    while (boxes.size() < size_t(colors)) {
        Box& widest = *std::ranges::max_element(boxes, {}, &Box::variance);
        if (widest.variance <= 0) break;
        if (const auto upper = Cut(widest, table)) boxes.push_back(*upper);
    }

    std::vector<rgbPixel> palette;
    std::vector<indexedPixel> entryOfCell(kCellCount);
    for (const Box& box : boxes) {
        for (int r = box.low[0] + 1; r <= box.high[0]; r++)
            for (int g = box.low[1] + 1; g <= box.high[1]; g++)
                for (int b = box.low[2] + 1; b <= box.high[2]; b++)
                    entryOfCell[NumberOf(r, g, b)].index = uint8_t(palette.size());
        palette.push_back(table.Sum(box).Mean());
    }
    std::ranges::transform(pixels, indices.begin(), [&](rgbPixel pixel) { return entryOfCell[CellOf(pixel)]; });
    return palette;
}
