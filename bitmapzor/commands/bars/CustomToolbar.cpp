/*
 * Fills a toolbar with command buttons and plain buttons, and keeps their pictures, menus and
 * pressed state up to date. A command brings the item that it shares with the menu, while plain
 * buttons come from picture strips that are kept so that they can be drawn again. Lookups go from
 * an id through `FindIndex` to an action and its button, so the id 0 must stay free for "none".
 * `InitToolbar` comes first, since it makes the tool tip and connects the frame's updates. After
 * that `actionEvent` puts a filter on new buttons, and `eventFilter` turns pointer events into
 * tips, status texts and menus.
 */
#include "bitmapzor/commands/bars/CustomToolbar.h"

#include "bitmapzor/commands/core/CommandPictures.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "platform/core/Lookup.h"
#include "platform/ui/Controls.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/QtText.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"
#include "zortools/ui/controls/CustomToolTip.h"

#include <QActionEvent>
#include <QLayout>
#include <QScopedValueRollback>
#include <QStyle>
#include <QToolButton>

namespace {

void AddImages(QAction& item, const QImage& normal, const QImage& pale) {
    QIcon icon = item.icon(); // keeps the picture for menus, which has another size
    // The names cross over on purpose: Qt shows `Normal` while the button is idle and `Active`
    // while the pointer is over it, so the pale picture goes into the first and the full one into
    // the second.
    icon.addPixmap(QPixmap::fromImage(pale), QIcon::Normal);
    icon.addPixmap(QPixmap::fromImage(normal), QIcon::Active);
    item.setIcon(icon);
}

}

bool CCustomToolbar::InitToolbar(CWnd* owner, unsigned id, bool largeIcons, const CString& name) {
    if (!owner) return false;
    auto* mainWindow = qobject_cast<QMainWindow*>(owner);
    if (mainWindow && m_creation & TOOLBAR_DOCKED)
        mainWindow->addToolBar(this);
    else
        setParent(owner);
    SetControlId(this, id);
    setWindowTitle(ToQString(CleanText(name)));
    setFloatable(false);
    setMovable(m_creation & TOOLBAR_MOVABLE);
    // This must follow the parenting above, because `setParent` hides a widget.
    setVisible(m_creation & TOOLBAR_VISIBLE);
    m_largeIcons = largeIcons;
    setIconSize(ToQt(GetIconsSize()));
    if (!m_toolTip) m_toolTip = new CCustomToolTip(this);
    // The unique connection keeps a second initialization from marking the current command twice
    // per update.
    if (CCommandFrameWnd* frame = GetFrame())
        connect(frame, &CCustomFrameWnd::CommandsUpdated, this, &CCustomToolbar::MarkCurrentCommand,
                Qt::UniqueConnection);
    return true;
}

bool CCustomToolbar::InitStandardToolbar(CWnd* owner, unsigned id, std::span<const unsigned> ids, bool largeIcons,
                                         unsigned bitmapId, unsigned maskId) {
    if (!InitToolbar(owner, id, largeIcons)) return false;
    AddStandardButtons({{ids.begin(), ids.end()}, bitmapId, maskId});
    return true;
}

bool CCustomToolbar::AddButton(unsigned id, unsigned bitmapId, unsigned maskId) {
    AddStandardButtons({{id}, bitmapId, maskId});
    return true;
}

void CCustomToolbar::AddStandardButtons(ButtonStrip strip) {
    for (const unsigned id : strip.ids) {
        // A text such as "Open a file\nOpen" gives the button the part after the last line break,
        // "Open"; a text without a break is used whole.
        if (id == 0)
            addSeparator();
        else
            addAction(new CMenuItem(id, ToQString(LoadStringW(id)).section('\n', -1), this));
    }
    // Separators have no cell in the picture. With the ids 10, 0, 11 the list becomes 10, 11,
    // which matches cells 0 and 1.
    std::erase(strip.ids, 0u);
    SetImages(m_strips.emplace_back(std::move(strip)));
}

bool CCustomToolbar::AddCommand(CZorCommand* command, bool force) {
    if (!command || !command->GetCommandFrameWnd() || (!force && !command->IsInToolbar())) return false;
    CMenuItem* item = command->GetCommandFrameWnd()->GetCommandItem(command);
    if (!item) return false;
    // A forced command gets an empty placement, for which `FindPlace` returns -1, so it goes to
    // the end.
    const CommandPlacement placement = force ? CommandPlacement() : command->GetToolbarPosition();
    const int index = FindPlace(*command->GetCommandMgr(), placement);
    // `value` gives null for an index outside the list, and inserting before null appends.
    // Everything below is inserted before the same `next`, so the order comes out as separator,
    // item, separator.
    QAction* next = actions().value(index);
    if (placement.separator < 0) insertSeparator(next);
    insertAction(next, item);
    if (placement.separator > 0) insertSeparator(next);
    SetImages(*item, *command);
    // The item must be on the bar by now, since `SetDropDownButton` looks for its button there.
    if (command->HasToolbarMenu()) {
        SetDropDownButton(item->GetId());
        AssociateCommandMenuToButton(item->GetId(), command);
    }
    return true;
}

/// The index of a new button, outside the bar for its end. Appends the separators that its group lacks.
int CCustomToolbar::FindPlace(const CCommandMgr& manager, const CommandPlacement& placement) {
    // A reference that is not on the bar gives -1, and the item is appended. Otherwise a reference
    // at index 4 gives 4, or 5 with `PLACE_AFTER`.
    if (placement.IsRelative()) {
        const int reference = FindIndex(manager.GetReferenceId(placement));
        return reference >= 0 && placement.kind & PLACE_AFTER ? reference + 1 : reference;
    }
    if (!(placement.kind & PLACE_IN_GROUP)) return placement.kind & PLACE_AT ? placement.GetRank() : -1;
    int index = 0;
    // Each round stops at the separator that ends its group, or at the end of the bar. With A,
    // separator, B, C, group 0 gives index 1 and group 1 gives 4. Group 2 moves on to 5, past the
    // four actions, so a separator is added and the item lands behind it.
    for (int group = 0; group <= placement.GetGroup(); ++group) {
        if (group > 0 && ++index > actions().size()) addSeparator();
        while (index < actions().size() && !actions()[index]->isSeparator()) ++index;
    }
    return index + (placement.kind & PLACE_AT ? placement.GetRank() : 0);
}

bool CCustomToolbar::InsertControl(QWidget* control, unsigned beforeId, bool separatorBefore, bool separatorAfter,
                                   unsigned id, int width) {
    if (!control) return false;
    QAction* next = actions().value(FindIndex(beforeId));
    if (separatorBefore) insertSeparator(next);
    // The action made for a widget is no `CMenuItem`, so the id is kept in its data, where
    // `GetItemId` finds it.
    insertWidget(next, control)->setData(id);
    if (separatorAfter) insertSeparator(next);
    SetControlId(control, id);
    if (width > 0) control->setFixedWidth(width);
    return true;
}

unsigned CCustomToolbar::GetItemId(const QAction* item) {
    const unsigned id = CMenuItem::GetId(item);
    return id || !item ? id : item->data().toUInt();
}

int CCustomToolbar::FindIndex(unsigned id) const {
    // An id of 0 skips the loop; otherwise it would match the first separator. Of several items
    // with one id, the first counts.
    for (int index = 0; id && index < actions().size(); ++index)
        if (GetItemId(actions()[index]) == id) return index;
    return -1;
}

QToolButton* CCustomToolbar::FindButton(unsigned id) const {
    QAction* item = actions().value(FindIndex(id));
    // Null too when the item is an inserted control that is no tool button.
    return item ? qobject_cast<QToolButton*>(widgetForAction(item)) : nullptr;
}

CCommandFrameWnd* CCustomToolbar::GetFrame() const {
    // Null when the frame around the toolbar is of another class, so callers have to test it.
    return qobject_cast<CCommandFrameWnd*>(CCustomFrameWnd::FindFrame(this));
}

CZorCommand* CCustomToolbar::FindCommand(unsigned id) const {
    return GetFrame() ? GetFrame()->FindCommandByWindowID(id) : nullptr;
}

std::vector<unsigned> CCustomToolbar::GetCommandsID() const {
    std::vector<unsigned> ids;
    for (const QAction* item : actions())
        if (!item->isSeparator()) ids.push_back(GetItemId(item));
    return ids;
}

CZorCommand* CCustomToolbar::GetAssociatedCommand(unsigned id) const { return GetValueOr(m_associations, id, nullptr); }

unsigned CCustomToolbar::GetHelpContext(const CPoint& point) const {
    const unsigned id = GetItemId(actionAt(ToQt(point)));
    return GetFrame() ? GetFrame()->GetCommandHelpContext(id) : id;
}

void CCustomToolbar::SetLargeIcons(bool large) {
    if (std::exchange(m_largeIcons, large) == large) return;
    // The new size has to be set before `UpdateImages`, because both `SetImages` functions read it
    // from `iconSize`.
    setIconSize(ToQt(GetIconsSize()));
    UpdateImages();
}

void CCustomToolbar::UpdateImages() {
    // Strips go first, so that a button whose id belongs to a command ends up with the command's
    // picture.
    for (const ButtonStrip& strip : m_strips) SetImages(strip);
    for (QAction* item : actions())
        if (const CZorCommand* command = FindCommand(GetItemId(item))) SetImages(*item, *command);
}

void CCustomToolbar::SetImages(const ButtonStrip& strip) {
    const QSize pictureSize = GetPictureSize(strip.bitmapId);
    if (pictureSize.isEmpty()) return;
    const int side = (iconSize() * devicePixelRatioF()).height();
    // Cells are square, so a picture of 64 by 16 has 4 of them. With icons of 20 at a pixel ratio
    // of 1.5 it is rendered at 120 by 30, and each button gets a piece of 30 by 30.
    const int cells = std::max(pictureSize.width() / pictureSize.height(), 1);
    const QImage normal = RenderMaskedPicture(strip.bitmapId, strip.maskId, {side * cells, side}),
                 pale = MakePale(normal);
    for (int cell = 0; cell < std::min(cells, int(strip.ids.size())); ++cell) {
        const QRect rect(cell * side, 0, side, side);
        if (QAction* item = actions().value(FindIndex(strip.ids[size_t(cell)])))
            AddImages(*item, normal.copy(rect), pale.copy(rect));
    }
}

void CCustomToolbar::SetImages(QAction& item, const CZorCommand& command) {
    const auto get = [&](unsigned variant) {
        return CCommandMgr::GetBitmap(&command, FromQt(iconSize() * devicePixelRatioF()),
                                      ToColorRef(palette().color(QPalette::Window)), COMMAND_BITMAP_TOOLBAR | variant);
    };
    // Both pointers lead into the cache's map, where adding an entry does not move the others, so
    // the second request leaves the first pointer valid.
    const QImage *pale = get(COMMAND_BITMAP_PALE), *normal = get(COMMAND_BITMAP_NORMAL);
    if (normal && pale) AddImages(item, *normal, *pale);
}

bool CCustomToolbar::SetDropDownButton(unsigned id) {
    QToolButton* button = FindButton(id);
    if (button) button->setPopupMode(QToolButton::MenuButtonPopup);
    return button;
}

void CCustomToolbar::ShowButton(unsigned index, bool show) {
    QAction* item = actions().value(index);
    if (!item) return;
    if (item->parent() != this) { // a command's item, which must go on showing in the menu
        auto* own = new CMenuItem(GetItemId(item), item->text(), this);
        own->setIconText(item->iconText());
        // The replacement goes in before the old item leaves. That keeps the position, and
        // `actionEvent` still finds the id on the bar when the removal arrives, so the associated
        // command is not forgotten.
        insertAction(item, own);
        removeAction(std::exchange(item, own));
        // The popup mode belongs to the button, and the replacement has a new one.
        if (GetAssociatedCommand(own->GetId())) SetDropDownButton(own->GetId());
    }
    item->setVisible(show);
}

void CCustomToolbar::UpdatePanel() {
    layout()->activate();
    if (!(m_creation & TOOLBAR_DOCKED)) adjustSize();
}

bool CCustomToolbar::OpenPopup(unsigned id, bool fromArrow) {
    const QToolButton* button = FindButton(id);
    if (!button || m_popupIsOpen) return false;
    // While a menu is open, further requests return false. The flag is restored on every way out.
    const QScopedValueRollback open(m_popupIsOpen, true);
    const CPoint point = FromQt(button->mapToGlobal(QPoint(0, button->height() + 1)));
    if (CZorCommand* command = GetAssociatedCommand(id)) return command->OnToolbarMenu(point);
    CCustomFrameWnd* frame = CCustomFrameWnd::FindFrame(this);
    return frame && frame->OpenPopup(id, point, fromArrow);
}

/// The button of the current command stays down. A check mark would show in the menu too.
void CCustomToolbar::MarkCurrentCommand() {
    const CCommandFrameWnd* frame = GetFrame();
    const unsigned id = frame ? frame->GetCommands().GetWindowsId(frame->GetCurrentCommand()) : 0;
    // The mark is remembered as an id and not as a pointer, so a button that has since been
    // removed or replaced is simply not found.
    if (QToolButton* button = m_markedId != id ? FindButton(m_markedId) : nullptr) button->setDown(false);
    // Repeated even for an unchanged id, since a click on the button releases it.
    if (QToolButton* button = FindButton(id)) button->setDown(true);
    m_markedId = id;
}

void CCustomToolbar::actionEvent(QActionEvent* event) {
    // The base class comes first because it creates the button that `widgetForAction` returns.
    QToolBar::actionEvent(event);
    if (event->type() == QEvent::ActionAdded && CMenuItem::GetId(event->action()))
        widgetForAction(event->action())->installEventFilter(this);
    if (event->type() == QEvent::ActionRemoved)
        std::erase_if(m_associations, [&](const auto& entry) { return FindIndex(entry.first) < 0; });
}

bool CCustomToolbar::eventFilter(QObject* watched, QEvent* event) {
    const auto* button = qobject_cast<QToolButton*>(watched);
    const unsigned id = button ? CMenuItem::GetId(button->defaultAction()) : 0;
    if (!id) return QToolBar::eventFilter(watched, event);
    switch (event->type()) {
    // True swallows the event, so that Qt's own tip stays away.
    case QEvent::ToolTip: return !(m_creation & TOOLBAR_PLAIN_TIPS);
    case QEvent::Enter: OnButtonEntered(id); break;
    case QEvent::Leave:
        if (GetFrame() && m_creation & TOOLBAR_FLYBY) GetFrame()->SetMessageText(CCommandFrameWnd::kIdleMessage);
        break;
    case QEvent::MouseButtonPress:
    // The second press of a quick pair arrives as a double click and has to count as a press too.
    case QEvent::MouseButtonDblClick:
        if (const auto* press = static_cast<QMouseEvent*>(event); press->button() == Qt::LeftButton)
            return OnButtonPressed(*button, id, press->position().toPoint());
        break;
    default: break;
    }
    return false;
}

void CCustomToolbar::OnButtonEntered(unsigned id) {
    if (const CZorCommand* command = FindCommand(id))
        m_toolTip->SetText(id, command->GetHelp(HELP_TOOLTIP), false);
    else
        m_toolTip->SetText(id, true);
    if (GetFrame() && m_creation & TOOLBAR_FLYBY) GetFrame()->SetMessageText(id);
}

/// True when the press was for the button's menu.
bool CCustomToolbar::OnButtonPressed(const QToolButton& button, unsigned id, const QPoint& point) {
    if (button.popupMode() != QToolButton::MenuButtonPopup || !button.isEnabled()) return false;
    // With a button 40 wide and an indicator of 12, the arrow begins at x = 28.
    const bool onArrow =
        point.x() >= button.width() - style()->pixelMetric(QStyle::PM_MenuButtonIndicator, nullptr, &button);
    // False passes the press on to the button, so that it works as an ordinary click.
    if (!onArrow && GetAssociatedCommand(id)) return false;
    OpenPopup(id, onArrow);
    return true;
}

bool AddCommandToToolbar(CCommandMgr&, CZorCommand* command, CCustomToolbar* toolbar) {
    // `AddCommand` does not ask for `IsHidden` itself.
    return command && toolbar && !command->IsHidden() && toolbar->AddCommand(command);
}
