// Services that this system doesn't have. The functions behave as if there were no printer, no
// window and no service manager, and set the last error (platform/win/error.h) to
// ERROR_NOT_SUPPORTED. Only programs outside the repository use this header.
#pragma once

#include <cstdint>

// ---- Background services of the system. All functions return 0

int32_t service_create(const char* name, const char* program);
int32_t service_start(const char* name);
int32_t service_stop(const char* name);
int32_t service_remove(const char* name);
int32_t service_exists(const char* name);
int32_t service_is_running(const char* name);
int32_t service_query_state(const char* name, uint32_t* state);  // sets `state` to 0

// Would add a folder to the user's search path. That isn't stored in the registry here, so this
// function does nothing and returns 0.
int32_t path_env_add_dir(const char* folder);

// ---- Printers

struct btkPrinter;
int32_t default_printer_name(char* name);  // makes `name` empty and returns 0
// Fails, because there are no printers: sets `printer` to null and returns 0.
int32_t printer_open(const char* name, const char* document, btkPrinter** printer);
// Fails, because there are no printers: reports an error and returns -1.
int32_t printer_write(btkPrinter** printer, const void* data, uint32_t count);
int32_t printer_close(btkPrinter** printer);  // returns 1, because nothing was open

// ---- Windows of processes

int32_t find_process_window(uint32_t process);  // always returns 0
int32_t set_close_target(int32_t process);      // returns `process`
int32_t close_target_window(int32_t message);   // always returns 0
