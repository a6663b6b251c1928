#include "toolkit/files/handles/notifications.h"

#include <algorithm>
#include <deque>
#include <string>
#include <vector>

#include "platform/plat/lasting.h"
#include "toolkit/editing/trim.h"
#include "toolkit/report/errors.h"
#include "toolkit/threads/mutex.h"

namespace {

struct Listener {
  btkFunction* function;
  void* data;
  btkNotificationRelease* release;
  int32_t id;  // increases with each listener
};

struct Event {
  std::vector<Listener> listeners;
  int32_t changes = 0;
  int32_t nextId = 0;
};

struct Application {
  std::string name;
  std::vector<Event> events;
};

struct Registry {
  thrMutex lock;
  std::deque<Application> applications;  // a deque, so that elements never move
};

plat::Lasting<Registry> takers;

Application* findApplication(int32_t key) {
  Registry& all = *takers;
  const thrLocker locker(&all.lock);
  const bool isKnown = key >= 0 && static_cast<size_t>(key) < all.applications.size();
  return isKnown ? &all.applications[key] : nullptr;
}

Event* findEvent(Application* application, int32_t event) {
  const bool isKnown =
      application && event >= 0 && static_cast<size_t>(event) < application->events.size();
  return isKnown ? &application->events[event] : nullptr;
}

// Finds the event number `event` of an application. `key` is the number that the application got
// when it registered its name. Reports an error and returns null if there is none.
Event* checkedEvent(int32_t key, int32_t event) {
  constexpr char kName[] = "zem_notification_remove";
  Application* application = findApplication(key);
  Event* found = findEvent(application, event);
  if (!application) {
    dbg_err_crash(kName, "invalid application key %d", key);
  } else if (!found) {
    dbg_err_info(kName, "event_id %d was never defined?", event);
  }
  return found;
}

// Returns the index of the first listener that was added after the listener `id`. Ids rise, so that
// works even if that listener has been removed.
int32_t indexBehind(const Event& event, int32_t id) {
  const auto next = std::upper_bound(
      event.listeners.begin(), event.listeners.end(), id,
      [](int32_t before, const Listener& listener) { return before < listener.id; });
  return static_cast<int32_t>(next - event.listeners.begin());
}

// Removes a listener, first from the list and only then its data, because the function that
// releases the data may change the list.
void remove(Event* event, int32_t index) {
  Listener gone = event->listeners[index];
  event->listeners.erase(event->listeners.begin() + index);
  if (gone.release) gone.release(&gone.data);
}

}  // namespace

int32_t zem_notification_add_application(const char* name) {
  constexpr char kName[] = "zem_notification_add_application";
  if (!name || str_is_space_only(name)) {
    dbg_err_info(kName, "invalid app_name");
    return -1;
  }
  {
    Registry& all = *takers;
    const thrLocker locker(&all.lock);
    const bool isTaken = std::any_of(all.applications.begin(), all.applications.end(),
                                     [&](const Application& known) { return known.name == name; });
    if (!isTaken) {
      all.applications.push_back({name, {}});
      return static_cast<int32_t>(all.applications.size()) - 1;
    }
  }
  // The hook for errors may use notifications, so the lock must be free here.
  dbg_err_crash(kName, "attempted to duplicate application name %s!", name);
  return -1;
}

int32_t zem_notification_add(int32_t key, int32_t event, btkFunction* function, void* data,
                             btkNotificationRelease* release) {
  constexpr char kName[] = "zem_notification_add";
  Application* application = findApplication(key);
  if (!function) {
    dbg_err_crash(kName, "invalid NULL function");
  } else if (!application) {
    dbg_err_crash(kName, "invalid application key %d", key);
  } else if (event < 0) {
    dbg_err_crash(kName, "invalid event id %d", event);
  } else {
    if (!findEvent(application, event)) application->events.resize(size_t{1} + event);
    Event& added = application->events[event];
    added.changes++;
    added.listeners.push_back({function, data, release, added.nextId});
    return added.nextId++;
  }
  return -1;
}

void zem_notification_remove(int32_t key, int32_t event, btkFunction* function, const void* data) {
  constexpr char kName[] = "zem_notification_remove";
  if (!function) {
    dbg_err_crash(kName, "invalid NULL function");
    return;
  }
  Event* found = checkedEvent(key, event);
  if (!found) return;
  found->changes++;
  const auto fits = [&](const Listener& listener) {
    return listener.function == function && (!data || listener.data == data);
  };
  const auto last = std::find_if(found->listeners.rbegin(), found->listeners.rend(), fits);
  if (last == found->listeners.rend()) {
    dbg_err_info(kName, "failed to find func to remove");
  } else {
    remove(found, static_cast<int32_t>(found->listeners.rend() - last) - 1);
  }
}

void zem_notification_remove_func(int32_t key, int32_t event, btkFunction* function) {
  zem_notification_remove(key, event, function, nullptr);
}

void zem_notification_remove_id(int32_t key, int32_t event, int32_t id) {
  Event* found = checkedEvent(key, event);
  if (!found) return;
  found->changes++;
  const int32_t index = indexBehind(*found, id) - 1;
  if (index < 0 || found->listeners[index].id != id) {
    dbg_err_info("zem_notification_remove_id", "notify id %d not found", id);
  } else {
    remove(found, index);
  }
}

int32_t zem_notification_is_registered(int32_t key, int32_t event, btkFunction* function) {
  const Event* found = function ? checkedEvent(key, event) : nullptr;
  return found && std::any_of(found->listeners.begin(), found->listeners.end(),
                              [&](const Listener& one) { return one.function == function; });
}

// ---- Loops

void zem_notifications_init_loop(int32_t key, int32_t event, Zem_notify_pos* position) {
  if (position) {
    *position = {key, event, -1, -1, -1};
  } else {
    dbg_err_crash("zem_notifications_init_loop", "missing Zem_notify_pos");
  }
}

int32_t zem_notifications_get_next(int32_t key, int32_t event, Zem_notify_pos* position,
                                   btkFunction** function, int32_t* id, void** data) {
  if (function) *function = nullptr;
  if (id) *id = -1;
  if (data) *data = nullptr;
  if (!position) {
    dbg_err_crash("zem_notifications_get_next", "missing Zem_notify_pos");
    return 0;
  }
  const Event* found = findEvent(findApplication(key), event);
  if (!found) return 0;
  int32_t next = position->index + 1;
  if (position->index >= 0 && position->changes != found->changes) {
    next = indexBehind(*found, position->id);
  }
  if (static_cast<size_t>(next) >= found->listeners.size()) {
    position->changes = position->index = position->id = -1;
    return 0;
  }
  const Listener& listener = found->listeners[next];
  position->changes = found->changes;
  position->index = next;
  position->id = listener.id;
  if (function) *function = listener.function;
  if (id) *id = listener.id;
  if (data) *data = listener.data;
  return 1;
}

int32_t zem_notifications_call_all(int32_t key, int32_t event) {
  zemForEachListener(key, event, [](btkFunction* function, int32_t id, void* data) {
    reinterpret_cast<void (*)(int32_t, void*)>(function)(id, data);
    return true;
  });
  return 0;
}
