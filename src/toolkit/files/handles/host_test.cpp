#include "toolkit/files/host.h"

#include <gtest/gtest.h>

#include <string>

namespace {

std::string heard;

template <int32_t answer>
int32_t listen(int32_t, void*, int32_t now, const char* text) {
  heard += std::to_string(answer) + text + std::to_string(now) + " ";
  return answer;
}

}  // namespace

TEST(HostEvents, AreAskedUntilSomebodyAnswers) {
  heard.clear();
  const int32_t key = pfa_notification_key();
  EXPECT_EQ(pfa_notification_key(), key);
  EXPECT_EQ(pfaAskListeners(PFA_AUTOCACHE, 1, "a"), 0);
  btkFunction* const listeners[] = {reinterpret_cast<btkFunction*>(listen<0>),
                                    reinterpret_cast<btkFunction*>(listen<5>),
                                    reinterpret_cast<btkFunction*>(listen<7>)};
  for (btkFunction* listener : listeners) {
    zem_notification_add(key, PFA_AUTOCACHE, listener, nullptr, nullptr);
  }
  EXPECT_EQ(pfaAskListeners(PFA_AUTOCACHE, 1, "a"), 5);
  pfaTellListeners(PFA_AUTOCACHE, 2, "b");
  EXPECT_EQ(heard, "0a1 5a1 0b2 5b2 7b2 ");
  for (btkFunction* listener : listeners) {
    zem_notification_remove_func(key, PFA_AUTOCACHE, listener);
  }
}
