// What the program around the toolkit may add to portable file access: listeners, and functions for its models.
// Nothing of it is there from the start, and every question has an answer without it.
#pragma once

#include "toolkit/files/handles/notifications.h"

struct pfa;

// ---- Events. A listener is added for a key and an event (notifications.h), and gets these arguments after its id and
// its data. All answer int32_t

enum pfaEvent : int32_t {
  PFA_ASKS_CUR_DIR = 1,     // pfa* dir, pfa** instead: not 0 when it hands back another one
  PFA_CHANGES_CUR_DIR = 2,  // the same
  PFA_AUTOCACHE = 3,        // int32_t now, int32_t before
  PFA_OPENS_FILE = 4,   // pfa* file, const char* mode, pfa** instead: a status other than 0 ends it
  PFA_OPENED_FILE = 5,  // pfa* file, const char* mode, pfa* instead
  PFA_OPENS_DIR = 6,    // pfa* dir, int32_t flags, pfa** instead: a status other than 0 ends it
  PFA_OPENED_DIR = 7,   // pfa* dir, int32_t flags
  PFA_MOVED_FILE = 8,   // pfa* from, pfa* to
  PFA_COPIED_FILE = 9,  // pfa* from, pfa* to
};
int32_t pfa_notification_key();

// Asks one listener after the other until one answers something else than 0. That is the answer.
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

// Tells all of them, whatever they answer.
template <class... Arguments>
void pfaTellListeners(pfaEvent event, Arguments... arguments) {
  using Listener = int32_t(int32_t, void*, Arguments...);
  zemForEachListener(pfa_notification_key(), event, [&](btkFunction* call, int32_t id, void* data) {
    reinterpret_cast<Listener*>(call)(id, data, arguments...);
    return true;
  });
}

// ---- The host's models: objects and whoever takes them are its own, and stay untyped here. Lists are growing arrays
// (memory/array.h) that the caller frees

struct pfaHost {
  const char16_t* (*text)(
      const char16_t* name);  // "PDM_WORKSPACE", "PDM_COMMONSPACE"; null for others
  void* (*contextOf)(int32_t objectType, const char* model);  // an object, or null
  // How many there are for a type and a kind, and for some objects.
  int32_t (*takersOfType)(void* registry, int32_t objectType, int32_t kind, void*** takers);
  int32_t (*takersOfObjects)(void* registry, int32_t count, void* const* objects, int32_t flags,
                             void*** takers);
  int32_t (*give)(void* taker, const char* model);  // 0: it failed
  void (*releaseTaker)(void** taker);
  void (*releaseObject)(void** object);
  bool (*isOfKind)(void* object, int64_t value, int32_t kind);
};

// Null takes all of them away.
void pfa_set_host_callbacks(const pfaHost* functions);
const pfaHost& pfaHostFunctions();
