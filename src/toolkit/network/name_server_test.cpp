/*
 * Compares records, connections and datagrams with bytes written by hand, so a mistake that
 * writing and reading have in common is still noticed. The client functions talk to two small
 * servers: ScriptedNameServer plays a fixed list of questions and answers over connections,
 * DatagramServer computes its answers. Each has its own thread and a port chosen by the system,
 * and its destructor waits for the thread. ZOKNMSPORT belongs to the whole process, so tests that
 * set it empty it again at their end.
 */
#include "toolkit/network/name_server.h"

#include <gtest/gtest.h>

#include <sstream>
#include <thread>

#include "platform/plat/env.h"
#include "toolkit/network/checked_text.h"
#include "toolkit/network/host_info.h"
#include "toolkit/network/name_server_ping.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/runtime/table.h"

using namespace std::string_literals;

namespace {

// ---- Bytes as they travel

std::string number(uint32_t value) {
  // The most significant byte comes first: number(258) is 0, 0, 1, 2. The casts keep the low 8
  // bits of each shifted value.
  return {char(value >> 24), char(value >> 16), char(value >> 8), char(value)};
}
std::string text(const std::string& value) {
  return number(static_cast<uint32_t>(value.size())) + value;
}
// Five bytes: 0x64, then the code as a 32-bit number. The code fills just the last byte, which is
// enough for the codes used here, up to 23.
std::string command(int code) { return "\x64\0\0\0"s + char(code); }

// One zero byte, the answer for success. It needs the constructor with a count, because a plain
// literal would end at the zero and give an empty string.
const std::string ok(1, 0);
// The most significant byte comes first. The exponent bits 0x3FE are 1022, and 1022 - 1023 gives 2
// to the power of -1.
const std::string kHalf = "\x3F\xE0\0\0\0\0\0\0"s;  // 0.5

// The texts are set in the opposite order of kServer7, which shows that they are sent sorted by
// key.
btkNMSRecord server7() {
  btkNMSRecord record(42);
  record.Set("Name", "x");
  record.Set("Id", "7");
  return record;
}
// The 7 has a literal of its own: directly behind the escape for 1 it would become part of it, as
// the octal number 17, and give a single byte. Some literals below are split for the same reason.
const std::string kServer7 =
    "\0\0\0\x2A"
    "\0\0\0\2"
    "\0\0\0\2"
    "\0\0\0\2Id"
    "\0\0\0\1"
    "\0\0\0\1"
    "7"
    "\0\0\0\4"
    "\0\0\0\4Name"
    "\0\0\0\1"
    "\0\0\0\1x"s;

std::string printed(const auto& value) {
  std::ostringstream stream;
  stream << value;
  return stream.str();
}

// ---- Records

TEST(NameServerRecord, KeepsTexts) {
  btkNMSRecord record = server7();
  EXPECT_FALSE(record.Set("Name", nullptr));
  EXPECT_FALSE(record.Replace("name", "y")) << "keys have their case";
  EXPECT_TRUE(record.Replace("Name", "y"));
  EXPECT_STREQ(record.Get("Name"), "y");
  EXPECT_EQ(printed(record), "{\n\tId: 7\n\tName: y\n\nAssociated process, ID = 42\n}\n");
  EXPECT_TRUE(record.Remove("Name"));
  EXPECT_FALSE(record.Remove("Name"));
  EXPECT_EQ(record.Get("Name"), nullptr);
  record.Clear();
  // Clear keeps the number, so it is replaced by one that HasProcess doesn't accept. Then the line
  // about the process is missing.
  record.process = btkNMSRecord::BAD_PROCESS;
  EXPECT_EQ(printed(record), "{\n}\n");
}

TEST(NameServerRecord, KnowsItsProcess) {
  EXPECT_TRUE(btkNMSRecord(btkNMSRecord::THIS_PROCESS).ProcessIsAlive());
  EXPECT_EQ(btkNMSRecord(btkNMSRecord::THIS_PROCESS).process, Process_GetCurrentId());
  EXPECT_FALSE(btkNMSRecord().ProcessIsAlive());
  EXPECT_FALSE(btkNMSRecord(0x7FFFFFF0).ProcessIsAlive()) << "no system has that many";
}

TEST(NameServerRecord, MatchesQueries) {
  btkNMSRecord byName, byOther, byCase, byProcess(42), byOtherProcess(43);
  byName.Set("Name", "x");
  byOther.Set("Other", "x");
  byCase.Set("Name", "X");
  EXPECT_TRUE(server7().Matches(btkNMSRecord()));
  // BAD_PROCESS counts as no number, so such a query accepts a record of any process.
  EXPECT_TRUE(server7().Matches(btkNMSRecord(btkNMSRecord::BAD_PROCESS)));
  EXPECT_TRUE(server7().Matches(byName));
  EXPECT_TRUE(server7().Matches(byProcess));
  EXPECT_FALSE(server7().Matches(byOther));
  EXPECT_FALSE(server7().Matches(byCase));
  EXPECT_FALSE(server7().Matches(byOtherProcess));
}

TEST(NameServerRecord, TravelsOverConnections) {
  std::stringbuf bytes;
  btkIOStream stream;
  stream.Attach(&bytes, btkXDRSerializer::Instance());
  stream << server7();
  EXPECT_EQ(bytes.str(), kServer7);
  btkNMSRecord record;
  stream >> record;
  EXPECT_EQ(printed(record), printed(server7()));

  // In order: the last byte is missing; the number of texts is -1; 2147483647 texts are promised,
  // but two follow; the length of a key is negative. substr(8) drops the process and the number of
  // texts, 4 bytes each.
  const std::string bad[] = {
      kServer7.substr(0, kServer7.size() - 1),
      number(42) + number(0xFFFFFFFF),
      number(42) + number(0x7FFFFFFF) + kServer7.substr(8),
      number(42) + number(1) + number(2) + number(0x80000000) + "Id",
  };
  for (const std::string& sent : bad) {
    bytes.str(sent);
    stream.Attach(&bytes, btkXDRSerializer::Instance());
    stream >> record;
    EXPECT_FALSE(stream.IsGood());
    // `record` still had two texts from the good bytes above, so the first round also shows that a
    // failed read removes old texts.
    EXPECT_EQ(record.Texts().size(), 0u);
  }
}

TEST(NameServerRecord, TravelsInDatagrams) {
  char bytes[200];
  // Runs `make` twice: with 200 bytes of room, and with one byte less than it used. The second
  // call must fail and leave its room as it was. The result is copied after that, so a failed call
  // that spoilt the bytes would be noticed.
  const auto made = [&](const auto& make) {
    std::span<char> room = bytes;
    EXPECT_TRUE(make(&room));
    const size_t size = sizeof(bytes) - room.size();
    std::span<char> tooSmall(bytes, size - 1);
    EXPECT_FALSE(make(&tooSmall));
    EXPECT_EQ(tooSmall.size(), size - 1);
    return std::string(bytes, size);
  };
  using Room = std::span<char>*;
  const std::string id = "noreqid\0"s;
  EXPECT_EQ(made([](Room r) { return btkNMSPutRecord(r, "NMSREQ_PING", btkNMSRecord()); }),
            "NMSREQ_PING\0\0"s);
  EXPECT_EQ(made([](Room r) { return btkNMSMakePing(r, "svc"); }),
            "svc\0"s + id + "NMSREQ_PING\0\0"s);
  EXPECT_EQ(made([](Room r) { return btkNMSMakeMInfo(r, "svc"); }),
            "svc\0"s + id + "NMSREQ_MINFO\0\0"s);
  EXPECT_EQ(made([](Room r) { return btkNMSMakeSInfo(r, "svc"); }),
            "svc\0"s + id + "NMSREQ_SINFO\0\0"s);
  EXPECT_EQ(made([](Room r) { return btkNMSMakeGetEnv(r, "PATH"); }),
            "nmsrv\0"s + id + "NMSREQ_GETENV\0NMSREQ_GETENV\0PATH\0\0"s);
  EXPECT_EQ(made([](Room r) { return btkNMSMakeShutdown(r, "i1"); }),
            "nmsrv\0"s + id + "NMSREQ_SDOWN\0InstanceId\0i1\0\0"s);
  // The texts come out sorted by key, not in the order of the parameters.
  EXPECT_EQ(made([](Room r) { return btkNMSMakeTouch(r, "i1", 5, -1, 30); }),
            "nmsrv\0"s + id +
                "NMSREQ_TOUCH\0CompletedDuration\0-1\0ContactTimeout\0"
                "5\0EstimatedDuration\0"
                "30\0InstanceId\0i1\0\0"s);

  const std::string whole = "ACK\0Id\0"s + "7\0Name\0x\0\0"s;
  std::string_view data = whole;
  std::string request;
  btkNMSRecord record;
  EXPECT_TRUE(btkNMSTakeRecord(&data, &request, &record));
  EXPECT_TRUE(data.empty());
  EXPECT_EQ(request, "ACK");
  EXPECT_EQ(printed(record), "{\n\tId: 7\n\tName: x\n}\n");
  // Cuts the message at each possible place. Even if just the final zero is missing, the record is
  // incomplete; then `data` must not move, and no texts may remain.
  for (size_t length = 0; length < whole.size(); length++) {
    data = std::string_view(whole).substr(0, length);
    EXPECT_FALSE(btkNMSTakeRecord(&data, &request, &record)) << length;
    EXPECT_EQ(data.size(), length);
    EXPECT_TRUE(record.Texts().empty());
  }
  std::span<char> room = bytes;
  // An empty key would look like the end of the record, and a reader would stop there.
  record.Set("", "would end it");
  EXPECT_FALSE(btkNMSPutRecord(&room, "ACK", record));
}

// ---- Connections

struct Exchange {
  std::string question, answer;
  bool isLast = false;  // the server closes the connection afterwards
};

// A server that expects certain requests and has a prepared answer to each.
class ScriptedNameServer {
 public:
  explicit ScriptedNameServer(std::vector<Exchange> script) : script_(std::move(script)) {
    // Port 0 lets the system choose a free one. The thread starts last, when the socket and the
    // script are ready for it.
    EXPECT_TRUE(server_.Listen(0, "localhost"));
    address.port = server_.Port();
    thread_ = std::thread([this] { serve(); });
  }
  // Waits until all answers were sent and returns the number of connections.
  int end() {
    if (thread_.joinable()) thread_.join();
    server_.Close();
    return connections_;
  }
  ~ScriptedNameServer() { end(); }

  btkNMSAddress address;

 private:
  void serve() {
    std::unique_ptr<btkStreamSocket> client;
    for (const Exchange& exchange : script_) {
      std::string heard;
      // Reads no more bytes than the question has, so the beginning of the next one stays on the
      // connection. If there is no client yet or it has closed, a new connection is accepted,
      // which may happen only between two questions.
      while (heard.size() < exchange.question.size()) {
        char byte;
        if (client && client->Receive(&byte, 1) == 1) {
          heard += byte;
          continue;
        }
        EXPECT_EQ(heard, "") << "closed in the middle of a question";
        client = server_.Accept(btkTimeVal(5, 0));
        // ASSERT_TRUE leaves serve, so if no client comes within 5 seconds, the thread ends and
        // end() doesn't wait forever.
        ASSERT_TRUE(client);
        connections_++;
      }
      EXPECT_EQ(heard, exchange.question);
      client->Send(exchange.answer.data(), static_cast<int32_t>(exchange.answer.size()));
      // The next question then has to arrive over a new connection.
      if (exchange.isLast) client.reset();
    }
  }

  std::vector<Exchange> script_;
  btkServerSocket server_;
  int connections_ = 0;
  std::thread thread_;
};

TEST(NameServer, PortComesFromTheEnvironment) {
  // Zero and a text that isn't a number lead to the default 4639, and so does the empty value
  // below.
  const struct {
    const char* setting;
    int port;
  } cases[] = {{"ZOKNMSPORT=4711", 4711}, {"ZOKNMSPORT=0", 4639}, {"ZOKNMSPORT=abc", 4639}};
  for (const auto& c : cases) {
    plat::PutEnv(c.setting);
    EXPECT_EQ(btkNMSPort(), c.port) << c.setting;
  }
  plat::PutEnv("ZOKNMSPORT=");
  EXPECT_EQ(btkNMSPort(), 4639);
}

TEST(NameServer, CommandsAboutRecords) {
  const btkNMSRecord query = server7();
  const std::string two = number(2) + kServer7 + kServer7;
  btkString user;
  ASSERT_TRUE(btk_user_name(&user));
  // The script has the same order as the calls below. These return an error or nothing, so
  // EXPECT_FALSE means success.
  ScriptedNameServer server({{command(1), ok},
                             {command(3) + kServer7, ok},
                             {command(4) + kServer7, ok + number(3)},
                             {command(5) + kServer7, ok + two},
                             {command(5) + kServer7, ok + two},
                             {command(6) + text(user.c_str()), ok},
                             {command(7), ok + kServer7},
                             {command(22) + kServer7, ok + kServer7},
                             {command(23) + text("some") + kServer7, ok + two}});
  const btkNMSAddress& address = server.address;
  EXPECT_FALSE(btkNMSPing(address));
  EXPECT_FALSE(btkNMSRegister(address, query));
  int32_t count = 0;
  EXPECT_FALSE(btkNMSUnregister(address, query, &count));
  EXPECT_EQ(count, 3);
  std::vector<btkNMSRecord> records;
  EXPECT_FALSE(btkNMSQuery(address, query, &records, &count));
  EXPECT_EQ(count, 2);
  EXPECT_EQ(records.size(), 2u);
  // Without a list the two records must still be taken off the connection, or the next command
  // would read them as its answer.
  EXPECT_FALSE(btkNMSQuery(address, query, nullptr, &count));
  EXPECT_EQ(count, 2);
  EXPECT_FALSE(btkNMSShutdown(address));
  btkNMSRecord record;
  EXPECT_FALSE(btkNMSGetRecord(address, &record));
  EXPECT_EQ(printed(record), printed(query));
  record.Clear();
  EXPECT_FALSE(btkNMSQueryRecord(address, query, &record));
  EXPECT_EQ(printed(record), printed(query));
  EXPECT_FALSE(btkNMSQueryNamed(address, "some", query, &records));
  // The function adds to the list: 2 records from before and 2 new ones.
  EXPECT_EQ(records.size(), 4u);
  EXPECT_EQ(server.end(), 1) << "the connection is kept";
}

TEST(NameServer, CommandsAboutServices) {
  // Two texts, a number, a text, a double and three numbers. The checks below find the second text
  // in `host`, the double in `real1` and the last number in `number4`.
  const std::string info = text("a") + text("127.0.0.1") + number(1) + text("c") + kHalf +
                           number(2) + number(3) + number(4);
  const std::string entry = text("d") + kHalf + text("e") + text("f");
  // Command 18 is answered with a flag, a count and then the server's information once for both
  // entries. The connection is closed after command 21, so the last two questions need a new one.
  ScriptedNameServer server(
      {{command(15), ok + info},
       {command(16) + "NMSV" + text("some"), ok + info + entry},
       {command(17) + "NMSV" + text("1") + text("2") + text("3") + text(""), ok + text("done")},
       {command(18), ok + "T" + number(2) + info + entry + entry},
       {command(19) + "NMSVT" + number(2) + text("x") + text("y"), ok},
       {command(20) + "NMSV" + text("x"), ok},
       {command(21) + "NMSV" + text("i1") + number(5) + number(0xFFFFFFFF) + number(30), ok, true},
       {command(17) + "NMSV" + text("d") + text("f") + text("a") + text("b"), ok + text("id")},
       {command(15), ok + info}});
  const btkNMSAddress& address = server.address;
  btkNMSServerInfo found;
  EXPECT_FALSE(btkNMSGetServerInfo(address, &found));
  EXPECT_EQ(found.host, "127.0.0.1");
  EXPECT_EQ(found.real1, 0.5);
  EXPECT_EQ(found.number4, 4);
  btkNMSServiceEntry service;
  EXPECT_FALSE(btkNMSGetServiceEntry(address, "some", &service));
  // The host isn't part of the answer; it is the one that was asked.
  EXPECT_EQ(service.host, address.host);
  EXPECT_EQ(service.text1 + service.text2 + service.text3 + service.server.text3, "defc");
  btkString answer;
  EXPECT_FALSE(btkNMSRequestText(address, {"1", "2", "3", ""}, &answer));
  EXPECT_EQ(answer, "done");
  std::vector<btkNMSServiceEntry> services;
  bool flag = false;
  EXPECT_FALSE(btkNMSListServiceEntries(address, &services, &flag));
  EXPECT_TRUE(flag);
  ASSERT_EQ(services.size(), 2u);
  // The second entry has the "a" of the server's information too, though this was sent once,
  // before the first entry.
  EXPECT_EQ(services[1].host + services[1].text3 + services[1].server.text1, address.host + "fa");
  EXPECT_FALSE(btkNMSSendTextList(address, true, {"x", "y"}));
  EXPECT_FALSE(btkNMSSendText(address, "x"));
  // The -1 travels as 0xFFFFFFFF over a connection, while a datagram has it as text.
  EXPECT_FALSE(btkNMSTouch(address, "i1", 5, -1, 30));

  // The next two functions get no address, so the port has to come from the environment.
  plat::PutEnv(("ZOKNMSPORT=" + std::to_string(address.port)).c_str());
  EXPECT_TRUE(btkNMSLaunchForEntry(service, "a", "b", &answer));
  EXPECT_EQ(answer, "id");
  // Emptied first, so that the "a" below can come from the new answer alone.
  service.server.text1 = "";
  EXPECT_TRUE(btkNMSRefreshEntry(&service));
  EXPECT_EQ(service.server.text1, "a");
  plat::PutEnv("ZOKNMSPORT=");
}

TEST(NameServer, FailuresHaveTheirReason) {
  // Listening and closing again yields a port where nobody answers.
  btkServerSocket nobody;
  ASSERT_TRUE(nobody.Listen(0, "localhost"));
  btkNMSAddress closed;
  closed.port = nobody.Port();
  nobody.Close();
  EXPECT_EQ(printed(*btkNMSPing(closed)),
            "ERROR: NMS client: could not connect to the Name Server. (host " +
                std::string(closed.host) + ", port " + std::to_string(closed.port) + ")\n");

  btkNMSAddress remote = closed;
  remote.isLocal = false;
  // Registering and shutting down are refused for a server on another machine, each with its own
  // code.
  EXPECT_EQ(btkNMSRegister(remote, server7())->code, 6) << "without asking";
  EXPECT_EQ(btkNMSShutdown(remote)->code, 3);

  const std::string query = command(5) + kServer7;
  // The first byte of an answer is the result, here the errors 0x0D, 0x63 and 0x05. After these
  // the server closes without an answer, closes after 4 bytes of the question, sends one record
  // instead of two, and sends the count -1.
  ScriptedNameServer server({{query, "\x0D"},
                             {query, "\x63"},
                             {command(4) + kServer7, "\x05" + number(0)},
                             {query, "", true},
                             {query.substr(0, 4), "", true},
                             {query, ok + number(2) + kServer7, true},
                             {query, ok + number(0xFFFFFFFF)},
                             {command(18), ok + "F" + number(0xFFFFFFFF), true},
                             {command(1), ok}});
  const auto ask = [&] {
    std::vector<btkNMSRecord> records;
    const btkNMSResult error = btkNMSQuery(server.address, server7(), &records);
    // After an error the list must be empty, even in the case where one of two records arrived
    // complete.
    EXPECT_TRUE(records.empty());
    return error ? printed(*error) : "";
  };
  EXPECT_EQ(ask(), "ERROR: NMS client: too many service instances already running\n");
  EXPECT_EQ(ask(), "ERROR: NMS client: internal error occured.\n");
  // This answer has a count even after an error. It must be read too, or the connection couldn't
  // be used for the next question.
  EXPECT_EQ(btkNMSUnregister(server.address, server7())->code, 5);
  const std::string notFound =
      "ERROR: NMS client: could not find a matching record in the NameServer database.\n";
  EXPECT_EQ(ask(), notFound) << "closed without an answer";
  EXPECT_TRUE(ask().find("could not connect") != std::string::npos) << "broken";
  EXPECT_TRUE(ask().find("could not connect") != std::string::npos) << "cut";
  EXPECT_TRUE(ask().find("could not connect") != std::string::npos) << "a negative count";
  std::vector<btkNMSServiceEntry> services;
  bool flag;
  EXPECT_EQ(btkNMSListServiceEntries(server.address, &services, &flag)->code, 2);
  EXPECT_TRUE(btkNMSErrorCheck(btkNMSPing(server.address)));
  // Error codes keep the connection, so the first four questions share one. The server then closes
  // four times, and after the negative count the client gives up the connection itself: 1 + 4 + 1
  // = 6.
  EXPECT_EQ(server.end(), 6) << "after a failure there is a new connection";
}

TEST(NameServer, KeepsConnectionsThatAreStillGood) {
  // The second answer has 7 bytes too many. They would be read as the next answer, so the third
  // ping has to use a new connection: 2 connections for 3 pings.
  ScriptedNameServer first(
      {{command(1), ok}, {command(1), ok + "surplus"}, {command(1), ok, true}});
  ScriptedNameServer second({{command(1), ok}});
  EXPECT_FALSE(btkNMSPing(first.address));
  // This ping comes between two others to the first server, whose connection must survive it.
  EXPECT_FALSE(btkNMSPing(second.address)) << "each port has its own";
  EXPECT_FALSE(btkNMSPing(first.address));
  EXPECT_FALSE(btkNMSPing(first.address));
  EXPECT_EQ(first.end(), 2);
  EXPECT_EQ(second.end(), 1);
  EXPECT_EQ(btkNMSCacheTake(second.address.port), nullptr) << "its server has gone";
}

TEST(NameServer, MarkerIsChecked) {
  // The two bad markers have a wrong last byte and a missing one.
  for (const std::string sent : {"NMSV", "NMSW", "NMS"}) {
    std::stringbuf bytes(sent);
    btkIStream stream;
    stream.Attach(&bytes, btkXDRSerializer::Instance());
    EXPECT_EQ(btkNMSReadMarker(stream).IsGood(), sent == "NMSV") << sent;
  }
}

TEST(NameServer, ANameIsRegisteredOnce) {
  // Each length stands twice: once as a number, and once more because text() adds its own.
  const std::string name = number(4) + text("Name") + number(1) + text("x");
  const std::string query = command(5) + number(0) + number(1) + name;
  const std::string add = command(3) + number(Process_GetCurrentId()) + number(1) + name;
  const std::string none = ok + number(0), one = ok + number(1) + kServer7;
  // Each call begins with a ping. The first call finds nothing and adds the name, the second finds
  // it, and the third gets an error for the query and another for the registration.
  ScriptedNameServer server({{command(1), ok},
                             {query, none},
                             {add, ok},
                             {command(1), ok},
                             {query, one},
                             {command(1), ok},
                             {query, "\x05"},
                             {add, "\x04"}});
  plat::PutEnv(("ZOKNMSPORT=" + std::to_string(server.address.port)).c_str());
  bool isFound = true;
  EXPECT_EQ(NameServer_FindOrAdd("x", &isFound), 0);
  EXPECT_FALSE(isFound);
  EXPECT_EQ(NameServer_FindOrAdd("x", &isFound), 0);
  EXPECT_TRUE(isFound);
  EXPECT_EQ(NameServer_FindOrAdd("x", &isFound), 465);
  EXPECT_FALSE(isFound);
  server.end();
  // Takes a connection that may be left out of the cache, so the last call has to connect and
  // fails, because the server has gone.
  btkNMSConnection left = btkNMSCacheTake(server.address.port);
  EXPECT_EQ(NameServer_FindOrAdd("x", &isFound), 464);
  plat::PutEnv("ZOKNMSPORT=");
}

// ---- Datagrams

// Answers each datagram with the datagrams that `answer` returns for it.
class DatagramServer {
 public:
  using Answers = std::vector<std::string>;
  // `answer` is called in the server's thread, so what it shares with the test must be atomic or
  // stay unchanged meanwhile.
  explicit DatagramServer(std::function<Answers(const std::string&)> answer)
      : answer_(std::move(answer)) {
    EXPECT_TRUE(socket_.Open(loopback().family, 2));
    EXPECT_TRUE(socket_.BindTo(0, "localhost"));
    address.port = socket_.LocalPort();
    thread_ = std::thread([this] { serve(); });
  }
  ~DatagramServer() {
    // The thread has to end before the socket and the function it uses are destroyed. It waits at
    // most 10000 microseconds for a datagram before it looks at isOver_ again, so join returns
    // soon.
    isOver_ = true;
    thread_.join();
  }
  static win::SocketAddress loopback() {
    win::SocketAddress address;
    btk_addr_loopback(&address, win::FAMILY_ANY, 0);
    return address;
  }

  btkNMSAddress address;

 private:
  void serve() {
    while (!isOver_) {
      char bytes[16384];
      int32_t count;
      win::SocketAddress from;
      if (socket_.WaitFor(btkTimeVal(0, 10000), btkSocket::ToRead) != btkSocket::Ready ||
          !socket_.ReceiveFrom(&from, bytes, sizeof(bytes), &count)) {
        continue;
      }
      // The length is passed along, because a question contains zeros and would otherwise be cut
      // at the first one.
      for (const std::string& answer : answer_({bytes, size_t(count)})) {
        socket_.SendTo(from, answer.data(), static_cast<int32_t>(answer.size()));
      }
    }
  }

  std::function<Answers(const std::string&)> answer_;
  btkDatagramSocket socket_;
  std::atomic<bool> isOver_{false};
  std::thread thread_;
};

TEST(NameServerPing, ProbesOneService) {
  const DatagramServer server([](const std::string& question) {
    return DatagramServer::Answers{question == "nmsrv\0"s ? question + "here" : "nmsr\0"s};
  });
  EXPECT_TRUE(btkNMSProbe(server.address, nullptr, 0));
  // The server now answers "nmsr" and a zero, which isn't how the question begins. 7 seconds allow
  // 3 attempts, and a wrong answer ends its attempt at once, so this doesn't take 7 seconds.
  EXPECT_FALSE(btkNMSProbe(server.address, "other", 7));
  btkNMSAddress nowhere = server.address;
  // Ports end at 65535, so no server can be reached with this number.
  nowhere.port = 70000;
  EXPECT_FALSE(btkNMSProbe(nowhere, nullptr, 0));
}

class Finder : public btkNMSPingProcessor {
 public:
  std::vector<btkNMSRecord> found;
  std::vector<int> progress;
  size_t wanted = 0;

 protected:
  bool OnReply(const win::SocketAddress& sender, std::string_view data) override {
    EXPECT_EQ(btk_addr_is_loopback(sender), 1);
    return HandleAck(sender, data);
  }
  bool OnRecord(const win::SocketAddress&, const btkNMSRecord& record) override {
    found.push_back(record);
    // Returns false with the record that completes `wanted`. If that is 0, the first record
    // already ends the waiting.
    return found.size() < wanted;
  }
  bool OnProgress(int32_t left) override {
    progress.push_back(left);
    return true;
  }
};

TEST(NameServerPing, CollectsTheAnswersToItsQuestions) {
  btkString host;
  if (!btk_host_name(&host)) GTEST_SKIP() << "this machine has no name in the network";
  const std::string id = "nmsping:"s + host.c_str() + "0\0"s;
  const std::string record = "NMSACK_RECORD\0Id\0"s + "7\0\0"s;
  std::atomic<int> questions{0};
  // Declared after the variables its function refers to, so it is destroyed first, and its thread
  // ends while they still exist.
  const DatagramServer server([&](const std::string& question) {
    EXPECT_EQ(question, "nmsrv\0"s + id + "NMSREQ_QUERY\0Id\0"s + "7\0\0"s);
    questions++;
    // The first five must not be counted: they have another service, another request id, a service
    // without its zero, another kind of answer, and a record that is cut off. The last two are
    // good.
    return DatagramServer::Answers{"other\0"s + id + record,  // belongs to another service
                                   "nmsrv\0other\0"s + record,
                                   "nmsrv",
                                   "nmsrv\0"s + id + "NMSACK_OTHER\0\0"s,
                                   "nmsrv\0"s + id + "NMSACK_RECORD\0Id\0"s,
                                   "nmsrv\0"s + id + record,
                                   "nmsrv\0"s + id + record};
  });
  btkLocalIPAddressFactory here;
  Finder finder;
  finder.port = server.address.port;
  finder.wanted = 2;
  btkNMSRecord query;
  query.Set("Id", "7");
  // The time is infinite, so this call returns because OnRecord stops it at the second record.
  EXPECT_TRUE(finder.Query(&here, query, btkTimeVal::Infinite(), "nmsrv"));
  ASSERT_EQ(finder.found.size(), 2u);
  EXPECT_STREQ(finder.found[0].Get("Id"), "7");

  btkRtlFuncs none;
  // No socket can be opened now, so Send finds no family that has one and returns false. The
  // override has to be removed afterwards, or later tests would get no sockets either.
  none.set(btk_socket, [](int, int, int) { return win::NO_SOCKET; });
  btk_rtl_install_overrides(none);
  EXPECT_FALSE(finder.Query(&here, query, btkTimeVal(), "nmsrv")) << "nobody was asked";
  btk_rtl_reset_overrides();

  finder.port = 9;  // nobody answers
  // 3 steps in 60 ms last 20 ms each. 5 ms allow no more than 5 steps, and 0 steps mean one per
  // millisecond. The first number is the one given to SetSteps, even if fewer steps follow.
  const struct {
    int steps, milliseconds;
    std::vector<int> progress;
  } cases[] = {{3, 60, {3, 2, 1, 0}}, {10, 5, {10, 4, 3, 2, 1, 0}}, {0, 2, {0, 1, 0}}};
  for (const auto& c : cases) {
    finder.progress.clear();
    finder.SetSteps(c.steps);
    EXPECT_TRUE(finder.Send(&here, "", btkTimeVal(0, c.milliseconds * 1000), "nmsrv"));
    EXPECT_EQ(finder.progress, c.progress);
  }

  finder.port = server.address.port;
  // This text alone fills the room in Query, so encoding fails. The message for Send below would
  // fit, but "nmsrv" adds 6 bytes and the id at least 10: 16380 + 16 = 16396, more than 16384.
  query.Set("Long", std::string(16384, 'x').c_str());
  EXPECT_FALSE(finder.Query(&here, query, btkTimeVal(), "nmsrv"));
  EXPECT_FALSE(finder.Send(&here, std::string(16380, 'x'), btkTimeVal(), "nmsrv"));
  btkOneIPAddressFactory nobody;
  EXPECT_FALSE(finder.Send(&nobody, "", btkTimeVal(), "nmsrv"));
  // The requests that failed didn't reach the server.
  EXPECT_EQ(questions, 1);
}

// ---- Texts

TEST(CheckedText, FitsOrSaysSo) {
  char room[1100] = "old";
  // 5 characters need 6 bytes with their zero. If there are 5, the old text is emptied and nothing
  // of the new one is kept; if there are 0, not even a zero is written.
  EXPECT_EQ(btk_strcpy_checked("12345", 5, room), 1);
  EXPECT_STREQ(room, "");
  EXPECT_EQ(btk_strcpy_checked("12345", 6, room), 0);
  EXPECT_STREQ(room, "12345");
  EXPECT_EQ(btk_strcpy_checked("12345", 0, room), 1);
  EXPECT_STREQ(room, "12345") << "no room at all";

  // Here the size doesn't include the zero: 3 characters fit into 3, and the zero goes behind
  // them. A longer text is cut to its first 3 characters, and the result is -1.
  EXPECT_EQ(btk_snprintf_1k(room, 3, "%d", 123), 3);
  EXPECT_EQ(btk_snprintf_1k(room, 3, "%d", 1234), -1);
  EXPECT_STREQ(room, "123");
  const std::string longText(1024, 'x');
  // A second limit of 1024 bytes including the zero holds even if a larger size is given, so 1023
  // characters remain.
  EXPECT_EQ(btk_snprintf_1k(room, 5000, "%s", longText.c_str()), -1);
  EXPECT_EQ(strlen(room), 1023u);
}

}  // namespace
