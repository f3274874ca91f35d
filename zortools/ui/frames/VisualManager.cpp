/*
 * Paints captions and splitter bars in the widget's own style, from an option that takes state and
 * palette from the widget and its rectangle from the caller.
 */
#include "zortools/ui/frames/VisualManager.h"

#include <QApplication>
#include <QPainter>
#include <QStyle>
#include <QStyleOption>
#include <QWidget>

COLORREF CCustomVisualManager::GetThemeColor(QPalette::ColorRole role) {
    return ToColorRef(QApplication::palette().color(role));
}

void CCustomVisualManager::FillReBarPane(CDC* dc, const QWidget& pane, const CRect& rect) {
    QStyleOptionHeader option;
    option.initFrom(&pane);
    option.rect = ToQt(rect);
    // A header of one section has no neighbours to join.
    option.position = QStyleOptionHeader::OnlyOneSection;
    option.state |= QStyle::State_Raised | QStyle::State_Horizontal;
    pane.style()->drawControl(QStyle::CE_HeaderSection, &option, dc, &pane);
}

void CCustomVisualManager::OnFillSplitterBackground(CDC* dc, const QWidget& bar, const CRect& rect) {
    QStyleOption option;
    option.initFrom(&bar);
    option.rect = ToQt(rect);
    // A bar 9 wide and 400 high sets the flag: its panes lie side by side.
    option.state.setFlag(QStyle::State_Horizontal, rect.Width() < rect.Height()); // says how the panes lie
    dc->fillRect(option.rect, bar.palette().window());
    bar.style()->drawControl(QStyle::CE_Splitter, &option, dc, &bar);
}
