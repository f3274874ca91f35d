/*
 * Checks how the command manager gives out ids and shortcuts, keeps parameters between frames and
 * words its help. The tests add commands to a frame, start it and question its manager. Ids come
 * from a supply that all frames share, while a manager knows only its own commands. Parameters
 * travel through the preferences file, which a frame writes when it goes and a remembering frame
 * reads at its start.
 */
#include "bitmapzor/commands/BitmapZorUi.h"
#include "tests/bitmapzor/commands/TestFrame.h"
#include "zortools/foundation/application/Application.h"

#include <filesystem>

namespace {

constexpr unsigned kControl = KEY_VIRTUAL | KEY_CONTROL;

int GetValue(CZorCommand& command) {
    int value;
    // The default of -1 tells a command that got nothing back from one that got the stored 7.
    command.GetCustomData().GetInt("VALU"_4cc, value, -1);
    return value;
}

}

TEST(CommandAccess, ACharacterBringsItsOwnModifiers) {
    // Without `KEY_VIRTUAL` the key is a character, and its modifiers follow from it: 'a' loses
    // the given Control and 'A' gains Shift. With `KEY_VIRTUAL` the pair is stored as given.
    // Without a key the modifiers are dropped too.
    const struct {
        KeyAccess given, stored;
    } cases[] = {{{'a', KEY_CONTROL}, {'A', KEY_VIRTUAL}},
                 {{'A', 0}, {'A', KEY_VIRTUAL | KEY_SHIFT}},
                 {{'A', kControl}, {'A', kControl}},
                 {{'-', 0}, {VK_OEM_MINUS, KEY_VIRTUAL}},
                 {{0, kControl}, {}}};
    for (const auto& c : cases) {
        const CCommandAccess access(c.given.key, c.given.modifiers, 0);
        EXPECT_EQ((KeyAccess{access.GetKey(0), access.GetModifier(0)}), c.stored) << c.given.key;
    }
}

TEST(CommandMgr, OnlyActiveCommandsGetIdsAndShortcutsAndOnlyUntilTheyAreRemoved) {
    CTestFrame frame, other;
    // "Blur again" is cut to the same id as "Blur", so the manager takes only the first of the
    // two.
    auto &first = frame.Add("Blur"), &twin = frame.Add("Blur again"), &later = frame.Add("Crop", COMMAND_INTERACTIVE);
    auto &idle = frame.Add("Idle"), &gone = frame.Add("Gone"), &foreign = other.Add("Blur");
    for (auto* command : {&first, &twin, &later, &idle, &gone}) command->m_access.SetKeyAccess('X', kControl);
    frame.modes = {{idle.GetID(), COMMAND_INACTIVE}, {gone.GetID(), COMMAND_REMOVED}};
    CCommandMgr& commands = frame.Start();
    // A removed command and a twin are left out altogether. An inactive one stays in the list but
    // gets no id.
    EXPECT_THAT(commands.GetSortedCommands(), testing::ElementsAre(&first, &later, &idle));
    EXPECT_EQ(commands.GetCommandByName(L"Gone"), nullptr);
    EXPECT_EQ(commands.GetWindowsId(&idle), 0u);
    const unsigned id = commands.GetWindowsId(&first);
    EXPECT_EQ(other.Start().GetWindowsCommand(id), nullptr);
    EXPECT_NE(other.GetCommands().GetWindowsId(&foreign), 0u);

    CommandKeyMode mode;
    EXPECT_EQ(commands.GetCommandByKey('X', kControl, mode), &later);
    commands.OpenCommand(&later);
    // An extra Shift matches only when the command has a dialog, and `mode` then reports it.
    EXPECT_EQ(commands.GetCommandByKey('X', kControl | KEY_SHIFT, mode), nullptr);
    later.options = OPTION_DIALOG;
    EXPECT_EQ(commands.GetCommandByKey('X', kControl | KEY_SHIFT, mode), &later);
    EXPECT_EQ(mode, KEY_WITH_SHIFT);

    // Only interactive commands are switched off, so the simple one stays usable.
    frame.DisableCommands(DISABLE_INTERACTIVE);
    EXPECT_TRUE(commands.IsEnabled(&first) && !commands.IsKeyShortcutEnabled(&later));

    commands.RemoveCommands();
    EXPECT_EQ(commands.GetCommandByKey('X', kControl, mode), nullptr);
    CTestFrame next;
    auto& heir = next.Add("Heir");
    // Removing the commands gave their ids back, and the next frame's first command receives the
    // same number.
    EXPECT_EQ(next.Start().GetWindowsId(&heir), id);
}

TEST(CommandMgr, ParametersReturnToTheSameCommandOfTheSameVersion) {
    {
        CTestFrame frame;
        const std::array commands{&frame.Add("Gone"), &frame.Add("Blur"), &frame.Add("Grow"), &frame.Add("Last")};
        frame.Start();
        for (auto* command : commands) command->GetCustomData().SetInt("VALU"_4cc, 7);
        // Parameters carry the stamp of their command, so those of another command are refused.
        EXPECT_FALSE(commands[0]->SetParameters(commands[1]->GetCustomData()));
    }
    CTestFrame(true).Start(); // without commands it leaves the file alone
    const std::string path = ToUtf8(GetUserPreferencesPath(false)) + "CTestFrame.prefs";
    // Cutting 3 bytes off the end damages the record of "Last", which was added last. The records
    // before it must still be read.
    std::filesystem::resize_file(path, std::filesystem::file_size(path) - 3);

    CTestFrame frame(true);
    auto &blur = frame.Add("Blur"), &grow = frame.Add("Grow"), &cut = frame.Add("Last");
    // A new category does not part a command from its parameters, but a new version does. The
    // stored record of "Gone" has no taker here and must not disturb the others.
    blur.identity.SetCategory("VIEW"_4cc);
    grow.identity.SetVersion(2);
    frame.Start();
    EXPECT_EQ(GetValue(blur), 7);
    EXPECT_EQ(GetValue(grow), -1);
    EXPECT_EQ(GetValue(cut), -1);
    EXPECT_TRUE(blur.SetParameters({}));
    EXPECT_EQ(blur.GetCustomData().GetIDCount(), 2u) << "the stamp";
}

TEST(CommandMgr, HelpNamesTheKeysThatWorkNow) {
    CTestFrame frame;
    auto &crop = frame.Add("&Crop...", COMMAND_INTERACTIVE), &zoom = frame.Add("Zoom", COMMAND_INTERACTIVE, STATE_VIEW);
    crop.m_access.AddKeyAccess('Z', kControl);
    crop.m_access.AddKeyAccess('Z', KEY_VIRTUAL | KEY_ALT);
    crop.options = OPTION_RETURN | OPTION_ESCAPE | OPTION_DIALOG;
    crop.help[HELP_DESCRIPTION] = L"Cuts";
    CCommandMgr& commands = frame.Start();
    commands.OpenCommand(&zoom);
    // A command without keys shows its name alone.
    EXPECT_EQ(zoom.GetHelp(HELP_TOOLTIP), L"<b>Zoom</b> ");
    EXPECT_EQ(crop.GetHelp(HELP_MENU), L"<b>Crop... - Ctrl+Z, Alt+Z</b> \nCuts");
    // The dialog option adds the line about Shift. Alt+Z is listed there without Shift.
    EXPECT_EQ(crop.GetHelp(HELP_TOOLTIP),
              L"<b>Crop... - Ctrl+Z, Alt+Z</b> <br>Cuts<br><br><b>Shift+Ctrl+Z, Alt+Z</b> : Options  ");
    commands.OpenCommand(&crop);
    CString keys;
    // The label given here replaces the usual text for Return, while Esc keeps its own.
    const CZorCommand::OptionLabels labels{{OPTION_RETURN, 7229}};
    crop.GetCommandHelp(HELP_KEYS, keys, 0, &labels);
    EXPECT_EQ(keys, L"<k>O</k>: Options  <k>Return</k>: Previous step  <k>Esc</k>: Cancel  ");

    EXPECT_EQ(crop.GetMenuName(true), L"&Crop...\tCtrl+Z, Alt+Z");
    // As the title of a submenu the name loses its dots and its keys.
    crop.SetState(STATE_POPUP_MENU, true);
    EXPECT_EQ(crop.GetMenuName(true), L"&Crop");
}

TEST(CommandMgr, TheLibraryNamesItsGroupAndCategories) {
    InitBitmapZorUi();
    EXPECT_EQ(CCommandMgr::GetGroupName("BITM"_4cc), L"2D commands");
    EXPECT_EQ(CCommandMgr::GetCategoryName("FGEO"_4cc), L"Filters Geometry");
    // An unknown group gets a general name instead of an empty one.
    EXPECT_EQ(CCommandMgr::GetGroupName("None"_4cc), L"Other");
    CloseBitmapZorUi();
}
