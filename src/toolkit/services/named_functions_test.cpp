#include "toolkit/services/named_functions.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "toolkit/report/run_mode.h"
#include "toolkit/report/switches.h"
#include "toolkit/report/system_version.h"
#include "toolkit/services/name_lists.h"
#include "toolkit/test_child.h"

namespace {

template <int result>
int answer() {
  return result;
}
template <int result>
btkFunction* function() {
  return reinterpret_cast<btkFunction*>(answer<result>);
}
int call(const char* name) { return reinterpret_cast<int (*)(int, double)>(zem_call(name))(7, 7); }

// Each test has a new, empty table.
struct NamedFunctions : testing::Test {
  NamedFunctions() { zem_set_func_table(nullptr); }
  ~NamedFunctions() {
    func_table_free(zem_get_func_table());
    zem_set_func_table(before);
  }
  func_table* const before = zem_get_func_table();
};

}  // namespace

TEST_F(NamedFunctions, KeepTheFirstUnlessRebound) {
  EXPECT_EQ(zem_is_bound("Foo"), 0);
  EXPECT_EQ(call("Foo"), 0);
  EXPECT_EQ(reinterpret_cast<double (*)(double)>(zem_call("Foo"))(7), 0);
  EXPECT_EQ(zem_bind("Foo", function<1>()), 1);
  EXPECT_EQ(zem_bind("FOO", function<2>()), 0);
  EXPECT_EQ(call("foo"), 1);
  btkFunction* before;
  EXPECT_EQ(zem_rebind("foo", function<2>(), &before), 1);
  EXPECT_EQ(before, function<1>());
  EXPECT_EQ(call("Foo"), 2);
  EXPECT_EQ(zem_rebind("new", nullptr, &before), 1);
  EXPECT_EQ(before, nullptr);
  EXPECT_EQ(zem_is_bound("new"), 1);
  EXPECT_EQ(call("new"), 0);

  const std::string same(40, 'n');
  zem_bind((same + "1").c_str(), function<3>());
  EXPECT_EQ(call((same + "2").c_str()), 3);
}

TEST_F(NamedFunctions, HaveASecondSlot) {
  func_table* table = nullptr;
  int32_t wasLoaded;
  const auto bind = [&](int32_t slot, int32_t create) {
    return zem_bind_tool(&table, "a", slot, function<4>(), 0, create, &wasLoaded, nullptr);
  };
  EXPECT_EQ(bind(BTK_SLOT_SECONDARY, 0), 0);
  EXPECT_EQ(bind(2, 1), 0);
  EXPECT_EQ(table, nullptr);
  EXPECT_EQ(bind(BTK_SLOT_SECONDARY, 1), 1);
  EXPECT_EQ(wasLoaded, 0);
  EXPECT_EQ(bind(BTK_SLOT_SECONDARY, 1), 0);
  EXPECT_EQ(wasLoaded, 1);
  zem_set_func_table(table);
  EXPECT_EQ(zem_is_bound("a"), 0);
  EXPECT_EQ(call("a"), 0);
  EXPECT_EQ(func_table_is_bound(table, "A", BTK_SLOT_SECONDARY), 1);
  EXPECT_EQ(zem_bind_tool(nullptr, "a", 0, nullptr, 0, 1, &wasLoaded, nullptr), 0);
}

TEST(NamedFunctionsOutput, DISABLED_warnings) {
  zem_rebind("b", nullptr, nullptr);
  zem_call("none");
  set_run_mode(BTK_RUN_UNBOUND_NAMES);
  zem_call("none");
  zem_bind("B", nullptr);
  zem_rebind("A", nullptr, nullptr);
  EXPECT_EQ(func_table_dump(zem_get_func_table()), 2);
  EXPECT_EQ(func_table_dump(nullptr), -1);
}

TEST(NamedFunctionsOutput, WarnsInTests) {
  EXPECT_EQ(runChild("NamedFunctionsOutput.DISABLED_warnings").output,
            "W : zem_call : attempt to use  function \"none\" , which wasn't bound\n"
            "W : zem_bind : attempt to bind function \"B\" , which is already bound\n"
            "W : zem_rebind :  function \"A\" , which wasn't bound is rebound\n"
            "  \"A\" - PRIMARY LOADED at addr 0x0 , SECONDARY NOT LOADED at addr 0x0\n"
            "  \"b\" - PRIMARY LOADED at addr 0x0 , SECONDARY NOT LOADED at addr 0x0");
}

// ---- Lists of names

namespace {

std::vector<std::string> heard;
int hooks = 0;

void hear(uint32_t kind, void* data, uint32_t event, void*, void*) {
  heard.push_back(static_cast<const char*>(data) + std::to_string(kind) + std::to_string(event));
}

}  // namespace

// The host's functions are called only once in a process, so this runs in a process of its own.
// Records of removed callbacks are used again.
TEST_F(NamedFunctions, DISABLED_lists) {
  char a[] = "a", b[] = "b", c[] = "c";
  const auto hook = [](int32_t, decltype(&name_list_notify_relay0), int32_t, int32_t) {
    return static_cast<int32_t>(++hooks);
  };
  zem_bind("ZemNameListNotificationAdd", reinterpret_cast<btkFunction*>(+hook));
  zem_name_list_notify_add(0, nullptr, nullptr);
  zem_name_list_notify_add(1, hear, a);
  zem_name_list_notify_add(1, hear, b);
  EXPECT_EQ(hooks, 2);
  name_list_notify_relay1(5, 0, 0, nullptr);
  EXPECT_EQ(zem_name_list_notify_remove(1, hear, b), 1);
  EXPECT_EQ(zem_name_list_notify_remove(1, hear, b), 0);
  zem_name_list_notify_add(2, hear, c);  // uses the record of b
  name_list_notify_relay0(6, 0, 0, nullptr);
  name_list_notify_relay1(7, 0, 0, nullptr);
  name_list_rename_relay(8, 0, 0, nullptr, nullptr);
  EXPECT_EQ(heard, (std::vector<std::string>{"b15", "a15", "a17", "c28"}));
}
TEST_F(NamedFunctions, TellOfTheHostsLists) {
  EXPECT_EQ(runChild("NamedFunctions.DISABLED_lists").output, "");
}

// ---- Switches

TEST(Switches, DISABLED_prefix) {
  const char* prefix = "unchanged";
  regtest_registry_prefix(&prefix);
  printf("%s\n", prefix);
}

TEST(Switches, TestsHaveTheirOwnSettings) {
  const auto prefix = [](const std::vector<std::string>& environment) {
    return runChild("Switches.DISABLED_prefix", environment).output;
  };
  EXPECT_EQ(prefix({"Z_PERF="}), "unchanged");
  const std::string own =
      prefix({"Z_PERF=1", "ZOK_REGISTRY_REGTEST=12345678\\" + std::string(31, 'x')});
  EXPECT_EQ(own.substr(0, 41), "regtest\\ " + std::string(31, 'x') + "\\");
  EXPECT_EQ(own.find('\\', 41), own.npos) << own;
  EXPECT_GT(own.size(), 41u);
  std::string letters = "ZOK_REGISTRY_REGTEST=";
  for (int i = 0; i < 16; i++) letters += "\u00FC";
  EXPECT_TRUE(prefix({"Z_PERF=1", letters + "a"}).starts_with("regtest\\\u00FC"));
}

TEST(Switches, EventsAreThrottled) {
  event_throttle(BTK_THROTTLE_RESET);
  int held = 0;
  while (event_throttle(BTK_THROTTLE_COUNT) == 0) held++;
  EXPECT_EQ(held, 49);
  EXPECT_EQ(event_throttle(7), 1);
}

TEST(SystemVersion, FillsWhatTheCallerHasRoomFor) {
  EXPECT_EQ(os_version_at_least(6, 1), 1);
  EXPECT_EQ(os_version_is(6, 1), 0);
  btkSystemVersion<char> version = {};
  version.size = 148;
  version.product = 99;
  EXPECT_EQ(GetVersionEx_cached(&version), 1);
  EXPECT_EQ(version.size, 156u);
  EXPECT_EQ(version.major, 10u);
  EXPECT_EQ(version.product, 99);
  version.size = 100000;
  EXPECT_EQ(GetVersionEx_cached(&version), 1);
  EXPECT_NE(version.product, 99);
}

TEST(Switches, DISABLED_picks) {
  EXPECT_EQ(show_picks_mode(), 0);
  add_run_mode(1112);
  EXPECT_EQ(show_picks_mode(), 1);
  remove_run_mode(1112);
  EXPECT_EQ(show_picks_mode(), 1);
}
TEST(Switches, PicksStayShown) { EXPECT_EQ(runChild("Switches.DISABLED_picks").output, ""); }
