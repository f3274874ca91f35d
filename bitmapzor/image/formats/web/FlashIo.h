#pragma once

#include "bitmapzor/image/io/2DParser.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/UserInterface.h"

/// Flash movies need a player to draw them, and the system has none: the user is told so.
class FlashIO : public C2DParser {
public:
    using C2DParser::C2DParser;

    IoBitmapResult PrepareReading(const CString&) override {
        if (IsSilentMode())
            GetIoMgr().SetIoError(LoadStringW(7162));
        else
            GetUserInterface().ShowNotice(1, 7003, LoadStringW(7163), LoadStringW(7162));
        return IO_BITMAP_FAILED;
    }
};
