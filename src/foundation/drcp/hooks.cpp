#include "foundation/drcp/hooks.h"

// Until the higher layers set them, these functions stand for an empty tree in the standard mode.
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
