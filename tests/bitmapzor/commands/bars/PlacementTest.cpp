/*
 * Checks where commands land in menus and toolbars, how a command serves its own submenu, how a
 * toolbar button divides its clicks, and how a floating toolbar fades. The placement tests give
 * commands a position before or after `Start` and compare the bars as text through `ListItems`.
 * The submenu and button tests use `CRecentCommand` and read the order of its calls from the
 * frame's log.
 */
#include "bitmapzor/commands/bars/TransparentToolbar.h"
#include "tests/bitmapzor/commands/TestFrame.h"

#include <QToolButton>

namespace {

/// Notes where its own menus are asked for, and offers a submenu of one checked item.
class CRecentCommand : public CTestCommand {
public:
    using CTestCommand::CTestCommand;
    unsigned itemId = 0;

    bool OnToolbarMenu(const CPoint&) override { return Note("arrow"), true; }
    // Builds a submenu with one item and puts it where the command's plain entry was. The item's
    // id is borrowed from the manager and kept in `itemId`, so that a test can ask about it once
    // the menus are closed.
    CCustomMenu* OnPopupMenu(CCustomMenu* menu, unsigned position) override {
        Note("popup");
        auto* source = new CCommandMenu(menu);
        itemId = GetCommandMgr()->GetFreePopupCmdId(this);
        source->InsertODPopupMenu(name)->AppendMenuW(MF_STRING, itemId, L"a.png");
        // The plain entry has to go before the submenu takes its position, or the command would be
        // listed twice.
        GetCommandFrameWnd()->RemoveDynamicEntry(menu, GetCommandMgr()->GetWindowsId(this));
        GetCommandFrameWnd()->AddDynamicMenu(position, menu, source, true);
        return source;
    }
    unsigned GetPopupCmdState(unsigned) override { return STATE_ENABLED | STATE_CHECKED; }
    bool DoPopupCmd(unsigned) override { return Note("chosen"), true; }
};

}

TEST(Placement, CommandsGoWhereTheyAsk) {
    constexpr int kB = "b   "_4cc;
    // For groups, the low half of the third number is the group and the high half the order in it:
    // `1 | 9 << 16` puts X behind b and c, which have orders 1 and 2. A second number of 1 puts a
    // separator behind X, and -1 one before it. `PLACE_AT` counts separators too, so position 3
    // follows "a | b". With an offset of 3, the menu counts from b at position 2 and inserts X at
    // 5, before d. The unknown id 77 sends X to the end.
    const struct {
        CommandPlacement placement;
        const char *menu, *toolbar;
    } cases[] = {
        {{}, "X a | b c | d", "X a | b c | d"},
        {{PLACE_IN_GROUP, 0, 1}, "a | X b c | d", "a | X b c | d"},
        {{PLACE_IN_GROUP, 0, 1 | 9 << 16}, "a | b c X | d", "a | b c X | d"},
        {{PLACE_IN_GROUP | PLACE_FIRST_IN_GROUP, 0, 1 | 9 << 16}, "a | X b c | d", "a | b c X | d"},
        {{PLACE_IN_GROUP, 0, 4}, "a | b c | d | | X", "a | b c | d | | X"},
        {{PLACE_AT, 1, 3 << 16}, "a | b X | c | d", "a | b X | c | d"},
        {{PLACE_BY_COMMAND, 0, kB}, "a | X b c | d", "a | X b c | d"},
        {{PLACE_BY_COMMAND | PLACE_AFTER, -1, kB}, "a | b | X c | d", "a | b | X c | d"},
        {{PLACE_BY_COMMAND | PLACE_BEFORE_GROUP, 0, kB}, "a X | b c | d", "a | X b c | d"},
        {{PLACE_BY_COMMAND | PLACE_AFTER_GROUP, 0, kB}, "a | b c X | d", "a | X b c | d"},
        {{PLACE_BY_COMMAND | PLACE_AFTER | PLACE_WITH_OFFSET, 3 << 16, kB}, "a | b c | X d", "a | b X | c | d"},
        {{PLACE_BY_COMMAND, 0, 77}, "a | b c | d X", "a | b c | d X"},
    };
    for (const auto& c : cases) {
        CTestFrame frame;
        const auto add = [&](const char* name, const CommandPlacement& place) {
            CCommandAccess& access = frame.Add(name).m_access;
            access.SetOptions(ACCESS_TOOLBAR);
            access.SetMenuPosition(place.kind, place.value, place.separator);
            access.SetToolbarPosition(place.kind, place.value, place.separator);
        };
        // The commands are added in the reverse of the expected order, so a correct result can
        // come only from their positions and not from the order of adding.
        add("X", c.placement);
        add("d", {PLACE_IN_GROUP, 0, 2});
        add("c", {PLACE_IN_GROUP, 0, 1 | 2 << 16});
        add("b", {PLACE_IN_GROUP, 0, 1 | 1 << 16});
        add("a", {PLACE_IN_GROUP, 0, 0});
        // A hidden command must show up in neither bar, which is why no expected text names it.
        frame.Add("hidden").m_access.SetOptions(ACCESS_TOOLBAR | ACCESS_HIDDEN);
        frame.Start();
        EXPECT_EQ(ListItems(*frame.menu), c.menu) << c.placement.kind;
        EXPECT_EQ(ListItems(*frame.toolbar), c.toolbar) << c.placement.kind;
    }
}

TEST(Placement, AReferenceInASubmenuGetsItsNeighbourThere) {
    CTestFrame frame;
    frame.Add("Open");
    auto& late = frame.Add("Late");
    // This keeps the command out of the menu while the frame starts. Its options are then cleared
    // so that it can be placed by hand.
    late.m_access.SetOptions(ACCESS_NO_MENU);
    CCommandMgr& commands = frame.Start();
    late.m_access.SetOptions(0);
    late.m_access.SetMenuPosition(PLACE_BY_COMMAND | PLACE_AFTER, "Open"_4cc, 1);
    // The call is given the top menu, but "Open" is in the submenu. The new entry must appear
    // there, and the top menu must stay as it was.
    EXPECT_TRUE(AddCommandToMenu(commands, &late, frame.GetMenu()));
    EXPECT_EQ(ListItems(*frame.menu), "Open Late |");
    EXPECT_EQ(ListItems(*frame.GetMenu()), "&Modify");
}

TEST(CommandMenu, ACommandAnswersItsOwnSubmenuUntilTheMenusClose) {
    CTestFrame frame;
    auto& recent = frame.Add<CRecentCommand>("Recent", COMMAND_SIMPLE, STATE_POPUP_MENU);
    CCommandMgr& commands = frame.Start();
    Show(frame);
    // Opening the menu is what makes the command build its submenu, so `GetSubMenu` finds it only
    // afterwards.
    frame.menu->popup({});
    CCustomMenu* submenu = frame.menu->GetSubMenu(0);
    ASSERT_NE(submenu, nullptr);
    submenu->popup({});
    EXPECT_TRUE(submenu->GetItem(0)->isChecked());
    submenu->hide();
    frame.menu->hide();
    // The item is triggered after both menus are hidden and must still reach the command. Its id
    // is released only later, once `IsMenuOpen` turns false, and can then be handed out again.
    submenu->GetItem(0)->trigger();
    EXPECT_EQ(frame.TakeLog(), "Recent.popup Recent.chosen ");
    ASSERT_TRUE(WaitFor([&] { return !frame.IsMenuOpen(); }));
    EXPECT_FALSE(commands.IsPopupCmd(recent.itemId));
    EXPECT_EQ(commands.GetFreePopupCmdId(&recent), recent.itemId);
}

TEST(Toolbar, TheArrowOpensTheMenuAndTheRestRunsTheCommand) {
    CTestFrame frame;
    auto& tool = frame.Add<CRecentCommand>("Pen", COMMAND_INTERACTIVE);
    tool.m_access.SetOptions(ACCESS_TOOLBAR | ACCESS_TOOLBAR_MENU);
    tool.m_access.SetBitmap(kTestPicture);
    frame.Start();
    Show(frame);
    auto* button = qobject_cast<QToolButton*>(frame.toolbar->widgetForAction(frame.GetCommandItem(&tool)));
    // 3 pixels from the right edge is the arrow: the command is asked for its menu and is not
    // opened. The click near the left edge runs it.
    Click(button, QPoint(button->width() - 3, 8));
    EXPECT_EQ(frame.TakeLog(), "Pen.arrow ");
    Click(button, QPoint(5, 8));
    EXPECT_EQ(frame.GetStack(), "Pen");
    // The open command shows as a pressed button, not as a checked action, so both are tested.
    EXPECT_TRUE(button->isDown() && !frame.GetCommandItem(&tool)->isChecked());
    frame.ValidateCommand(VALIDATION_CANCEL);
    EXPECT_FALSE(button->isDown());

    frame.toolbar->SetLargeIcons(true);
    EXPECT_THAT(button->icon().availableSizes(), testing::Contains(QSize(32, 32)));
}

TEST(Toolbar, TheFadingOneFollowsThePointersDistance) {
    // The opacity falls evenly to 0 over 100 pixels, and the larger of the two distances counts.
    // The point (150, 180) is 50 to the left and 20 above, which gives 0.5; (210, 315) is 75
    // below, which gives 0.25.
    const std::pair<CPoint, double> cases[] = {{{210, 210}, 1}, {{150, 180}, 0.5}, {{210, 315}, 0.25}, {{900, 210}, 0}};
    for (const auto& [pointer, opacity] : cases)
        EXPECT_EQ(CTransparentToolbar::GetOpacityAt(pointer, {200, 200, 240, 240}), opacity) << pointer.x;
}
