#pragma once

#include "bitmapzor/commands/docframe/DlgFormatSelection.h"

/// A format chooser whose properties button also opens the options of 3D formats.
class C3DDlgFormatSelection : public CDlgFormatSelection {
protected:
    void ShowFormatProperty(bool loading, CCustomData& properties) override;
};
