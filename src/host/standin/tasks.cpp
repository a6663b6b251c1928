// Tasks: functions of other plug-in libraries that this program loads and calls for the plug-in.
// These functions have the type `Task`.

#include <cstdio>

#include "host/standin/serve.h"
#include "platform/plat/module.h"
#include "platform/plat/path.h"
#include "platform/plat/text.h"

using namespace host;

namespace {

using Task = int (*)(const ZemArgument* arguments, ZemArgument** results);

}  // namespace

namespace serve {

// Loads a library and gives the handle that ZemToolkitTaskExecute needs to find tasks by name,
// until ZemToolkitDllUnload. On failure the handle is null, and the status is both stored and
// returned.
int ZemToolkitDllLoad(const char16_t*, const char16_t* library, const char16_t*, int,
                      ZemToolkitDll* handle, int* loadStatus, void*) {
  const std::string path = plat::ExistingPath(plat::ToUtf8(library));
  *handle = static_cast<ZemToolkitDll>(plat::ModuleLoad(path.c_str()));
  *loadStatus = *handle ? ZEM_TK_NO_ERROR : ZEM_TK_CANT_OPEN;
  // The status says only that the library can't be opened, so the reason goes to stderr.
  if (!*handle) fprintf(stderr, "host: %s\n", plat::ModuleError().c_str());
  return *loadStatus;
}

int ZemToolkitTaskExecute(ZemToolkitDll handle, const char* task, const ZemArgument* arguments,
                          ZemArgument** results) {
  // The cast can't check the signature, so the named function must really have the type `Task`.
  const auto function = reinterpret_cast<Task>(plat::ModuleSymbol(handle, task));
  return function ? function(arguments, results) : ZEM_TK_E_NOT_FOUND;
}

int ZemToolkitDllUnload(ZemToolkitDll handle) {
  plat::ModuleUnload(handle);
  return ZEM_TK_NO_ERROR;
}

int ZemArgumentZemarrayFree(ZemArgument** arguments) {
  if (!*arguments) return ZEM_TK_NO_ERROR;
  // The texts must go back before the array, which holds the pointers to them. For other kinds of
  // value, wideText isn't touched.
  for (int i = 0; i < arraySize(*arguments); i++) {
    ZemTaggedValue& value = (*arguments)[i].value;
    if (value.kind == ZEM_VALUE_TEXT) giveBack(value.wideText);
  }
  giveBack(*arguments);
  *arguments = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemValuedataWstringSet(ZemTaggedValue* value, const char16_t* text) {
  value->kind = ZEM_VALUE_TEXT;
  // Makes a text that ZemArgumentZemarrayFree can give back, so the caller keeps its own.
  value->wideText = handOutWide(plat::ToUtf8(text));
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
