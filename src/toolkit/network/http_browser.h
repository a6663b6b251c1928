// HTTP through a browser engine that the embedding application provides, so its proxies, passwords
// and https are used. Only programs outside the repository use this header.
//
// The engine performs each request in a thread of its own and passes the response on as it arrives.
// If the main thread waits for the response, it keeps calling btkMainThread.poll (poller.h),
// because the engine may need it.
#pragma once

#include <condition_variable>
#include <mutex>

#include "toolkit/network/http_stream.h"
#include "toolkit/streams/file.h"

class ListeningStream;

struct btkHTTPBrowserRequest {
  std::string method, url;  // GET, HEAD or POST
  std::vector<httpOtherHeaders::OtherHeader> headers;
  std::string bodyFile;  // path of the file with the body of a POST
};

class btkHTTPBrowserEngine {
 public:
  virtual ~btkHTTPBrowserEngine() = default;
  // Performs an HTTP request with the application's browser engine, and passes the response to
  // `listener`. It should return soon after a function of the listener has returned false. Returns
  // false if the connection broke.
  virtual bool Perform(const btkHTTPBrowserRequest& request, ListeningStream& listener) = 0;
};

// Hands a response over from the thread in which the browser engine runs to the thread that reads
// the response. The engine has to wait while a megabyte is unread.
class ListeningStream {
 public:
  ListeningStream(btkHTTPBrowserEngine* engine, const btkHTTPBrowserRequest& request);
  ~ListeningStream();  // waits until the engine has returned

  // ---- For the engine. These return false when the response isn't needed any more

  bool PutHeader(std::string_view lines);  // status line and headers, without the final empty line
  bool PutBody(const void* bytes, size_t count);

  // ---- For the reader

  bool WaitForHeader(const btkTimeVal& timeOut);  // also true if the engine ended without a header
  std::string GetHeader();
  int32_t Read(char* bytes, int32_t count);     // never waits; returns 0 if nothing has arrived
  bool WaitForBody(const btkTimeVal& timeOut);  // also true at the end of the body
  bool IsBroken();
  void Stop();      // tells the engine that the response isn't needed any more
  bool HasEnded();  // true when the engine has returned

 private:
  void run();
  template <class Condition>
  bool wait(const btkTimeVal& timeOut, const Condition& condition);

  btkHTTPBrowserEngine* engine_;
  const btkHTTPBrowserRequest request_;
  win::Handle thread_;  // INVALID_HANDLE if no thread could be started

  std::mutex lock_;
  std::condition_variable changed_;
  std::string header_, body_;
  bool hasEnded_ = false, isBroken_ = false, isStopped_ = false;
};

class btkHTTPBrowserStream : public btkHTTPStreamBase {
 public:
  // Makes a stream for HTTP requests. They are performed by `engine`, a browser engine that the
  // application provides. The caller keeps ownership of the engine, which must outlive this stream.
  explicit btkHTTPBrowserStream(btkHTTPBrowserEngine* engine);
  ~btkHTTPBrowserStream() override;
  bool IsCut() const override;

 protected:
  bool AcceptsScheme(std::string_view scheme) const override {
    return scheme == "http" || scheme == "https";
  }
  bool OnOpen(const btkURL& target) override;
  bool Connect(const char*, int) override { return true; }  // the engine connects
  bool Disconnect() override;
  bool WriteRequest() override;
  bool EndRequestBody() override;
  bool WaitInput(const btkTimeVal& timeOut) override;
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
  // Requests that weren't answered in time. Their engines may need long to notice that, so only the
  // destructor waits for them.
  std::vector<std::unique_ptr<ListeningStream>> late_;
  // The body of the last response. This stream still refers to it after it was closed, so it is
  // kept until the next response.
  std::unique_ptr<Body> body_;
};
