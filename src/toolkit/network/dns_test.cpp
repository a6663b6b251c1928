#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <random>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"
#include "platform/win/registry.h"
#include "toolkit/network/address_factory.h"
#include "toolkit/network/address_text.h"
#include "toolkit/network/socket_test_server.h"
#include "toolkit/runtime/table.h"
#include "toolkit/test_child.h"

namespace {

// Three name servers on one port. 127.0.0.1 knows the zone's servers, first sends false replies
// that must be ignored, and refuses the zone transfer; 127.0.0.2 allows it; 127.0.0.3 never
// answers.
const char kNameServers[] = R"(
import dns.flags, dns.message, dns.rcode, dns.rrset, select, socket, struct

def bound(kind, address, port=0):
    s = socket.socket(socket.AF_INET, kind)
    s.bind((address, port))
    if kind == socket.SOCK_STREAM: s.listen(5)
    return s

def all_on_one_port():
    first = bound(socket.SOCK_DGRAM, '127.0.0.1')
    port = first.getsockname()[1]
    others = [bound(socket.SOCK_DGRAM, a, port) for a in ('127.0.0.2', '127.0.0.3', '127.0.0.4')]
    return port, first, *others, [bound(socket.SOCK_STREAM, a, port) for a in ('127.0.0.1', '127.0.0.2')]

port = 0
while not port:
    try: port, resolver, owner, silent, stranger, listeners = all_on_one_port()
    except OSError: pass  # somebody else has it on one of the addresses
print(port, flush=True)

def records(name, kind, *values): return dns.rrset.from_text(name, 60, 'IN', kind, *values)

def servers(query, address):
    r = dns.message.make_response(query)
    r.answer = [records('example.org.', 'NS', 'ns.example.org.', 'quiet.example.org.', 'localhost.')]
    r.additional = [records('ns.example.org.', 'A', address), records('quiet.example.org.', 'A', '127.0.0.3'),
                    records('other.example.org.', 'A', '127.0.0.5')]
    return r

def answer(s):
    wire, client = s.recvfrom(512)
    query = dns.message.from_wire(wire)
    if s is resolver and query.question[0].rdtype == 2:
        stranger.sendto(servers(query, '127.0.0.66').to_wire(), client)
        forged = servers(query, '127.0.0.67'); forged.id ^= 1
        s.sendto(forged.to_wire(), client)
        s.sendto(b'short', client)
        failed = dns.message.make_response(query); failed.set_rcode(dns.rcode.SERVFAIL)
        s.sendto(failed.to_wire(), client)
        s.sendto(servers(query, '127.0.0.2').to_wire(), client)
    elif s is not silent:
        s.sendto(dns.message.make_response(query).to_wire(), client)

def transfer(listener):
    c, _ = listener.accept()
    length, = struct.unpack('>H', c.recv(2, socket.MSG_WAITALL))
    query = dns.message.from_wire(c.recv(length, socket.MSG_WAITALL))
    if listener is listeners[0]: return c.close()
    soa = records('Example.org.', 'SOA', 'ns.example.org. me.example.org. 1 2 3 4 5')
    hosts = [records('h%d.example.org.' % i, 'A', '10.0.%d.%d' % divmod(i, 256)) for i in range(2000)]
    hosts[0] = records('h0.example.org.', 'A', '127.0.0.1')
    alias = records('www.example.org.', 'CNAME', 'h0.example.org.')
    after = records('late.example.org.', 'A', '10.9.9.9')
    bytes = b''
    for part in [soa, alias] + hosts[:500], hosts[500:1990], hosts[1990:] + [soa, after]:
        r = dns.message.make_response(query); r.answer = part
        wire = r.to_wire(max_size=65535)
        bytes += struct.pack('>H', len(wire)) + wire
    for at in range(0, len(bytes), 1999): c.sendall(bytes[at:at + 1999])
    c.close()

while True:
    for s in select.select([resolver, owner, silent] + listeners, [], [])[0]:
        try: transfer(s) if s in listeners else answer(s)
        except ConnectionError: pass  # who has heard enough
)";

// Port 53 belongs to the system, so connections to it are redirected to the port of the test's
// servers.
int testPort;
win::SocketAddress moved(win::SocketAddress address, int from, int to) {
  if (btk_addr_get_port(address) == from) btk_addr_set_port(&address, to);
  return address;
}
class PortsMoved {
 public:
  explicit PortsMoved(int port) {
    testPort = port;
    btkRtlFuncs calls;
    calls.set(btk_sendto, [](win::Socket socket, const void* data, int size, int flags,
                             const win::SocketAddress* to, int toSize) {
      const win::SocketAddress there = moved(*to, DNS_PORT, testPort);
      return btk_sendto.byDefault(socket, data, size, flags, &there, toSize);
    });
    calls.set(btk_recvfrom, [](win::Socket socket, void* data, int size, int flags,
                               win::SocketAddress* from, int* fromSize) {
      const int count = btk_recvfrom.byDefault(socket, data, size, flags, from, fromSize);
      if (count >= 0) *from = moved(*from, testPort, DNS_PORT);
      return count;
    });
    calls.set(btk_connect, [](win::Socket socket, const win::SocketAddress* to, int size) {
      const win::SocketAddress there = moved(*to, DNS_PORT, testPort);
      return btk_connect.byDefault(socket, &there, size);
    });
    btk_rtl_install_overrides(calls);
  }
  ~PortsMoved() { btk_rtl_reset_overrides(); }
};

// Configures this machine with one name server, that of the test.
class NameServers : public testing::Test {
 protected:
  NameServers() {
    plat::PutEnv(("BTK_REGISTRY=" + folder_.path + "registry").c_str());
    win::RegistryKey key = win::NO_KEY;
    win::RegCreateKeyExA(win::LOCAL_MACHINE,
                         "SYSTEM\\CurrentControlSet\\Services\\Tcpip\\Parameters", false, &key);
    const char server[] = "127.0.0.1";
    win::RegSetValueExA(key, "NameServer", win::REGISTRY_TEXT, server, sizeof(server));
    win::RegCloseKey(key);
  }
  ~NameServers() override { plat::PutEnv("BTK_REGISTRY="); }

  TestFolder folder_;
  PythonServer server_{kNameServers};
  PortsMoved moved_{server_.port};
};

std::string texts(const btkDNSServers& servers) {
  std::string all;
  for (const win::SocketAddress& server : servers) all += btk_addr_text(server) + " ";
  return all;
}

TEST_F(NameServers, OnlyThoseThatWereAskedAreBelieved) {
  btkDNSServers servers;
  ASSERT_TRUE(FindNameServers("example.org", &servers, btkTimeVal(10, 0)));
  EXPECT_EQ(texts(servers), "127.0.0.2 127.0.0.3 127.0.0.1 ");
  servers.pop_back();
  EXPECT_TRUE(ProbeNameServers("example.org", &servers, btkTimeVal(0, 200000)));
  EXPECT_EQ(texts(servers), "127.0.0.2 ");
  EXPECT_FALSE(FindNameServers("example..org", &servers, btkTimeVal(10, 0)));
}

TEST_F(NameServers, AZoneHasAllItsHosts) {
  btkDNSZoneTransfer zone;
  ASSERT_TRUE(zone.Begin("example.org.", btkTimeVal(10, 0)));
  EXPECT_FALSE(zone.Begin("example.org", btkTimeVal(10, 0)));
  win::SocketAddress address;
  std::string name;
  for (int i = 0; i < 2000; i++) {
    ASSERT_TRUE(zone.NextHost(&address, &name));
    ASSERT_EQ(name, "h" + std::to_string(i) + ".example.org");
    if (i == 0) continue;
    ASSERT_EQ(btk_addr_text(address),
              "10.0." + std::to_string(i / 256) + "." + std::to_string(i % 256));
  }
  EXPECT_FALSE(zone.NextHost(&address, &name));
  EXPECT_FALSE(zone.NextHost(&address, &name));
}

TEST_F(NameServers, AddressesOfADomain) {
  btkDomainIPAddressFactory factory("example.org");
  win::SocketAddress address;
  ASSERT_TRUE(factory.Begin());
  EXPECT_TRUE(factory.Next(&address));
  EXPECT_EQ(btk_addr_text(address), "10.0.0.1") << "and not this machine";
  factory.End();
  EXPECT_FALSE(factory.Next(&address));
}

TEST(DNS, DISABLED_logged) {
  btkDatagramSocket socket;
  btkDNSMessage message;
  win::SocketAddress to;
  EXPECT_TRUE(socket.OpenBroadcastAny() && message.BuildQuery("a.b", DNS_TYPE_NS) &&
              NameServerAddress("127.0.0.1", &to));
  message.Send(&socket, to);
}

TEST(DNS, SentMessagesAreLoggedWhereTheFolderExists) {
  const TestFolder folder;
  EXPECT_THAT(runChild("DNS.DISABLED_logged", {"PRINT_DNS_STATS=" + folder.path}).output,
              testing::EndsWith(":53 by btkDatagramSocket, Name a.b, Type 2, Class 1"));
  EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.path), {}), 1);
  EXPECT_EQ(runChild("DNS.DISABLED_logged", {"PRINT_DNS_STATS=" + folder.path + "none"}).output,
            "");
}

// ---- Messages

btkDNSMessage messageOf(std::string_view body) {
  return btkDNSMessage(std::string("\0\1\x80\0\0\1\0\0\0\0\0\0", 12) + std::string(body));
}

TEST(DNSMessage, NamesHaveLabels) {
  const std::string longest(63, 'a');
  const struct {
    std::string name;
    bool isName;
  } cases[] = {{"", true},
               {"b.c.", true},
               {longest, true},
               {longest + "a", false},
               {"a..b", false},
               {".a", false},
               {longest + "." + longest + "." + longest + "." + longest, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(btkDNSMessage().BuildQuery(c.name, DNS_TYPE_NS), c.isName);
  }
  btkDNSMessage query;
  ASSERT_TRUE(query.BuildQuery("ab.c", DNS_TYPE_NS));
  EXPECT_EQ(query.Bytes().substr(2), std::string("\0\0\0\1\0\0\0\0\0\0\2ab\1c\0\0\2\0\1", 20));
}

TEST(DNSMessage, DamagedNamesAreRefused) {
  const struct {
    const char* name;
    std::string_view body;
    bool isRead;
  } cases[] = {
      {"whole", {"\1a\0\0\2\0\1", 7}, true},
      {"a loop", {"\xC0\x0C\0\2\0\1", 6}, false},
      {"a loop behind a label", {"\1a\xC0\x0C\0\2\0\1", 8}, false},
      {"into the header", {"\xC0\x02\0\2\0\1", 6}, false},
      {"behind the end", {"\xFF\xFF\0\2\0\1", 6}, false},
      {"a label without an end",
       {"\x3F"
        "abc",
        4},
       false},
      {"an unknown kind of label",
       {"\x41"
        "a\0\0\2\0\1",
        8},
       false},
      {"a dot in a label", {"\3a.b\0\0\2\0\1", 9}, false},
      {"a line end in a label", {"\3a\nb\0\0\2\0\1", 9}, false},
      {"no type", {"\1a\0\0", 4}, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    btkDNSQuestion question;
    EXPECT_EQ(messageOf(c.body).GetQuestion(&question), c.isRead);
  }
}

TEST(DNSMessage, AnyBytesCanBeRead) {
  btkDNSMessage query;
  ASSERT_TRUE(query.BuildQuery("example.org", DNS_TYPE_NS));
  std::string good = query.Bytes();
  good[2] = '\x80';
  good[7] = good[9] = good[11] = 1;
  good += std::string("\xC0\x0C\0\2\0\1\0\0\0\1\0\5\2ns\xC0\x0C", 17);
  good += std::string("\xC0\x0C\0\6\0\1\0\0\0\1\0\2\xC0\x0C", 14);
  good += std::string("\xC0\x29\0\1\0\1\0\0\0\1\0\4\x7F\0\0\1", 16);
  std::mt19937 random(1);
  int whole = 0;
  for (int round = 0; round < 300000; round++) {
    std::string bytes = good;
    for (int i = random() % 4; i > 0; i--)
      bytes[random() % bytes.size()] = static_cast<char>(random());
    if (random() % 4 == 0) bytes.resize(random() % bytes.size());
    const btkDNSMessage message(bytes);
    btkDNSRecord record;
    std::string name;
    win::SocketAddress address;
    size_t place;
    query.Matches(message);
    if (!message.SkipQuestions(&place)) continue;
    int records = 0;
    while (message.ReadRecord(&place, &record)) {
      const bool isRead = message.RecordOwner(record, &name);
      ASSERT_LE(name.size(), 253u + 63u);
      records +=
          isRead && (message.RecordName(record, &name) || message.RecordAddress(record, &address));
    }
    whole += records == 2;
  }
  EXPECT_GT(whole, 1000);
}

}  // namespace
