#include "bitmapzor/image/scanner/Twain.h"
#include "bitmapzor/image/dib/Dib.h"
#include "tests/TemporaryFolder.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

namespace {

/// Scans with the simulated device of SANE, whose settings are given as lines of its configuration.
class CScanner : public CTwain {
public:
    explicit CScanner(const std::string& settings) {
        static const TemporaryFolder configuration; // SANE keeps its name
        configuration.Write("dll.conf", "test\n");
        configuration.Write("test.conf", "number_of_devices 1\nresolution 50.0\ntest-picture \"Solid white\"\n"
                                         "mode Gray\ndepth 8\nthree-pass false\nread-status-code \"Default\"\n" +
                                             settings);
        setenv("SANE_CONFIG_DIR", configuration.Path().c_str(), 1);
        InitTwain(reinterpret_cast<CWnd*>(this)); // nobody looks at the window
    }
    /// Keeps the device's library loaded, so that the leak sanitizer can tell its memory from ours. It then remembers
    /// its settings, which is why the constructor names them all.
    ~CScanner() { dlopen("libsane-test.so.1", RTLD_LAZY | RTLD_NOLOAD | RTLD_NODELETE); }

    /// The number of pages received.
    size_t Run(int count) {
        pages.clear();
        EXPECT_TRUE(Acquire(count));
        while (SourceEnabled()) ProcessMessage();
        EXPECT_FALSE(DSOpen());
        return pages.size();
    }
    bool UseFeeder() { return OpenSource() && SetCapability(TWAIN_FEEDER_ENABLED, 1, false); }

    std::vector<CRef<Bitmap>> pages;
    std::vector<Transfer> wishes; // taken from the end

private:
    Transfer ShouldTransfer(TW_IMAGEINFO&) override {
        const Transfer wish = wishes.empty() ? transferImage : wishes.back();
        if (!wishes.empty()) wishes.pop_back();
        return wish;
    }
    void ReceiveImage(const TwainImage& image, TW_IMAGEINFO& info) override {
        const CRef<Bitmap>& page = pages.emplace_back(ConvertNTBitmap(BITMAP_RGB, image));
        ASSERT_TRUE(page);
        EXPECT_EQ(CSize(page->GetWidth(), page->GetHeight()), CSize(info.width, info.height));
        EXPECT_EQ(page->As<rgbBitmap>()->GetPixels().back(), (rgbPixel{255, 255, 255}));
        EXPECT_EQ(info.xResolution, 50);
    }
};

}

TEST(Twain, TheGlassGivesOnePageInEveryMode) {
    for (const char* mode : {"mode Gray\ndepth 1\n", "mode Gray\ndepth 16\n", "mode Color\ndepth 8\n",
                             "mode Color\ndepth 8\nthree-pass true\n"}) {
        CScanner scanner(mode);
        ASSERT_TRUE(scanner.DSMOpen() && scanner.SelectSource());
        EXPECT_EQ(scanner.Run(5), 1u) << mode;
    }
}

TEST(Twain, TheFeederGivesPagesUntilItIsEmptyOrEnoughAreTaken) {
    CScanner scanner("");
    ASSERT_TRUE(scanner.UseFeeder());
    EXPECT_EQ(scanner.Run(-1), 10u);
    ASSERT_TRUE(scanner.UseFeeder());
    EXPECT_EQ(scanner.Run(3), 3u);
    ASSERT_TRUE(scanner.UseFeeder());
    scanner.wishes = {CTwain::cancelTransfers, CTwain::transferImage, CTwain::skipImage};
    EXPECT_EQ(scanner.Run(-1), 1u);
}

TEST(Twain, AJamEndsTheRunAndIsTold) {
    CScanner scanner("read-status-code \"SANE_STATUS_JAMMED\"\n");
    EXPECT_EQ(scanner.Run(1), 0u);
    EXPECT_EQ(scanner.GetStatus().condition, TwainCondition::PaperJam);
}
