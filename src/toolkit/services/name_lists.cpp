#include "toolkit/services/name_lists.h"

#include "platform/plat/module.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/services/named_functions.h"

namespace {

struct name_list_notify_rec {
  btkNameListCallback* callback;
  uint32_t kind;
  void* data;
  name_list_notify_rec* next;
  int32_t active;  // 0: the record can be used again
};

// The host application has lists of names, and callbacks are called when these change. This is the
// callback that was registered last; each one points to the one before it. No lock protects this
// variable and the next one, since only one thread of the host application uses them.
constinit name_list_notify_rec* latest = nullptr;
constinit bool isHooked = false;

__attribute__((destructor)) void freeRecords() {
  if (plat::IsProcessExiting()) return;
  while (name_list_notify_rec* record = latest) {
    latest = record->next;
    freemem(record);
  }
}

void hookHost() {
  using AddList = int32_t(int32_t kind, decltype(&name_list_notify_relay0) relay, int32_t, int32_t);
  using AddRename = int32_t(decltype(&name_list_rename_relay) relay, int32_t, int32_t);
  auto* addList = reinterpret_cast<AddList*>(zem_call("ZemNameListNotificationAdd"));
  auto* addRename = reinterpret_cast<AddRename*>(zem_call("ZemNLRenameNotificationAdd"));
  addList(BTK_NAME_LIST_0, name_list_notify_relay0, 0, 0);
  addList(BTK_NAME_LIST_1, name_list_notify_relay1, 0, 0);
  addRename(name_list_rename_relay, 0, 0);
  isHooked = true;
}

name_list_notify_rec* freeRecord() {
  for (name_list_notify_rec* record = latest; record; record = record->next) {
    if (!record->active) return record;
  }
  auto* added = static_cast<name_list_notify_rec*>(getmem(sizeof(name_list_notify_rec)));
  if (!added) return nullptr;
  added->next = latest;
  return latest = added;
}

}  // namespace

void zem_name_list_notify_add(uint32_t kind, btkNameListCallback* callback, void* data) {
  if (!isHooked) hookHost();
  name_list_notify_rec* record = callback ? freeRecord() : nullptr;
  if (record) *record = {callback, kind, data, record->next, 1};
}

int32_t zem_name_list_notify_remove(uint32_t kind, btkNameListCallback* callback, void* data) {
  for (name_list_notify_rec* record = latest; record; record = record->next) {
    if (!record->active || record->callback != callback || record->kind != kind ||
        record->data != data) {
      continue;
    }
    record->active = 0;
    return 1;
  }
  return 0;
}

void name_list_notify_dispatch(uint32_t kind, uint32_t event, void* first, void* second) {
  for (const name_list_notify_rec* record = latest; record; record = record->next) {
    if (record->active && record->kind == kind) {
      record->callback(kind, record->data, event, first, second);
    }
  }
}

int32_t name_list_notify_relay0(uint32_t event, int32_t, int32_t, void* first) {
  name_list_notify_dispatch(BTK_NAME_LIST_0, event, first, nullptr);
  return 0;
}
int32_t name_list_notify_relay1(uint32_t event, int32_t, int32_t, void* first) {
  name_list_notify_dispatch(BTK_NAME_LIST_1, event, first, nullptr);
  return 0;
}
int32_t name_list_rename_relay(uint32_t event, int32_t, int32_t, void* first, void* second) {
  name_list_notify_dispatch(BTK_NAME_LIST_RENAME, event, first, second);
  return 0;
}
