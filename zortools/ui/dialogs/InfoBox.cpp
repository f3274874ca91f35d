/*
 * A box with one centred text; changing it refits the box and pumps messages, so the new text
 * shows during work.
 */
#include "zortools/ui/dialogs/InfoBox.h"

#include "zortools/ui/controls/CustomStatic.h"

CInfoBox::CInfoBox(CWnd* parent, const UiText& text) {
    Create(parent);
    ChangeTitle(text);
}

void CInfoBox::BuildDialog(CDialogBuilder& b) { b.Add(kText, new CCustomStatic).Centred().MinSize(50); }

void CInfoBox::ChangeTitle(const CString& text) {
    if (!IsCreated()) return;
    SetText(kText, text);
    Refit();
    PumpMessages();
}
