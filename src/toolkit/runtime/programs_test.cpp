#include "toolkit/runtime/programs.h"

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "platform/plat/text.h"
#include "toolkit/runtime/table.h"

namespace {

std::string started;

std::string narrowOf(const char* text) { return text; }
std::string narrowOf(const char16_t* text) { return plat::ToUtf8(text); }

template <class Character>
void note(const char* call, const Character* const* list) {
  started += std::string(" ") + call;
  for (; list && *list; list++) started += " " + narrowOf(*list);
}

// Records the call instead of starting a program.
template <auto& slot, class Function>
struct Noted;
template <auto& slot, class... Arguments>
struct Noted<slot, int64_t (*)(Arguments...)> {
  static int64_t call(Arguments... arguments) {
    const auto noteOne = [](const auto& argument) {
      if constexpr (std::is_same_v<std::decay_t<decltype(argument)>, int>) {
        started += "mode " + std::to_string(argument);
      } else if constexpr (std::is_pointer_v<
                               std::remove_pointer_t<std::decay_t<decltype(argument)>>>) {
        note("with", argument);
      } else {
        started += " " + narrowOf(argument);
      }
    };
    (noteOne(arguments), ...);
    return 5;
  }
};

template <auto& slot>
std::string startedBy(const std::function<int64_t()>& call) {
  started = "";
  slot.putInFront(&Noted<slot, typename std::decay_t<decltype(slot)>::Function>::call);
  EXPECT_EQ(call(), 5);
  slot.dropFront();
  return started;
}

TEST(Programs, ListsBecomeVectors) {
  const char* const environment[] = {"X=1", nullptr};
  const char16_t* const wide[] = {u"X=1", nullptr};
  const auto list = " p with a b", listE = " p with a b with X=1";
  const std::string mode = "mode 1";
#define CASE(slot, expected, call) \
  EXPECT_EQ(startedBy<slot>([&] { return call; }), expected) << #call;
  CASE(btk_execv, list, btk_execl("p", "a", "b", nullptr))
  CASE(btk_execvp, list, btk_execlp("p", "a", "b", nullptr))
  CASE(btk_execve, listE, btk_execle("p", "a", "b", nullptr, environment))
  CASE(btk_execvpe, listE, btk_execlpe("p", "a", "b", nullptr, environment))
  CASE(btk_spawnv, mode + list, btk_spawnl(1, "p", "a", "b", nullptr))
  CASE(btk_spawnvp, mode + list, btk_spawnlp(1, "p", "a", "b", nullptr))
  CASE(btk_spawnve, mode + listE, btk_spawnle(1, "p", "a", "b", nullptr, environment))
  CASE(btk_spawnvpe, mode + listE, btk_spawnlpe(1, "p", "a", "b", nullptr, environment))
  CASE(btk_wexecv, list, btk_wexecl(u"p", u"a", u"b", nullptr))
  CASE(btk_wexecvp, list, btk_wexeclp(u"p", u"a", u"b", nullptr))
  CASE(btk_wexecve, listE, btk_wexecle(u"p", u"a", u"b", nullptr, wide))
  CASE(btk_wexecvpe, listE, btk_wexeclpe(u"p", u"a", u"b", nullptr, wide))
  CASE(btk_wspawnv, mode + list, btk_wspawnl(1, u"p", u"a", u"b", nullptr))
  CASE(btk_wspawnvp, mode + list, btk_wspawnlp(1, u"p", u"a", u"b", nullptr))
  CASE(btk_wspawnve, mode + listE, btk_wspawnle(1, u"p", u"a", u"b", nullptr, wide))
  CASE(btk_wspawnvpe, mode + listE, btk_wspawnlpe(1, u"p", u"a", u"b", nullptr, wide))
  CASE(btk_execve, " p with with X=1", btk_execle("p", nullptr, environment))
#undef CASE
}

TEST(Programs, Starts) {
  EXPECT_EQ(btk_spawnl(win::SPAWN_AND_WAIT, "/bin/sh", "sh", "-c", "exit $0$1", "1", "2", nullptr),
            12);
}

}  // namespace
