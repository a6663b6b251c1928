#include "structure/dvf/driver_hooks.h"

namespace {

int32_t zero() { return 0; }
int32_t one() { return 1; }
int32_t noLimit() { return -1; }
uint32_t allButThumbnails() {
  return DVF_DRIVER_STRUCTURE | DVF_DRIVER_SHAPES | DVF_DRIVER_DRAWINGS | DVF_DRIVER_REPORT_RECIPE |
         DVF_DRIVER_REPORT_SOURCE | DVF_DRIVER_REPORT_OUTPUT | DVF_DRIVER_REPORT_STAGES;
}
bool no() { return false; }
const char* noText() { return nullptr; }
dvfFile* noFile() { return nullptr; }
void nothing() {}

}  // namespace

dvfDriverHooks dvfDriver = {
    .runModeGet = zero,
    .orientationGet = zero,
    .flagsGet = allButThumbnails,
    .serverTypeGet = zero,
    .timeoutsSet = [](drcpFile*) {},
    .jobNumberGet = one,
    .levelGet = one,
    .singleLevelDepthGet = noLimit,
    .singleLevelModeGet = zero,
    .commandGetTop = noFile,
    .fileCacheGet = noFile,
    .outputPathGet = noText,
    .stageReport = [](int32_t, const char*) {},
    .progressPercent = [](int32_t, int32_t) {},
    .progressComplete = nothing,
    .outputFileSet = [](const char*) {},
    .packageSyncReset = nothing,
    .packageSyncFlagSet = nothing,
    .packageSyncFlagGet = no,
    .packageSyncDirGet = noText,
    .textureInfoRead = [](const char*, dvfTextureInput*) { return true; },
    .dataManagementOpen = nullptr,
    .packageExportAdd = nullptr,
    .externalWriterLoad = [](dvfFile*, const char*, dvfExternalWriter*) { return false; },
    .externalExtensionGet = noText,
};
