/*
 * Keeps the registry of a frame's commands: by id, name, window id and shortcut. Commands are
 * first added, then `InitCommands` drops those the frame doesn't want, equips the active ones and
 * loads the stored parameters; `RemoveCommands` undoes all this. The names of groups and
 * categories and the window ids in use are shared by all managers of the process, so each manager
 * must give its ids back.
 */
#include "bitmapzor/commands/core/CommandMgr.h"

#include "bitmapzor/commands/Texts.h"
#include "bitmapzor/commands/bars/CommandMenu.h"
#include "bitmapzor/commands/bars/CustomToolbar.h"
#include "bitmapzor/commands/frame/CommandFrameWnd.h"
#include "platform/core/Lookup.h"
#include "platform/core/SafeFile.h"
#include "zortools/foundation/files/FilePath.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

namespace {

constexpr unsigned kFirstWindowId = 0xC000;

std::map<uint32_t, CString> groupNames, categoryNames;
std::set<unsigned> usedWindowIds;

/// What decides, before the names do, which command is placed first: references must be there before those that
/// refer to them.
std::tuple<int, int, int> GetPlacingOrder(const CommandPlacement& placement) {
    // Compared from left to right: commands without a placement come first, then those in a group,
    // by group and rank, then those at a fixed place, and relative ones last. Rank 5 in group 2
    // gives (1, 2, 5), which comes after (1, 2, 3) and before (2, 0, 1).
    if (placement.IsRelative())
        return placement.kind & PLACE_WITH_OFFSET ? std::tuple(3, 1, placement.GetOffset()) : std::tuple(3, 0, 0);
    if (placement.kind & PLACE_IN_GROUP) return {1, placement.GetGroup(), placement.GetRank()};
    if (placement.kind & PLACE_AT) return {2, 0, placement.GetRank()};
    return {0, 0, 0};
}

void SortCommands(std::vector<CZorCommand*>& commands, const CommandPlacement& (CZorCommand::*getPlacement)() const) {
    std::ranges::stable_sort(commands, [&](const CZorCommand* a, const CZorCommand* b) {
        const auto first = GetPlacingOrder((a->*getPlacement)()), second = GetPlacingOrder((b->*getPlacement)());
        // Equal placements are ordered by name, and equal names keep the order in which they were
        // added.
        return first != second ? first < second : CompareCommandNames(*a, *b) < 0;
    });
}

}

CCommandMgr::~CCommandMgr() {
    // After `RemoveCommands` the map is empty, and no window id is given back twice.
    OnExitMenuPopup();
    for (const auto& [id, command] : m_byWindowId) RemoveGlobalCommandID(id);
}

void CCommandMgr::RegisterGroupName(uint32_t code, const CString& name) { groupNames[code] = CleanText(name); }
void CCommandMgr::RegisterGroupName(uint32_t code, unsigned textId) { RegisterGroupName(code, LoadStringW(textId)); }
void CCommandMgr::RegisterCategoryName(uint32_t code, const CString& name) { categoryNames[code] = CleanText(name); }
void CCommandMgr::RegisterCategoryName(uint32_t code, unsigned textId) {
    RegisterCategoryName(code, LoadStringW(textId));
}
CString CCommandMgr::GetGroupName(uint32_t code) {
    return GetValueOr(groupNames, code, LoadStringW(CommandText::kOtherGroup));
}
CString CCommandMgr::GetCategoryName(uint32_t code) {
    return GetValueOr(categoryNames, code, LoadStringW(CommandText::kOtherCategory));
}

unsigned CCommandMgr::GetGlobalCommandID(unsigned start) {
    while (!usedWindowIds.insert(start).second) ++start;
    return start;
}

void CCommandMgr::RemoveGlobalCommandID(unsigned id) { usedWindowIds.erase(id); }

void CCommandMgr::AddCommand(CZorCommand* command) {
    // The first command with an id wins. Names are not checked: a second command of the same name
    // takes over the entry in `m_byName`, and the first is still found by its id.
    if (!command || GetCommandById(command->GetID())) return;
    // Before `InitCommand`, which can then use the manager.
    command->SetCommandMgr(this);
    m_commands.push_back(command);
    command->InitCommand(m_frame);
    m_byName[command->GetName()] = command;
    m_byId[command->GetID()] = command;
}

void CCommandMgr::InitCommands(const CString& folder, const CString& file) {
    std::vector<CZorCommand*> active;
    // Goes through a copy, because removed commands are erased from `m_commands` on the way.
    for (CZorCommand* command : std::vector(m_commands)) {
        // Equipped by an earlier call; a second window id would bring a second menu item and
        // button.
        if (GetWindowsId(command)) continue;
        const auto mode = m_frame->IsActiveCommand(command, command->GetModule(), command->GetGroup());
        if (mode == COMMAND_REMOVED) {
            // Searched by command and not by name, since the entry of that name may belong to
            // another command.
            std::erase_if(m_byName, [&](const auto& entry) { return entry.second == command; });
            m_byId.erase(command->GetID());
            std::erase(m_commands, command);
        } else if (mode != COMMAND_INACTIVE) {
            active.push_back(command);
            m_byWindowId[GetGlobalCommandID(kFirstWindowId)] = command;
            // When two commands share a shortcut, the later one gets it.
            for (const KeyAccess& key : command->GetAccess().GetKeys()) m_byKey[key] = command;
        }
    }

    SortCommands(active, &CZorCommand::GetMenuPosition);
    for (CZorCommand* command : active) AddCommandToMenu(*this, command, m_frame->GetCommandMenu(command));
    SortCommands(active, &CZorCommand::GetToolbarPosition);
    for (CZorCommand* command : active) AddCommandToToolbar(*this, command, m_frame->GetCommandToolbar(command));

    m_parametersPath = folder;
    fileSlashTerminate(m_parametersPath);
    m_parametersPath += file;
    // Last, when the removed commands are gone: their records find no command and are skipped.
    LoadParameters();
}

void CCommandMgr::RemoveCommands() {
    while (!m_stack.empty()) PopCommand(VALIDATION_CLOSE);
    // It must also come before the registry is cleared, as nothing is written for an empty one.
    SaveParameters(); // after closing, which notes whether a panel was showing
    RemoveAllTimers(nullptr);
    OnExitMenuPopup();
    for (const auto& [id, command] : m_byWindowId) RemoveGlobalCommandID(id);
    m_frame->DeleteCommandItems();
    m_commands.clear();
    m_byName.clear();
    m_byId.clear();
    // Once given back, the ids may go to another frame. If they stayed here, the destructor would
    // free them a second time, under that frame's feet.
    m_byWindowId.clear();
    m_byKey.clear();
    OnDocumentChanged();
}

void CCommandMgr::SaveParameters() const {
    CSafeFile file;
    // `Create` is tried last, so without commands or a path no file is touched.
    if (m_commands.empty() || m_parametersPath.IsEmpty() || !file.Create(m_parametersPath)) return;
    try {
        CArchiveEx archive(&file, CArchive::store);
        archive << int32_t(GetNumber());
        for (CZorCommand* command : m_commands) command->GetCustomData().Serialize(archive);
        // Writes out what the archive still buffers, which has to be in the file before `Commit`.
        archive.Close();
        file.Commit();
    } catch (const std::runtime_error&) { // the old file stays
    }
}

void CCommandMgr::LoadParameters() {
    CFile file;
    if (!file.Open(m_parametersPath, CFile::modeRead)) return;
    try {
        CArchiveEx archive(&file, CArchive::load);
        int32_t count = 0;
        for (archive >> count; count > 0; --count) {
            CCustomData parameters;
            parameters.Serialize(archive);
            CCommandID identity;
            // The record has been read in full by now, so skipping it leaves the archive at the
            // start of the next one.
            if (!parameters.GetBinary(CZorCommand::kIdentityKey, &identity, sizeof identity)) continue;
            // Matched by id alone, so the order and number of commands may differ from when the
            // file was written.
            if (CZorCommand* command = GetCommandById(identity.GetID())) command->SetParameters(parameters);
        }
    } catch (const std::runtime_error&) { // what came before the damage counts
    }
}

unsigned CCommandMgr::GetWindowsId(const CZorCommand* command) const {
    for (const auto& [id, known] : m_byWindowId)
        if (known == command) return id;
    return 0;
}

unsigned CCommandMgr::GetReferenceId(const CommandPlacement& placement) const {
    const auto value = uint32_t(placement.value);
    // A command without a window id, such as an inactive one, gives 0.
    return placement.kind & PLACE_BY_COMMAND ? GetWindowsId(GetCommandById(value)) : value;
}

CZorCommand* CCommandMgr::GetCommandByKey(unsigned key, unsigned modifiers, CommandKeyMode& mode) const {
    mode = KEY_EXACT;
    // The exact shortcut comes first: a command on Ctrl+Shift+B keeps it, even if another on
    // Ctrl+B has a dialog. Only when nobody has it does Ctrl+Shift+B ask for the options of the
    // command on Ctrl+B.
    if (CZorCommand* command = GetValueOr(m_byKey, KeyAccess{key, modifiers}, nullptr)) return command;
    CZorCommand* command = GetValueOr(m_byKey, KeyAccess{key, modifiers & ~KEY_SHIFT}, nullptr);
    if (!(GetOptions(command) & OPTION_DIALOG)) return nullptr;
    mode = KEY_WITH_SHIFT;
    return command;
}

std::vector<CZorCommand*> CCommandMgr::GetSortedCommands() const {
    std::vector<CZorCommand*> sorted = m_commands;
    std::ranges::stable_sort(sorted, [](const CZorCommand* a, const CZorCommand* b) {
        // Compares the names shown, not the codes, so all groups without a registered name fall
        // together under the same heading.
        int order = GetGroupName(a->GetGroup()).CompareNoCase(GetGroupName(b->GetGroup()));
        if (order == 0) order = GetCategoryName(a->GetCategory()).CompareNoCase(GetCategoryName(b->GetCategory()));
        return (order ? order : CompareCommandNames(*a, *b)) < 0;
    });
    return sorted;
}

bool CCommandMgr::IsEnabled(const CZorCommand* command) const {
    if (!command || !command->IsEnabled()) return false;
    // A level of 0x05 disables simple commands and dialogs but leaves interactive ones; a class
    // not listed here is not affected by the level.
    switch (command->GetClass()) {
    case COMMAND_SIMPLE: return !IsFlagSet(DISABLE_SIMPLE);
    case COMMAND_INTERACTIVE: return !IsFlagSet(DISABLE_INTERACTIVE);
    case COMMAND_DIALOG: return !IsFlagSet(DISABLE_DIALOGS);
    default: return true;
    }
}

bool CCommandMgr::IsKeyShortcutEnabled(const CZorCommand* command) const {
    return IsEnabled(command) && command->IsKeyShortcutEnabled();
}

void CCommandMgr::UpdateState(CZorCommand* command) {
    if (command && !m_frame->UpdateState(command)) command->UpdateState();
}
