/*
 * Checks that cloning copies only the error code, while the new object starts with no holders and
 * no status.
 */
#include "toolkit/report/error_info.h"

#include <gtest/gtest.h>

TEST(btkErrorInfo, CopiesHaveNeitherHoldersNorStatus) {
  btkErrorInfo info(7);
  info.AddRef();
  info.SetStatus(5);
  btkErrorInfo* copy = info.Clone();
  EXPECT_EQ(copy->Code(), 7);
  EXPECT_EQ(copy->GetRefCount(), 0);
  EXPECT_FALSE(copy->HasStatus());
  // Assignment takes over code 8 but leaves the target's count and status alone.
  info = btkErrorInfo(8);
  EXPECT_EQ(info.Code(), 8);
  EXPECT_EQ(info.GetRefCount(), 1);
  EXPECT_EQ(info.GetStatus(), 5);
  EXPECT_EQ(info.GetMessage(), "ERROR (detailed message is to be defined)");
  copy->Release();
  EXPECT_EQ(btkObject().Clone(), nullptr);
}
