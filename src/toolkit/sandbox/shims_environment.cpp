#include "toolkit/sandbox/shim.h"
#include "toolkit/sandbox/shims.h"

namespace {

// Returns the value of an environment variable. While something is recorded, it comes from the
// recording's own copy of the environment, so the call itself needn't be recorded.
template <auto& slot, class Character>
Character* find(const Character* name) {
  if (!btkSbController::Instance()) return slot.byDefault(name);
  return const_cast<Character*>(btkSbEnvFind(btkSbNow->environment, name));
}

template <auto& slot, class Character>
int set(const Character* assignment) {
  if (!btkSbController::Instance()) return slot.byDefault(assignment);
  if (!btkSbIsReplay()) slot.byDefault(assignment);  // for programs that are started
  return btkSbEnvPut(btkSbNow->environment, sb::narrow(assignment).c_str());
}

}  // namespace

void sb::fillEnvironment() {
  btk_getenv.putInFront(&find<btk_getenv, char>);
  btk_wgetenv.putInFront(&find<btk_wgetenv, char16_t>);
  btk_putenv.putInFront(&set<btk_putenv, char>);
  btk_wputenv.putInFront(&set<btk_wputenv, char16_t>);
}
