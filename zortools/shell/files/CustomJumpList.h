#pragma once

#include "platform/core/Text.h"

#include <vector>

/// The shortcuts that docks and menus show with the program's icon: the actions of its desktop entry (see
/// `QGuiApplication::setDesktopFileName`), of which the user gets a copy for that.
class CCustomJumpList {
public:
    CCustomJumpList() = default;
    CCustomJumpList(const CCustomJumpList&) = delete;
    /// Commits what was added since the last commit.
    ~CCustomJumpList();

    /// `arguments` are words between blanks, with quotes as in a shell; no shell sees them. The shortcuts of a category
    /// stand together. False without a target or a title.
    bool AddDestination(const CString& category, const CString& target, const CString& arguments, const CString& title,
                        const CString& icon = {});
    /// Replaces the shortcuts of the last commit, also of an earlier run; false when the program has no desktop entry.
    bool CommitList();

private:
    struct Link {
        CString category;
        std::string command, title, icon;
    };

    std::vector<Link> m_links;
    bool m_isChanged = false;
};
