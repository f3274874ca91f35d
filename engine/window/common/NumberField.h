#pragma once

#include "platform/core/Text.h"

#include <QLineEdit>

#include <optional>

/// As the language of our texts writes it, with groups of thousands and without zeros at the end.
QString FormatNumber(double value, int decimals = 0);
/// The same for `FormatString`.
CString FormatCount(int64_t count);
/// Takes a point or a comma before the decimals; in a whole number both are passed over, as blanks are.
std::optional<double> ParseTypedNumber(QString text, bool isWhole);
/// The very number that its digits would give: 7 / 100 is not quite 0.07.
double PercentToShare(double percent);

/// A field for a number. What is typed counts at Return or when the field is left: it is brought into range, and the
/// old number comes back for a text that is none.
class CNumberField : public QLineEdit {
    Q_OBJECT
public:
    /// It is as wide as so many digits need.
    CNumberField(double minimum, double maximum, int decimals, int digits);

    double GetValue() const { return m_value; }
    /// Leaves what the user is typing.
    void SetValue(double value);
    /// Takes what has been typed so far.
    void Commit();

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

Q_SIGNALS:
    void Entered(double value);

private:
    double m_value = 0, m_minimum, m_maximum;
    int m_decimals, m_digits;
};
