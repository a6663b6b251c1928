// What a signal that ends the process removes first: unfinished work.
#pragma once

#include <string>

// For handlers of signals that end the process; `number` is the signal. Removes the unfinished work
// of this process, with system calls only. Returns false while a dpgUndisturbed object exists. The
// handler must then return, and end(number) is called afterwards to end the process. Also returns
// false when the handler of an earlier signal is removing the work and will end the process.
bool dpgAbandon(int number, void (*end)(int number));

// While an object of this class exists, signals that would end the process are delayed, so that a
// handler never finds incomplete data. Objects may be nested. Jobs run on one thread, handlers on
// any.
class dpgUndisturbed {
 public:
  dpgUndisturbed();
  ~dpgUndisturbed();
  dpgUndisturbed(const dpgUndisturbed&) = delete;
};

// Tells dpgAbandon of a file or folder that it must remove, as long as this object exists. Change
// the object only while a dpgUndisturbed exists.
class dpgAbandoned {
 public:
  // Removes what is open as `descriptor` and is called `path`. May use system calls only.
  using Remove = void (*)(int descriptor, const char* path);

  dpgAbandoned() = default;
  ~dpgAbandoned() { forget(); }
  dpgAbandoned(const dpgAbandoned&) = delete;

  // A path that is too long for the system is ignored.
  void set(Remove remove, int descriptor, const std::string& path);
  void forget();

 private:
  struct dpgAbandonedEntry* entry_ = nullptr;
};
