#include "toolkit/text/ring.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "toolkit/core/cleanup.h"
#include "toolkit/memory/memmgr.h"
#include "toolkit/runtime/print.h"
#include "toolkit/unicode/utf_inline.h"

namespace {

constexpr uint32_t kUsualRoom = 300;

struct Text {
  char* data;
  uint32_t room;
};
struct Ring {
  bool isRegistered;
  uint32_t next;
  Text texts[11];  // ten that callers may still use, for instance as arguments, and the new one
};

Text* nextText() {
  static constinit thread_local Ring ring = {};
  const auto release = [](void* argument) {
    auto* old = static_cast<Ring*>(argument);
    for (Text& text : old->texts) freemem(text.data);
    *old = {};
  };
  // The texts are freed when the thread ends. In threads of the CAD program that isn't possible,
  // since the toolkit doesn't notice when they end: btk_thread_register_object fails, and their
  // texts are never freed.
  if (!ring.isRegistered) btk_thread_register_object(release, &ring);
  ring.isRegistered = true;
  return &ring.texts[ring.next++ % std::size(ring.texts)];
}

bool makeRoom(Text* text, uint32_t room) {
  if (text->room >= room) return true;
  freemem(text->data);
  text->data = static_cast<char*>(getmem(room));
  text->room = text->data ? room : 0;
  return text->data;
}

size_t wholeCharacters(const char* text, size_t bytes) {
  while (bytes > 0 && utf::isContinuation(text[bytes])) bytes--;
  return bytes;
}

}  // namespace

char* btk_ring_vprintf(char* to, int32_t size, const char* format, va_list arguments) {
  Text* text = nextText();
  if (!makeRoom(text, kUsualRoom)) return nullptr;
  va_list again;
  va_copy(again, arguments);
  const uint32_t length = btk_vsnprintf(text->data, text->room, format, arguments);
  if (length >= text->room && makeRoom(text, length + 1)) {
    btk_vsnprintf(text->data, text->room, format, again);
  }
  va_end(again);
  if (!text->data || !to) return text->data;
  if (size == 0) return to;

  size_t bytes = strlen(text->data);
  if (size > 0 && bytes >= static_cast<size_t>(size)) bytes = wholeCharacters(text->data, size - 1);
  *std::copy_n(text->data, bytes, to) = 0;
  return to;
}
