#pragma once

#include <Qt>

/// What CCustomListCtrl keeps in the first cell of each item.
enum ListRole { ListDataRole = Qt::UserRole, ListRankRole, ListGroupRole, ListGroupTitleRole };
