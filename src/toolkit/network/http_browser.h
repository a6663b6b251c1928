// HTTP through a browser engine that the embedding application brings along, with its proxies, its passwords and https.
//
// The engine runs each request to its end on a thread of its own, and hands the answer over as it comes. While the main
// thread waits for it, it does what btkMainThread.poll says (poller.h).
#pragma once

#include <condition_variable>
#include <mutex>

#include "toolkit/network/http_stream.h"
#include "toolkit/streams/file.h"

class ListeningStream;

struct btkHTTPBrowserRequest {
  std::string method, url;  // GET, HEAD or POST
  std::vector<httpOtherHeaders::OtherHeader> headers;
  std::string bodyFile;  // of a POST
};

class btkHTTPBrowserEngine {
 public:
  virtual ~btkHTTPBrowserEngine() = default;
  // False: the connection broke. Returns soon after the listener has refused something.
  virtual bool Perform(const btkHTTPBrowserRequest& request, ListeningStream& listener) = 0;
};

// What the engine has said and nobody has read yet: up to a megabyte, then the engine waits.
class ListeningStream {
 public:
  ListeningStream(btkHTTPBrowserEngine* engine, const btkHTTPBrowserRequest& request);
  ~ListeningStream();  // when the engine has returned

  // ---- For the engine. False: nobody wants it any more

  bool PutHeader(std::string_view lines);  // from the status line on, without the empty one
  bool PutBody(const void* bytes, size_t count);

  // ---- For the reader

  bool WaitForHeader(const btkTimeVal& timeOut);  // also true when none will come
  std::string GetHeader();
  int32_t Read(char* bytes, int32_t count);     // what is there; 0 when nothing is
  bool WaitForBody(const btkTimeVal& timeOut);  // likewise
  bool IsBroken();

 private:
  void run();
  template <class Condition>
  bool wait(const btkTimeVal& timeOut, const Condition& condition);

  btkHTTPBrowserEngine* engine_;
  const btkHTTPBrowserRequest request_;
  win::Handle thread_;  // INVALID_HANDLE: the system had none left

  std::mutex lock_;
  std::condition_variable changed_;
  std::string header_, body_;
  bool hasEnded_ = false, isBroken_ = false, isStopped_ = false;
};

class btkHTTPBrowserStream : public btkHTTPStreamBase {
 public:
  explicit btkHTTPBrowserStream(btkHTTPBrowserEngine* engine);  // which stays the caller's
  ~btkHTTPBrowserStream() override;
  bool IsCut() const override;

 protected:
  bool AcceptsScheme(std::string_view scheme) const override {
    return scheme == "http" || scheme == "https";
  }
  bool OnOpen(const btkURL& target) override;
  bool Connect(const char*, int) override { return true; }  // the engine does
  bool Disconnect() override;
  bool WriteRequest() override;
  bool EndRequestBody() override;
  bool WaitInput(const btkTimeVal& timeOut) override {
    return listener_ && listener_->WaitForHeader(timeOut);
  }
  bool ReadResponseHeader() override;
  xstreambuf* GetBodyBuffer() override;
  std::streambuf* GetRequestBuffer() override { return bodyFile_.OutputBuffer(); }

 private:
  class Body;

  btkHTTPBrowserEngine* engine_;
  btkHTTPBrowserRequest next_;
  btkFileStream bodyFile_;
  btkFSEntry bodyEntry_;
  std::unique_ptr<ListeningStream> listener_;
  std::unique_ptr<Body> body_;  // stays attached until the next one
};
