/*
 * Checks error_macro_name at both ends of its table, in gaps and just outside, and then the number
 * of different names.
 */
#include "toolkit/memory/base_status.h"

#include <gtest/gtest.h>

#include <set>
#include <string>

namespace {

TEST(BaseStatus, HasANameForEachNumber) {
  const struct {
    int32_t status;
    const char* name;
  } cases[] = {{-2, "E_BAD_IDX_FLAG"},        {0, "E_NO_ERROR"},
               {26, "ZOK_E_ABORT"},           {65, "E_NO_SPACE"},
               {402, "E_SMT_NOT_FOLLOW_SRF"}, {2048, "W_BAD_PARAM"}};
  for (const auto& c : cases) EXPECT_STREQ(error_macro_name(c.status), c.name);
  for (const int32_t unknown : {INT32_MIN, -3, 164, 393, 403, 2047, 2049, INT32_MAX}) {
    EXPECT_STREQ(error_macro_name(unknown), "Unknown error macro.");
  }
  // All numbers without a name add the same text, hence the 1. Two statuses with the same name
  // would lower the count.
  std::set<std::string> names;
  for (int32_t status = -10; status < 3000; status++) names.insert(error_macro_name(status));
  EXPECT_EQ(names.size(), 345u + 1);
}

}  // namespace
