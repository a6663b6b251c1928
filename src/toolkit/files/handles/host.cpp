#include "toolkit/files/host.h"

namespace {

constinit pfaHost host = {};

}  // namespace

int32_t pfa_notification_key() {
  static const int32_t key = zem_notification_add_application("ctpfa");
  return key;
}

void pfa_set_host_callbacks(const pfaHost* functions) { host = functions ? *functions : pfaHost{}; }

const pfaHost& pfaHostFunctions() { return host; }
