#include "bitmapzor/commands/core/CommandPluginLoader.h"

#include "bitmapzor/commands/core/CommandMgr.h"
#include "zortools/foundation/files/FileSystem.h"
#include "zortools/foundation/io/PluginLoader.h"

namespace {

constexpr const wchar_t* kEntryName = L"InitCommandPlugin";

}

int CCommandPluginLoader::LoadPlugins(const CString& folder, uint32_t group, CCommandMgr* manager) {
    for (const CString& path : fileFindFiles(folder, L"*.so")) {
        CommandPluginInfo plugin;
        plugin.path = path;
        if (!LoadPlugin(plugin)) continue;
        std::erase_if(plugin.commands,
                      [&](const auto& command) { return !command || (group && command->GetGroup() != group); });
        if (plugin.commands.empty()) {
            ReleasePlugin(plugin, false); // another frame may want it
            continue;
        }
        if (manager)
            for (const auto& command : plugin.commands) manager->AddCommand(command.get());
        m_plugins.push_back(std::move(plugin));
    }
    return GetPluginNumber();
}

bool CCommandPluginLoader::LoadPlugin(CommandPluginInfo& plugin) {
    _DllInfo library;
    if (!::LoadPlugin(plugin.path, kEntryName, library)) return false;
    const bool accepted = reinterpret_cast<CommandPluginEntry>(library.entry)(&plugin) && !plugin.commands.empty();
    plugin.instance = library.module;
    if (!accepted) ReleasePlugin(plugin, true);
    return accepted;
}

void CCommandPluginLoader::ReleasePlugin(CommandPluginInfo& plugin, bool refuse) {
    plugin.commands.clear(); // their code goes with the library
    FreePlugin(plugin.instance, kEntryName, refuse);
}

void CCommandPluginLoader::ReleasePlugins() {
    for (CommandPluginInfo& plugin : m_plugins) ReleasePlugin(plugin, false);
    m_plugins.clear();
}

std::vector<CZorCommand*> CCommandPluginLoader::GetSortedCommand() const {
    std::vector<CZorCommand*> sorted;
    for (const CommandPluginInfo& plugin : m_plugins)
        for (const auto& command : plugin.commands) sorted.push_back(command.get());
    std::ranges::stable_sort(sorted, [](const auto* a, const auto* b) { return CompareCommandNames(*a, *b) < 0; });
    return sorted;
}
