// HTTP for callers that keep plain handles: one address each, and lists to wait for the first answer.
//
//   btkIHTTPStream* page = btk_http_get("http://host/list");
//   while (page && btk_http_read_line(page, line, sizeof(line), &length)) ...
//   btk_http_close(page);
//
// Times are seconds, and without limit below 0.
#pragma once

#include <cstddef>

#include "toolkit/network/http_stream.h"

enum btkHTTPWait : int32_t {
  BTK_HTTP_OK = 0,
  BTK_HTTP_TIMED_OUT = -1,
  BTK_HTTP_OTHER_STATUS = -2,  // not 200: the handle says which
};

btkIHTTPStream* btk_http_open(const char* url);  // asks without waiting. Null: nobody is there
btkIHTTPStream* btk_http_get(const char* url);   // null: nobody is there, or the status isn't 200
btkHTTPWait btk_http_wait(btkIHTTPStream* handle, int32_t seconds);
void btk_http_close(btkIHTTPStream* handle);

// The next line without its line feed. What has no room is dropped. The length counts the 0 at the end; false: there is
// no line left.
bool btk_http_read_line(btkIHTTPStream* handle, char* line, size_t size, size_t* length);

// ---- Several at once. The list refers to handles, which stay the caller's

class btk_httpstream_event : public btkICLStream::Event {
 public:
  explicit btk_httpstream_event(btkIHTTPStream* stream) : Event(stream), stream_(stream) {}
  bool Confirm() override { return stream_->IsWaiting() && httpHasHead(*stream_); }
  void* Object() override { return stream_; }

 private:
  btkIHTTPStream* stream_;
};

using btk_httpstream_list = btkEvent::List;

btk_httpstream_list* btk_http_list_add(btk_httpstream_list* list,
                                       btkIHTTPStream* handle);  // null: a new list
void btk_http_list_free(btk_httpstream_list* list);

// `handle` becomes the first that has its answer, and leaves the list.
btkHTTPWait btk_http_list_wait(btk_httpstream_list* list, btkIHTTPStream** handle, int32_t seconds);
