#include "toolkit/threads/trap.h"

#include <cassert>
#include <cstdarg>
#include <cstring>
#include <utility>

#include "toolkit/core/abort.h"
#include "toolkit/core/list.h"
#include "toolkit/runtime/print.h"
#include "toolkit/threads/data_collection.h"
#include "toolkit/threads/mutex.h"

namespace {

constexpr int32_t kMostArguments = 16;

struct Call {
  thrTrapFunction function;
  void* arguments[kMostArguments];
};

struct Trap {
  int32_t mask;
  int32_t firstCall;  // index of the trap's first call
  jmp_buf place;
};

// The traps of one thread (places to which raising an error code jumps), and the function calls
// that were added to them. Has no destructor, and allocates memory only when there are traps.
struct Traps {
  dsXArray<Trap>* traps;
  btkList<Call> calls;
  bool isDisabled;
  bool isRaising;
  bool isHeld;
  int32_t heldCode;

  Trap& newest() const { return traps->At(traps->Count() - 1); }
  void removeNewest() {
    calls.count = newest().firstCall;
    traps->Resize(traps->Count() - 1);
    if (!traps->IsEmpty()) return;
    delete std::exchange(traps, nullptr);
    calls.clear();
  }
  bool canChange() const { return traps && !traps->IsEmpty() && !isRaising; }
};
thread_local constinit Traps mine = {};

// Calls a function that thrTrapAddCall has stored. Always passes 16 arguments; functions with fewer
// parameters ignore the rest.
void run(const Call& call) {
  using P = void*;
  using Function = void (*)(P, P, P, P, P, P, P, P, P, P, P, P, P, P, P, P);
  P const* const a = call.arguments;
  reinterpret_cast<Function>(call.function)(a[0], a[1], a[2], a[3], a[4], a[5], a[6], a[7], a[8],
                                            a[9], a[10], a[11], a[12], a[13], a[14], a[15]);
}

}  // namespace

int32_t thrTrapPush(const jmp_buf* place, int32_t mask) {
  Trap trap = {mask, mine.calls.count, {}};
  memcpy(&trap.place, place, sizeof(jmp_buf));
  if (!mine.traps) mine.traps = new dsXArray<Trap>;
  if (!mine.traps->Append(trap)) btk_abort("No memory for a trap", __func__, "trap.cpp", __LINE__);
  return 0;
}

int32_t thrTrapPop() {
  if (!mine.canChange()) return 0;
  mine.removeNewest();
  return 1;
}

int32_t thrTrapAddCall(thrTrapFunction function, int32_t count, ...) {
  assert(count >= 0 && count <= kMostArguments);
  if (!mine.canChange()) return 0;
  Call call = {function, {}};
  va_list arguments;
  va_start(arguments, count);
  for (int32_t i = 0; i < count; i++) call.arguments[i] = va_arg(arguments, void*);
  va_end(arguments);
  return mine.calls.add(call);
}

int32_t thrTrapDropCall() {
  if (!mine.canChange() || mine.calls.count == mine.newest().firstCall) return 0;
  mine.calls.count--;
  return 1;
}

void thrTrapRaise(int32_t code) {
  thrReleaseMyMutexes();
  if (!mine.canChange()) return;
  if (mine.isDisabled) {
    mine.isHeld = true;
    mine.heldCode = code;
    return;
  }
  mine.isRaising = true;
  for (uint32_t i = mine.traps->Count(); i > 0; i--) {
    // Make the function calls that were added to this trap, the newest first. Such a function may
    // add traps itself, so the lists are read anew for each call.
    while (mine.calls.count > mine.traps->At(i - 1).firstCall) run(mine.calls.takeLast());
    if (!(mine.traps->At(i - 1).mask & code)) continue;
    mine.isRaising = false;
    mine.traps->Resize(i);  // the jump makes the places of newer traps invalid
    longjmp(mine.traps->At(i - 1).place, 1);
  }
  btk_printf(" ALL TRAPS EXAUSTED\n");
  mine.isRaising = false;
}

void thrTrapDisable() { mine.isDisabled = true; }

void thrTrapEnable() {
  mine.isDisabled = false;
  if (std::exchange(mine.isHeld, false)) thrTrapRaise(mine.heldCode);
}

int32_t thrTrapIsEnabled() { return !mine.isDisabled; }

void thrForgetTraps() {
  delete mine.traps;
  mine.calls.clear();
  mine = {};
}
