#include "toolkit/runtime/programs.h"

#include <cstdarg>
#include <vector>

#include "toolkit/runtime/table.h"

namespace {

template <class Character>
std::vector<const Character*> upToNull(const Character* first, va_list* rest) {
  std::vector<const Character*> arguments;
  for (const Character* each = first; each; each = va_arg(*rest, const Character*)) {
    arguments.push_back(each);
  }
  arguments.push_back(nullptr);
  return arguments;
}

}  // namespace

#define BTK_WITH_LIST(Character, call)                                  \
  va_list rest;                                                         \
  va_start(rest, argument);                                             \
  const std::vector<const Character*> list = upToNull(argument, &rest); \
  const int64_t result = call;                                          \
  va_end(rest);                                                         \
  return result;

#define BTK_EXEC(name, Character, call)                                    \
  int64_t name(const Character* program, const Character* argument, ...) { \
    BTK_WITH_LIST(Character, call(program, list.data()))                   \
  }
#define BTK_EXEC_E(name, Character, call)                                                       \
  int64_t name(const Character* program, const Character* argument, ...) {                      \
    BTK_WITH_LIST(Character, call(program, list.data(), va_arg(rest, const Character* const*))) \
  }
#define BTK_SPAWN(name, Character, call)                                             \
  int64_t name(int mode, const Character* program, const Character* argument, ...) { \
    BTK_WITH_LIST(Character, call(mode, program, list.data()))                       \
  }
#define BTK_SPAWN_E(name, Character, call)                                                 \
  int64_t name(int mode, const Character* program, const Character* argument, ...) {       \
    BTK_WITH_LIST(Character,                                                               \
                  call(mode, program, list.data(), va_arg(rest, const Character* const*))) \
  }

BTK_EXEC(btk_execl, char, btk_execv)
BTK_EXEC(btk_execlp, char, btk_execvp)
BTK_EXEC_E(btk_execle, char, btk_execve)
BTK_EXEC_E(btk_execlpe, char, btk_execvpe)
BTK_SPAWN(btk_spawnl, char, btk_spawnv)
BTK_SPAWN(btk_spawnlp, char, btk_spawnvp)
BTK_SPAWN_E(btk_spawnle, char, btk_spawnve)
BTK_SPAWN_E(btk_spawnlpe, char, btk_spawnvpe)

BTK_EXEC(btk_wexecl, char16_t, btk_wexecv)
BTK_EXEC(btk_wexeclp, char16_t, btk_wexecvp)
BTK_EXEC_E(btk_wexecle, char16_t, btk_wexecve)
BTK_EXEC_E(btk_wexeclpe, char16_t, btk_wexecvpe)
BTK_SPAWN(btk_wspawnl, char16_t, btk_wspawnv)
BTK_SPAWN(btk_wspawnlp, char16_t, btk_wspawnvp)
BTK_SPAWN_E(btk_wspawnle, char16_t, btk_wspawnve)
BTK_SPAWN_E(btk_wspawnlpe, char16_t, btk_wspawnvpe)
