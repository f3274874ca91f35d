/*
 * Offers a host three commands that do nothing but report success, each a CPackCommand that
 * InitCommandPlugin() adds to the list it is given.
 */
#include "bitmapzor/commands/core/CommandPluginLoader.h"
#include "zortools/foundation/filetypes/PluginInterface.h"

#include <cstdlib>

DECLARE_ZORTOOLS_PLUGIN();

namespace {

class CPackCommand : public CZorCommand {
public:
    CPackCommand(const CString& name, uint32_t group, uint32_t id)
        : m_name(name), m_identity(group, "PACK"_4cc, COMMAND_SIMPLE, "EDIT"_4cc, id) {}

    CString GetName() const override { return m_name; }
    CCommandID GetCommandID() const override { return m_identity; }
    CommandResult OnApplyCommand() override { return COMMAND_DONE; }

private:
    CString m_name;
    CCommandID m_identity;
};

}

extern "C" int InitCommandPlugin(CommandPluginInfo* info) {
    info->commands.push_back(std::make_unique<CPackCommand>(L"&Blend", "BITM"_4cc, "BLND"_4cc));
    info->commands.push_back(std::make_unique<CPackCommand>(L"Weld", "3DCO"_4cc, "WELD"_4cc));
    info->commands.push_back(std::make_unique<CPackCommand>(L"align", "BITM"_4cc, "ALGN"_4cc));
    // The variable turns the result into 0 whatever its value, even an empty one, and by then the
    // commands are already in the list.
    return !std::getenv("TEST_COMMAND_PLUGIN_REFUSES");
}
