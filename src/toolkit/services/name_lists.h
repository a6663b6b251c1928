// Callbacks for changes in the host's lists of names. The host must provide the functions
// "ZemNameListNotificationAdd" and "ZemNLRenameNotificationAdd" (named_functions.h) before the
// first callback is registered. Only programs outside the repository use this header.
#pragma once

#include <cstdint>

enum btkNameListKind : uint32_t {
  BTK_NAME_LIST_0 = 0,
  BTK_NAME_LIST_1 = 1,
  BTK_NAME_LIST_RENAME = 2
};

// Called when a list of names changes. `kind` tells which list it is (BTK_NAME_LIST_...), and
// `data` is the argument of zem_name_list_notify_add. The host application determines the meaning
// of the other arguments.
using btkNameListCallback = void(uint32_t kind, void* data, uint32_t event, void* first,
                                 void* second);

void zem_name_list_notify_add(uint32_t kind, btkNameListCallback* callback, void* data);
int32_t zem_name_list_notify_remove(uint32_t kind, btkNameListCallback* callback, void* data);
void name_list_notify_dispatch(uint32_t kind, uint32_t event, void* first, void* second);

// ---- Functions that the host calls. They return 0

int32_t name_list_notify_relay0(uint32_t event, int32_t, int32_t, void* first);
int32_t name_list_notify_relay1(uint32_t event, int32_t, int32_t, void* first);
int32_t name_list_rename_relay(uint32_t event, int32_t, int32_t, void* first, void* second);
