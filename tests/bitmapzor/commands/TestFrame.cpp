/*
 * Builds the frame and the scripted commands that the command tests share. A test adds its
 * commands first and then calls `Start`, which creates the window; `AddCommands` then hands them
 * to the manager. The commands write to the frame's `log`, so a test can compare the order of
 * calls as one string.
 */
#include "tests/bitmapzor/commands/TestFrame.h"

#include "platform/core/Settings.h"
#include "zortools/foundation/application/Application.h"

#include <QAction>
#include <filesystem>

// The id is the name padded with blanks and cut to four characters: "Pen" gives "Pen " and "&Crop"
// gives "&Cro". Names with the same start therefore share an id.
CTestCommand::CTestCommand(std::string& log, const std::string& name, uint32_t commandClass, unsigned state)
    : identity("BITM"_4cc, "BITM"_4cc, commandClass, "EDIT"_4cc, operator""_4cc((name + "    ").c_str(), 4)),
      name(FromUtf8(name)), m_log(log) {
    SetState(state, true);
}

bool CTestCommand::OnGetHelp(HelpInfo kind, CString& text) const {
    if (help.contains(kind)) text = help.at(kind);
    return help.contains(kind);
}

CTestFrame::CTestFrame(bool remember) {
    m_fullScreenCommand = "FULL"_4cc;
    if (remember) return;
    // Stored state is kept in two places, and both must go for a fresh start.
    std::filesystem::remove(ToUtf8(GetUserPreferencesPath(true)) + "CTestFrame.prefs");
    CSettings::GetUserSettings().RemoveKey(GetProfileKey(L"CTestFrame"));
}

CTestFrame::~CTestFrame() { DestroyWindow(); }

CCommandMgr& CTestFrame::Start() {
    EXPECT_TRUE(Create());
    return GetCommands();
}

void CTestFrame::AddCommands() {
    SetViewer(new CCommandView);
    CreateView();
    menu = static_cast<CCommandMenu*>(FindPopupMenu(GetMenu(), true, 7333));
    // The menu and toolbar must be set before `InitCommands`, because the frame's getters return
    // these pointers as the place for a command.
    toolbar = new CCustomToolbar;
    toolbar->InitToolbar(this, 1, false, L"&Edit");
    for (const auto& command : m_commands) GetCommands().AddCommand(command.get());
    InitCommands("BITM"_4cc);
}

_COMMANDMGR_ACTIVE_MODE CTestFrame::IsActiveCommand(CZorCommand* command, uint32_t, uint32_t) {
    // Looking first with `contains` keeps `modes` free of entries that no test has set.
    return modes.contains(command->GetID()) ? modes[command->GetID()] : COMMAND_ACTIVE;
}

std::string CTestFrame::GetStack() {
    std::string names;
    for (int level = 0; CZorCommand* command = GetCommands().GetStackedCommand(level); ++level)
        names += (level ? " " : "") + ToUtf8(command->GetName());
    return names;
}

std::string ListItems(const QWidget& bar) {
    QStringList texts;
    for (const QAction* item : bar.actions()) texts << (item->isSeparator() ? "|" : item->text().section('\t', 0, 0));
    return texts.join(' ').toStdString();
}
