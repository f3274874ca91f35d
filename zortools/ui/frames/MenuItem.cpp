/*
 * Links actions to command numbers through a shared hash of living items, which spreads a number's
 * image to all its items, and sends a chosen item's number to its frame unless a menu is being
 * tracked.
 */
#include "zortools/ui/frames/MenuItem.h"

#include "zortools/ui/frames/CustomFrameWnd.h"

#include <QMultiHash>

namespace {

QMultiHash<unsigned, CMenuItem*>& ItemsById() {
    static QMultiHash<unsigned, CMenuItem*> items;
    return items;
}

}

CMenuItem::CMenuItem(unsigned id, const QString& text, QObject* parent) : QAction(text, parent), m_id(id) {
    // Looked up before the insertion, or the item would find itself.
    if (const CMenuItem* other = ItemsById().value(id)) setIcon(other->icon());
    ItemsById().insert(id, this);
    connect(this, &QAction::triggered, this, &CMenuItem::OnTriggered);
}

CMenuItem::~CMenuItem() { ItemsById().remove(m_id, this); }

unsigned CMenuItem::GetId(const QAction* action) {
    const auto* item = qobject_cast<const CMenuItem*>(action);
    return item ? item->m_id : 0;
}

void CMenuItem::SetCheck(bool checked) {
    if (checked) setCheckable(true);
    setChecked(checked);
}

void CMenuItem::SetCommandImage(unsigned id, const QIcon& image) {
    for (CMenuItem* item : ItemsById().values(id)) item->setIcon(image);
}

void CMenuItem::OnTriggered() {
    // So a click leaves the mark as it was until `SetCheck` changes it.
    if (isCheckable()) setChecked(!isChecked()); // Qt has just turned it
    if (CCustomMenu::IsTracking()) return;       // whoever opened the menu takes the answer
    if (CCustomFrameWnd* frame = CCustomFrameWnd::FindMenuFrame(this)) frame->SendCommand(m_id);
}
