#include "converter/client/older_interface.h"

#include <algorithm>
#include <cassert>

#include "converter/client/client.h"
#include "toolkit/report/console.h"
#include "toolkit/report/errors.h"

namespace {

// Calls the host's function with this name and returns its result. The first argument is always the
// application id, the number by which the host knows this plug-in. `arguments` follow it.
// `Function` is the type of the host's function.
template <class Function, class... T>
int callHost(const char* name, T... arguments) {
  void* function = find_host_function(name);
  if (!function) {
    dbg_err_crash(name, "couldn't find pointer to Tarn-side function");
    return ZEM_TK_GENERAL_ERROR;
  }
  int applicationId = -1;
  const char* textRoot = nullptr;
  get_app_context(&applicationId, &textRoot);
  return reinterpret_cast<Function*>(function)(applicationId, arguments...);
}

int callMenu(const char* function, const char* name, void* data) {
  return callHost<int(int, const char*, const char*, void*)>(function, name, get_menu_dir(), data);
}

// Calls one of the host's message functions. Such a function has 13 arguments besides the message
// folder. If `arguments` are fewer, null is passed for the rest, because the host reads only as
// many as the message needs. Returns the host's result.
int callMessage(const char* function, std::initializer_list<const void*> arguments) {
  using Text = const void*;
  constexpr size_t kMost = 13;
  assert(arguments.size() <= kMost);
  Text a[kMost] = {};
  std::copy_n(arguments.begin(), std::min(arguments.size(), kMost), a);
  return callHost<int(int, const char*, Text, Text, Text, Text, Text, Text, Text, Text, Text, Text,
                      Text, Text, Text)>(function, get_message_dir(), a[0], a[1], a[2], a[3], a[4],
                                         a[5], a[6], a[7], a[8], a[9], a[10], a[11], a[12]);
}

void refuse(const char* function) { msg_printf("function %s is not supported\n", function); }

void refuseHere(const char* function) {
  msg_printf("function %s is not supported in %s\n", function, "Zem Plus");
}

}  // namespace

int zemmenu_create(const char* name, void* data) {
  return callMenu("zemmenu_create_plus", name, data);
}

int zemmenu_expand(const char* name, void* data) {
  return callMenu("zemmenu_expand_plus", name, data);
}

int zemmsg_print(std::initializer_list<const void*> arguments) {
  return callMessage("zemmsg_print_plus", arguments);
}

int zemmsg_sprint(std::initializer_list<const void*> arguments) {
  return callMessage("zemmsg_sprint_plus", arguments);
}

int zemdev_main() {
  refuseHere("zemdev_main");
  return ZEM_TK_GENERAL_ERROR;
}

int zemdev_start_zemhost() {
  refuseHere("zemdev_start_zemhost");
  return ZEM_TK_GENERAL_ERROR;
}

void zemdev_set_interrupt_func() { refuseHere("zemdev_set_interrupt_func"); }

void ZemToolkitMain() { refuse("ZemToolkitMain"); }

int ZemHostStart() {
  refuse("ZemHostStart");
  return ZEM_TK_BAD_CONTEXT;
}

void ZemEventProcess() { refuse("ZemEventProcess"); }
