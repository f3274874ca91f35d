#pragma once

#include "zortools/ui/controls/tree/CustomTree.h"

/// A tree whose items get their children when they are first expanded. A null item is the top level.
class CWaitingTreeCtrl : public CCustomTree {
    Q_OBJECT
public:
    explicit CWaitingTreeCtrl(QWidget* parent = nullptr);

    /// From now on a child with the wait text is seen while an item is filled.
    void ShowWaitMessage() { m_showsWait = true; }
    void SetWaitMessage(const CString& text, const QIcon& icon = {});
    /// Reads the children of a filled item anew.
    void RefreshSubItems(HTREEITEM item);

protected:
    /// After a failure the item closes, and can be tried again.
    virtual bool PopulateItem(HTREEITEM item) = 0;
    /// Whether the children go when the item closes.
    virtual bool WantsRefresh(HTREEITEM /*item*/) { return false; }
    void PopulateRoot() { Fill(nullptr); }
    /// Whether an item without children has the button that opens it.
    static void ShowButton(HTREEITEM item, bool show);

    // How far a fill is; a total of 0 is not yet known.
    void SetPopulationCount(int total, int count = 0) { m_total = total, m_count = count; }
    int GetPopulationCount(int* total = nullptr) const;
    void IncreasePopulation(int more = 1) { m_count += more; }
    void UpdatePopulation(int count) { m_count = count; }

    void OnItemExpanded(HTREEITEM item, bool expanded) override;

private:
    void Fill(HTREEITEM item);

    CString m_waitText;
    int m_waitImage = -1;
    bool m_showsWait = false;
    int m_total = 0, m_count = 0;
};
