#include "zortools/shell/tree/WaitingTreeCtrl.h"

#include "zortools/foundation/text/UserTexts.h"
#include "zortools/shell/files/Texts.h"

#include <QScrollBar>

CWaitingTreeCtrl::CWaitingTreeCtrl(QWidget* parent) : CCustomTree(0, parent), m_waitText(LoadStringW(TEXT_LOADING)) {}

void CWaitingTreeCtrl::SetWaitMessage(const CString& text, const QIcon& icon) {
    m_waitText = text;
    m_waitImage = icon.isNull() ? -1 : AddIcon(icon);
}

void CWaitingTreeCtrl::RefreshSubItems(HTREEITEM item) {
    if (item && !GetChildItem(item)) return;
    DeleteItems(GetChildItem(item));
    Fill(item);
}

void CWaitingTreeCtrl::ShowButton(HTREEITEM item, bool show) {
    item->setChildIndicatorPolicy(show ? QTreeWidgetItem::ShowIndicator
                                       : QTreeWidgetItem::DontShowIndicatorWhenChildless);
}

int CWaitingTreeCtrl::GetPopulationCount(int* total) const {
    if (total) *total = m_total;
    return m_count;
}

void CWaitingTreeCtrl::OnItemExpanded(HTREEITEM item, bool expanded) {
    if (expanded && !GetChildItem(item)) {
        Fill(item);
    } else if (!expanded && WantsRefresh(item)) {
        DeleteItems(GetChildItem(item));
        ShowButton(item, true);
    }
    CCustomTree::OnItemExpanded(item, IsItemExpanded(item));
}

void CWaitingTreeCtrl::Fill(HTREEITEM item) {
    SetPopulationCount(1);
    if (m_showsWait && isVisible() && updatesEnabled()) {
        const HTREEITEM wait = InsertItem(m_waitText, item);
        SetItemImage(wait, m_waitImage, m_waitImage);
        scrollToItem(wait);
        viewport()->repaint();
        DeleteItem(wait);
    }
    const bool isFilled = PopulateItem(item);
    if (item && !GetChildItem(item)) {
        ShowButton(item, !isFilled);
        Expand(item, false);
        return;
    }
    if (!updatesEnabled()) return;

    // As many children as fit come into view, below their parent.
    const int sideways = horizontalScrollBar()->value();
    if (item) scrollToItem(item->child(item->childCount() - 1));
    scrollToItem(item ? item : GetRootItem());
    horizontalScrollBar()->setValue(sideways);
}
