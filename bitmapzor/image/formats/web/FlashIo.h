#pragma once

#include "bitmapzor/image/io/2DParser.h"
#include "bitmapzor/image/io/Texts.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/Notices.h"
#include "zortools/foundation/user/UserInterface.h"

/// Flash movies need a player to draw them, and the system has none: the user is told so.
class FlashIO : public C2DParser {
public:
    using C2DParser::C2DParser;

    IoBitmapResult PrepareReading(const CString&) override {
        constexpr unsigned kNotice = 7003;
        if (IsSilentMode())
            GetIoMgr().SetIoError(LoadStringW(ImageIoText::kNoFlashPlayer));
        else
            GetUserInterface().ShowNotice(NOTICE_WARNING, kNotice, LoadStringW(ImageIoText::kFlashPreview),
                                          LoadStringW(ImageIoText::kNoFlashPlayer));
        return IO_BITMAP_FAILED;
    }
};
