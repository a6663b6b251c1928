#include "toolkit/network/http_handles.h"

#include <algorithm>

namespace {

btkTimeVal timeOf(int32_t seconds) {
  return seconds < 0 ? btkTimeVal::Infinite() : btkTimeVal(seconds, 0);
}

btkHTTPWait resultOf(const btkIHTTPStream& stream) {
  return stream.GetStatus() == 200 ? BTK_HTTP_OK : BTK_HTTP_OTHER_STATUS;
}

}  // namespace

btkIHTTPStream* btk_http_open(const char* url) {
  auto stream = std::make_unique<btkIHTTPStream>();
  stream->SetMethodGet();
  return stream->SendRequest(url) ? stream.release() : nullptr;
}

btkIHTTPStream* btk_http_get(const char* url) {
  auto stream = std::make_unique<btkIHTTPStream>();
  return stream->Get(url) ? stream.release() : nullptr;
}

btkHTTPWait btk_http_wait(btkIHTTPStream* handle, int32_t seconds) {
  btkTimeVal timeOut = timeOf(seconds);
  return handle->WaitResponse(&timeOut) ? resultOf(*handle) : BTK_HTTP_TIMED_OUT;
}

void btk_http_close(btkIHTTPStream* handle) { delete handle; }

bool btk_http_read_line(btkIHTTPStream* handle, char* line, size_t size, size_t* length) {
  *length = 0;
  if (size == 0 || !*handle) return false;
  using Traits = std::streambuf::traits_type;
  std::streambuf* from = handle->InputBuffer();
  int c = from->sbumpc();
  if (c == Traits::eof()) {
    handle->SetState(BTK_STREAM_END);
    return false;
  }
  size_t count = 0;
  for (; c != '\n' && c != Traits::eof(); c = from->sbumpc()) {
    if (count < size - 1) line[count++] = Traits::to_char_type(c);
  }
  line[count] = 0;
  if (c == Traits::eof() && handle->IsCut()) {
    handle->SetState(BTK_STREAM_END);
    return false;
  }
  *length = count + 1;
  return true;
}

btk_httpstream_list* btk_http_list_add(btk_httpstream_list* list, btkIHTTPStream* handle) {
  if (!list) list = new btk_httpstream_list;
  list->push_back(new btk_httpstream_event(handle));
  return list;
}

void btk_http_list_free(btk_httpstream_list* list) {
  if (!list) return;
  for (const btkEvent* event : *list) delete event;
  delete list;
}

btkHTTPWait btk_http_list_wait(btk_httpstream_list* list, btkIHTTPStream** handle,
                               int32_t seconds) {
  const btkDeadline deadline(timeOf(seconds));
  for (;;) {
    // Look at each request before waiting: two responses may have arrived together, and the event
    // of the second one isn't signalled again.
    for (btkEvent* event : btk_httpstream_list(*list)) {
      auto* stream = static_cast<btkIHTTPStream*>(event->Object());
      btkTimeVal now;
      // If the response was a redirect, the request was sent again and still has no final response.
      // So go on with the next one.
      if (!event->Confirm() || !stream->WaitResponse(&now)) continue;
      list->Remove(event);
      delete event;
      *handle = stream;
      return resultOf(*stream);
    }
    if (list->empty() || deadline.HasPassed()) return BTK_HTTP_TIMED_OUT;
    // No event tells that a server can't be reached, so look again each second.
    btkEventProcessor::Wait(*list, std::min(deadline.Left(), btkTimeVal(1, 0)), btkTimeVal());
  }
}
