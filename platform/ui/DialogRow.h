#pragma once

#include <QLabel>
#include <QPointer>
#include <memory>
#include <vector>

class QBoxLayout;

/// Controls side by side, from the left. Hiding the row closes the gap that they leave.
class CDialogRow : public QWidget {
    Q_OBJECT
public:
    explicit CDialogRow(QWidget* parent = nullptr);

    void Append(QWidget* control);
    /// Puts the row's free room before this control, or behind the last one.
    void AddGap(QWidget* before = nullptr);
    /// Null for a control that stands in no row.
    static CDialogRow* Of(const QWidget* control);
    /// What goes with a control of this row: its label, unless that has a number of its own, and its arrows.
    QList<QWidget*> GetCompanions(const QWidget* control) const;

private:
    QBoxLayout* m_layout;
};

/// The label of a control. Without a number of its own it is greyed with that control.
class CFieldLabel : public QLabel {
    Q_OBJECT
public:
    /// Labels whose right edges line up.
    using Column = std::vector<QPointer<CFieldLabel>>;

    explicit CFieldLabel(const QString& text, QWidget* parent = nullptr);
    void SetField(QWidget* field);
    /// `indent` is how far the label stands right of the column's left edge.
    void JoinColumn(const std::shared_ptr<Column>& column, int indent);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    std::shared_ptr<Column> m_column;
    int m_indent = 0;
};

/// Lets a control take one in `share` parts of the room that its dialog has to spare in that direction. A share of 0
/// stops it from growing.
void SetGrowth(QWidget* control, Qt::Orientation direction, int share);
