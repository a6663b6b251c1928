// Tests of small classes in this folder.
#include <gtest/gtest.h>

#include "toolkit/core/environment.h"
#include "toolkit/core/error_info.h"
#include "toolkit/core/stamp.h"
#include "toolkit/test_child.h"

namespace {

TEST(btkObject, LastHolderDestroysIt) {
  static int gone;
  gone = 0;
  struct Seen : btkObject {
    ~Seen() override { gone++; }
  };
  btkObject* object = new Seen;
  EXPECT_EQ(object->GetRefCount(), 0);
  EXPECT_EQ(object->AddRef()->AddRef(), object);
  object->Release();
  EXPECT_EQ(object->GetRefCount(), 1);
  object->Release();
  EXPECT_EQ(gone, 1);
  (new Seen)->Release();  // was never used
  EXPECT_EQ(gone, 2);
}

TEST(btkObject, CopiesHaveNeitherHoldersNorStatus) {
  btkErrorInfo info(7);
  info.AddRef();
  info.SetStatus(5);
  btkErrorInfo* copy = info.Clone();
  EXPECT_EQ(copy->Code(), 7);
  EXPECT_EQ(copy->GetRefCount(), 0);
  EXPECT_FALSE(copy->HasStatus());
  info = btkErrorInfo(8);
  EXPECT_EQ(info.Code(), 8);
  EXPECT_EQ(info.GetRefCount(), 1);
  EXPECT_EQ(info.GetStatus(), 5);
  EXPECT_EQ(info.GetMessage(), "ERROR (detailed message is to be defined)");
  copy->Release();
  EXPECT_EQ(btkObject().Clone(), nullptr);
}

TEST(Stamp, SpeaksForTheValue) {
  btkRecordStamp stamp = {};
  uint64_t wide[4] = {};
  EXPECT_FALSE(btk_stamp_set_value(&stamp, 5));
  EXPECT_FALSE(btk_stamp_set_wide(&stamp, wide, 6));
  stamp.value = 4;
  wide[3] = 4;
  EXPECT_EQ(btk_stamp_get_value(&stamp), 0);
  EXPECT_EQ(btk_stamp_get_wide(&stamp, wide), 0U);
  EXPECT_TRUE(btk_stamp_set(&stamp));
  EXPECT_TRUE(btk_stamp_set_value(&stamp, 5));
  EXPECT_TRUE(btk_stamp_set_wide(&stamp, wide, 6));
  EXPECT_EQ(btk_stamp_get_value(&stamp), 5);
  EXPECT_EQ(btk_stamp_get_wide(&stamp, wide), 6U);
  EXPECT_FALSE(btk_stamp_set(nullptr));
}

TEST(Environment, DISABLED_Machine) {
  btkString machine("none"), other("none");
  printf("%d", btk_env_get("ZEM_MACHINE_TYPE", &machine) + 2 * btk_env_get("BTK_OTHER", &other));
  printf(" %s %s", machine.c_str(), other.c_str());
}
TEST(Environment, AnotherMachineTypeStandsIn) {
  const struct {
    std::vector<std::string> environment;
    const char* expected;
  } cases[] = {
      {{"ALT_ZMT=", "ZEM_MACHINE_TYPE=", "BTK_OTHER="}, "0 none none"},
      {{"ALT_ZMT=", "ZEM_MACHINE_TYPE=m", "BTK_OTHER=o"}, "3 m o"},
      {{"ALT_ZMT=a", "ZEM_MACHINE_TYPE=m", "BTK_OTHER="}, "1 a none"},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(runChild("Environment.DISABLED_Machine", c.environment).output, c.expected);
  }
}

TEST(Environment, AnEmptyVariableIsSet) {
  setenv("BTK_EMPTY", "", 1);
  btkString value("before");
  EXPECT_TRUE(btk_env_get("BTK_EMPTY", &value));
  EXPECT_STREQ(value.c_str(), "");
  unsetenv("BTK_EMPTY");
}

}  // namespace
