#include "toolkit/runtime/sink.h"

#include <algorithm>

#include "toolkit/runtime/streams.h"

namespace {

// ---- A stream, with or without a buffer

// Writes the contents of the buffer to the stream and empties the buffer. Returns false if not
// everything could be written.
bool flushBuffer(btkSinkContext* sink) {
  const size_t pending = sink->current - sink->start;
  sink->current = sink->start;
  return pending == 0 || btk_fwrite(sink->start, 1, pending, sink->stream) == pending;
}

size_t btk_stream_sink_write(btkSinkContext* sink, const char* data, size_t count) {
  const auto fits = [&] { return static_cast<size_t>(sink->end - sink->current) >= count; };
  if (!fits() && !flushBuffer(sink)) return 0;
  if (!fits()) return btk_fwrite(data, 1, count, sink->stream);
  sink->current = std::copy_n(data, count, sink->current);
  return count;
}

int btk_stream_sink_finish(btkSinkContext* sink) {
  const bool isWritten = flushBuffer(sink);
  const int flushed = sink->stream ? btk_fflush(sink->stream) : fflush(nullptr);
  return isWritten && flushed == 0 ? 0 : -1;
}

int btk_stream_sink_unget(int byte, btkSinkContext* sink) { return ungetc(byte, sink->stream); }

int btk_stream_sink_refill(btkSinkContext* sink) {
  char* to = sink->current != sink->end ? sink->current : sink->start;
  const size_t count = btk_fread(to, 1, sink->end - to, sink->stream);
  if (count == 0) return feof(sink->stream) || ferror(sink->stream) ? -1 : 0;
  sink->current = to;
  return static_cast<int>(count);
}

// ---- Bytes in memory

size_t btk_memory_sink_write(btkSinkContext* sink, const char* data, size_t count) {
  const size_t part = std::min<size_t>(count, sink->end - sink->current);
  sink->current = std::copy_n(data, part, sink->current);
  return part;
}
int btk_memory_sink_finish(btkSinkContext*) { return 0; }
int btk_memory_sink_unget(int, btkSinkContext*) { return -1; }
int btk_memory_sink_refill(btkSinkContext*) { return -1; }

}  // namespace

const btkSinkOps btk_stream_sink_ops = {btk_stream_sink_write, btk_stream_sink_finish,
                                        btk_stream_sink_unget, btk_stream_sink_refill};
const btkSinkOps btk_memory_sink_ops = {btk_memory_sink_write, btk_memory_sink_finish,
                                        btk_memory_sink_unget, btk_memory_sink_refill};
