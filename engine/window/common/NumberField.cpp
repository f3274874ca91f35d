/*
 * Writes and reads numbers in the language of the texts, and builds on that a field that keeps its
 * last accepted number apart from the text being typed. Commit is where typing becomes a value: it
 * parses, clamps, shows the result and emits Entered.
 */
#include "engine/window/common/NumberField.h"

#include "platform/core/TextTable.h"
#include "platform/ui/QtText.h"

#include <QLocale>
#include <QRegularExpression>

#include <cmath>

QString FormatNumber(double value, int decimals) {
    const QLocale locale(GetTextLanguage() == TextLanguage::French ? QLocale::French : QLocale::English);
    QString text = locale.toString(value, 'f', decimals);
    // Whole numbers leave here, or 100 would lose its zeros. With decimals, 0.250000 becomes 0.25,
    // and 3.000000 first "3." and then 3.
    if (decimals == 0) return text;
    while (text.endsWith('0')) text.chop(1);
    if (!text.back().isDigit()) text.chop(1);
    return text;
}

CString FormatCount(int64_t count) { return FromQString(FormatNumber(double(count))); }

std::optional<double> ParseTypedNumber(QString text, bool isWhole) {
    // With Unicode properties "\s" also matches the no-break spaces that a French number has
    // between its thousands.
    static const QRegularExpression blanks("[\\s%]", QRegularExpression::UseUnicodePropertiesOption);
    text.remove(blanks);
    if (isWhole) text.remove('.');
    // A comma counts as the decimal sign only without a point: "1,234.5" gives 1234.5, but "0,25"
    // gives 0.25. As a whole number "5.000" gives 5000.
    if (isWhole || text.contains('.')) text.remove(',');
    bool isNumber = false;
    const double value = text.replace(',', '.').toDouble(&isNumber);
    return isNumber && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

double PercentToShare(double percent) { return QString::number(percent / 100, 'g', 12).toDouble(); }

CNumberField::CNumberField(double minimum, double maximum, int decimals, int digits)
    : m_minimum(minimum), m_maximum(maximum), m_decimals(decimals), m_digits(digits) {
    setAlignment(Qt::AlignRight);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    connect(this, &QLineEdit::editingFinished, this, &CNumberField::Commit);
}

void CNumberField::SetValue(double value) {
    m_value = value;
    const QString shown = FormatNumber(value, m_decimals);
    if (isModified() || shown == text()) return;
    const bool wasSelected = hasSelectedText();
    setText(shown);
    if (wasSelected) selectAll();
}

void CNumberField::Commit() {
    if (!isModified()) return;
    // Must come before SetValue, which leaves a modified field alone and would not show the
    // clamped or restored number.
    setModified(false);
    const std::optional<double> typed = ParseTypedNumber(text(), m_decimals == 0);
    SetValue(typed ? std::clamp(*typed, m_minimum, m_maximum) : m_value);
    if (typed) Q_EMIT Entered(m_value);
}

QSize CNumberField::sizeHint() const {
    return {fontMetrics().horizontalAdvance('0') * (m_digits + 2), QLineEdit::sizeHint().height()};
}
