#pragma once

#include <QTreeWidgetItem>

enum _TreeCheckState { TreeNoCheck = 0, TreeUnchecked = 1, TreeChecked = 2, TreeMixed = 3 };

/// An item of a CCustomTree, which alone makes, links and deletes it. Selection, check and neighbours are kept here:
/// Qt's own take time in proportion to the number of siblings.
class CTreeItem final : public QTreeWidgetItem {
public:
    QVariant data(int column, int role) const override;

private:
    friend class CCustomTree;

    CTreeItem() = default;

    CTreeItem* m_parent = nullptr; ///< the tree's hidden root for the top level
    CTreeItem* m_firstChild = nullptr;
    CTreeItem* m_lastChild = nullptr;
    CTreeItem* m_previous = nullptr;
    CTreeItem* m_next = nullptr;
    QString m_text;
    void* m_data = nullptr;
    int m_childrenInState[4] = {}; ///< by _TreeCheckState
    int m_image = -1;
    int m_selectedImage = -1;
    int m_overlay = 0;
    _TreeCheckState m_check = TreeNoCheck;
    bool m_selected = false;
    bool m_expanded = false;
};

using HTREEITEM = CTreeItem*;
