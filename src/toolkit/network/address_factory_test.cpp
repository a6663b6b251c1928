#include "toolkit/network/address_factory.h"

#include <gtest/gtest.h>

#include "platform/plat/test_folder.h"
#include "toolkit/network/address_text.h"

namespace {

std::string drawn(btkIPAddressFactory* factory) {
  std::string all;
  if (!factory->Begin()) return "none";
  for (win::SocketAddress address; factory->Next(&address);) {
    EXPECT_EQ(btk_addr_get_port(address), 0);
    all += btk_addr_text(address) + " ";
  }
  factory->End();
  return all;
}

TEST(AddressFactory, EachBeginStartsAnew) {
  const std::string noHost(64, 'a');  // longer than a DNS label may be, so no name server is asked
  const TestFolder folder;
  const std::string file = folder.write("hosts", "10.0.0.2 " + noHost + "\n10.0.0.1\n::1");
  btkBroadcastIPAddressFactory everybody;
  btkMulticastIPAddressFactory group;
  btkLocalIPAddressFactory here;
  btkOneIPAddressFactory nobody;
  btkListIPAddressFactory one("10.0.0.3"), unknown(noHost.c_str()), copy(one);
  btkFileIPAddressFactory listed(file.c_str()), missing((file + "x").c_str());
  const struct {
    const char* name;
    btkIPAddressFactory* factory;
    std::string addresses;
  } cases[] = {{"broadcast", &everybody, "255.255.255.255 "},
               {"multicast", &group, "224.0.0.1 "},
               {"local", &here, btkLoopbackAddressText(0).c_str() + std::string(" ")},
               {"nobody", &nobody, "none"},
               {"list", &one, "10.0.0.3 "},
               {"copy", &copy, "10.0.0.3 "},
               {"unknown", &unknown, ""},
               {"file", &listed, "10.0.0.2 10.0.0.1 ::1 "},
               {"no file", &missing, "none"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(drawn(c.factory), c.addresses);
    EXPECT_EQ(drawn(c.factory), c.addresses);
    win::SocketAddress address;
    EXPECT_FALSE(c.factory->Next(&address)) << "after its end";
  }
}

}  // namespace
