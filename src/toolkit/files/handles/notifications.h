// Events: one module announces them, and others listen without being linked to it.
//
// An application registers its name and gets a key. Its events are numbered, and listeners are
// functions that are added to an event. Announcer and listeners agree on the arguments; the first
// two are always the listener's id and its data.
//
//   zemForEachListener(key, event, [&](btkFunction* function, int32_t id, void* data) {
//     return reinterpret_cast<Listener*>(function)(id, data, file) == 0;  // false ends the loop
//   });
//
// Listeners may be added and removed within the loop: none is skipped or called twice. Only one
// thread at a time may use an event.
#pragma once

#include <cstdint>

#include "toolkit/services/named_functions.h"

int32_t zem_notification_add_application(const char* name);  // -1 when the name is taken

using btkNotificationRelease = void(void** data);
// Adds a listener, the function `function`, to an event of the application with the key
// `application`. Returns the listener's id, or -1 after reporting an error. `release` is called
// when the listener is removed, and may be null.
int32_t zem_notification_add(int32_t application, int32_t event, btkFunction* function, void* data,
                             btkNotificationRelease* release);

// A listener is a function that was added to an event, together with data that it gets. Removes the
// listener that was added last with this function and this data. If `data` is null, the data may be
// any.
void zem_notification_remove(int32_t application, int32_t event, btkFunction* function,
                             const void* data);
void zem_notification_remove_func(int32_t application, int32_t event, btkFunction* function);
void zem_notification_remove_id(int32_t application, int32_t event, int32_t id);

int32_t zem_notification_is_registered(int32_t application, int32_t event, btkFunction* function);

struct Zem_notify_pos {
  int32_t application, event;
  int32_t changes, index, id;  // at the last step; -1 before the first step and after the end
};
void zem_notifications_init_loop(int32_t application, int32_t event, Zem_notify_pos* position);
// A listener is a function that was added to an event. Gets the next listener of the event `event`
// and returns 1, or 0 after the last one. The three result pointers may be null. Begin with a new
// `position`, and pass the same one each time. It remembers the last listener.
int32_t zem_notifications_get_next(int32_t application, int32_t event, Zem_notify_pos* position,
                                   btkFunction** function, int32_t* id, void** data);

// Calls each function that was added to an event (listener), and passes it only its id and the data
// with which it was added. Always returns 0.
int32_t zem_notifications_call_all(int32_t application, int32_t event);

// Calls `visit` for each function that was added to an event (listener), with the function, its id
// and its data, until `visit` returns false.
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
