/*
 * Checks that names change in place and that looked-up hosts stay in their table, using only local
 * and numeric hosts.
 */
#include "toolkit/network/system_names.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>

TEST(SystemNames, UserAndSystem) {
  const std::u16string before = btk_user_name();
  EXPECT_FALSE(before.empty());
  // Taken before the change. The same pointer must show the new name afterwards.
  const char16_t* const author = btk_user_name();
  EXPECT_EQ(btk_set_user_name(u"m\u00fcller"), before);
  EXPECT_EQ(std::u16string(author), u"m\u00fcller");
  EXPECT_EQ(std::u16string(btk_user_name_upper()), u"M\u00dcLLER");
  // The name belongs to the whole process, so it is put back for other tests.
  btk_set_user_name(before.c_str());
  EXPECT_STREQ(btk_platform_description()->name, "Windows 10");
  EXPECT_STREQ(btk_platform_description()->version, "10.0");
  EXPECT_STREQ(btk_windows_name({6, 1, 0, true}), "Windows Server 2008 R2");
  EXPECT_STREQ(btk_windows_name({4, 0}), "Unknown");
}

TEST(SystemNames, HostsAreKept) {
  const win::AddressRecord* first = zem_gethostbyname("LOCALHOST");
  ASSERT_NE(first, nullptr);
  EXPECT_EQ(zem_gethostbyname("localhost"), first);
  // With "localhost" in one of the 30 places, the first 29 addresses fill the others and the last
  // one displaces it. `first` must not be used after this loop.
  for (int i = 1; i <= 30; i++) {  // numeric addresses need no name server
    ASSERT_NE(zem_gethostbyname(("127.0.0." + std::to_string(i)).c_str()), nullptr);
  }
  btkAddressBytes address = {};
  EXPECT_EQ(btk_host_address("127.0.0.7", address), 4);
  EXPECT_EQ(memcmp(address, "\x7f\0\0\x07", 4), 0);
  EXPECT_EQ(btk_host_address("::1", address), 16);
  EXPECT_EQ(address[15], 1);
  EXPECT_EQ(btk_host_address("no such host", address), 0);
}
