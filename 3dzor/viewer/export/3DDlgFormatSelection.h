#pragma once

#include "bitmapzor/commands/docframe/DlgFormatSelection.h"

/// A format chooser whose properties button also opens the options of 3D formats.
class C3DDlgFormatSelection : public CDlgFormatSelection {
public:
    /// Export flags that the owner adds to every save: their boxes are ticked and disabled.
    void SetImposedFlags(unsigned flags) { m_imposedFlags = flags; }

protected:
    void ShowFormatProperty(bool loading, CCustomData& properties) override;

private:
    unsigned m_imposedFlags = 0;
};
