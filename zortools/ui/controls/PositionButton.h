#pragma once

#include <QAbstractButton>

/// A column and a row, added together.
enum PositionFlags : int {
    POSITION_LEFT = 0x1,
    POSITION_CENTRE = 0x2,
    POSITION_RIGHT = 0x4,
    POSITION_TOP = 0x8,
    POSITION_MIDDLE = 0x10,
    POSITION_BOTTOM = 0x20,
};

/// Picks one cell of a grid of up to three by three, by a click or the arrow keys; either reports a click.
class CPositionButton : public QAbstractButton {
    Q_OBJECT
public:
    explicit CPositionButton(QWidget* parent = nullptr);

    void SetGrid(int columns, int rows);
    void SetPosition(int flags);
    int GetPosition() const { return m_position; }
    /// Of two columns the second is the right one, of two rows the second the bottom one.
    void SetPosition(int column, int row);
    void GetPosition(int& column, int& row) const;
    void GetPositionFromCursor(const QPoint& point, int& column, int& row) const;
    static constexpr int XYToPositionFlag(int column, int row) { return (1 << (row + 3) & 0x38) | (1 << column & 0x7); }
    static constexpr int XYToAlignFlag(int column, int row) { return XYToPositionFlag(column, row); }

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return sizeHint() / 2; }

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    int m_position = POSITION_CENTRE | POSITION_MIDDLE;
    int m_columns = 3;
    int m_rows = 3;
};
