/*
 * A button that shows a grid of cells and lets the user choose one by mouse or arrow key. The
 * choice is stored as position flags with three places each way, whatever the size of the grid, so
 * cells are converted on the way in and out. Both kinds of input set the position first and let
 * the click go out afterwards, so that listeners find the new value.
 */
#include "zortools/ui/controls/PositionButton.h"

#include <QKeyEvent>
#include <QPainter>

namespace {

constexpr int kMostCells = 3;

/// Which of the three places a cell stands for.
int ToPlace(int cell, int cells) { return cells == 1 ? 0 : std::clamp(cell, 0, cells - 1) * (cells == 2 ? 2 : 1); }

}

CPositionButton::CPositionButton(QWidget* parent) : QAbstractButton(parent) {
    setFocusPolicy(Qt::StrongFocus);
    setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
}

void CPositionButton::SetGrid(int columns, int rows) {
    m_columns = std::max(columns, 1);
    m_rows = std::max(rows, 1);
    update();
}

void CPositionButton::SetPosition(int flags) {
    m_position = flags;
    update();
}

void CPositionButton::SetPosition(int column, int row) {
    if (m_columns > kMostCells || m_rows > kMostCells) return;
    SetPosition(XYToPositionFlag(ToPlace(column, m_columns), ToPlace(row, m_rows)));
}

void CPositionButton::GetPosition(int& column, int& row) const {
    // The division comes before the mask and brings the column down to the low two bits. In a grid
    // of two columns, place 2 is cut to cell 1, which undoes ToPlace.
    column = std::min(m_position / POSITION_CENTRE & 3, m_columns - 1);
    row = std::min(m_position / POSITION_MIDDLE & 3, m_rows - 1);
}

void CPositionButton::GetPositionFromCursor(const QPoint& point, int& column, int& row) const {
    // At a width of 100 with three columns a cell is 33 wide, so x = 99 gives 3 and is clamped to
    // 2. The inner maximum prevents a division by zero in a very narrow button.
    column = std::clamp(point.x() / std::max(width() / m_columns, 1), 0, m_columns - 1);
    row = std::clamp(point.y() / std::max(height() / m_rows, 1), 0, m_rows - 1);
}

QSize CPositionButton::sizeHint() const { return QSize(4, 4) * fontMetrics().height(); }

void CPositionButton::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), isEnabled() ? palette().base() : palette().window());
    int chosenColumn, chosenRow;
    GetPosition(chosenColumn, chosenRow);
    const auto corner = [this](int column, int row) {
        // Multiplying first spreads the rounding: a width of 100 gives corners at 0, 33, 66 and
        // 99, so the last cell ends at the edge.
        return QPoint((width() - 1) * column / m_columns, (height() - 1) * row / m_rows);
    };
    painter.setPen(hasFocus() ? palette().color(QPalette::Highlight) : palette().color(QPalette::PlaceholderText));
    for (int row = 0; row < m_rows; row++) {
        for (int column = 0; column < m_columns; column++) {
            const QRect cell(corner(column, row), corner(column + 1, row + 1) - QPoint(1, 1));
            painter.drawRect(cell);
            if (column == chosenColumn && row == chosenRow)
                painter.fillRect(cell.adjusted(2, 2, -1, -1), isEnabled() ? palette().highlight() : palette().mid());
        }
    }
}

void CPositionButton::mouseReleaseEvent(QMouseEvent* event) {
    // Tested before the base class handles the release, which resets the down state and emits the
    // click.
    if (event->button() == Qt::LeftButton && isDown()) {
        int column, row;
        GetPositionFromCursor(event->pos(), column, row);
        SetPosition(column, row);
    }
    QAbstractButton::mouseReleaseEvent(event);
}

void CPositionButton::keyPressEvent(QKeyEvent* event) {
    int column, row;
    GetPosition(column, row);
    switch (event->key()) {
    case Qt::Key_Left: column--; break;
    case Qt::Key_Right: column++; break;
    case Qt::Key_Up: row--; break;
    case Qt::Key_Down: row++; break;
    default: return QAbstractButton::keyPressEvent(event);
    }
    // The column or row may be one step outside the grid here; ToPlace brings it back, so the
    // choice stops at the edge.
    SetPosition(column, row);
    click();
}
