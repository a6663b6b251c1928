// Tests of small classes in this folder.
#include <gtest/gtest.h>

#include "toolkit/core/object.h"
#include "toolkit/core/stamp.h"
#include "toolkit/core/statics_in_use.h"

namespace {

// The class is local to the test and can't use ordinary local variables of it, so the counter is
// static. It is set to 0 by hand, because a repeated run in the same process would find the old
// number.
TEST(btkObject, LastHolderDestroysIt) {
  static int gone;
  gone = 0;
  struct Seen : btkObject {
    ~Seen() override { gone++; }
  };
  btkObject* object = new Seen;
  EXPECT_EQ(object->GetRefCount(), 0);
  // AddRef returns the object itself, which allows the chain. The count is 2 afterwards, so the
  // second Release below is the one that destroys it.
  EXPECT_EQ(object->AddRef()->AddRef(), object);
  object->Release();
  EXPECT_EQ(object->GetRefCount(), 1);
  object->Release();
  EXPECT_EQ(gone, 1);
  (new Seen)->Release();  // was never used
  EXPECT_EQ(gone, 2);
}

TEST(Stamp, SpeaksForTheValue) {
  btkRecordStamp stamp = {};
  uint64_t wide[4] = {};
  EXPECT_FALSE(btk_stamp_set_value(&stamp, 5));
  EXPECT_FALSE(btk_stamp_set_wide(&stamp, wide, 6));
  stamp.value = 4;
  wide[3] = 4;
  // The value 4 is already in the record, but the getters answer 0 until btk_stamp_set has marked
  // the stamp as set.
  EXPECT_EQ(btk_stamp_get_value(&stamp), 0);
  EXPECT_EQ(btk_stamp_get_wide(&stamp, wide), 0U);
  EXPECT_TRUE(btk_stamp_set(&stamp));
  EXPECT_TRUE(btk_stamp_set_value(&stamp, 5));
  EXPECT_TRUE(btk_stamp_set_wide(&stamp, wide, 6));
  EXPECT_EQ(btk_stamp_get_value(&stamp), 5);
  EXPECT_EQ(btk_stamp_get_wide(&stamp, wide), 6U);
  EXPECT_FALSE(btk_stamp_set(nullptr));
}

TEST(StaticsInUse, AreCounted) {
  thrMTSafeStaticsSet set;
  set.AddToMTSafeSet("a");
  // The same name counts twice, so the first removal leaves it in the set and the second takes it
  // out.
  set.AddToMTSafeSet("a");
  EXPECT_TRUE(set.RemoveFromMTSafeSet("a"));
  EXPECT_TRUE(set.IsInMTSafeSet("a"));
  EXPECT_TRUE(set.RemoveFromMTSafeSet("a"));
  EXPECT_FALSE(set.AbortIfInMTSafeSet("a"));
  testing::internal::CaptureStdout();
  EXPECT_FALSE(set.RemoveFromMTSafeSet("a"));
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "thrMTSafeStaticsSet::RemoveFromMTSafeSet: WARNING: a is not in Lock Set!\n");
  testing::internal::CaptureStdout();
  thrMTSafeStaticsSet().AddToMTSafeSet("b");  // destroyed at once
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "thrMTSafeStaticsSet::~thrMTSafeStaticsSet: WARNING:\n"
            "\tstatic variable b is still in the lock set, count=1\n");
}

}  // namespace
