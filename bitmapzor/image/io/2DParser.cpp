/*
 * Supplies what formats fall back on when they override nothing, and the steps that parsers share.
 * `Save` for one image wraps it in a borrowed list and calls the virtual `Save` for frames, so a
 * writer has one method to implement.
 */
#include "bitmapzor/image/io/2DParser.h"

#include "bitmapzor/image/io/ImageOptions.h"
#include "bitmapzor/image/io/Texts.h"
#include "platform/core/File.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/UserInterface.h"

#include <cmath>
#include <new>

// A fixed size wins over the limits. Otherwise one share serves both sides, which keeps the
// proportions: with `largest` 256 by 256, a picture of 1024 by 512 gets min(0.25, 0.5) and becomes
// 256 by 128. A very thin picture keeps at least 1 pixel a side.
CSize PictureLimits::GetStoredSize(CSize picture) const {
    if (size != CSize()) return size;
    const auto getShare = [](int most, int side) { return most == 0 || side <= most ? 1 : double(most) / side; };
    const double share = std::min(getShare(largest.cx, picture.cx), getShare(largest.cy, picture.cy));
    const auto shrink = [=](int side) { return std::max(int(std::lround(side * share)), 1); };
    return {shrink(picture.cx), shrink(picture.cy)};
}

CString C2DParser::GetParametersInfo() { return LoadStringW(ImageIoText::kNoParameters); }

bool C2DParser::Save(const CString&, CFrameBitmap&, int) {
    GetIoMgr().SetIoError(IO_UNKNOWN_TYPE);
    return false;
}

bool C2DParser::Save(const CString& path, CLayerBitmap& image, int index) {
    CBorrowedFrame frames(image);
    return Save(path, frames, index);
}

bool C2DParser::ShowOptionsDialog(unsigned dialogId, CFrameBitmap* frames) {
    CCustomData& options = GetIoMgr().GetCustomData();
    // The pointer is lent to the dialog and taken out before the options are used further, since
    // they may outlive the frames.
    options.SetPtr(OPTION_FRAMES, frames);
    const bool accepted = GetUserInterface().ShowOptionsDialog(dialogId, options, GetParent());
    options.RemoveCustom(OPTION_FRAMES);
    return accepted;
}

CCustomData C2DParser::GetBitmapData() const {
    CCustomData attributes;
    GetIoMgr().GetCustomData().GetCustomData(kBitmapParameters, attributes);
    return attributes;
}

void SetIoErrorFrom(CFileIo& io, const std::exception& failure) {
    if (const auto* ofFile = dynamic_cast<const CFileException*>(&failure))
        io.SetIoError(ofFile->m_cause == CFileException::diskFull ? IO_DISK_FULL : IO_CANNOT_OPEN);
    else if (dynamic_cast<const std::bad_alloc*>(&failure))
        io.SetIoError(IO_NO_MEMORY);
    else
        io.SetIoError(*failure.what() ? CString(FromUtf8(failure.what()))
                                      : LoadStringW(ImageIoText::kUnknownException));
}
