// HTTP for callers that work with plain handles. Each handle stands for one request; lists of
// handles wait for the first response. Only programs outside the repository use this header.
//
//   btkIHTTPStream* page = btk_http_get("http://host/list");
//   while (page && btk_http_read_line(page, line, sizeof(line), &length)) ...
//   btk_http_close(page);
//
// Times are in seconds; a negative time means no limit.
#pragma once

#include <cstddef>

#include "toolkit/network/http_stream.h"

enum btkHTTPWait : int32_t {
  BTK_HTTP_OK = 0,
  BTK_HTTP_TIMED_OUT = -1,
  BTK_HTTP_OTHER_STATUS = -2,  // the status isn't 200; GetStatus of the handle returns it
};

// Sends a GET request and returns its handle without waiting for the response; btk_http_wait does
// that. Returns null if the server can't be reached.
btkIHTTPStream* btk_http_open(const char* url);
// Sends a GET request and waits for the response. Returns null if there is none or its status isn't
// 200.
btkIHTTPStream* btk_http_get(const char* url);
btkHTTPWait btk_http_wait(btkIHTTPStream* handle, int32_t seconds);
void btk_http_close(btkIHTTPStream* handle);

// Reads the next line without its line feed. If the buffer is too small, the rest of the line is
// dropped. `length` includes the terminating zero. Returns false at the end of the response.
bool btk_http_read_line(btkIHTTPStream* handle, char* line, size_t size, size_t* length);

// ---- Several requests at once. Lists don't own their handles

class btk_httpstream_event : public btkICLStream::Event {
 public:
  explicit btk_httpstream_event(btkIHTTPStream* stream) : Event(stream), stream_(stream) {}
  bool Confirm() override {
    return stream_->IsUnreachable() || (stream_->IsWaiting() && httpHasHead(*stream_));
  }
  void* Object() override { return stream_; }

 private:
  btkIHTTPStream* stream_;
};

using btk_httpstream_list = btkEvent::List;

// Adds a request to a list and returns the list. If `list` is null, a new one is made.
btk_httpstream_list* btk_http_list_add(btk_httpstream_list* list, btkIHTTPStream* handle);
void btk_http_list_free(btk_httpstream_list* list);

// Waits until one of the requests in the list has its response. `handle` becomes that request,
// which is removed from the list. Returns BTK_HTTP_OK, BTK_HTTP_OTHER_STATUS if the status of the
// response isn't 200, or BTK_HTTP_TIMED_OUT.
btkHTTPWait btk_http_list_wait(btk_httpstream_list* list, btkIHTTPStream** handle, int32_t seconds);
