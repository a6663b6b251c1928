/*
 * Hands out pointers that aim just past a header, and steps back from such a pointer to find the
 * piece's size, its room and the function that made it. Each piece counts in `held` of its maker:
 * newArray raises the number, while giveBack and keep lower it. Texts and records are arrays too,
 * so one way of freeing serves them all.
 */
#include "host/standin/memory.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "host/standin/functions.h"
#include "platform/plat/text.h"

#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

namespace host {

namespace {

// The alignment makes the size a multiple of 16, so the elements behind the header are aligned as
// well as the block itself. With 8-byte pointers, 20 bytes of numbers, 4 of padding and 8 for
// `maker` make 32.
struct alignas(16) Header {
  unsigned magic;
  int count;
  int elementSize;
  int growthStep;
  int capacity;  // in elements
  Function* maker;
};

constexpr unsigned kAlive = 0x5A454D21;

// Hides a piece of memory from the leak checker, because this program's own report names memory
// that the plug-in doesn't free.
void hideFromLeakChecker([[maybe_unused]] Header* header) {
#ifdef __SANITIZE_ADDRESS__
  __lsan_ignore_object(header);
#endif
}

// Null must be ruled out before the call. The message names the function that is running now, not
// the one that made the piece.
Header* headerOf(const void* piece) {
  Header* header = static_cast<Header*>(const_cast<void*>(piece)) - 1;
  if (header->magic != kAlive) {
    fprintf(stderr, "host: %s got memory that isn't the host's\n", runningFunction()->name.c_str());
    abort();
  }
  return header;
}

// The block may move, so the old pointer is invalid afterwards and callers go on with the returned
// one. `count` stays as it was.
Header* resize(Header* header, int capacity) {
  size_t elementSize = header->elementSize;
  auto moved = static_cast<Header*>(realloc(header, sizeof(Header) + capacity * elementSize));
  if (!moved) abort();
  hideFromLeakChecker(moved);
  moved->capacity = capacity;
  return moved;
}

}  // namespace

void* newArray(int count, int elementSize, int growthStep) {
  auto header = static_cast<Header*>(calloc(1, sizeof(Header) + size_t(count) * elementSize));
  if (!header) abort();
  *header = {kAlive, count, elementSize, growthStep, count, runningFunction()};
  header->maker->held++;
  hideFromLeakChecker(header);
  return header + 1;
}

int arraySize(const void* array) { return headerOf(array)->count; }

void appendToArray(void** array, int count, const void* elements) {
  Header* header = headerOf(*array);
  if (header->count + count > header->capacity) {
    // Growing by half keeps repeated appends cheap. A full array of 10 with a growth step of 1
    // gets room for 15 when one element is added, and for 18 when 8 are.
    int step = std::max(header->growthStep, header->capacity / 2);
    header = resize(header, header->count + std::max(count, step));
  }
  // An empty vector may pass null as `elements`, which memcpy doesn't allow even for zero bytes.
  if (count > 0) {
    memcpy(reinterpret_cast<char*>(header + 1) + size_t(header->count) * header->elementSize,
           elements, size_t(count) * header->elementSize);
  }
  header->count += count;
  *array = header + 1;
}

void giveBack(void* piece) {
  if (!piece) return;
  Header* header = headerOf(piece);
  header->maker->held--;
  header->magic = 0;
  free(header);
}

// The piece stays valid and giveBack still accepts it, but then lowers the number of `host`. That
// one is static because headers go on pointing to it.
void keep(void* piece) {
  static Function host;
  Header* header = headerOf(piece);
  header->maker->held--;
  header->maker = &host;
}

// The closing zero counts as an element, so arraySize gives 3 for "ab".
char* handOutText(const std::string& text) {
  void* copy = newArray(static_cast<int>(text.size()) + 1, 1, 1);
  return static_cast<char*>(memcpy(copy, text.c_str(), text.size() + 1));
}

char16_t* handOutWide(const std::string& text) {
  const std::u16string wide = plat::ToUtf16(text);
  return handOut(std::vector<char16_t>(wide.c_str(), wide.c_str() + wide.size() + 1));
}

}  // namespace host

// ---- Host functions

using namespace host;

namespace serve {

int ZemArrayAlloc(int count, int elementSize, int growthStep, void** array) {
  if (count < 0 || elementSize <= 0 || !array) return ZEM_TK_BAD_INPUTS;
  *array = newArray(count, elementSize, growthStep);
  return ZEM_TK_NO_ERROR;
}

int ZemArrayObjectAdd(void** array, int count, const void* elements) {
  if (!array || !*array || count < 0) return ZEM_TK_BAD_INPUTS;
  appendToArray(array, count, elements);
  return ZEM_TK_NO_ERROR;
}

int ZemArraySizeGet(const void* array, int* count) {
  if (!array) return ZEM_TK_BAD_INPUTS;
  *count = arraySize(array);
  return ZEM_TK_NO_ERROR;
}

// Clears the caller's pointer, so freeing the same variable again does nothing.
int ZemArrayFree(void** array) {
  giveBack(*array);
  *array = nullptr;
  return ZEM_TK_NO_ERROR;
}

int ZemStringFree(char* text) {
  giveBack(text);
  return ZEM_TK_NO_ERROR;
}

int ZemWstringFree(const char16_t* text) {
  giveBack(const_cast<char16_t*>(text));
  return ZEM_TK_NO_ERROR;
}

}  // namespace serve
