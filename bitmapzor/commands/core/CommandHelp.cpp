/*
 * Builds the texts that menus and tooltips show about a command. `GetHelp` asks the command's own
 * `OnGetHelp` first and falls back on `GetCommandHelp`, which gets the parts of the longer kinds
 * through `GetHelp` again, so that a command's own wording turns up there too. The key hints need
 * the manager, because it decides which options hold for the command.
 */
#include "bitmapzor/commands/Texts.h"
#include "bitmapzor/commands/core/CommandMgr.h"
#include "zortools/foundation/text/StringTools.h"
#include "zortools/foundation/text/UserTexts.h"

using namespace CommandText;

CString CZorCommand::GetKeyAccess() const {
    CStringArray keys;
    for (const KeyAccess& key : m_access.GetKeys()) keys.Add(Key2String(key.key, key.modifiers));
    return Join(keys);
}

CString CZorCommand::GetMenuName(bool forMenu) const {
    CString name = GetName();
    // The tab stands before the shortcuts even when there are none. Only an item that opens a
    // submenu goes without both, and loses its dots as well.
    if (!forMenu || !GetState(STATE_POPUP_MENU)) return name + L'\t' + GetKeyAccess();
    name.Replace(L"...", L"");
    return name;
}

void CZorCommand::AskForValidation(CString& question) const {
    question = FormatString(kApplyQuestion, CleanText(GetName()));
}

CString CZorCommand::GetHelp(HelpInfo kind) const {
    CString text;
    if (!OnGetHelp(kind, text)) GetCommandHelp(kind, text);
    return text;
}

bool CZorCommand::GetCommandHelp(HelpInfo kind, CString& text, unsigned textId, const OptionLabels* labels) const {
    text.Empty();
    switch (kind) {
    case HELP_DESCRIPTION:
    case HELP_DETAILS: text = LoadStringW(textId); return true;
    case HELP_TOOLTIP:
    case HELP_MENU: {
        const CString separator = kind == HELP_TOOLTIP ? L"<br>" : L"\n";
        // `textId` isn't used here: the description may come from `OnGetHelp`. Empty parts bring
        // no separator with them.
        const CString shortcuts = GetKeyAccess(), description = GetHelp(HELP_DESCRIPTION);
        const CString keys = kind == HELP_TOOLTIP ? GetHelp(HELP_KEYS) : CString();
        text = L"<b>" + CleanText(GetName()) + (shortcuts.IsEmpty() ? L"" : L" - ") + shortcuts + L"</b> ";
        if (!description.IsEmpty()) text += separator + description;
        if (!keys.IsEmpty()) text += separator + separator + keys;
        return true;
    }
    case HELP_KEYS: text = GetKeysHelp(labels); return true;
    case HELP_PARAMETERS: text = LoadStringW(kNoParameters); return true;
    default: return false;
    }
}

CString CZorCommand::GetKeysHelp(const OptionLabels* labels) const {
    static constexpr struct {
        CommandOptions option;
        unsigned keyTextId, labelId;
    } kKeys[] = {{OPTION_BACKSPACE, kBackspaceKey, kPreviousStep},
                 {OPTION_DIALOG, kOptionsKey, kOptions},
                 {OPTION_RETURN, kReturnKey, kValidate},
                 {OPTION_ESCAPE, kEscapeKey, kCancel}};

    // Without a manager no option holds, so the text stays empty and the loop doesn't get as far
    // as using the manager.
    const unsigned options = m_manager ? m_manager->GetOptions(this) : 0;
    CString text;
    for (const auto& [option, keyTextId, labelId] : kKeys) {
        if (!(options & option)) continue;
        // The plain options key is named only for the current command; for others the hint is
        // Shift with their shortcut.
        if (option == OPTION_DIALOG && m_manager->GetCurrentCommand() != this)
            text += L"<b>Shift+" + GetKeyAccess() + L"</b> : ";
        else
            text += LoadStringW(keyTextId);
        text += LoadStringW(labels && labels->contains(option) ? labels->at(option) : labelId) + L"  ";
    }
    return text;
}

int CompareCommandNames(const CZorCommand& a, const CZorCommand& b) {
    return CleanText(a.GetName()).CompareNoCase(CleanText(b.GetName()));
}
