#include "toolkit/network/ftp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <functional>
#include <random>

#include "platform/plat/test_folder.h"
#include "toolkit/network/socket_test_server.h"
#include "toolkit/network/test_output.h"
#include "toolkit/runtime/streams.h"
#include "toolkit/time/calendar.h"

namespace {

const btkTimeVal kAWhile(10, 0), kMoment(0, 50000);

// ---- With a server of another maker

const char kServer[] = R"(
import logging
from pyftpdlib.authorizers import DummyAuthorizer
from pyftpdlib.handlers import FTPHandler
from pyftpdlib.servers import FTPServer
logging.basicConfig(level=logging.ERROR)
users = DummyAuthorizer()
users.add_user('me', 'a secret', sys.argv[1], perm='elradfmwMT')
FTPHandler.authorizer = users
FTPHandler.masquerade_address = '10.1.2.3'  # nobody is there
server = FTPServer((sys.argv[2], 0), FTPHandler)
print(server.address[1], flush=True)
server.serve_forever()
)";

class RealServer {
 public:
  explicit RealServer(const char* address = "127.0.0.1")
      : server_(kServer, {folder.path, address}) {
    EXPECT_EQ(ftp.Open(address, server_.port, kAWhile), ftpOk);
    EXPECT_EQ(ftp.Login("me", "a secret", nullptr, kAWhile), ftpOk);
  }

  std::string download(const char* path, int64_t offset = -1) {
    std::string all;
    EXPECT_EQ(ftp.Retrieve(path, offset, kAWhile), ftpOk);
    char piece[10000];
    for (ftpResult result = ftpOk; result == ftpOk;) {
      int32_t count = 0;
      result = ftp.Read(piece, sizeof(piece), &count, kAWhile);
      EXPECT_TRUE(result == ftpOk || result == ftpEndOfData);
      all.append(piece, count);
    }
    ftpReply reply;
    EXPECT_EQ(ftp.EndTransfer(kAWhile, &reply), ftpOk);
    EXPECT_EQ(reply.code, 226);
    return all;
  }

  void upload(const std::string& bytes) {
    int32_t count = 0;
    EXPECT_EQ(ftp.Write(bytes.data(), bytes.size(), &count, kAWhile), ftpOk);
    EXPECT_EQ(count, static_cast<int32_t>(bytes.size()));
    ftpReply reply;
    EXPECT_EQ(ftp.EndTransfer(kAWhile, &reply), ftpOk);
    EXPECT_EQ(reply.code, 226);
  }

  // Returns what the program curl prints for the path.
  std::string curl(const std::string& path) const {
    const std::string url = "ftp://127.0.0.1:" + std::to_string(server_.port) + path;
    return outputOf({"curl", "-s", "-u", "me:a secret", url});
  }

  TestFolder folder;
  ftpConnection ftp;

 private:
  PythonServer server_;
};

TEST(FTP, FilesTravelAsTheyAre) {
  RealServer server;
  std::string bytes;
  for (int i = 0; i < 3000000; i++) bytes += static_cast<char>(i ^ i >> 8);
  ftpConnection& ftp = server.ftp;
  ASSERT_EQ(ftp.Store("a file", kAWhile), ftpOk);
  server.upload(bytes);
  EXPECT_TRUE(server.folder.read("a file") == bytes);
  EXPECT_TRUE(server.download("a file") == bytes);
  EXPECT_TRUE(server.curl("/a%20file") == bytes);
  EXPECT_TRUE(server.download("a file", 2999990) == bytes.substr(2999990));

  ASSERT_EQ(ftp.Append("a file", kAWhile), ftpOk);
  server.upload("more");
  EXPECT_TRUE(server.folder.read("a file") == bytes + "more");

  btkString name = "my new";
  ASSERT_EQ(ftp.StoreUnique(name.c_str(), &name, kAWhile), ftpOk);
  server.upload("own");
  EXPECT_TRUE(name.view().starts_with("my new"));
  EXPECT_EQ(server.folder.read(name.c_str()), "own");
}

TEST(FTP, FoldersAreMadeAndListed) {
  RealServer server;
  ftpConnection& ftp = server.ftp;
  EXPECT_EQ(ftp.HomeDir(), "/");
  EXPECT_EQ(ftp.MakeDir("a \"b\"", kAWhile), ftpOk);
  EXPECT_EQ(ftp.ChangeDir("a \"b\"", kAWhile), ftpOk);
  EXPECT_EQ(ftp.CurrentDir(), "/a \"b\"");
  EXPECT_EQ(ftp.ChangeDirUp(kAWhile), ftpOk);
  EXPECT_EQ(ftp.CurrentDir(), "/");
  EXPECT_EQ(ftp.ChangeDir("none", kAWhile), ftpRefused);

  server.folder.write("one", "12345");
  std::filesystem::create_symlink("one", server.folder.path + "link");
  for (int i = 0; i < 200; i++) server.folder.write("many/file " + std::to_string(i), "");
  btkXArray<ftpDirEntry> entries;
  ASSERT_EQ(ftp.List("", &entries, kAWhile), ftpOk);
  std::string found;
  btkTime now;
  btk_time_now(&now);
  for (const ftpDirEntry& entry : entries) {
    found += std::string(1, entry.type) + entry.name.c_str() + ">" + entry.linkTarget.c_str();
    found += (entry.type == '-' ? std::to_string(entry.size) : "") + " ";
    EXPECT_LT(std::abs(entry.time.seconds - now.seconds), 24 * 60 * 60);
  }
  for (const char* expected : {"da \"b\"> ", "-one>5 ", "llink>one ", "dmany> "}) {
    EXPECT_THAT(found, testing::HasSubstr(expected));
  }
  const auto many = std::find_if(entries.begin(), entries.end(),
                                 [](const ftpDirEntry& entry) { return entry.name == "many"; });
  ASSERT_NE(many, entries.end());
  ASSERT_EQ(ftp.List(many->name.c_str(), &entries, kAWhile), ftpOk);  // the same list is filled
  EXPECT_EQ(entries.Count(), 200u);
  btkXArray<btkString> lines;
  ASSERT_EQ(ftp.ListNames("many", &lines, kAWhile), ftpOk);
  std::string text;
  for (const btkString& line : lines) text += std::string(line.c_str()) + "\n";
  EXPECT_EQ(text, server.curl("/many/"));

  EXPECT_EQ(ftp.Rename("one", "two", kAWhile), ftpOk);
  EXPECT_EQ(ftp.Delete("two", kAWhile), ftpOk);
  EXPECT_EQ(ftp.Delete("two", kAWhile), ftpRefused);
  EXPECT_EQ(ftp.RemoveDir("a \"b\"", kAWhile), ftpOk);
  EXPECT_EQ(ftp.Quit(kAWhile), ftpOk);
  EXPECT_EQ(ftp.Noop(kAWhile), ftpNotConnected);
  EXPECT_EQ(ftp.Reconnect(true, kAWhile), ftpOk);
  EXPECT_EQ(ftp.Noop(kAWhile), ftpOk);
}

TEST(FTP, ATransferIsBrokenOff) {
  RealServer server;
  server.folder.write("large", std::string(30 << 20, 'x'));
  ASSERT_EQ(server.ftp.Retrieve("large", kAWhile), ftpOk);
  char piece[1000];
  int32_t count;
  EXPECT_EQ(server.ftp.Read(piece, sizeof(piece), &count, kAWhile), ftpOk);
  EXPECT_EQ(server.ftp.Abort(kAWhile), ftpOk);
  EXPECT_EQ(server.ftp.Read(piece, sizeof(piece), &count, kAWhile), ftpNoTransfer);
  EXPECT_EQ(server.ftp.Noop(kAWhile), ftpOk);
}

TEST(FTP, TheNextTransferEndsTheLastOne) {
  RealServer server;
  server.folder.write("large", std::string(20000000, 'x'));
  server.folder.write("small", "12345");
  ASSERT_EQ(server.ftp.Retrieve("large", kAWhile), ftpOk);
  char start[4];
  int32_t count = 0;
  EXPECT_EQ(server.ftp.Read(start, sizeof(start), &count, kAWhile), ftpOk);
  EXPECT_EQ(server.download("small"), "12345");
}

TEST(FTP, OverIPv6) {
  btkServerSocket probe;
  if (!probe.Listen(0, "::1")) GTEST_SKIP() << "this machine has no IPv6";
  RealServer server("::1");
  server.folder.write("file", "text");
  EXPECT_EQ(server.download("file"), "text");
}

// ---- With a server that sends prepared replies

// A server that sends prepared replies and prints what its clients say. Its arguments are a
// greeting and the reply to each command, then "next" and the same for the next client. "A|DATA|B"
// stands for the reply A, then DATA over a data connection, then the reply B. If the data ends with
// "?" or "!", the server waits for one more command; then it closes the connection properly or
// breaks it. PORT stands for the port of data connections, in two bytes.
const char kActor[] = R"(
import socket, struct
control, data = socket.create_server(('127.0.0.1', 0)), socket.create_server(('127.0.0.1', 0))
print(control.getsockname()[1], flush=True)

def answer(client, reply):
    parts = reply.replace('PORT', '%d,%d' % divmod(data.getsockname()[1], 256)).split('|')
    client.sendall(parts[0].encode())
    if len(parts) == 1: return
    d, _ = data.accept()
    d.sendall(parts[1].rstrip('?!').encode())
    if parts[1][-1:] in ('?', '!'): lines.readline()
    if parts[1].endswith('!'): d.setsockopt(socket.SOL_SOCKET, socket.SO_LINGER, struct.pack('ii', 1, 0))
    d.close()
    client.sendall(parts[2].encode())

lines = None
for reply in sys.argv[1:]:
    if reply == 'next':
        lines.read()
        lines = None
        continue
    if lines:
        print(lines.readline().decode().strip(), flush=True)
    else:
        client, _ = control.accept()
        lines = client.makefile('rb')
    answer(client, reply)
lines.read()
)";

struct Scene {
  const char* name;
  std::vector<std::string> replies;  // with their line ends
  std::function<ftpResult(ftpConnection&, ftpReply*)> act;
  ftpResult result;
  int32_t code;      // of the last reply
  const char* said;  // by the client
};

void play(const std::vector<Scene>& scenes) {
  std::vector<std::string> replies;
  for (const Scene& scene : scenes) {
    if (!replies.empty()) replies.push_back("next");
    replies.push_back("220 Hello\r\n");
    replies.insert(replies.end(), scene.replies.begin(), scene.replies.end());
  }
  PythonServer server(kActor, replies);
  for (const Scene& scene : scenes) {
    SCOPED_TRACE(scene.name);
    ftpConnection ftp;
    ASSERT_EQ(ftp.Open("127.0.0.1", server.port, kAWhile), ftpOk);
    ftpReply reply;
    EXPECT_EQ(scene.act(ftp, &reply), scene.result);
    EXPECT_EQ(reply.code, scene.code);
    std::string said;
    for (size_t i = 0; i < scene.replies.size(); i++) said += server.readLine() + ";";
    ASSERT_EQ(said, scene.said);
  }
}

TEST(FTP, Answers) {
  const auto login = [](ftpConnection& ftp, ftpReply* reply) {
    return ftp.Login("u", "p", "a", kAWhile, reply);
  };
  const auto rename = [](ftpConnection& ftp, ftpReply* reply) {
    return ftp.Rename("a", "b", kAWhile, reply);
  };
  const auto path = [](ftpConnection& ftp, ftpReply* reply) {
    btkString path;
    return ftp.PrintDir(&path, kAWhile, reply);
  };
  const auto retrieve = [](ftpConnection& ftp, ftpReply* reply) {
    return ftp.Retrieve("f", 1000, kAWhile, reply);
  };
  const std::string passive = "227 ok (10,1,2,3,PORT)\r\n";
  play({
      {"no password",
       {"230 in\r\n", "257 \"/h\"\r\n", "350 ok\r\n"},
       login,
       ftpOk,
       350,
       "USER u;PWD;REST 0;"},
      {"an account",
       {"331 p?\r\n", "332 a?\r\n", "230 in\r\n", "500 ?\r\n", "500 ?\r\n"},
       login,
       ftpOk,
       500,
       "USER u;PASS p;ACCT a;PWD;REST 0;"},
      {"a stranger", {"331 p?\r\n", "530 no\r\n"}, login, ftpRefused, 530, "USER u;PASS p;"},
      {"renamed at once", {"250 ok\r\n"}, rename, ftpOk, 250, "RNFR a;"},
      {"renamed", {"350 to?\r\n", "250 ok\r\n"}, rename, ftpOk, 250, "RNFR a;RNTO b;"},
      {"a path without its end", {"257 \"/h\r\n"}, path, ftpFailed, 257, "PWD;"},
      {"no path", {"250 ok\r\n"}, path, ftpUnexpected, 250, "PWD;"},
      {"no code", {"what?\r\n"}, path, ftpRefused, 0, "PWD;"},
      {"restart",
       {"200 ok\r\n", passive, "350 ok\r\n", "150 ok\r\n|x|226 ok\r\n"},
       retrieve,
       ftpOk,
       150,
       "TYPE I;PASV;REST 1000;RETR f;"},
      {"no restart",
       {"200 ok\r\n", passive, "502 no\r\n"},
       retrieve,
       ftpRefused,
       502,
       "TYPE I;PASV;REST 1000;"},
      {"no file",
       {"200 ok\r\n", passive, "350 ok\r\n", "550 no\r\n"},
       retrieve,
       ftpRefused,
       550,
       "TYPE I;PASV;REST 1000;RETR f;"},
      {"a byte of 256",
       {"200 ok\r\n", "227 (10,1,2,256,4,1)\r\n"},
       retrieve,
       ftpFailed,
       227,
       "TYPE I;PASV;"},
      {"no numbers",
       {"200 ok\r\n", "227 (evil.example.org,4,1)\r\n"},
       retrieve,
       ftpFailed,
       227,
       "TYPE I;PASV;"},
      {"no passive address",
       {"200 ok\r\n", "227 ok\r\n"},
       retrieve,
       ftpFailed,
       227,
       "TYPE I;PASV;"},
      {"a second command in a name",
       {},
       [](ftpConnection& ftp, ftpReply* reply) {
         return ftp.Delete("a\r\nDELE b", kAWhile, reply);
       },
       ftpFailed,
       0,
       ""},
      {"an address",
       {"200 ok\r\n"},
       [](ftpConnection& ftp, ftpReply* reply) {
         return ftp.Port(btkNetAddress(1025, "192.168.1.5"), kAWhile, reply);
       },
       ftpOk,
       200,
       "PORT 192,168,1,5,4,1;"},
      {"a late farewell",
       {"200 ok\r\n421 bye\r\n"},
       [](ftpConnection& ftp, ftpReply* reply) {
         EXPECT_EQ(ftp.Noop(kAWhile), ftpOk);
         while (!ftp.HasPendingReply()) kMoment.Sleep();
         return ftp.Noop(kAWhile, reply);
       },
       ftpFailed,
       421,
       "NOOP;"},
      {"an answer that comes too late",
       {"", "250 gone\r\n550 no such file\r\n"},
       [](ftpConnection& ftp, ftpReply* reply) {
         EXPECT_EQ(ftp.Delete("slow", kMoment), ftpTimeout);
         return ftp.Delete("missing", kAWhile, reply);
       },
       ftpRefused,
       550,
       "DELE slow;DELE missing;"},
      {"broken off when it has just ended",
       {"200 ok\r\n", passive, "150 ok\r\n|x?|226 ok\r\n226 nothing to do\r\n", "550 no\r\n"},
       [](ftpConnection& ftp, ftpReply* reply) {
         EXPECT_EQ(ftp.Retrieve("f", kAWhile), ftpOk);
         EXPECT_EQ(ftp.Abort(kAWhile), ftpOk);
         EXPECT_EQ(ftp.EndTransfer(kAWhile), ftpOk);
         return ftp.Delete("missing", kAWhile, reply);
       },
       ftpRefused,
       550,
       "TYPE I;PASV;RETR f;DELE missing;"},
      {"restart of files alone",
       {"230 in\r\n", "257 \"/h\"\r\n", "501 no text\r\n", "200 ok\r\n", "350 ok\r\n"},
       [=](ftpConnection& ftp, ftpReply* reply) {
         const ftpResult result = login(ftp, reply);
         EXPECT_TRUE(ftp.CanRestart());
         return result;
       },
       ftpOk,
       350,
       "USER u;PWD;REST 0;TYPE I;REST 0;"},
      {"half an answer in time",
       {"200-o"},
       [](ftpConnection& ftp, ftpReply* reply) { return ftp.Noop(kMoment, reply); },
       ftpTimeout,
       0,
       "NOOP;"},
  });
}

TEST(FTP, ACutFileIsNoWholeOne) {
  const auto read = [](ftpConnection& ftp, ftpReply* reply) {
    EXPECT_EQ(ftp.Retrieve("f", kAWhile), ftpOk);
    char bytes[10];
    int32_t count = 0;
    EXPECT_EQ(ftp.Read(bytes, 4, &count, kAWhile), ftpOk);
    EXPECT_EQ(ftp.Noop(kAWhile, reply), ftpOk);
    const ftpResult result = ftp.Read(bytes, sizeof(bytes), &count, kAWhile);
    ftpReply last;
    EXPECT_TRUE(ftp.EndTransfer(kAWhile, &last) == ftpOk && last.code == 226) << last.code;
    return result;
  };
  const std::string passive = "227 (127,0,0,1,PORT)\r\n";
  play({{"whole",
         {"200 ok\r\n", passive, "150 ok\r\n|text?|226 ok\r\n200 here\r\n"},
         read,
         ftpEndOfData,
         200,
         "TYPE I;PASV;RETR f;"},
        {"cut",
         {"200 ok\r\n", passive, "150 ok\r\n|text!|226 ok\r\n200 here\r\n"},
         read,
         ftpFailed,
         200,
         "TYPE I;PASV;RETR f;"}});
}

TEST(FTP, TheReplyToACommandDoesNotEndTheTransfer) {
  play({{"answered at once, and cut",
         {"200 ok\r\n", "227 (127,0,0,1,PORT)\r\n",
          "150 ok\r\n|half?|200 here\r\n426 disk error\r\n"},
         [](ftpConnection& ftp, ftpReply* reply) {
           EXPECT_EQ(ftp.Retrieve("f", kAWhile), ftpOk);
           EXPECT_EQ(ftp.Noop(kAWhile, reply), ftpOk);
           EXPECT_EQ(reply->code, 200);
           return ftp.EndTransfer(kAWhile, reply);
         },
         ftpOk,
         426,
         "TYPE I;PASV;RETR f;"},
        {"the second reply to ABOR is very late",
         {"200 ok\r\n", "227 (127,0,0,1,PORT)\r\n", "150 ok\r\n|x?|226 ok\r\n",
          "226 nothing to do\r\n200 here\r\n", "550 no\r\n"},
         [](ftpConnection& ftp, ftpReply* reply) {
           EXPECT_EQ(ftp.Retrieve("f", kAWhile), ftpOk);
           EXPECT_EQ(ftp.Abort(kAWhile), ftpOk);
           EXPECT_EQ(ftp.EndTransfer(kAWhile), ftpOk);
           return ftp.Delete("missing", kAWhile, reply);
         },
         ftpRefused,
         550,
         "TYPE I;PASV;RETR f;TYPE I;DELE missing;"}});
}

TEST(FTP, TheReplyBehindTellsWhether250EndsTheTransfer) {
  const auto deleteMeanwhile = [](ftpConnection& ftp, ftpReply* reply) {
    EXPECT_EQ(ftp.Retrieve("f", kAWhile), ftpOk);
    return ftp.Delete("other", kAWhile, reply);
  };
  const auto deleteAndEnd = [=](ftpConnection& ftp, ftpReply* reply) {
    EXPECT_EQ(deleteMeanwhile(ftp, reply), ftpOk);
    return ftp.EndTransfer(kAWhile, reply);
  };
  const auto deleteAskAndEnd = [=](ftpConnection& ftp, ftpReply* reply) {
    EXPECT_EQ(deleteMeanwhile(ftp, reply), ftpOk);
    EXPECT_EQ(ftp.Noop(kAWhile), ftpOk);
    return ftp.EndTransfer(kAWhile, reply);
  };
  const std::string passive = "227 (127,0,0,1,PORT)\r\n";
  play({{"deleted, then the transfer fails",
         {"200 ok\r\n", passive, "150 ok\r\n|x?|250 gone\r\n426 disk error\r\n"},
         deleteAndEnd,
         ftpOk,
         426,
         "TYPE I;PASV;RETR f;"},
        {"deleted long before the transfer ends",
         {"200 ok\r\n", passive, "150 ok\r\n|x?|250 gone\r\n", "426 disk error\r\n200 here\r\n"},
         deleteAskAndEnd,
         ftpOk,
         426,
         "TYPE I;PASV;RETR f;NOOP;"},
        {"the transfer ends, then nothing is deleted",
         {"200 ok\r\n", passive, "150 ok\r\n|x?|250 sent\r\n550 no such file\r\n"},
         deleteMeanwhile,
         ftpRefused,
         550,
         "TYPE I;PASV;RETR f;"}});
}

TEST(FTP, AWriterLearnsHowMuchWentOut) {
  play({{"stuck",
         {"200 ok\r\n", "227 (127,0,0,1,PORT)\r\n", "150 ok\r\n|?|226 ok\r\n200 here\r\n"},
         [](ftpConnection& ftp, ftpReply* reply) {
           EXPECT_EQ(ftp.Store("f", kAWhile), ftpOk);
           const std::string bytes(50 << 20, 'x');
           int32_t count = 0;
           const ftpResult result = ftp.Write(bytes.data(), 50 << 20, &count, btkTimeVal(0, 50000));
           EXPECT_TRUE(count > 0 && count < 50 << 20) << count;
           EXPECT_EQ(ftp.Noop(kAWhile, reply), ftpOk);
           return result;
         },
         ftpTimeout,
         200,
         "TYPE I;PASV;STOR f;"}});
}

TEST(FTP, AMissingFolderMayBeToldInTheListing) {
  play({{"listing",
         {"200 ok\r\n", "227 (127,0,0,1,PORT)\r\n", "150 ok\r\n|a: No such file\r\n|226 ok\r\n"},
         [](ftpConnection& ftp, ftpReply* reply) {
           btkXArray<ftpDirEntry> entries;
           const ftpResult result = ftp.List("a", &entries, kAWhile, reply);
           EXPECT_EQ(reply->lines[0], "550 a: No such file");
           return result;
         },
         ftpRefused,
         550,
         "TYPE A;PASV;LIST a;"}});
}

TEST(FTP, TheTraceHasNoPassword) {
  char* text = nullptr;
  size_t size = 0;
  FILE* const stream = open_memstream(&text, &size);
  FILE* const before = btk_stderr();
  btk_stderr_set(stream);
  ftpConnection::SetTrace(true);
  play({{"login",
         {"331 p?\r\n", "530 no\r\n"},
         [](ftpConnection& ftp, ftpReply* reply) {
           return ftp.Login("me", "secret", "", kAWhile, reply);
         },
         ftpRefused,
         530,
         "USER me;PASS secret;"}});
  ftpConnection::SetTrace(false);
  btk_stderr_set(before);
  fclose(stream);
  EXPECT_STREQ(text, "<-- 220 Hello\n--> USER me\n<-- 331 p?\n--> PASS\n<-- 530 no\n");
  free(text);
}

TEST(FTP, Greetings) {
  const struct {
    const char* greeting;
    ftpResult result;
    ftpConnection::ServerKind kind;
  } cases[] = {
      {"220-Hello\r\n Microsoft FTP Service\r\n220 go\r\n", ftpOk, ftpConnection::MICROSOFT},
      {"220 GuildFTPd, no Microsoft FTP Service\r\n", ftpOk, ftpConnection::MICROSOFT},
      {"220 GuildFTPd\r\n", ftpOk, ftpConnection::GUILD},
      {"421 full\r\n", ftpRefused, ftpConnection::ANY_SERVER},
      {"220", ftpTimeout, ftpConnection::ANY_SERVER}};
  std::vector<std::string> greetings;
  for (const auto& c : cases) {
    greetings.push_back(c.greeting);
    greetings.push_back("next");
  }
  greetings.pop_back();
  PythonServer server(kActor, greetings);
  for (const auto& c : cases) {
    SCOPED_TRACE(c.greeting);
    ftpConnection ftp;
    EXPECT_EQ(ftp.Open("127.0.0.1", server.port, c.result == ftpTimeout ? kMoment : kAWhile),
              c.result);
    EXPECT_EQ(ftp.Server(), c.kind);
    EXPECT_EQ(ftp.CheckConnection(), c.result == ftpOk);
    if (c.result != ftpOk) { EXPECT_EQ(ftp.Reconnect(false, kAWhile), ftpNotConnected); }
  }
}

// ---- Texts of servers

TEST(FTPReply, EndsWithItsCode) {
  const struct {
    const char* name;
    std::string_view bytes;
    bool isEnd;
    size_t length;
    int32_t code;
    uint32_t lines;
  } cases[] = {
      {"one line", "220 a\r\n221 b\r\n", false, 7, 220, 1},
      {"three", "220-a\r\n221 b\r\n220 c\r\n", false, 21, 220, 3},
      {"not whole", "220-a\r\n220 c", false, 0, 220, 1},
      {"no line end behind the last", "220 c", true, 5, 220, 1},
      {"cut", "220-a\r\n", true, 7, 0, 1},
      {"no code", "hello\n", false, 6, 0, 1},
      {"nothing", "", true, 0, 0, 0},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    ftpReply reply;
    EXPECT_EQ(ftpConnection::ReadReply(c.bytes, c.isEnd, &reply), c.length);
    EXPECT_EQ(reply.code, c.code);
    EXPECT_EQ(reply.lines.Count(), c.lines);
  }
}

TEST(FTPReply, AnyBytesCanBeRead) {
  const std::string good = "220-Hello\r\n 220 not yet\r\n220 done\r\n";
  std::mt19937 random(1);
  int whole = 0;
  for (int round = 0; round < 100000; round++) {
    std::string bytes = good;
    for (int i = random() % 5; i > 0; i--)
      bytes[random() % bytes.size()] = "\r\n-2 0\0\xFF"[random() % 8];
    bytes.resize(random() % (bytes.size() + 1));
    ftpReply reply;
    const size_t length = ftpConnection::ReadReply(bytes, random() % 2, &reply);
    ASSERT_LE(length, bytes.size());
    whole += length > 0 && reply.Class() == 2;
  }
  EXPECT_GT(whole, 1000);
}

std::string described(const ftpDirEntry& entry) {
  btkString text, time;
  btk_time_format(&entry.time, &time, "%Y-%m-%d %H:%M", false);
  text.Format("%c%d/%d %lld %s %s", entry.type, entry.permissions, entry.permissionsMask,
              static_cast<long long>(entry.size), time.c_str(), entry.name.c_str());
  if (!entry.linkTarget.IsEmpty()) text += btkString(" > ") + entry.linkTarget;
  return text.c_str();
}

TEST(FTPListing, UnixLines) {
  const struct {
    const char* line;
    const char* entry;  // null: the line can't be parsed
  } cases[] = {
      {"drwxr-xr-x 2 o g 4096 Jan  5 2019 docs", "d7/7 4096 2019-01-05 00:00 docs"},
      {"-r-xr-xr-x\t2 o g 5000000000 Dec 31 1999  a b ", "-5/7 5000000000 1999-12-31 00:00  a b "},
      {"lrwxrwxrwx 1 o g 1 Jan 5 2019 a -> b", "l7/7 1 2019-01-05 00:00 a > b"},
      {"lrwxrwxrwx 1 o g 1 Jan 5 2019 a", nullptr},
      {"drwxr-xr-x 2 o g 4096 jan 5 2019 docs", nullptr},
      {"drwxr-xr-x 2 o g 4096 Jan 5 2019", nullptr},
      {"drwxr-xr-x 2 o g 4096 Jan 5 2019 ", nullptr},
      {"total 12", nullptr},
      {"", nullptr},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.line);
    ftpConnection ftp;
    ftpDirEntry entry;
    ASSERT_EQ(ftp.ParseListLine(c.line, &entry), c.entry ? ftpOk : ftpFailed);
    if (c.entry) { EXPECT_EQ(described(entry), c.entry); }
  }
}

TEST(FTPListing, AClockMeansTheLastYear) {
  btkTime now;
  btk_time_now(&now);
  for (const int days : {-300, -1, 0}) {  // 0 days: the server's clock is some hours ahead
    const btkTime time = {now.seconds + days * 86400 + (days ? 0 : 5 * 3600)};
    btkString line;
    btk_time_format(&time, &line, "-rw------- 1 o g 5 %b %d %H:%M file", false);
    ftpConnection ftp;
    ftpDirEntry entry;
    ASSERT_EQ(ftp.ParseListLine(line.view(), &entry), ftpOk);
    EXPECT_LT(std::abs(entry.time.seconds - time.seconds), 60) << line;
  }
}

TEST(FTPListing, DOSLines) {
  const std::string lines =
      "01-31-20  10:30PM       <DIR>          My Files\r\n"
      "01-31-1999  12:05AM     3000000000     a.b\r\n"
      "12/01/69  08:00AM  7 last";
  PythonServer server(kActor, {"220 Microsoft FTP Service\r\n", "200 ok\r\n",
                               "227 (127,0,0,1,PORT)\r\n", "150 ok\r\n|" + lines + "|226 ok\r\n"});
  ftpConnection ftp;
  ASSERT_EQ(ftp.Open("127.0.0.1", server.port, kAWhile), ftpOk);
  EXPECT_EQ(ftp.Server(), ftpConnection::MICROSOFT);
  btkXArray<ftpDirEntry> entries;
  ASSERT_EQ(ftp.List("", &entries, kAWhile), ftpOk);
  ASSERT_EQ(entries.Count(), 3u);
  EXPECT_EQ(described(entries[0]), "d0/0 0 2020-01-31 22:30 My Files");
  EXPECT_EQ(described(entries[1]), "-0/0 3000000000 1999-01-31 00:05 a.b");
  EXPECT_EQ(described(entries[2]), "-0/0 7 2069-12-01 08:00 last");
}

TEST(FTPListing, AnyLineCanBeRead) {
  const std::string good = "lrwxr-xr-x 2 o g 4096 Jan  5 12:00 a -> b";
  std::mt19937 random(1);
  int whole = 0;
  for (int round = 0; round < 100000; round++) {
    std::string line = good;
    for (int i = random() % 4; i > 0; i--)
      line[random() % line.size()] = "\t 9-:J\0\xFF"[random() % 8];
    if (random() % 4 == 0) line.resize(random() % line.size());
    ftpConnection ftp;
    ftpDirEntry entry;
    whole += ftp.ParseListLine(std::string_view(std::string(line)), &entry) == ftpOk;
  }
  EXPECT_GT(whole, 1000);
}

}  // namespace
