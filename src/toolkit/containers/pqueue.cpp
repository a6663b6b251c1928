#include "toolkit/containers/pqueue.h"

#include <cstddef>
#include <utility>
#include <vector>

#include "toolkit/containers/sort.h"
#include "toolkit/report/errors.h"

// A binary heap in an array: the children of item i are at 2i + 1 and 2i + 2, and never come before
// it in the queue. So the first item of the array is also the first in the queue.
struct btkPriorityQueue {
  btkCompareInts* compare;
  btkItemMoved* moved;
  void* context;
  btkPriority first;
  std::vector<int32_t> heap;
};

namespace {

bool isBehind(const btkPriorityQueue* queue, int32_t a, int32_t b) {
  const int order = queue->compare ? queue->compare(queue->context, a, b) : compare_int(a, b);
  return queue->first == BTK_LARGEST_FIRST ? order < 0 : order > 0;
}

void place(btkPriorityQueue* queue, int32_t item, int32_t position) {
  queue->heap[position] = item;
  if (queue->moved) queue->moved(queue->context, item, position);
}

// Returns the position of that child of the item at `position` that comes first in the queue, or -1
// if there are no children.
int32_t firstChild(const btkPriorityQueue* queue, int32_t position) {
  const std::vector<int32_t>& heap = queue->heap;
  const size_t left = 2 * size_t(position) + 1;
  if (left >= heap.size()) return -1;
  const bool isRight = left + 1 < heap.size() && isBehind(queue, heap[left], heap[left + 1]);
  return static_cast<int32_t>(left + isRight);
}

// Stores an item at `position`, which is free. While the item comes before its parent, the two
// change places. Returns the item's final position.
int32_t siftUp(btkPriorityQueue* queue, int32_t item, int32_t position) {
  while (position > 0) {
    const int32_t parent = (position - 1) / 2;
    if (!isBehind(queue, queue->heap[parent], item)) break;
    place(queue, queue->heap[parent], position);
    position = parent;
  }
  place(queue, item, position);
  return position;
}

void siftDownFromTop(btkPriorityQueue* queue, int32_t item) {
  int32_t position = 0;
  for (int32_t child; (child = firstChild(queue, position)) >= 0; position = child) {
    if (!isBehind(queue, item, queue->heap[child])) break;
    place(queue, queue->heap[child], position);
  }
  place(queue, item, position);
}

}  // namespace

btkPriorityQueue* pqueue_create(btkCompareInts* compare, void* context, uint32_t capacity,
                                btkPriority first) {
  return pqueued_create(compare, nullptr, context, capacity, first);
}
void pqueue_free(btkPriorityQueue** queue) { delete std::exchange(*queue, nullptr); }
void pqueue_push(btkPriorityQueue* queue, int32_t item) { pqueued_push(queue, item); }
int32_t pqueue_is_empty(const btkPriorityQueue* queue) { return !queue || queue->heap.empty(); }

int32_t pqueue_inquire_smallest(const btkPriorityQueue* queue) {
  if (!pqueue_is_empty(queue)) return queue->heap[0];
  dbg_err_order_debug("pqueue_inquire_smallest", "queue is empty");
  return -1;
}

int32_t pqueue_pop(btkPriorityQueue* queue) {
  if (pqueue_is_empty(queue)) {
    dbg_err_crash("pqueue_pop", "queue is empty");
    return -1;
  }
  const int32_t top = queue->heap[0], last = queue->heap.back();
  queue->heap.pop_back();
  if (!queue->heap.empty()) siftDownFromTop(queue, last);
  return top;
}

// ---- Indexed queues

btkPriorityQueue* pqueued_create(btkCompareInts* compare, btkItemMoved* moved, void* context,
                                 uint32_t capacity, btkPriority first) {
  auto* queue = new btkPriorityQueue{compare, moved, context, first, {}};
  queue->heap.reserve(capacity);
  return queue;
}
void pqueued_free(btkPriorityQueue** queue) { pqueue_free(queue); }
int32_t pqueued_is_empty(const btkPriorityQueue* queue) { return pqueue_is_empty(queue); }
int32_t pqueued_pop(btkPriorityQueue* queue) { return pqueue_pop(queue); }

int32_t pqueued_push(btkPriorityQueue* queue, int32_t item) {
  queue->heap.push_back(item);
  return siftUp(queue, item, static_cast<int32_t>(queue->heap.size()) - 1);
}

int32_t pqueued_inquire_top(const btkPriorityQueue* queue) {
  if (!pqueue_is_empty(queue)) return queue->heap[0];
  dbg_err_order_debug("pqueued_inquire_top", "queue is empty");
  return -1;
}

int32_t pqueued_del(btkPriorityQueue* queue, int32_t position) {
  if (!queue || position < 0 || size_t(position) >= queue->heap.size()) {
    dbg_err_crash("pqueued_del", "out of bounds");
    return -1;
  }
  const int32_t item = queue->heap[position];
  for (int32_t child; (child = firstChild(queue, position)) >= 0; position = child) {
    place(queue, queue->heap[child], position);
  }
  const int32_t last = queue->heap.back();
  queue->heap.pop_back();
  if (size_t(position) < queue->heap.size()) siftUp(queue, last, position);
  return item;
}
