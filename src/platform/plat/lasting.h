// A static variable that exists whenever somebody uses it. The first use constructs it, even if that
// is before main(). It isn't destroyed when the process exits, since other threads and the
// destructors of other static variables may still use it. When a library is unloaded, its lasting
// variables are destroyed.
//
//   plat::Lasting<std::map<int32_t, Name>> names;
//   names->find(number);
//
//   plat::Lasting<std::string> language([] { return LanguageOfTheUser(); });
//
// tools/lasting refuses other static variables that have a destructor.
#pragma once

#include <atomic>
#include <mutex>

namespace plat {

// Inside the library: what lasting variables of all types have in common.
struct LastingEntry {
  void (*destroy)(LastingEntry*);
  LastingEntry* next = nullptr;
};

// Inside the library: has the entry's `destroy` called when the module is unloaded.
void DestroyWithModule(LastingEntry* entry);

template <class Value>
class Lasting : LastingEntry {
 public:
  constexpr Lasting() : Lasting([] { return Value(); }) {}
  constexpr explicit Lasting(Value (*make)()) : LastingEntry{destroyValue}, make_(make) {}
  Lasting(const Lasting&) = delete;

  Value& operator*() {
    Value* value = value_.load(std::memory_order_acquire);
    return value ? *value : makeValue();
  }
  Value* operator->() { return &**this; }

 private:
  Value& makeValue() {
    const std::lock_guard lock(making_);
    if (!value_) {
      value_ = new Value(make_());
      DestroyWithModule(this);
    }
    return *value_;
  }
  static void destroyValue(LastingEntry* entry) {
    delete static_cast<Lasting*>(entry)->value_.exchange(nullptr);
  }

  Value (*make_)();
  std::atomic<Value*> value_{nullptr};
  std::mutex making_;
};

// Destroys the lasting variables of this module, the newest first. Their values may use the toolkit,
// so the toolkit calls this before it ends. Without the toolkit, it happens at the very end.
void DestroyLasting();

}  // namespace plat
