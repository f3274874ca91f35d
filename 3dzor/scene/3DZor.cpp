#include "3dzor/scene/3DZor.h"

#include "3dzor/scene/exchange/BridgeIo.h"
#include "3dzor/scene/exchange/MayaProcess.h"
#include "3dzor/scene/settings/3DPreferences.h"
#include "zortools/foundation/filetypes/FileExt.h"
#include "zortools/foundation/io/PluginLoader.h"

namespace {
int g_useCount = 0;
}

void Init3DZor(unsigned flags) {
    if (g_useCount++ > 0) return;
    RegisterBridges();
    if (!(flags & INIT_3DZOR_NO_PLUGINS)) RegisterIOPlugins(FILE_3D);
}

void Close3DZor(unsigned flags) {
    // A close too many must not make the next start pass for a second one.
    if (g_useCount == 0 || --g_useCount > 0) return;
    QuitOwnMayaConverters();
    C3DPreferences::Get3DPreferences().Save();
    if (!(flags & INIT_3DZOR_NO_PLUGINS)) FreeIOPlugins(FILE_3D);
}
