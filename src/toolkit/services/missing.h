// Services that this system doesn't have, for programs that ask all the same: each answers as where there is no printer,
// no window and no manager of services. The last error (platform/win/error.h) is ERROR_NOT_SUPPORTED then.
#pragma once

#include <cstdint>

// ---- Programs that the system runs in the background. Always 0

int32_t service_create(const char* name, const char* program);
int32_t service_start(const char* name);
int32_t service_stop(const char* name);
int32_t service_remove(const char* name);
int32_t service_exists(const char* name);
int32_t service_is_running(const char* name);
int32_t service_query_state(const char* name, uint32_t* state);  // which becomes 0

// The user's search path isn't kept in the registry.
int32_t path_env_add_dir(const char* folder);  // 0

// ---- Printers

struct btkPrinter;
int32_t default_printer_name(char* name);                                            // "", and 0
int32_t printer_open(const char* name, const char* document, btkPrinter** printer);  // null, and 0
int32_t printer_write(btkPrinter** printer, const void* data, uint32_t count);  // -1, with a report
int32_t printer_close(btkPrinter** printer);  // 1: nothing was open

// ---- Windows of processes

int32_t find_process_window(uint32_t process);  // 0
int32_t set_close_target(int32_t process);      // the same number
int32_t close_target_window(int32_t message);   // 0
