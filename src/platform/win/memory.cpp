/*
 * Hands out address space in regions that begin at multiples of REGION_STEP, and heap blocks that
 * know their size. Reserving maps pages without access and records the region through keepView.
 * Committing opens pages, decommitting maps new closed ones over them, and releasing gets the size
 * back from dropView, so callers pass only the address.
 */
#include "platform/win/memory.h"

#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>

#include "platform/win/error.h"
#include "platform/win/shared.h"

namespace win {
namespace {

// ---- Pages

struct Pages {
  void* begin;
  size_t size;
};

// All that hold a byte of the range.
Pages pagesOf(void* address, size_t size) {
  const auto page = static_cast<uintptr_t>(sysconf(_SC_PAGESIZE));
  const auto first = reinterpret_cast<uintptr_t>(address);
  // With pages of 4096 bytes, 2 bytes at 0x1FFF give begin 0x1000 and end 0x3000, which is two
  // pages.
  const uintptr_t begin = first & ~(page - 1);
  const uintptr_t end = (first + size + page - 1) & ~(page - 1);
  return {reinterpret_cast<void*>(begin), end - begin};
}

constexpr int kReserved = MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE;

// ---- Heap: each block is one of malloc, so that checkers see it, behind a head with its size

struct alignas(std::max_align_t) Head {
  size_t size;
};

Head* headOf(void* block) { return block ? static_cast<Head*>(block) - 1 : nullptr; }

}  // namespace

void* VirtualReserve(size_t size) {
  // Rounding up a size near SIZE_MAX wraps around to 0, which is refused just like an empty
  // request.
  const size_t wanted = pagesOf(nullptr, size).size;
  if (wanted == 0 || wanted < size || wanted > SIZE_MAX - REGION_STEP) {
    Fail(ERROR_BAD_ARGUMENT);
    return nullptr;
  }
  void* const all = mmap(nullptr, wanted + REGION_STEP, PROT_NONE, kReserved, -1, 0);
  if (all == MAP_FAILED) {
    FailByErrno();
    return nullptr;
  }
  char* const first = static_cast<char*>(all);
  // The distance to the next multiple of REGION_STEP, which must be a power of two here: with
  // 0x10000, a mapping at 0x23000 gives 0xD000.
  const size_t before = -reinterpret_cast<uintptr_t>(all) % REGION_STEP;
  char* const region = first + before;
  // munmap() refuses a length of 0, hence the condition. The tail below is at least one byte,
  // since `before` is less than REGION_STEP.
  if (before > 0) munmap(first, before);
  munmap(region + wanted, REGION_STEP - before);

  const SharedLock lock;
  if (keepView(region, wanted)) return region;
  munmap(region, wanted);
  return nullptr;
}

bool VirtualCommit(void* address, size_t size) {
  const Pages pages = pagesOf(address, size);
  return mprotect(pages.begin, pages.size, PROT_READ | PROT_WRITE) == 0 || FailByErrno();
}

bool VirtualDecommit(void* address, size_t size) {
  const Pages pages = pagesOf(address, size);
  // Taking away access with mprotect() would keep the old bytes. New pages read as zeros once they
  // are committed again.
  return mmap(pages.begin, pages.size, PROT_NONE, kReserved | MAP_FIXED, -1, 0) != MAP_FAILED ||
         FailByErrno();
}

bool VirtualRelease(void* address) {
  const SharedLock lock;
  const uint64_t size = dropView(address);
  return size > 0 && munmap(address, size) == 0;
}

void* HeapAlloc(size_t size) { return HeapReAlloc(nullptr, size); }

void* HeapReAlloc(void* block, size_t size) {
  // The limit keeps the sum from wrapping around. For a null block realloc() allocates a new one;
  // when it fails, the old block stays valid.
  void* const room = size <= PTRDIFF_MAX ? realloc(headOf(block), sizeof(Head) + size) : nullptr;
  if (!room) {
    Fail(ERROR_NO_MEMORY);
    return nullptr;
  }
  auto* const head = static_cast<Head*>(room);
  head->size = size;
  return head + 1;
}

void HeapFree(void* block) { free(headOf(block)); }

size_t HeapSize(const void* block) { return (static_cast<const Head*>(block) - 1)->size; }

}  // namespace win
