// Shims for functions of the C run time: names, searches and programs.
#include <unistd.h>

#include "platform/win/crt.h"
#include "toolkit/sandbox/shim.h"
#include "toolkit/sandbox/shims.h"

namespace sb {
namespace {

struct Times : Field {  // not compared, since the times may come from a clock
  void exchange(auto& call, btkSbRecord& record) {
    const win::FileTimes* const given = at<1>(call);
    win::FileTimes times = given ? *given : win::FileTimes{};
    record.optionalBlock(given ? &times : nullptr, sizeof(times));
  }
};

// The result of a call that starts a program. A replay doesn't start any.
struct Spawned : Field {
  void exchange(auto& call, btkSbRecord& record) {
    IsValid().exchange(call, record);
    if (at<0>(call) == win::SPAWN_AND_WAIT) record.number(call.result);  // the exit code
  }
};

// Records calls that replace the running program by another one (exec). If such a call succeeds, it
// doesn't return, so it is recorded before it is made. If it fails, the recording gets another
// entry, "post_failure_status".
template <auto& slot, class Function>
struct Exec;

template <auto& slot, class Character, class... More>
struct Exec<slot, int64_t (*)(const Character*, More...)> {
  static inline const char* name = nullptr;

  static int64_t function(const Character* program, More... more) {
    btkSbController* const controller = btkSbController::Instance();
    if (!controller) return slot.byDefault(program, more...);
    const std::string path = narrow(program);
    perform(
        controller, name, std::string(name) + "(" + path + ")", [] {},
        [&](btkSbRecord& record) { record.same("program", path); });
    btkSbWriteExitFiles();  // needed now, since a successful exec ends this program
    constexpr char kFailure[] = "post_failure_status";
    // In the recording the program was replaced by another one at this point, so the replay ends
    // here.
    if (btkSbIsReplay() && !controller->MatchCall(kFailure)) _exit(0);
    perform(
        controller, kFailure, "", [&] { slot.byDefault(program, more...); },
        [](btkSbRecord& record) { record.errors(); });
    return -1;
  }
};

template <auto& slot>
void putExec(const char* name) {
  using ThisExec = Exec<slot, typename std::decay_t<decltype(slot)>::Function>;
  ThisExec::name = name;
  slot.putInFront(&ThisExec::function);
}

}  // namespace

void fillCrt() {
#define WIDE(mark, name, log, ...) \
  put<btk_##name, __VA_ARGS__>(mark #name, log), put<btk_w##name, __VA_ARGS__>("_w" #name, log)
#define EXEC(mark, name) putExec<btk_##name>(mark #name), putExec<btk_w##name>("_w" #name)
  // Each entry below installs the code that records the calls of a function of the C library. It
  // names the function, the form of its line in the log, and the data to record. The columns are
  // aligned by hand.
  // clang-format off
  WIDE("",  access,   "(%0, %1)", Text<0>, Number<1>, Result, Errors);
  WIDE("",  chmod,    "(%0, %1)", Text<0>, Number<1>, Result, Errors);
  WIDE("",  chdir,    "(%0)",     Text<0>, Result, Errors);
  WIDE("",  mkdir,    "(%0)",     Text<0>, Result, Errors, MakesFolder<0>);
  WIDE("",  rmdir,    "(%0)",     Text<0>, Result, Errors, Removes<0>);
  WIDE("",  remove,   "(%0)",     Text<0>, Result, Errors, Removes<0>);
  WIDE("",  unlink,   "(%0)",     Text<0>, Result, Errors, Removes<0>);
  WIDE("",  rename,   "(%0, %1)", Text<0>, Text<1>, Result, Errors, Moves);
  WIDE("",  stat,     "(%0)",     Text<0>, Result, Block<1>, Errors);
  WIDE("_", stat64,   "(%0)",     Text<0>, Result, Block<1>, Errors);
  WIDE("_", stati64,  "(%0)",     Text<0>, Result, Block<1>, Errors);
  WIDE("_", utime,    "(%0)",     Text<0>, Result, Times, Errors);
  WIDE("_", utime64,  "(%0)",     Text<0>, Result, Times, Errors);

  WIDE("_", findfirst,    "(%0)", Text<0>, IsValid, Block<1>, Errors);
  WIDE("_", findfirst64,  "(%0)", Text<0>, IsValid, Block<1>, Errors);
  WIDE("_", findfirsti64, "(%0)", Text<0>, IsValid, Block<1>, Errors);
  WIDE("_", findnext,     "()",   Substitute<0>, Result, Block<1>, Errors);
  WIDE("_", findnext64,   "()",   Substitute<0>, Result, Block<1>, Errors);
  WIDE("_", findnexti64,  "()",   Substitute<0>, Result, Block<1>, Errors);
  put<btk_findclose, Result, Errors>("_findclose", "()");

  WIDE("",  system,   "(%0)",     Text<0>, Result, Errors);
  WIDE("_", spawnv,   "(%1)",     Text<1>, Spawned, Errors);
  WIDE("_", spawnvp,  "(%1)",     Text<1>, Spawned, Errors);
  WIDE("_", spawnve,  "(%1)",     Text<1>, Spawned, Errors);
  WIDE("_", spawnvpe, "(%1)",     Text<1>, Spawned, Errors);
  EXEC("",  execv);
  EXEC("",  execvp);
  EXEC("",  execve);
  EXEC("_", execvpe);
  // The list of recorded functions ends here.
  // clang-format on
#undef EXEC
#undef WIDE
}

}  // namespace sb
