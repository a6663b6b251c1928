#include "toolkit/text/system_layer.h"

#include <gtest/gtest.h>

TEST(SystemLayer, EndsWithItsLastStop) {
  int argument = 0;
  EXPECT_EQ(btk_oslayer_start(), 0);
  EXPECT_EQ(btk_oslayer_start(), 0);
  btk_oslayer_stop();
  EXPECT_EQ(btk_oslayer_start_passthrough(&argument), &argument);
  btk_oslayer_stop();
  btk_oslayer_stop();
}
