#include "toolkit/services/missing.h"

#include "toolkit/report/errors.h"
#include "toolkit/runtime/system_calls.h"

namespace {

int32_t unsupported() {
  win::SetLastError(win::ERROR_NOT_SUPPORTED);
  return 0;
}

}  // namespace

int32_t service_create(const char*, const char*) { return unsupported(); }
int32_t service_start(const char*) { return unsupported(); }
int32_t service_stop(const char*) { return unsupported(); }
int32_t service_remove(const char*) { return unsupported(); }
int32_t service_exists(const char*) { return unsupported(); }
int32_t service_is_running(const char*) { return unsupported(); }
int32_t service_query_state(const char*, uint32_t* state) {
  *state = 0;
  return unsupported();
}

int32_t path_env_add_dir(const char*) { return unsupported(); }

int32_t default_printer_name(char* name) {
  name[0] = 0;
  return unsupported();
}
int32_t printer_open(const char*, const char*, btkPrinter** printer) {
  *printer = nullptr;
  return unsupported();
}
int32_t printer_write(btkPrinter**, const void*, uint32_t) {
  dbg_err_crash("WIN32_write_printer", "Attempt to print w/o opening ptr");
  return -1;
}
int32_t printer_close(btkPrinter**) { return 1; }

int32_t find_process_window(uint32_t) { return unsupported(); }
int32_t set_close_target(int32_t process) { return process; }
int32_t close_target_window(int32_t) { return unsupported(); }
