#include "foundation/drcp/hooks.h"

// Libraries that use this one replace these functions by their own. Until then, the functions
// return the values for a product without components and for DRCP_ORIENTATION_STANDARD.
drcpHookTable drcpHooks = {
    []() -> int32_t { return DRCP_ORIENTATION_STANDARD; },
    [](const dvfAssembly*) -> dvfAssembly* { return nullptr; },
    [](const dvfAssembly*) -> dvfAssembly* { return nullptr; },
    [](const dvfAssembly*) -> dvfAssembly* { return nullptr; },
    [](const dvfAssembly*) -> const char* { return nullptr; },
    [](const dvfAssembly*) -> const char* { return nullptr; },
    [](const dvfAssembly*) { return false; },
    [](const dvfAssembly*) -> int32_t { return 0; },
    [](dvfAssembly*, dvfStateItem*) {},
};
