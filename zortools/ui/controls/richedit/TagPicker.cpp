/*
 * Builds a Qt menu with submenus from the entries of BuildTagMenu, shows it and returns the tag
 * stored with the chosen action.
 */
#include "zortools/ui/controls/richedit/TagPicker.h"

#include "platform/ui/QtText.h"
#include "zortools/ui/drawing/QtGraphics.h"

#include <QApplication>
#include <QMenu>
#include <QRegularExpression>

namespace {

void Fill(QMenu& menu, const std::vector<TagMenuEntry>& entries) {
    for (const TagMenuEntry& entry : entries) {
        // One or two ampersands become two, so A&B and A&&B both appear as A&B and neither makes a
        // shortcut key.
        static const QRegularExpression ampersand("&&?"); // texts for menus have it doubled already
        const QString label = ToQString(entry.label).replace(ampersand, "&&");
        if (entry.isSubmenu)
            Fill(*menu.addMenu(label), entry.entries);
        else
            menu.addAction(label)->setData(ToQString(entry.tag));
    }
}

}

CString DoPopupMenu(const CTags& tags, const CPoint& point, unsigned flags, const CHashTable<unsigned>* classes,
                    const CHashTable<unsigned>* excludedTypes, bool* cancelled) {
    if (cancelled) *cancelled = false;
    QMenu menu(QApplication::activeWindow());
    Fill(menu, BuildTagMenu(tags, flags, classes, excludedTypes));
    // An empty menu is no cancellation: the result is empty and `cancelled` stays false.
    if (menu.isEmpty()) return {};
    const QAction* const chosen = menu.exec(ToQt(point));
    if (cancelled) *cancelled = !chosen;
    return chosen ? FromQString(chosen->data().toString()) : CString();
}
