/*
 * Maps two flag bits onto the section's fold toggle and its state, and turns the caption's tags
 * into rich text in the palette's text colour.
 */
#include "zortools/ui/controls/SeparatorCtrl.h"

#include "zortools/ui/drawing/EnhancedText.h"

#include <QLabel>

void CSeparatorCtrl::SetFlag(unsigned flags, bool on) {
    if (flags & SEPARATOR_UNFOLDED) SetToggle(on);
    if (flags & SEPARATOR_TOGGLE) ShowToggle(on);
}

bool CSeparatorCtrl::IsFlagSet(unsigned flags) const {
    const unsigned set = (HasToggle() ? +SEPARATOR_TOGGLE : 0) | (IsToggleOn() ? +SEPARATOR_UNFOLDED : 0);
    // Several flags at once must all be set.
    return (set & flags) == flags;
}

void CSeparatorCtrl::ShowCaption(QLabel& label) {
    label.setTextFormat(Qt::RichText);
    label.setText(EnhancedTextToHtml(GetCaption(), palette().color(QPalette::WindowText), 0));
}
