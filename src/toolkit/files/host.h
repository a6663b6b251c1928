// What the program that uses the toolkit can add to portable file access: listeners for its events,
// and functions for the program's own models. Both are optional.
#pragma once

#include "toolkit/files/handles/notifications.h"

struct pfa;

// ---- Events

// Events to which the program can listen; notifications.h tells how. A listener is called with its
// id, its data, and then the arguments that are listed here. It returns int32_t.
enum pfaEvent : int32_t {
  // Announced when somebody asks for the current folder. Arguments: pfa* dir, pfa** instead. A
  // function that listens to this event may set `*instead` to another folder, which is used as the
  // current one. It then returns a value other than 0.
  PFA_ASKS_CUR_DIR = 1,
  PFA_CHANGES_CUR_DIR = 2,  // same arguments as PFA_ASKS_CUR_DIR
  PFA_AUTOCACHE = 3,        // int32_t now, int32_t before
  // Announced before a file is opened. Arguments: pfa* file, const char* mode, pfa** instead. A
  // function that listens to this event may set `*instead` to another file, which is opened in
  // place of this one. If it returns a status other than 0, nothing is opened.
  PFA_OPENS_FILE = 4,
  PFA_OPENED_FILE = 5,  // pfa* file, const char* mode, pfa* instead
  // Announced before a folder is opened. Arguments: pfa* dir, int32_t flags, pfa** instead. A
  // function that listens to this event may set `*instead` to another folder, which is opened in
  // place of this one. If it returns a status other than 0, nothing is opened.
  PFA_OPENS_DIR = 6,
  PFA_OPENED_DIR = 7,   // pfa* dir, int32_t flags
  PFA_MOVED_FILE = 8,   // pfa* from, pfa* to
  PFA_COPIED_FILE = 9,  // pfa* from, pfa* to
};
int32_t pfa_notification_key();

// Calls the functions that were added to an event (listeners) one after another until one returns a
// value other than 0, and returns that value. Returns 0 if none does.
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

// Calls all functions that were added to an event (listeners), and ignores what they return.
template <class... Arguments>
void pfaTellListeners(pfaEvent event, Arguments... arguments) {
  using Listener = int32_t(int32_t, void*, Arguments...);
  zemForEachListener(pfa_notification_key(), event, [&](btkFunction* call, int32_t id, void* data) {
    reinterpret_cast<Listener*>(call)(id, data, arguments...);
    return true;
  });
}

// ---- The program's models

// Functions of the program for its models. Their objects belong to the program, so they are void
// pointers here. Lists are growing arrays (memory/array.h) that the caller frees.
struct pfaHost {
  // Returns how file names begin in a space of the server for product data, such as
  // "hdws://server/own/". `name` is "PDM_WORKSPACE" for the user's workspace or "PDM_COMMONSPACE"
  // for the common space. Returns null for other names.
  const char16_t* (*text)(const char16_t* name);
  void* (*contextOf)(int32_t objectType, const char* model);  // an object, or null
  // Objects that were read from a model file are given to takers, which are receivers in the
  // program. These two functions list them: takersOfType for an object type and a kind,
  // takersOfObjects for given objects. Both return the number of takers. `registry` is the value
  // that the program has set with tarn_set_ndreg.
  int32_t (*takersOfType)(void* registry, int32_t objectType, int32_t kind, void*** takers);
  int32_t (*takersOfObjects)(void* registry, int32_t count, void* const* objects, int32_t flags,
                             void*** takers);
  int32_t (*give)(void* taker, const char* model);  // 0 on failure
  void (*releaseTaker)(void** taker);
  void (*releaseObject)(void** object);
  bool (*isOfKind)(void* object, int64_t value, int32_t kind);
};

// Tells the toolkit which functions of the program to call for its models, for instance to hand
// over objects that were read from a model file. Null removes them all.
void pfa_set_host_callbacks(const pfaHost* functions);
const pfaHost& pfaHostFunctions();
