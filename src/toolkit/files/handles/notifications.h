// Events that one part of the toolkit announces and others listen to, neither linked to the other.
//
// An application registers its name and gets a key. Its events have numbers, and whoever listens adds a function to
// one of them. The arguments are a matter between both sides; the first two are the listener's id and its data.
//
//   zemForEachListener(key, event, [&](btkFunction* function, int32_t id, void* data) {
//     return reinterpret_cast<Listener*>(function)(id, data, file) == 0;  // until one has an answer
//   });
//
// Listeners may be added and removed within the loop: none is left out or called twice. One thread at a time uses an
// event.
#pragma once

#include <cstdint>

#include "toolkit/report/named_functions.h"

int32_t zem_notification_add_application(const char* name);  // -1 when the name is taken

// The listener's id, or -1. `release` is called when the listener goes, and may be null.
using btkNotificationRelease = void(void** data);
int32_t zem_notification_add(int32_t application, int32_t event, btkFunction* function, void* data,
                             btkNotificationRelease* release);

// The one that was added last. Null data fits all.
void zem_notification_remove(int32_t application, int32_t event, btkFunction* function,
                             const void* data);
void zem_notification_remove_func(int32_t application, int32_t event, btkFunction* function);
void zem_notification_remove_id(int32_t application, int32_t event, int32_t id);

int32_t zem_notification_is_registered(int32_t application, int32_t event, btkFunction* function);

struct Zem_notify_pos {
  int32_t application, event;
  int32_t changes, index, id;  // of the last step; -1 before the first and after the last
};
void zem_notifications_init_loop(int32_t application, int32_t event, Zem_notify_pos* position);
// 0 at the end. The results may be null.
int32_t zem_notifications_get_next(int32_t application, int32_t event, Zem_notify_pos* position,
                                   btkFunction** function, int32_t* id, void** data);

// Calls each with its id and its data. 0.
int32_t zem_notifications_call_all(int32_t application, int32_t event);

// Calls `visit` with each listener, its id and its data, until it answers false.
template <class Visit>
void zemForEachListener(int32_t key, int32_t event, Visit visit) {
  Zem_notify_pos position;
  zem_notifications_init_loop(key, event, &position);
  btkFunction* function;
  int32_t id;
  void* data;
  while (zem_notifications_get_next(key, event, &position, &function, &id, &data)) {
    if (!visit(function, id, data)) return;
  }
}
