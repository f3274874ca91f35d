#pragma once

#include <QSplitter>

enum _SPLITTER_FLAGS : unsigned {
    SPLITTER_LOCKED = 0x1, ///< the user cannot move the bars
    SPLITTER_FIXED_ROW = 0x2,
    SPLITTER_FIXED_COLUMN = 0x4,
};

/// Panes in one row or one column. When the user has moved a bar, the frame emits `SplitterSizeChanged`.
class CCustomSplitterWnd : public QSplitter {
    Q_OBJECT
public:
    explicit CCustomSplitterWnd(QWidget* parent = nullptr, Qt::Orientation orientation = Qt::Horizontal);

    bool IsFlagSet(unsigned flags) const { return (m_flags & flags) == flags; }
    void SetFlag(unsigned flags, bool set);

    /// Of two panes, keeps this one at that size and locks the bar.
    void SetConstraintHeight(unsigned row, unsigned height);
    void SetConstraintWidth(unsigned column, unsigned width);
    void UpdateSize();

    int GetColumnGap() const { return handleWidth(); }
    int GetRowGap() const { return handleWidth(); }

    /// Shows another window in a pane. The one before is hidden, and stays the splitter's child.
    void SubstituteView(int row, int column, QWidget* window);

protected:
    QSplitterHandle* createHandle() override;
    void resizeEvent(QResizeEvent* event) override;

private:
    void SetConstraint(unsigned flag, unsigned pane, unsigned size);

    unsigned m_flags = 0;
    int m_fixedPane = 0, m_fixedSize = 0;
};
