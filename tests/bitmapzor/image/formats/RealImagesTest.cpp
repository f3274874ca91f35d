/*
 * Reads picture files made by other programs and checks their size, number of frames and mean
 * colour against a table. The folder comes from an environment variable, and without it the test
 * is skipped. Damaged samples stand in the same table without a size; for them it is enough that
 * the reader returns, and that its result agrees with whether there is an image.
 */
#include "tests/bitmapzor/image/io/ImageFileTest.h"

namespace {

// The means are red, green and blue from 0 to 255, taken over the first layer of the first frame.
// A new sample without a size is treated as damaged, so its mean and frames would not be compared.
const struct {
    const char* name;
    CSize size = {};                 // none: the file is damaged, and is refused or read in part
    std::array<double, 3> mean = {}; // as other readers find it
    unsigned frames = 1;
} kSamples[] = {
    {"pic/astone64.pic", {64, 64}, {155, 159, 68}},
    {"pic/4x4-alpha.pic", {4, 4}, {191, 159, 159}},
    {"pic/4x4-simple-color.pic", {4, 4}, {191, 159, 159}},
    {"pic/long-runs.pic", {200, 4}, {102, 96, 148}},
    {"pic/bomb-40000.pic"},
    {"rla/ginsu_rgba_nc8.rla", {512, 512}, {26, 24, 19}},
    {"rla/ginsu_rgb_nc16.rla", {512, 512}, {26, 24, 19}},
    {"rla/ginsu_rgba_nc10.rla", {512, 512}, {26, 24, 19}},
    {"rla/crash-badrle.rla"},
    {"iff/gradient.iff", {320, 200}, {219, 194, 101}},
    {"iff/ham6.iff", {256, 256}, {152, 95, 95}},
    {"iff/ham8.iff", {131, 131}, {140, 135, 129}},
    {"iff/small-24bit.iff", {10, 10}, {7, 3, 4}},
    {"iff/test-stencil.iff", {320, 200}, {10, 16, 7}},
    {"iff/ps_testcard_gray_amiga.iff", {131, 131}, {142, 142, 142}},
    {"iff/truncated-bmhd-chunk.iff"},
    {"bmp/pal4rle.bmp", {127, 64}, {78, 108, 79}},
    {"bmp/pal8topdown.bmp", {127, 64}, {119, 117, 120}},
    {"bmp/pal8os2.bmp", {127, 64}, {119, 117, 120}},
    {"bmp/rgb16-565.bmp", {127, 64}, {122, 118, 123}},
    {"bmp/rgb32.bmp", {127, 64}, {122, 118, 123}},
    {"bmp/badrle.bmp"},
    {"bmp/reallybig.bmp"},
    {"ico/bmp-24bpp-mask.ico", {32, 32}, {172, 172, 172}},
    {"ico/png-32bpp-alpha.ico", {32, 32}, {172, 172, 172}},
    {"ico/python.ico", {16, 16}, {96, 102, 70}, 3},
    {"ico/deerstalker.cur", {32, 32}, {40, 41, 42}},
    {"ico/hand.cur", {32, 32}, {31, 31, 31}},
    {"ico/rgbrgb.ani", {256, 256}, {255, 0, 0}},
    {"hdr/image1.hdr", {128, 85}, {105, 104, 94}},
    {"hdr/old-rle.hdr", {551, 276}, {48, 64, 80}}, // no other reader tried decodes it
    {"hdr/rgbr4x4.hdr", {4, 4}, {64, 70, 68}},
    {"hdr/bomb-40000.hdr"},
    {"avi/flame.avi", {256, 240}, {14, 14, 14}, 110},
    {"avi/raw24.avi", {65, 49}, {122, 124, 126}, 6},
    {"avi/raw8.avi", {64, 48}, {121, 124, 126}, 6},
    {"avi/video1.avi", {64, 48}, {122, 125, 128}, 30},
    {"gif/dispose_bgnd_transparency.gif", {38, 32}, {105, 82, 36}, 10},
    {"gif/transparent.gif", {200, 150}, {211, 203, 204}},
    {"gif/gif_triangle_interlaced.gif", {200, 200}, {171, 218, 238}},
    {"jpeg/landscape_1.jpg", {600, 450}, {97, 94, 85}},
    {"jpeg/landscape_6.jpg", {450, 600}, {84, 82, 72}},
    {"jpeg/withPanasonicFaces.jpg", {1, 1}, {134, 127, 119}},
    {"jpeg/simple.jpg", {800, 600}, {22, 68, 35}},
    {"jpeg/withExifAndIptc.jpg", {600, 400}, {65, 100, 131}},
    {"jpeg/exif-200dpcm.jpg", {200, 200}, {92, 92, 92}},
    {"jpeg/pil_sample_cmyk.jpg", {100, 100}, {30, 5, 7}},
    {"jpeg/corrupt-exif-recursive-ifd.jpg", {1, 1}, {0, 0, 0}},
    {"jpeg/truncated_jpeg.jpg"},
    {"psd/hopper.psd", {128, 128}, {90, 80, 95}, 3},
    {"psd/8x4x8bit-Grayscale.psd", {8, 4}, {255, 255, 255}},
    {"tiff/multipage.tiff", {10, 10}, {0, 128, 0}, 3},
    {"tiff/multipage_multiple_frame_loop.tiff"},
};

}

/// Files written by other programs, from "images" in the folder that OMBREVAX_SAMPLES names.
TEST_F(ImageFileTest, RealImagesGiveTheirSizeAndColours) {
    const char* const samples = getenv("OMBREVAX_SAMPLES");
    if (!samples) GTEST_SKIP() << "OMBREVAX_SAMPLES is not set";
    for (const auto& sample : kSamples) {
        SCOPED_TRACE(sample.name);
        const Image image = ReadPath(FromUtf8(std::string(samples) + "/images/" + sample.name));
        // A sample that is missing from the folder fails here, even a damaged one, which would
        // otherwise pass as refused.
        EXPECT_NE(result, IO_CANNOT_OPEN);
        // Holds for damaged files, too: an image comes with success, and no image comes with some
        // other result.
        EXPECT_EQ(bool(image), result == IO_SUCCESS);
        // Damaged samples end here, before anything is asked of an image that may not exist.
        if (sample.size == CSize()) continue;
        EXPECT_TRUE(image) << resultText;
        // The expectation above does not stop the test, so this keeps the lines below from using a
        // null image and lets the next sample run.
        if (!image) continue;
        EXPECT_EQ(CSize(image->GetWidth(), image->GetHeight()), sample.size);
        EXPECT_EQ(image->GetFileFrameNbr(), sample.frames);

        // Palettes, greys and inks are converted, so that one sum fits all types of layer.
        const auto colors = image->GetLayer(0)->As<rgbBitmap>();
        std::array<double, 3> sum{};
        // Doubles hold these sums exactly: 800 x 600 pixels of 255 are about 122 million.
        for (const rgbPixel pixel : colors->GetPixels()) sum = {sum[0] + pixel.r, sum[1] + pixel.g, sum[2] + pixel.b};
        // The tolerance of 2.5 leaves room for decoders that round or convert colours in slightly
        // different ways.
        for (size_t i = 0; i < sum.size(); i++)
            EXPECT_NEAR(sum[i] / double(colors->GetPixels().size()), sample.mean[i], 2.5);
    }
}
