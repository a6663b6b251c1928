#include "toolkit/files/handles/notifications.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>
#include <vector>

#include "toolkit/files/test_reports.h"
#include "toolkit/threads/library.h"

namespace {

// Each test has an application of its own.
int32_t newKey() {
  static int number = 0;
  return zem_notification_add_application(("test" + std::to_string(number++)).c_str());
}

void* numbered(intptr_t number) { return reinterpret_cast<void*>(number); }

void first() {}
void second() {}

std::vector<int32_t> idsOf(int32_t key, int32_t event) {
  std::vector<int32_t> ids;
  Zem_notify_pos position;
  zem_notifications_init_loop(key, event, &position);
  int32_t id;
  while (zem_notifications_get_next(key, event, &position, nullptr, &id, nullptr)) {
    ids.push_back(id);
  }
  return ids;
}

}  // namespace

TEST(Notifications, ApplicationsHaveOneKeyEach) {
  static int round = 0;  // application names remain until the process ends
  const std::string name = "round " + std::to_string(round++), other = "R" + name.substr(1);
  const int32_t key = zem_notification_add_application(name.c_str());
  EXPECT_GE(key, 0);
  EXPECT_EQ(reportsOf([&] {
              EXPECT_EQ(zem_notification_add_application(name.c_str()), -1);
              EXPECT_EQ(zem_notification_add_application(" "), -1);
            }),
            "zem_notification_add_application:  attempted to duplicate application name " + name +
                "!\nzem_notification_add_application:  invalid app_name (INFO MESSAGE)\n");
  EXPECT_EQ(zem_notification_add_application(other.c_str()), key + 1);
}

// The hook for errors may use notifications itself, as opening a log file does.
TEST(Notifications, ATakenNameIsReportedWhileTheListIsFree) {
  thrEnableThreading();
  static const int32_t key = zem_notification_add_application("taken");
  static int32_t answers;
  answers = 0;
  dbg_err_set_notice_hook([](const char*, const char*) {
    zem_notification_add(key, 0, first, nullptr, nullptr);
    answers += zem_notification_is_registered(key, 0, first);
  });
  reportsOf([] { EXPECT_EQ(zem_notification_add_application("taken"), -1); });
  dbg_err_set_notice_hook(nullptr);
  thrDisableThreading();
  EXPECT_GT(answers, 0);
}

TEST(Notifications, TheLastListenerThatFitsIsRemoved) {
  static std::vector<void*> released;
  released.clear();
  const int32_t key = newKey();
  const auto release = [](void** data) { released.push_back(*data); };
  EXPECT_EQ(zem_notification_add(key, 5, first, numbered(1), release), 0);
  EXPECT_EQ(zem_notification_add(key, 5, second, numbered(2), release), 1);
  EXPECT_EQ(zem_notification_add(key, 5, first, numbered(3), release), 2);
  EXPECT_EQ(zem_notification_add(key, 5, first, numbered(4), nullptr), 3);
  EXPECT_TRUE(idsOf(key, 3).empty());
  zem_notification_remove(key, 5, first, numbered(1));
  EXPECT_EQ(idsOf(key, 5), std::vector<int32_t>({1, 2, 3}));
  zem_notification_remove_func(key, 5, first);
  EXPECT_EQ(idsOf(key, 5), std::vector<int32_t>({1, 2}));
  zem_notification_remove_id(key, 5, 1);
  EXPECT_EQ(released, std::vector<void*>({numbered(1), numbered(2)}));
  EXPECT_TRUE(zem_notification_is_registered(key, 5, first));
  EXPECT_FALSE(zem_notification_is_registered(key, 5, second));
}

TEST(Notifications, WrongUseIsReported) {
  const int32_t key = newKey();
  zem_notification_add(key, 1, first, nullptr, nullptr);
  const struct {
    std::function<void()> use;
    const char* report;
  } cases[] = {
      {[&] { EXPECT_EQ(zem_notification_add(key, 1, nullptr, nullptr, nullptr), -1); },
       "zem_notification_add:  invalid NULL function\n"},
      {[&] { EXPECT_EQ(zem_notification_add(9999, 1, first, nullptr, nullptr), -1); },
       "zem_notification_add:  invalid application key 9999\n"},
      {[&] { EXPECT_EQ(zem_notification_add(key, -1, first, nullptr, nullptr), -1); },
       "zem_notification_add:  invalid event id -1\n"},
      {[&] { zem_notification_remove(key, 2, first, nullptr); },
       "zem_notification_remove:  event_id 2 was never defined? (INFO MESSAGE)\n"},
      {[&] { zem_notification_remove(key, 1, second, nullptr); },
       "zem_notification_remove:  failed to find func to remove (INFO MESSAGE)\n"},
      {[&] { zem_notification_remove_id(key, 1, 7); },
       "zem_notification_remove_id:  notify id 7 not found (INFO MESSAGE)\n"},
      {[&] { zem_notifications_init_loop(key, 1, nullptr); },
       "zem_notifications_init_loop:  missing Zem_notify_pos\n"},
  };
  for (const auto& c : cases) EXPECT_EQ(reportsOf(c.use), c.report);
  EXPECT_EQ(idsOf(key, 1), std::vector<int32_t>({0}));
}

// A listener that exists during the whole loop is called once. Listeners that are added later are
// called after it.
TEST(Notifications, ListenersMayChangeWithinALoop) {
  const int32_t key = newKey();
  std::mt19937 random(1);
  std::vector<int32_t> present;
  const auto add = [&] {
    present.push_back(zem_notification_add(key, 0, first, nullptr, nullptr));
  };
  for (int round = 0; round < 300; round++) {
    while (present.size() < 8) add();
    Zem_notify_pos position;
    zem_notifications_init_loop(key, 0, &position);
    int32_t id, last = -1;
    for (int step = 0; zem_notifications_get_next(key, 0, &position, nullptr, &id, nullptr);
         step++) {
      ASSERT_EQ(id, *std::upper_bound(present.begin(), present.end(), last));
      last = id;
      if (random() % 2 && !present.empty()) {
        const size_t gone = random() % present.size();
        zem_notification_remove_id(key, 0, present[gone]);
        present.erase(present.begin() + static_cast<ptrdiff_t>(gone));
      }
      if (random() % 4 == 0 && step < 20) add();
    }
    ASSERT_TRUE(present.empty() || present.back() <= last);
  }
}

TEST(Notifications, AllAreCalledWithTheirData) {
  static std::vector<std::pair<int32_t, void*>> calls;
  calls.clear();
  const int32_t key = newKey();
  const auto listener = +[](int32_t id, void* data) { calls.push_back({id, data}); };
  for (const int number : {7, 8}) {
    zem_notification_add(key, 0, reinterpret_cast<btkFunction*>(listener), numbered(number),
                         nullptr);
  }
  zem_notifications_call_all(key, 0);
  EXPECT_EQ(calls, (std::vector<std::pair<int32_t, void*>>({{0, numbered(7)}, {1, numbered(8)}})));
}
