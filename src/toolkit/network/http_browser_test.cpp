#include "toolkit/network/http_browser.h"

#include <gtest/gtest.h>

#include <fstream>

#include "toolkit/network/http_test_server.h"
#include "toolkit/network/poller.h"

namespace {

// Responds with a description of the request, or sends data for as long as somebody reads it.
class Engine : public btkHTTPBrowserEngine {
 public:
  bool Perform(const btkHTTPBrowserRequest& request, ListeningStream& listener) override {
    if (request.url.ends_with("/silent")) return false;
    listener.PutHeader("HTTP/1.1 200 OK\r\nX-Note: 1");
    if (request.url.ends_with("/endless")) {
      const std::string much(100000, 'x');
      while (listener.PutBody(much.data(), much.size())) sent += much.size();
      return true;
    }
    std::string text = request.method + " " + request.url;
    for (const auto& header : request.headers) text += " " + header.name + "=" + header.value;
    if (!request.bodyFile.empty()) {
      std::ifstream body(request.bodyFile);
      text += ' ';
      text.append(std::istreambuf_iterator<char>(body), {});
    }
    listener.PutBody(text.data(), text.size());
    return !request.url.ends_with("/broken");
  }
  size_t sent = 0;
};

TEST(HttpBrowser, AnEngineDoesTheWork) {
  Engine engine;
  btkHTTPBrowserStream stream(&engine);
  EXPECT_TRUE(stream.Get("https://me:secret@host/a"));
  EXPECT_EQ(readAll(stream), "GET https://host/a");
  EXPECT_EQ(stream.State(), BTK_STREAM_END);
  EXPECT_EQ(stream.response.otherHeaders.size(), 1u);
  stream.Close();

  stream.request.SetContentType("text/plain");
  ASSERT_TRUE(stream.Post(4));
  stream.Write("a\n\0b", 4);
  EXPECT_TRUE(stream.EndRequest());
  EXPECT_EQ(readAll(stream), std::string("POST https://host/a Content-Type=text/plain a\n\0b", 48));
  stream.Close();

  EXPECT_FALSE(stream.Delete());
  EXPECT_FALSE(stream.Get("https://host/silent"));
  EXPECT_EQ(stream.GetStatus(), btkHTTPBrowserStream::NO_ANSWER);
  EXPECT_TRUE(stream.Get("https://host/broken"));
  readAll(stream);
  EXPECT_EQ(stream.State(), BTK_STREAM_BAD);
}

TEST(HttpBrowser, AnEngineWaitsForItsReaderAndStopsWithHim) {
  Engine engine;
  {
    btkHTTPBrowserStream stream(&engine);
    EXPECT_TRUE(stream.Get("http://host/endless"));
    char piece[1000];
    EXPECT_EQ(stream.Read(piece, sizeof(piece)), 1000);
  }
  EXPECT_LE(engine.sent, size_t{2 << 20});
}

TEST(HttpBrowser, AnEngineWithoutAnswerHoldsNobody) {
  struct Silent : btkHTTPBrowserEngine {
    bool Perform(const btkHTTPBrowserRequest&, ListeningStream&) override {
      const btkDeadline deadline(btkTimeVal(5, 0));
      while (!isGivenUp && !deadline.HasPassed()) btkTimeVal(0, 1000).Sleep();
      hasWaited = deadline.HasPassed();
      return false;
    }
    std::atomic<bool> isGivenUp{false}, hasWaited{false};
  } engine;
  btkHTTPBrowserStream stream(&engine);
  stream.SetMethodGet();
  ASSERT_TRUE(stream.SendRequest("http://host/"));
  btkTimeVal limit(0, 20000);
  EXPECT_FALSE(stream.WaitResponse(&limit));
  EXPECT_FALSE(engine.hasWaited);
  engine.isGivenUp = true;
}

TEST(HttpBrowser, ABodyThatHasNoRoomIsRefused) {
  Engine engine;
  btkHTTPBrowserStream stream(&engine);
  ASSERT_TRUE(stream.Open("http://host/"));
  ASSERT_TRUE(stream.Post(4));
  stream.SetState(BTK_STREAM_BAD);  // what happens when the disk is full
  EXPECT_FALSE(stream.EndRequest());
  EXPECT_EQ(stream.GetStatus(), btkHTTPBrowserStream::BODY_REFUSED);
  EXPECT_EQ(stream.response.status, 413);
  EXPECT_EQ(readAll(stream), "");
}

TEST(HttpBrowser, TheMainThreadWorksWhileItWaits) {
  static std::atomic<int> polled;
  struct Bound : btkHTTPBrowserEngine {  // each step needs the main thread
    bool Perform(const btkHTTPBrowserRequest&, ListeningStream& listener) override {
      listener.PutHeader(isServed() ? "HTTP/1.1 200 OK" : "HTTP/1.1 500 Nobody is there");
      listener.PutBody(isServed() ? "x" : "-", 1);
      return isServed();
    }
    static bool isServed() {
      const btkDeadline deadline(btkTimeVal(2, 0));
      const int before = polled;
      while (polled == before && !deadline.HasPassed()) btkTimeVal(0, 1000).Sleep();
      return polled != before;
    }
  };
  btkMainThread.poll = [] { return int32_t{++polled}; };
  Bound engine;
  {
    btkHTTPBrowserStream stream(&engine);
    EXPECT_TRUE(stream.Get("http://host/"));
    EXPECT_EQ(readAll(stream), "x");
    EXPECT_EQ(stream.State(), BTK_STREAM_END);
  }
  {
    btkHTTPBrowserStream stream(&engine);
    EXPECT_TRUE(stream.Get("http://host/"));
    const int before = polled;
    stream.Close();
    EXPECT_GT(polled, before) << "also for an engine that has to stop";
  }
  btkMainThread = {};
}

}  // namespace
