/*
 * Keeps one counted record for each open library in a linked list, keyed by the corrected file
 * name. Opening searches that list first: a hit raises the count, a miss loads the library and
 * links a new record at the front. Closing lowers the count and, at zero, unloads the library,
 * unlinks its record and frees it. Symbol lookup goes through the handle in the record, and
 * opening uses the same lookup to find the info function.
 */
#include "foundation/dso/shared_object.h"

#include <cassert>
#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/init.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "platform/plat/module.h"

namespace {

enum MonitorBit : uint32_t {
  MONITOR_OPEN = 0x1,
  MONITOR_CLOSE = 0x2,
  MONITOR_SYMBOL = 0x4,
  MONITOR_INFO = 0x8,
};

constexpr int kNotLoaded = 126;  // an error number for messages, since the system gives only a text

// Stays 0 until dsoInit has registered the module, so it also serves as the flag for that.
int32_t monitor = 0;
dsoFile* loaded = nullptr;  // list of loaded libraries, the newest first

// Keeps the low 32 bits to fit the %x in the messages: 0x7f12345678 is shown as 0x12345678. The
// result can't be turned back into a pointer.
uint32_t address(const void* pointer) {
  return static_cast<uint32_t>(reinterpret_cast<uintptr_t>(pointer));
}

// Compares byte for byte, so the caller must pass a corrected name, the form that the records
// hold.
dsoFile* findLoaded(const char* name) {
  for (dsoFile* file = loaded; file; file = file->next) {
    dpgMonitor(monitor, MONITOR_OPEN, "dsoFileOpen: Comparing %s with %s\n", name, file->name);
    if (strcmp(name, file->name) == 0) return file;
  }
  return nullptr;
}

// Frees only the memory. The library must be unloaded and the record out of the list before this.
void release(dsoFile* file) {
  free(file->name);
  free(file);
}

}  // namespace

void dsoInit() {
  if (monitor) return;
  dpgInit();
  monitor = dpgMonitorModuleRegister("dso");
  dpgMonitorModuleSetInfo(monitor, "Shared Object Library", DPG_VERSION,
                          "1 opening, 2 closing, 4 functions, 8 versions");
}

dsoFile* dsoFileOpen(const char* name, bool requireInfo) {
  dsoInit();
  if (!name || !*name) return nullptr;
  dpgMonitor(monitor, MONITOR_OPEN, "dsoFileOpen: Called with %s\n", name);
  dpgOwned<char> corrected(dpgFileNameCorrect(name));

  if (dsoFile* file = findLoaded(corrected.get())) {
    dpgMonitor(monitor, MONITOR_OPEN, "dsoFileOpen: Performing version check for %s\n", file->name);
    // Each hit is a further use that needs its own dsoFileClose.
    file->refCount++;
    dpgMonitor(monitor, MONITOR_OPEN,
               "dsoFileOpen: %s already open. Count is now %d, returning 0x%x\n", file->name,
               file->refCount, address(file));
    return file;
  }

  dpgMonitor(monitor, MONITOR_OPEN, "dsoFileOpen: %s is not open. Attempting to open now\n",
             corrected.get());
  // The zeroed memory matters: `info` stays null unless it is required below, and dsoFileGetInfo
  // tests for that.
  dsoFile* file = static_cast<dsoFile*>(dpgCalloc(1, sizeof(dsoFile)));
  // The record now owns the name, so release() frees both.
  file->name = corrected.release();
  dpgMonitor(monitor, MONITOR_OPEN, "dsoFileOpen: Got dsoFile *memory for %s\n", file->name);

  file->module = dsoLoadLibrary(file->name);
  if (!file->module) {
    dpgMonitor(monitor, MONITOR_OPEN, "dsoFileOpen: %s\n", plat::ModuleError().c_str());
    dpgError(14000, 1, "dso: Failed to open library \"%s\" (Error %d)\n", file->name, kNotLoaded);
    release(file);
    return nullptr;
  }
  if (requireInfo) {
    dpgMonitor(monitor, MONITOR_OPEN, "dsoFileOpen: Performing version check for %s\n", file->name);
    // This works before the record is in the list, because the lookup needs only its handle and
    // name.
    file->info = reinterpret_cast<int32_t (*)()>(dsoFileGetSymbolAddress(file, "dapiFileInfo"));
    if (!file->info) {
      dpgError(14001, 1, "File \"%s\" is not a valid DAPI shared object\n", file->name);
      plat::ModuleUnload(file->module);
      release(file);
      return nullptr;
    }
  }
  file->refCount = 1;
  // Linked only after every check has passed, so findLoaded never meets a refused library and the
  // failure paths have nothing to unlink.
  file->next = loaded;
  loaded = file;
  dpgMonitor(monitor, MONITOR_OPEN,
             "dsoFileOpen: %s now open OK. Count is now %d, returning 0x%x\n", file->name,
             file->refCount, address(file));
  return file;
}

int dsoFileClose(dsoFile* file) {
  if (!file) return -1;
  dpgMonitor(monitor, MONITOR_CLOSE, "dsoFileClose: Called with 0x%x\n", address(file));
  dpgMonitor(monitor, MONITOR_CLOSE, "dsoFileClose: Current count for %s is %d\n", file->name,
             file->refCount);
  assert(file->refCount > 0);
  // After two opens, the first close lowers the count from 2 to 1 and returns here; the second
  // reaches 0 and unloads.
  if (--file->refCount > 0) {
    dpgMonitor(monitor, MONITOR_CLOSE, "dsoFileClose: Library %s still in use. New count is %d.\n",
               file->name, file->refCount);
    return 0;
  }

  dpgMonitor(monitor, MONITOR_CLOSE, "dsoFileClose: About to close library %s.\n", file->name);
  int result = 0;
  if (plat::ModuleUnload(file->module)) {
    dpgMonitor(monitor, MONITOR_CLOSE, "dsoFileClose: Closed library %s OK. Removing from list\n",
               file->name);
  } else {
    // A failed unload changes only the result. The record is still removed and freed, so `file` is
    // invalid either way.
    result = dpgError(14002, 1, "Failed to close shared object \"%s\" (Error %d)\n", file->name,
                      kNotLoaded);
  }
  // `link` points to the pointer that leads to `file`, so the head needs no special case. With the
  // list C, B, A, closing B stops at the `next` of C and sets it to A.
  dsoFile** link = &loaded;
  while (*link && *link != file) link = &(*link)->next;
  if (*link) *link = file->next;
  dpgMonitor(monitor, MONITOR_CLOSE,
             "dsoFileClose: Removed %s from list. About to dpgFree memory.\n", file->name);
  release(file);
  dpgMonitor(monitor, MONITOR_CLOSE, "dsoFileClose: Free memory complete.\n");
  return result;
}

void* dsoFileGetSymbolAddress(dsoFile* file, const char* symbol) {
  // This may precede the null check because address() only converts the pointers and doesn't
  // follow them.
  dpgMonitor(monitor, MONITOR_SYMBOL, "dsoFileGetSymbolAddress: Called with 0x%x 0x%x\n",
             address(file), address(symbol));
  if (!file || !symbol) return nullptr;
  dpgMonitor(monitor, MONITOR_SYMBOL, "dsoFileGetSymbolAddress: Library %s, Symbol %s\n",
             file->name, symbol);
  void* found = plat::ModuleSymbol(file->module, symbol);
  if (found) {
    dpgMonitor(monitor, MONITOR_SYMBOL,
               "dsoFileGetSymbolAddress: Resolved symbol %s using %s. Address is 0x%x\n", symbol,
               file->name, address(found));
  } else {
    dpgMonitor(monitor, MONITOR_SYMBOL,
               "dsoFileGetSymbolAddress: Failed to resolve symbol %s using %s\n", symbol,
               file->name);
  }
  return found;
}

int32_t dsoFileGetInfo(dsoFile* file) {
  dpgMonitor(monitor, MONITOR_INFO, "dsoFileGetInfo: Called with 0x%x 0x%x\n", address(file),
             file ? address(reinterpret_cast<void*>(file->info)) : 0);
  // A library that has the function but was first opened without `requireInfo` also ends in the
  // warning below.
  if (file && file->info) return file->info();
  dpgWarning(1, "File \"%s\" has no info function\n", file ? file->name : "");
  return 0;
}

void* dsoLoadLibrary(const char* name) { return plat::ModuleLoad(name); }
