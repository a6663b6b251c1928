// What the program that uses the toolkit can add to portable file access: listeners for its events,
// and functions for the program's own models. Both are optional.
#pragma once

#include "toolkit/files/handles/notifications.h"

struct pfa;

// ---- Events. Listeners are added with a key and an event number (notifications.h). A listener
// receives its id, its data, and then the arguments listed here; it returns int32_t

enum pfaEvent : int32_t {
  // pfa* dir, pfa** instead: non-zero when `instead` was set to another folder
  PFA_ASKS_CUR_DIR = 1,
  PFA_CHANGES_CUR_DIR = 2,  // same arguments as PFA_ASKS_CUR_DIR
  PFA_AUTOCACHE = 3,        // int32_t now, int32_t before
  // pfa* file, const char* mode, pfa** instead: a status other than 0 cancels the open
  PFA_OPENS_FILE = 4,
  PFA_OPENED_FILE = 5,  // pfa* file, const char* mode, pfa* instead
  // pfa* dir, int32_t flags, pfa** instead: a status other than 0 cancels the open
  PFA_OPENS_DIR = 6,
  PFA_OPENED_DIR = 7,   // pfa* dir, int32_t flags
  PFA_MOVED_FILE = 8,   // pfa* from, pfa* to
  PFA_COPIED_FILE = 9,  // pfa* from, pfa* to
};
int32_t pfa_notification_key();

// Calls the listeners one after another until one returns a value other than 0, and returns that
// value.
template <class... Arguments>
int32_t pfaAskListeners(pfaEvent event, Arguments... arguments) {
  using Listener = int32_t(int32_t, void*, Arguments...);
  int32_t answer = 0;
  zemForEachListener(pfa_notification_key(), event, [&](btkFunction* call, int32_t id, void* data) {
    answer = reinterpret_cast<Listener*>(call)(id, data, arguments...);
    return answer == 0;
  });
  return answer;
}

// Calls all listeners and ignores what they return.
template <class... Arguments>
void pfaTellListeners(pfaEvent event, Arguments... arguments) {
  using Listener = int32_t(int32_t, void*, Arguments...);
  zemForEachListener(pfa_notification_key(), event, [&](btkFunction* call, int32_t id, void* data) {
    reinterpret_cast<Listener*>(call)(id, data, arguments...);
    return true;
  });
}

// ---- The program's models. Their objects belong to the program, so they are void pointers here.
// Lists are growing arrays (memory/array.h) that the caller frees

struct pfaHost {
  // Returns the value of "PDM_WORKSPACE" or "PDM_COMMONSPACE"; null for other names.
  const char16_t* (*text)(const char16_t* name);
  void* (*contextOf)(int32_t objectType, const char* model);  // an object, or null
  // Lists the takers, which receive objects of models, for an object type and a kind, or for given
  // objects. Both return the number of takers.
  int32_t (*takersOfType)(void* registry, int32_t objectType, int32_t kind, void*** takers);
  int32_t (*takersOfObjects)(void* registry, int32_t count, void* const* objects, int32_t flags,
                             void*** takers);
  int32_t (*give)(void* taker, const char* model);  // 0 on failure
  void (*releaseTaker)(void** taker);
  void (*releaseObject)(void** object);
  bool (*isOfKind)(void* object, int64_t value, int32_t kind);
};

// Null removes all functions.
void pfa_set_host_callbacks(const pfaHost* functions);
const pfaHost& pfaHostFunctions();
