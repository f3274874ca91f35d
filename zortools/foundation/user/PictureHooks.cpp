/*
 * Holds the installed picture hooks in one atomic pointer for all threads.
 */
#include "zortools/foundation/user/PictureHooks.h"

#include <atomic>

namespace {
std::atomic<CPictureHooks*> g_hooks = nullptr;
}

void SetPictureHooks(CPictureHooks* hooks) { g_hooks = hooks; }

CPictureHooks* GetPictureHooks() { return g_hooks; }
