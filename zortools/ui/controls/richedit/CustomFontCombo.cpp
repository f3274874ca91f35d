/*
 * Fills a font box and passes the choice in and out by typeface name, matched without regard to
 * case. The colour setters change only the palette of the drop-down list, not the edit field.
 */
#include "zortools/ui/controls/richedit/CustomFontCombo.h"

#include "platform/ui/QtText.h"

#include <QAbstractItemView>

namespace {

void SetListColors(QWidget& list, QPalette::ColorRole groundRole, const QColor& ground, QPalette::ColorRole textRole,
                   const QColor& text) {
    QPalette colors = list.palette();
    colors.setColor(groundRole, ground);
    colors.setColor(textRole, text);
    list.setPalette(colors);
}

}

CCustomFontCombo::CCustomFontCombo(QWidget* parent) : QFontComboBox(parent) {
    setInsertPolicy(NoInsert);
    InitFonts();
}

void CCustomFontCombo::InitFonts() {
    setFontFilters(ScalableFonts);
    // Goes backwards, so that a removal does not shift items still to be tested. Only typefaces
    // whose sole writing system is Symbol go; one that supports another script as well stays.
    for (int item = count() - 1; item >= 0; --item)
        if (QFontDatabase::writingSystems(itemText(item)) == QList{QFontDatabase::Symbol}) removeItem(item);
}

int CCustomFontCombo::GetSelFont(QFont& font) const {
    // Looks up the shown text rather than the current index, since the user may have typed a name
    // without choosing it.
    const int item = findText(currentText(), Qt::MatchFixedString);
    if (item >= 0) font = QFont(itemText(item));
    return item;
}

void CCustomFontCombo::SetSelFont(const CString& face) {
    const int item = findText(ToQString(face), Qt::MatchFixedString);
    if (item >= 0) setCurrentIndex(item);
    setEditText(item >= 0 ? itemText(item) : ToQString(face));
}

void CCustomFontCombo::SetHilightColors(const QColor& background, const QColor& text) {
    SetListColors(*view(), QPalette::Highlight, background, QPalette::HighlightedText, text);
}

void CCustomFontCombo::SetNormalColors(const QColor& background, const QColor& text) {
    SetListColors(*view(), QPalette::Base, background, QPalette::Text, text);
}
