#include "bitmapzor/viewer/print/PrintPropertyPage.h"

#include "bitmapzor/viewer/print/PrintSetupSheet.h"
#include "zortools/foundation/text/UserTexts.h"

#include <QBoxLayout>

void CPrintPropertyPage::OnInitDialog() {
    // The sheet is as tall as the screen. What is left goes below the rows, and not between them.
    if (auto* column = qobject_cast<QBoxLayout*>(layout())) column->setStretch(column->count() - 1, 1);
    CCustomPropertyPage::OnInitDialog();
}

CGenericPrintSetupSheet& CPrintPropertyPage::GetSheet() const {
    return dynamic_cast<CGenericPrintSetupSheet&>(*GetPropertySheet());
}

void CPrintPropertyPage::ShowUnit(unsigned sectionId, unsigned formatId) {
    SetText(sectionId, FormatString(formatId, GetUnitText(GetCurrentUnit(), true)));
}

void CPrintPropertyPage::ExchangeLength(unsigned id, float& value) {
    constexpr float kLongest = 100'000; // beyond any paper, and still a number of pixels
    ExchangeFloat(id, value, 2, MSG_DEFAULT, 0, BOUND_CLAMP, kLongest, BOUND_CLAMP);
}
