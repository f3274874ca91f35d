#pragma once

#include "platform/core/Text.h"

#include <QFontComboBox>

/// Lists the scalable typefaces that have letters, each drawn in itself.
class CCustomFontCombo : public QFontComboBox {
    Q_OBJECT
public:
    explicit CCustomFontCombo(QWidget* parent = nullptr);

    /// Reads the system's fonts again.
    void InitFonts();
    /// Returns the selected item; with -1, `font` stays as it is.
    int GetSelFont(QFont& font) const;
    /// A name that the list lacks selects nothing and shows in the edit field.
    void SetSelFont(const CString& face);
    void SetHilightColors(const QColor& background, const QColor& text);
    void SetNormalColors(const QColor& background, const QColor& text);
};
