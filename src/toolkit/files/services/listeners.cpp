#include "toolkit/files/services/listeners.h"

int32_t pfa_notify_add(int32_t event, btkFunction* function, void* data,
                       btkNotificationRelease* release) {
  return zem_notification_add(pfa_notification_key(), event, function, data, release);
}
void pfa_notify_remove_func(int32_t event, btkFunction* function) {
  zem_notification_remove_func(pfa_notification_key(), event, function);
}
void pfa_notify_remove(int32_t event, int32_t id) {
  zem_notification_remove_id(pfa_notification_key(), event, id);
}
