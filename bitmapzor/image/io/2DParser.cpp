#include "bitmapzor/image/io/2DParser.h"

#include "bitmapzor/image/io/ImageOptions.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/foundation/user/UserInterface.h"

CString C2DParser::GetParametersInfo() { return LoadStringW(7366); }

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
