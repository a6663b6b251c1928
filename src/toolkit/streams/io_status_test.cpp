/*
 * Checks the texts at the edges of their table and compares the three lookups for the same errors.
 */
#include "toolkit/streams/io_status.h"

#include <gtest/gtest.h>

#include "platform/win/error.h"

TEST(IOStatus, Texts) {
  EXPECT_STREQ(btk_io_status_text(btkIOStatus::Success), "Success");
  EXPECT_STREQ(btk_io_status_text(btkIOStatus{54}), "The address is already in use");
  // One below the table, two null entries inside it, and the first number behind its end.
  for (int32_t number : {-1, 41, 42, 70}) {
    EXPECT_STREQ(btk_io_status_text(btkIOStatus{number}), "UNDEFINED STATUS");
  }
}

TEST(IOStatus, OfTheLastError) {
  const struct {
    uint32_t error;
    int32_t plain, socket, extended;
  } cases[] = {
      {0, 4, 4, 4},        {2, 5, 5, 5},      {11, 4, 4, 38},     {0x80070005, 8, 8, 8},
      {10004, 22, 22, 22}, {10035, 4, 69, 4}, {10038, 4, 52, 52}, {10040, 4, 50, 50},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.error);
    // Set once for three lookups, so none of them may change the last error.
    win::SetLastError(c.error);
    EXPECT_EQ(btk_io_status_from_last_error(), btkIOStatus{c.plain});
    EXPECT_EQ(btk_io_status_from_socket_error(), btkIOStatus{c.socket});
    EXPECT_EQ(btk_io_status_from_last_error_ex(), btkIOStatus{c.extended});
  }
}
