#include "toolkit/network/address_record.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include <cstring>
#include <random>

#include "toolkit/network/address_text.h"

namespace {

using Status = btkAddressStatus;

// Longer than a DNS label may be, so no name server is asked.
const char kNobody[] = "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa";

TEST(HostPort, IsSplit) {
  const struct {
    const char* text;
    const char* host;  // null: malformed
    int port;
    const char* rest;
  } cases[] = {
      {"server:81/index", "server", 81, "/index"},
      {"server", "server", 0, ""},
      {"server/a:b", "server", 0, "/a:b"},
      {"10.1.2.3:8080", "10.1.2.3", 8080, ""},
      {"[::1]:80/x", "::1", 80, "/x"},
      {"::1", "::1", 0, ""},
      {"10.1.2.3.example.org:5", "10.1.2.3.example.org", 5, ""},
      {"server:x", nullptr, 0, ""},
      {"server:", nullptr, 0, ""},
      {"server:70000", nullptr, 0, ""},
      {"server:99999999999", nullptr, 0, ""},
      {"server:-1", nullptr, 0, ""},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.text);
    char host[64] = "x";
    size_t length = 0;
    int port = -1;
    const char* end = nullptr;
    const Status status = btk_hostport_split(each.text, host, sizeof(host), &length, &port, &end);
    EXPECT_EQ(status, each.host ? Status::Done : Status::Malformed);
    EXPECT_STREQ(host, each.host ? each.host : "");
    EXPECT_EQ(length, strlen(host));
    EXPECT_EQ(port, each.port);
    if (each.host) { EXPECT_STREQ(end, each.rest); }
  }
}

TEST(HostPort, IsWritten) {
  char text[64];
  size_t length;
  btk_addr_format_hostport("server", 0, false, text, sizeof(text), &length);
  EXPECT_STREQ(text, "server");
  btk_addr_format_hostport("server", 443, true, text, sizeof(text), &length);
  EXPECT_STREQ(text, "[server]:443");
  EXPECT_EQ(btk_hostport_resolved("::1", 80, text, sizeof(text), &length), Status::Done);
  EXPECT_STREQ(text, "[::1]:80");
  EXPECT_EQ(btk_addr_loopback_hostport(win::FAMILY_IPV4, 80, text, sizeof(text), &length),
            Status::Done);
  EXPECT_STREQ(text, "127.0.0.1:80");
  EXPECT_EQ(btk_hostport_text("server", 65536, text, sizeof(text), &length), Status::BadArgument);
}

TEST(AddressText, KeepsToTheRoom) {
  char room[10] = "x";
  size_t length = 0;
  EXPECT_EQ(btk_addr_loopback_text(win::FAMILY_IPV4, nullptr, 0, &length, nullptr), Status::Done);
  EXPECT_EQ(length, 10u);
  EXPECT_EQ(btk_addr_loopback_text(win::FAMILY_IPV4, room, 9, &length, nullptr), Status::NoRoom);
  EXPECT_EQ(length, 10u);
  EXPECT_STREQ(room, "");
  EXPECT_EQ(btk_addr_loopback_text(win::FAMILY_IPV4, room, 10, &length, nullptr), Status::Done);
  EXPECT_STREQ(room, "127.0.0.1");
  EXPECT_EQ(btk_addr_loopback_text(win::FAMILY_IPV4, nullptr, 1, &length, nullptr),
            Status::BadArgument);

  char* copy = nullptr;
  int family = 0;
  EXPECT_EQ(btk_host_numeric_text_alloc("::1", &copy, &length, &family), Status::Done);
  EXPECT_STREQ(copy, "::1");
  EXPECT_EQ(length, 3u);
  EXPECT_EQ(family, win::FAMILY_IPV6);
  btk_free_text(&copy);
  EXPECT_EQ(copy, nullptr);
  EXPECT_EQ(btk_host_numeric_text_alloc(kNobody, &copy, &length, &family), Status::NotFound);
  EXPECT_EQ(copy, nullptr);
}

TEST(LookUp, GivesARecordOfItsOwn) {
  win::AddressRecord* record = nullptr;
  ASSERT_EQ(btk_gethostbyname("127.0.0.2", nullptr, nullptr, &record), 0);
  EXPECT_EQ(btkAddressToText(*record->address, nullptr), "127.0.0.2");
  EXPECT_EQ(record->next, nullptr);
  EXPECT_FALSE(btkIsLoopbackAddress(*record->address));
  btk_free_hostent(record);
  btk_free_hostent(nullptr);
  EXPECT_NE(btk_gethostbyname(kNobody, nullptr, nullptr, &record), 0);
  EXPECT_EQ(record, nullptr);

  win::SocketAddress address;
  ASSERT_EQ(btk_addr_resolve(&address, 0, "127.0.0.1", 80), Status::Done);
  char host[100], service[10];
  constexpr int kFigures = win::NAME_NUMERIC_HOST | win::NAME_NUMERIC_SERVICE;
  EXPECT_EQ(btk_getnameinfo(address, host, sizeof(host), service, sizeof(service), kFigures), 0);
  EXPECT_EQ(std::string(host) + ":" + service, "127.0.0.1:80");

  uint8_t bytes[16];
  EXPECT_EQ(btk_host_address_bytes("10.1.2.3", bytes, sizeof(bytes)), 4);
  EXPECT_EQ(memcmp(bytes, "\x0A\x01\x02\x03\0\0", 6), 0);
  // The 16 bytes of the address don't fit, so none are written.
  EXPECT_EQ(btk_host_address_bytes("::1", bytes, 4), 16);
  EXPECT_EQ(memcmp(bytes, "\0\0\0\0", 4), 0);
  EXPECT_EQ(btk_host_address_bytes(nullptr, bytes, 4), -1);
}

TEST(AddressRecord, HoldsWhatWasLookedUp) {
  btkAddrInfo record, copy;
  ASSERT_EQ(btk_addrrec_resolve(&record, win::FAMILY_ANY, "::1", 80), Status::Done);
  EXPECT_EQ(record.family, win::FAMILY_IPV6);
  EXPECT_EQ(record.size, 28u);
  EXPECT_EQ(btk_addrrec_is_loopback(record), 1);
  EXPECT_EQ(btk_addrrec_is_local(record), 1);
  ASSERT_EQ(btk_addrrec_copy(record, &copy), Status::Done);
  EXPECT_EQ(copy.address, &copy.own);
  EXPECT_EQ(btk_addrrec_set_port(&copy, 443), 80);
  EXPECT_EQ(btk_addrrec_set_port(&copy, 65536), -1);
  char text[32];
  EXPECT_EQ(btk_addrrec_to_text(copy, text, sizeof(text), nullptr), Status::Done);
  EXPECT_STREQ(text, "[::1]:443");

  EXPECT_EQ(btk_addrrec_from_sockaddr(&copy, record.address, 29), Status::BadArgument);
  EXPECT_EQ(btk_addrrec_from_sockaddr(&copy, copy.address, 28), Status::Done);
  EXPECT_EQ(btk_addrrec_get_port(copy), 443);
  EXPECT_EQ(btk_addrrec_resolve(&copy, win::FAMILY_ANY, kNobody, 80), Status::NotFound);
  EXPECT_EQ(btk_addrrec_get_port(copy), -1);
}

TEST(AddressRecord, ListsEveryAddress) {
  btkAddrInfo* list = nullptr;
  ASSERT_EQ(btk_addrrec_resolve_all(&list, "127.0.0.2", win::FAMILY_IPV4), Status::Done);
  EXPECT_EQ(btkAddressToText(list->own, nullptr), "127.0.0.2");
  EXPECT_EQ(list->nextRecord(), nullptr);
  btk_addrrec_free_list(list);
  EXPECT_EQ(btk_addrrec_resolve_all(&list, kNobody, win::FAMILY_ANY), Status::NotFound);
  EXPECT_EQ(list, nullptr);
}

TEST(Address, NumericTextsMeanWhatTheSystemMeans) {
  std::mt19937 random(1);
  int good = 0;
  for (int round = 0; round < 200000; round++) {
    std::string text;
    const char* parts[] = {":", "::", "1", "ffff", "b", "10.0.0.1", ".", "255", "a", "12345"};
    for (int i = 1 + random() % 12; i > 0; i--) text += parts[random() % (round % 2 ? 10 : 4)];
    uint8_t expected[16] = {};
    const bool isIPv4 = inet_pton(AF_INET, text.c_str(), expected) == 1;
    const bool isIPv6 = !isIPv4 && inet_pton(AF_INET6, text.c_str(), expected) == 1;
    btkParsedAddress parsed;
    const bool isParsed =
        btk_addr_parse(text, btkAddressForm::Any, false, &parsed) == btkAddressStatus::Done &&
        parsed.length == text.size();
    ASSERT_EQ(isParsed, isIPv4 || isIPv6) << text;
    if (!isParsed) continue;
    good++;
    ASSERT_EQ(memcmp(parsed.address.rest + (isIPv6 ? 4 : 0), expected, isIPv6 ? 16 : 4), 0) << text;
  }
  EXPECT_GT(good, 1000);
  btkParsedAddress zeros;
  EXPECT_EQ(btk_addr_parse("010.0.0.1", btkAddressForm::Any, false, &zeros),
            btkAddressStatus::Done);
  EXPECT_EQ(btk_addr_text(zeros.address), "10.0.0.1");
}

TEST(Address, AnyTextCanBeRead) {
  std::mt19937 random(1);
  int good = 0;
  for (int round = 0; round < 300000; round++) {
    const char* texts[] = {"[fe80::1%eth0]:80", "10.1.2.3/8", "::ffff:10.1.2.3", "10.1.2.3:8080"};
    std::string text = texts[round % 4];
    for (int i = random() % 3; i > 0; i--) {
      text[random() % text.size()] =
          round % 3 ? ":.[]%/19"[random() % 8] : static_cast<char>(random());
    }
    btkParsedAddress parsed;
    for (const bool takesPrefix : {false, true}) {
      if (btk_addr_parse(text, btkAddressForm::Any, takesPrefix, &parsed) != Status::Done) continue;
      ASSERT_LE(parsed.length, text.size()) << text;
      good++;
    }
    if (btk_addrrec_parse(text, &parsed) == Status::Done) { ASSERT_LE(parsed.length, text.size()); }
  }
  EXPECT_GT(good, 1000);
}

TEST(Address, HostAndPort) {
  const struct {
    const char* text;
    const char* host;
    int port;
  } cases[] = {{"www:8080", "www", 8080},
               {"www", "www", 0},
               {"::1", "::1", 0},
               {"[::1]", "::1", 0},
               {"[::1]:80", "::1", 80}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.text);
    const btkNetAddress address(c.text);
    EXPECT_STREQ(address.GetHost().c_str(), c.host);
    EXPECT_EQ(address.port, c.port);
  }
  EXPECT_EQ(btk_hostport("::1", 443), "[::1]:443");
}

TEST(Address, Order) {
  const char* ordered[] = {"200.0.0.1", "200.0.0.2", "10.0.0.1", "::1", "fe80::1"};
  std::vector<win::SocketAddress> addresses;
  for (const char* text : ordered) {
    btkParsedAddress parsed;
    ASSERT_EQ(btk_addr_parse(text, btkAddressForm::Any, false, &parsed), Status::Done);
    addresses.push_back(parsed.address);
  }
  for (size_t i = 0; i < addresses.size(); i++) {
    for (size_t k = 0; k < addresses.size(); k++) {
      EXPECT_EQ(btk_addr_compare(&addresses[i], &addresses[k]), (i > k) - (i < k))
          << ordered[i] << " and " << ordered[k];
    }
  }
}

}  // namespace
