#include "toolkit/text/system_layer.h"

#include "toolkit/core/cleanup.h"
#include "toolkit/core/context.h"
#include "toolkit/core/registry.h"
#include "toolkit/core/start.h"
#include "toolkit/core/status.h"
#include "toolkit/text/letter_case.h"

namespace {

// How often the layer of this file (the toolkit with its conversion of letter case) was started and
// not stopped again. `status` is the result of its start. The library lock protects both variables
// and those below. The toolkit may hold that lock already when it calls useLayer or useOwn, so
// these functions don't take it.
constinit uint32_t starts = 0;
constinit int32_t status = BTK_E_NOT_INITIALIZED;
// The module "i18n" converts letter case by the rules of each language. The toolkit calls useLayer
// when that module is loaded, and useOwn when it is unloaded. `arrival` and `departure` are the
// numbers under which these two functions are registered. They are needed to cancel a registration
// whose function hasn't been called yet.
constinit int32_t arrival = kNoRegistration;
constinit int32_t departure = kNoRegistration;

void useLayer(const char*, const void*, void* data, void*) {
  arrival = kNoRegistration;
  const auto* layer = static_cast<const btkI18nLayer*>(data);
  if (layer && layer->narrow.lower) btk_casemap_install(layer);
}
void useOwn(const char*, const void*, void*, void*) {
  departure = kNoRegistration;
  btk_casemap_install(nullptr);
}

void stopFollowing(int32_t* hook) {
  if (*hook != kNoRegistration) btk_dlm_hook_remove(*hook);
  *hook = kNoRegistration;
}

}  // namespace

int32_t btk_oslayer_start_unconditional() {
  btk_ensure_initialized();
  const btkLibraryLock lock;
  const int32_t result = btk_initialize();
  btk_casemap_install(nullptr);
  arrival = btk_register_module_hook("i18n", useLayer, nullptr, nullptr, nullptr);
  departure = btk_register_module_removal_hook("i18n", useOwn, nullptr, nullptr, nullptr);
  return result;
}

void btk_oslayer_stop_unconditional() {
  const btkLibraryLock lock;
  stopFollowing(&departure);
  stopFollowing(&arrival);
  btk_casemap_install(nullptr);
  btk_terminate();
}

int32_t btk_oslayer_start() {
  btk_ensure_initialized();
  const btkLibraryLock lock;
  if (starts++ > 0) return status;
  status = BTK_E_IN_PROGRESS;
  return status = btk_oslayer_start_unconditional();
}

void btk_oslayer_stop() {
  const btkLibraryLock lock;
  if (starts == 0 || --starts > 0) return;
  btk_oslayer_stop_unconditional();
  status = BTK_E_NOT_INITIALIZED;
}

int32_t btk_oslayer_start_atexit() {
  const int32_t result = btk_oslayer_start();
  btk_module_register_object([](void*) { btk_oslayer_stop(); }, nullptr);
  return result;
}
