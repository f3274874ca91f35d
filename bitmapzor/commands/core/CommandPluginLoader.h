#pragma once

#include "bitmapzor/commands/core/ZorCommand.h"

#include <memory>

/// What a command plug-in's entry function fills.
struct CommandPluginInfo {
    std::vector<std::unique_ptr<CZorCommand>> commands;
    CString path;             ///< of the library
    void* instance = nullptr; ///< the loaded library
};

/// Exported as "InitCommandPlugin" by a library with `DECLARE_ZORTOOLS_PLUGIN`: appends its commands and returns
/// non-zero. A library that returns 0 or no command is not asked again by this process.
using CommandPluginEntry = int (*)(CommandPluginInfo* info);

/// Owns the commands that plug-ins offer to one frame, and keeps their libraries loaded meanwhile.
class CCommandPluginLoader {
public:
    virtual ~CCommandPluginLoader() { ReleasePlugins(); }

    /// Takes the commands of that group (0: of any) from the folder's plug-ins, and adds them to the manager unless it
    /// is null. Returns how many plug-ins are held now.
    int LoadPlugins(const CString& folder, uint32_t group, CCommandMgr* manager);
    /// No manager may know the commands any longer.
    void ReleasePlugins();

    int GetPluginNumber() const { return int(m_plugins.size()); }
    /// These throw for an index outside the lists.
    int GetCommandNbr(int plugin) const { return int(m_plugins.at(size_t(plugin)).commands.size()); }
    CZorCommand* GetCommand(int plugin, int index) const {
        return m_plugins.at(size_t(plugin)).commands.at(size_t(index)).get();
    }
    void* GetInstance(int plugin) const { return m_plugins.at(size_t(plugin)).instance; }
    /// The commands of all plug-ins, by name.
    std::vector<CZorCommand*> GetSortedCommand() const;

private:
    static bool LoadPlugin(CommandPluginInfo& plugin);
    static void ReleasePlugin(CommandPluginInfo& plugin, bool refuse);

    std::vector<CommandPluginInfo> m_plugins;
};
