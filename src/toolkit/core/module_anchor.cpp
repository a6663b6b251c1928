#include "toolkit/core/module_anchor.h"

#include <dlfcn.h>

#include <algorithm>

#include "toolkit/core/context.h"
#include "toolkit/core/thread_context.h"

namespace {

using Cleanups = btkList<btkCleanup>;

const void* moduleOf(const void* anchor) {
  Dl_info info;
  return anchor && dladdr(anchor, &info) ? info.dli_fbase : nullptr;
}

// A clean-up is a function that is called when a module, which is a program or library, ends.
// Returns the index of the last clean-up in the list that belongs to `module`, or -1. If `function`
// isn't null, only clean-ups that call this function count.
int32_t lastOf(const Cleanups& list, const void* module, void (*function)(void*)) {
  int32_t i = list.count - 1;
  while (i >= 0 &&
         (list.data[i].module != module || (function && list.data[i].function != function))) {
    i--;
  }
  return i;
}

// A clean-up is a function that is called when a module, which is a program or library, ends.
// Removes the last clean-up that belongs to `module` from the list and returns it. If `function`
// isn't null, only clean-ups that call this function count. `argument` may be null; it receives the
// argument of the clean-up. When there is none, the result has a null function.
btkCleanup take(Cleanups* list, const void* module, void (*function)(void*), void** argument) {
  const int32_t place = module ? lastOf(*list, module, function) : -1;
  if (place < 0) return {};
  const btkCleanup taken = list->data[place];
  list->remove(place);
  if (argument) *argument = taken.argument;
  return taken;
}

// Calls use(list) for each thread, where `list` contains the functions that are called when the
// thread ends (clean-ups).
template <class Use>
void forEachThread(const LIBS_CTX& library, const Use& use) {
  const btkList<btkThreadContext*>& threads = library.root->threads;
  for (int32_t i = threads.count - 1; i >= 0; i--) {
    const btkList<btkThreadModuleContext*>& records = threads.data[i]->modules;
    if (library.number >= records.count) continue;
    if (btkThreadModuleContext* record = records.data[library.number]) use(&record->cleanups);
  }
}

bool hasRegistered(LIBS_CTX* library, const void* module) {
  bool has = lastOf(library->cleanups, module, nullptr) >= 0;
  forEachThread(*library,
                [&](const Cleanups* list) { has |= lastOf(*list, module, nullptr) >= 0; });
  return has;
}

int32_t add(Cleanups* list, const void* module, void (*function)(void*), void* argument) {
  if (!list || !module || !function) return -1;
  const bool isFirst = !hasRegistered(btk_get_library_context(), module);
  return list->add({function, argument, module}) ? isFirst : -1;
}

Cleanups* ofModule() {
  LIBS_CTX* library = btk_get_library_context();
  return library ? &library->cleanups : nullptr;
}
Cleanups* ofThread() {
  btkThreadModuleContext* record = btk_thread_context_module();
  return record ? &record->cleanups : nullptr;
}

}  // namespace

btkStatus btk_module_base(uintptr_t* base, const void* address) {
  if (!base || !address) return BTK_E_INVALID_ARG;
  const void* module = moduleOf(address);
  if (!module) return BTK_E_MODULE_NOT_FOUND;
  *base = reinterpret_cast<uintptr_t>(module);
  return BTK_E_OK;
}

// A module that is being unloaded holds the lock of the system's loader and waits for the library
// lock. Finding a module takes the loader's lock, too, so that has to happen first.
#define BTK_ANCHORED(owner, list)                                                      \
  int32_t btk_##owner##_register_object(const void* anchor, void (*function)(void*),   \
                                        void* argument) {                              \
    const void* module = moduleOf(anchor);                                             \
    const btkLibraryLock lock;                                                         \
    return add(list(), module, function, argument);                                    \
  }                                                                                    \
  int32_t btk_##owner##_unregister_object(const void* anchor, void (*function)(void*), \
                                          void** argument) {                           \
    const void* module = moduleOf(anchor);                                             \
    const btkLibraryLock lock;                                                         \
    Cleanups* all = list();                                                            \
    return all && function && take(all, module, function, argument).function;          \
  }                                                                                    \
  void (*btk_##owner##_pop_object(const void* anchor, void** argument))(void*) {       \
    const void* module = moduleOf(anchor);                                             \
    const btkLibraryLock lock;                                                         \
    Cleanups* all = list();                                                            \
    return all ? take(all, module, nullptr, argument).function : nullptr;              \
  }
BTK_ANCHORED(module, ofModule)
BTK_ANCHORED(thread, ofThread)
#undef BTK_ANCHORED

void btk_unregister_module(const void* anchor) {
  const void* module = moduleOf(anchor);
  const btkLibraryLock lock;
  LIBS_CTX* library = btk_get_library_context();
  if (!module || !library) return;
  const auto run = [module](Cleanups* list) {
    for (btkCleanup next; (next = take(list, module, nullptr, nullptr)).function;) {
      next.function(next.argument);
    }
  };
  forEachThread(*library, run);
  run(&library->cleanups);
}

int32_t btk_module_reference(btkLibraryReference* reference) {
  const btkLibraryLock lock;
  if (reference->status != BTK_E_NOT_INITIALIZED) return reference->status;
  reference->status = reference->initialise();
  btk_module_register_object([](void* own) { static_cast<btkLibraryReference*>(own)->release(); },
                             reference);
  return reference->status;
}
