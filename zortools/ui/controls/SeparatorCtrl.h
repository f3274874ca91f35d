#pragma once

#include "platform/ui/Section.h"

enum SeparatorFlags : unsigned { SEPARATOR_TOGGLE = 0x1, SEPARATOR_UNFOLDED = 0x2 };

/// The section of our dialogs: its caption may have tags (see EnhancedText.h).
class CSeparatorCtrl : public CSection {
    Q_OBJECT
public:
    using CSection::CSection;

    void SetFlag(unsigned flags, bool on);
    bool IsFlagSet(unsigned flags) const;

protected:
    void ShowCaption(QLabel& label) override;
};
