#pragma once

#include "zortools/foundation/user/UserInterface.h"
#include "zortools/ui/dialogs/TopInfoWnd.h"

/// One line of text, in the markup of `CCustomStatic`, while something happens.
class CInfoBox : public CTopInfoWnd, public CInfoWindow {
    Q_OBJECT
public:
    static constexpr unsigned kText = 5038;

    /// For `Create`.
    explicit CInfoBox(bool showAtOnce = false) : CTopInfoWnd(showAtOnce) {}
    /// Created at once.
    CInfoBox(CWnd* parent, const UiText& text);

    void ChangeTitle(const CString& text) override;
    void ChangeTitle(unsigned textId) { ChangeTitle(UiText(textId)); }

protected:
    void BuildDialog(CDialogBuilder& b) override;
};
