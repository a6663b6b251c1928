/*
 * Checks the answers of the HTTP server stream over real sockets, mostly with curl. A small server
 * runs in its own thread, lets the stream read and answer each request and then appends the file's
 * contents. The other two tests start no thread: they connect a client, accept it themselves and
 * drive the stream directly.
 */
#include "toolkit/network/http_server.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <thread>

#include "platform/plat/test_folder.h"
#include "toolkit/network/base_server.h"
#include "toolkit/network/test_output.h"
#include "toolkit/streams/file.h"

namespace {

// A server that delivers the files of a folder with their contents.
class Files : public btkNetBaseServer {
 public:
  // Listens before the thread starts, so clients can connect as soon as the constructor returns.
  explicit Files(const std::string& root) : root_(root) {
    EXPECT_TRUE(Listen(0, "localhost"));
    thread_ = std::thread([this] { Run(); });
  }
  // The thread calls methods of this class and uses its members, so it must end before they are
  // destroyed. It sees isOver_ in OnIdle.
  ~Files() override {
    isOver_ = true;
    thread_.join();
    Stop();
  }

 protected:
  btkServe OnIdle() override { return isOver_ ? btkServe::Stop : btkServe::Done; }
  btkServe ProcessRequest(btkSocketStream& client) override {
    struct Stream : btkHTTPStream {
      using btkHTTPStream::btkHTTPStream;
      bool GetRedirect(const std::string& path, std::string* location) override {
        *location = "/page";
        return path == "/old";
      }
    } http(client.Detach(), root_.c_str());
    if (http.ReadRequest()) http.ProcessRequest();
    btkFileStream file;
    // A failed ReadRequest leaves the status 400, so this check covers that case too.
    if (http.response.status == 200 &&
        file.OpenRead(http.File().MB(), btkBinarySerializer::Instance())) {
      http << file;
    }
    return btkServe::Done;
  }

 private:
  const std::string root_;
  std::atomic<bool> isOver_{false};
  std::thread thread_;
};

// With -i the head is part of the output. Without --path-as-is, curl would resolve "/../" itself
// and the server would never see it.
std::string curl(std::vector<std::string> arguments) {
  arguments.insert(arguments.begin(), {"curl", "-s", "-i", "--max-time", "10", "--path-as-is"});
  return outputOf(arguments);
}

TEST(HttpServer, CurlGetsFiles) {
  const TestFolder folder;
  folder.write("secret", "secret");
  folder.write("root/page", "hello");
  // Has to exist, because a missing file is answered with 404 before GetRedirect is asked.
  folder.write("root/old", "");
  folder.write("root/größe 1", "10");
  ASSERT_EQ(mkfifo((folder.path + "root/pipe").c_str(), 0600), 0);
  Files server(folder.path + "root");
  const std::string url = "http://127.0.0.1:" + std::to_string(server.Port());
  const struct {
    std::vector<std::string> arguments;
    // For 404 and 400 the answer must end with the blank line, without contents after it. Names
    // are checked after unescaping: "..%2Fsecret" becomes the single name "../secret" and is
    // refused for its slash.
    const char *start, *end;
  } cases[] = {
      {{url + "/page"}, "HTTP/1.1 200 OK\r\nDate: ", "\r\n\r\nhello"},
      // The request has the whole address as its target.
      {{url + "//page", "-x", url}, "HTTP/1.1 200 OK\r\n", "hello"},
      {{url + "/old", "-L"}, "HTTP/1.1 302 Moved Temporarily\r\n", "hello"},
      {{url + "/"}, "HTTP/1.1 404 ", "\r\n\r\n"},
      {{url + "/gr%C3%B6%c3%9fe%201?unit=mm"}, "HTTP/1.1 200 OK\r\n", "\r\n\r\n10"},
      {{url + "/%2e%2e/secret"}, "HTTP/1.1 404 ", "\r\n\r\n"},
      {{url + "/..%2Fsecret"}, "HTTP/1.1 404 ", "\r\n\r\n"},
      {{url + "/pipe"}, "HTTP/1.1 404 ", "\r\n\r\n"},
      {{url + "/none"}, "HTTP/1.1 404 Object Not Found\r\n", "Server: ZOK Web Server\r\n\r\n"},
      {{url + "/../secret"}, "HTTP/1.1 404 ", "\r\n\r\n"},
      {{url + "/x/..\\..\\secret"}, "HTTP/1.1 404 ", "\r\n\r\n"},
      {{url + "/C:/page"}, "HTTP/1.1 404 ", "\r\n\r\n"},
      {{url + "/file:" + folder.path + "secret"}, "HTTP/1.1 404 ", "\r\n\r\n"},
      {{url + "/page", "-X", "get"}, "HTTP/1.1 400 Bad Request\r\n", "\r\n\r\n"},
      {{url + "/page", "-H", "Host;", "-d", "x"}, "HTTP/1.1 400 Bad Request\r\n", "\r\n\r\n"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.arguments[0]);
    const std::string answer = curl(c.arguments);
    EXPECT_TRUE(answer.starts_with(c.start) && answer.ends_with(c.end)) << answer;
  }
  const std::string answer = curl({url + "/page"});
  EXPECT_NE(answer.find("\r\nContent-Length: 5\r\nContent-Type: text/html\r\nLast-Modified: "),
            answer.npos);
}

TEST(HttpServer, NoPasswordIsPrinted) {
  btkServerSocket listener;
  ASSERT_TRUE(listener.Listen(0, "localhost"));
  btkStreamSocket client;
  ASSERT_TRUE(client.ConnectHost("localhost", listener.Port(), 0, btkTimeVal(5, 0)));
  // The password contains an '@', so the cut must be at the last one before the path. 99999 is no
  // valid port: the address isn't reduced to its path, and the second message prints it too.
  const std::string request = "GET http://me:pa@ss@host:99999/x HTTP/1.0\r\n\r\n";
  // The connection waits in the listener's queue, so a single thread can send first and accept
  // afterwards.
  client.Send(request.data(), static_cast<int32_t>(request.size()));
  btkHTTPStream http(listener.Accept(btkTimeVal(5, 0)), ".");
  testing::internal::CaptureStdout();
  EXPECT_TRUE(http.ReadRequest());
  http.ProcessRequest();
  EXPECT_EQ(
      testing::internal::GetCapturedStdout(),
      "GET request with mRequest.URI = http://host:99999/x\nmRequest.URI = http://host:99999/x\n");
}

TEST(HttpServer, WhoSaysNothingIsGivenUp) {
  btkServerSocket listener;
  ASSERT_TRUE(listener.Listen(0, "localhost"));
  btkStreamSocket client;
  ASSERT_TRUE(client.ConnectHost("localhost", listener.Port(), 0, btkTimeVal(5, 0)));
  // The head stays incomplete, so ReadRequest gives up after 20 ms and sends the 400 itself.
  client.Send("GET", 3);
  btkHTTPStream http(listener.Accept(btkTimeVal(5, 0)), ".");
  EXPECT_FALSE(http.ReadRequest(btkTimeVal(0, 20000)));
  char answer[24];
  ASSERT_EQ(client.Receive(answer, sizeof(answer)), 24);
  EXPECT_EQ(std::string(answer, 24), "HTTP/1.1 400 Bad Request");
}

}  // namespace
