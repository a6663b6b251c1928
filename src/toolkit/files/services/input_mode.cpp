#include "toolkit/files/services/input_mode.h"

#include "toolkit/files/handles/notifications.h"
#include "toolkit/report/switches.h"

namespace {

constexpr int32_t kModeChanges = 0;  // number of the event

btkFunction* untyped(btkInputModeListener* listener) {
  return reinterpret_cast<btkFunction*>(listener);
}

}  // namespace

void set_input_mode(int32_t mode) {
  if (btkStoreInputMode(mode) == mode) return;
  zemForEachListener(input_mode_key(), kModeChanges,
                     [mode](btkFunction* listener, int32_t id, void* data) {
                       reinterpret_cast<btkInputModeListener*>(listener)(id, nullptr, mode, data);
                       return true;
                     });
}

int32_t input_mode_listen(btkInputModeListener* listener, void* data) {
  return zem_notification_add(input_mode_key(), kModeChanges, untyped(listener), data, nullptr);
}

int32_t input_mode_unlisten(btkInputModeListener* listener) {
  const int32_t key = input_mode_key();
  while (zem_notification_is_registered(key, kModeChanges, untyped(listener))) {
    zem_notification_remove_func(key, kModeChanges, untyped(listener));
  }
  return 0;
}

int32_t input_mode_unlisten_id(int32_t id) {
  zem_notification_remove_id(input_mode_key(), kModeChanges, id);
  return 0;
}

int32_t input_mode_key() {
  static const int32_t key = zem_notification_add_application("inputmode");
  return key;
}
