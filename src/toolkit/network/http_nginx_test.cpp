/*
 * Exercises the HTTP client against a real nginx on this machine: 200 fetches share one event
 * loop, and in a second test one stream uploads and deletes a file. Each test starts its own
 * server in a test folder and ends it with the destructor. In the loop, a fetch adds to its body
 * when input arrives, and the last one to finish stops the loop.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "platform/plat/test_folder.h"
#include "platform/win/process.h"
#include "toolkit/network/http_stream.h"

namespace {

// Runs the server nginx on this machine alone, with one file. Uploaded files go into the folder
// "new".
class Nginx {
 public:
  // Listening on port 0 finds a free port, which must be closed again before nginx can take it.
  // The configuration keeps nginx in one foreground process, so ending that process in the
  // destructor ends the whole server.
  Nginx() {
    btkServerSocket free;
    EXPECT_TRUE(free.Listen(0, "localhost"));
    port = free.Port();
    free.Close();
    url = "http://127.0.0.1:" + std::to_string(port) + "/";
    std::ofstream(path + "conf")
        << "daemon off; master_process off; pid pid; error_log errors;\n"
        << "events { worker_connections 2000; }\n"
        << "http { access_log off; client_body_temp_path a; proxy_temp_path b;\n"
        << "fastcgi_temp_path c; uwsgi_temp_path d; scgi_temp_path e; client_max_body_size 4m;\n"
        << "server { listen 127.0.0.1:" << port << " backlog=2000; root .;\n"
        << "location /old { return 301 /file; }\n"
        << "location /new/ { dav_methods PUT DELETE; create_full_put_path on; } } }\n";
    // The shifted part changes every 256 bytes, so neighbouring blocks differ: byte 0 is 0, byte
    // 256 is 1. Swapped blocks therefore show up in the comparison.
    for (int i = 0; i < 1000000; i++) content += static_cast<char>(i * 7 ^ i >> 8);
    std::ofstream(path + "file") << content;
    win::ProcessInformation information = {};
    EXPECT_TRUE(win::CreateProcessOf({"nginx", "-p", path, "-c", path + "conf", "-e", "errors"}, 0,
                                     nullptr, nullptr, nullptr, &information));
    process_ = information.process;
    btkStreamSocket probe;
    // Waits until nginx accepts connections, with up to 500 attempts and 10 ms after each failed
    // one.
    for (int i = 0; i < 500 && !probe.ConnectHost("localhost", port, 0, btkTimeVal(1, 0)); i++) {
      btkTimeVal(0, 10000).Sleep();
    }
  }
  ~Nginx() { win::TerminateProcess(process_, 0); }

  // Must stay before `path`, which is initialized from it.
  const TestFolder folder;
  const std::string path = folder.path;
  std::string content, url;
  int port = 0;

 private:
  win::Handle process_;
};

// One request that an event loop drives.
class Fetch : public btkEventProcessor::Event {
 public:
  // The base is constructed before event_, so it gets just an address here. event_ in turn needs
  // `stream`, which is declared before it.
  Fetch(const Nginx& server, const char* path, int* running)
      : Event(&event_, btkTimeVal(10, 0)), event_(&stream), running_(running) {
    stream.SetMethodGet();
    EXPECT_TRUE(stream.SendRequest((server.url + path).c_str()));
  }
  // Returns true to go on. `running_` is shared by all fetches; the one that brings it to 0
  // returns false, which ends the loop.
  bool OnEvent() override {
    if (!stream.GetResponseBodyStream()) {
      if (!httpHasHead(stream)) return true;
      btkTimeVal now;
      if (!stream.WaitResponse(&now)) return true;  // after a redirect
    }
    while (stream.CheckInput() == btkInput::Waiting) {
      char piece[65536];
      body.append(piece, stream.Read(piece, std::min<int64_t>(stream.Available(), sizeof(piece))));
    }
    // Idle means that more input can come. Any state other than Idle or Waiting ends this fetch.
    if (stream.CheckInput() == btkInput::Idle) return true;
    Deactivate();
    return --*running_ > 0;
  }
  bool OnTimeout() override { return ADD_FAILURE() << "no answer", false; }

  btkIHTTPStream stream;
  std::string body;

 private:
  btkICLStream::Event event_;
  int* running_;
};

TEST(HttpWithNginx, OneLoopFetchesFromManyConnections) {
  const Nginx server;
  btkEventProcessor loop;
  std::vector<std::unique_ptr<Fetch>> fetches;
  int running = 200;
  // Of the 200 fetches, 25 get the file directly, 25 get it through the redirect and 150 get an
  // error page.
  const char* const paths[] = {"file", "old", "none", "none", "none", "none", "none", "none"};
  for (int i = 0; i < 200; i++) {
    fetches.push_back(std::make_unique<Fetch>(server, paths[i % 8], &running));
    loop.Add(fetches.back().get());
  }
  loop.Run(btkTimeVal::Infinite(), btkTimeVal::Infinite());
  for (int i = 0; i < 200; i++) {
    const Fetch& fetch = *fetches[i];
    int64_t length = 0;
    EXPECT_TRUE(fetch.stream.response.GetContentLength(&length));
    EXPECT_EQ(fetch.body.size(), size_t(length));
    EXPECT_EQ(fetch.stream.GetStatus(), i % 8 < 2 ? 200 : 404);
    EXPECT_TRUE(i % 8 >= 2 || fetch.body == server.content);
  }
}

TEST(HttpWithNginx, PutsAndDeletes) {
  const Nginx server;
  btkIHTTPStream stream;
  const std::string url = server.url + "new/a";
  ASSERT_TRUE(stream.Post(url.c_str(), static_cast<int64_t>(server.content.size()), true));
  stream.Write(server.content.data(), static_cast<int64_t>(server.content.size()));
  EXPECT_TRUE(stream.EndRequest());
  EXPECT_EQ(stream.GetStatus(), 201);
  EXPECT_TRUE(server.folder.read("new/a") == server.content);
  stream.Close();
  EXPECT_FALSE(stream.Delete());  // the response 204 has no body
  EXPECT_EQ(stream.GetStatus(), 204);
  EXPECT_FALSE(std::filesystem::exists(server.path + "new/a"));
  stream.Close();

  // The server refuses the request after its head, while the client still writes the body.
  const std::string much(6 << 20, 'x');
  // These 6 MiB exceed the 4 MiB that client_max_body_size allows.
  ASSERT_TRUE(stream.Post(static_cast<int64_t>(much.size()), true));
  stream.Write(much.data(), static_cast<int64_t>(much.size()));
  EXPECT_FALSE(stream.EndRequest());
  EXPECT_EQ(stream.GetStatus(), 413);
}

}  // namespace
