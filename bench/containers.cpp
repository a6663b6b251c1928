// Compares the containers of the toolkit with simple ones based on std::vector. They should take at
// most 1.5 times as long.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <random>
#include <set>
#include <vector>

#include "toolkit/containers/btree.h"
#include "toolkit/containers/map.h"
#include "toolkit/containers/queue.h"

namespace {

// The generator has a fixed seed, so both sides of a comparison and repeated runs get the same
// values. About half of them are negative, because the cast maps unsigned results from 2^31
// upwards to negative numbers.
std::vector<int> randomValues(size_t count) {
  std::mt19937 random(1);
  std::vector<int> values(count);
  for (int& value : values) value = static_cast<int>(random());
  return values;
}

// Measures how long it takes to fill a container. Each iteration creates an empty container and
// calls `fill(container, value)` for each of many random values.
template <class Container, class Fill>
void fill(benchmark::State& state, const Fill& fill) {
  // The values are made before the timed loop, so their cost is not measured. Creating and
  // destroying the container do count, as both happen inside the loop body.
  const std::vector<int> values = randomValues(state.range(0));
  for (auto _ : state) {
    Container container;
    for (int value : values) fill(container, value);
    benchmark::DoNotOptimize(container);
  }
  state.SetItemsProcessed(state.iterations() * values.size());
}

// ---- Growing arrays

void appendToVector(benchmark::State& state) {
  fill<std::vector<int>>(state, [](auto& vector, int value) { vector.push_back(value); });
}
void appendToArray(benchmark::State& state) {
  fill<btkXArray<int>>(state, [](auto& array, int value) { array.Append(value); });
}
BENCHMARK(appendToVector)->Arg(100)->Arg(100000);
BENCHMARK(appendToArray)->Arg(100)->Arg(100000);

void sortVector(benchmark::State& state) {
  const std::vector<int> values = randomValues(state.range(0));
  for (auto _ : state) {
    // Sorting changes its input, so each pass starts from a fresh unsorted copy. The time for the
    // copy is part of the result, here as in sortArray.
    std::vector<int> sorted = values;
    std::stable_sort(sorted.begin(), sorted.end());
    benchmark::DoNotOptimize(sorted);
  }
}
void sortArray(benchmark::State& state) {
  btkXArray<int> values;
  values.InsertAllAt(0, randomValues(state.range(0)));
  for (auto _ : state) {
    btkXArray<int> sorted = values;
    sorted.Sort();
    benchmark::DoNotOptimize(sorted);
  }
}
BENCHMARK(sortVector)->Arg(100)->Arg(10000);
BENCHMARK(sortArray)->Arg(100)->Arg(10000);

// ---- Maps

using Pairs = std::vector<std::pair<int, int>>;

// Finds the place of `key` by binary search, which requires that `pairs` is sorted by its first
// members. The result is the first pair whose key is not smaller, or the end if there is none.
// With the keys 2, 5 and 9, searching for 5 or 4 gives index 1, and 10 gives the end.
Pairs::iterator placeIn(Pairs& pairs, int key) {
  return std::lower_bound(pairs.begin(), pairs.end(), key,
                          [](const auto& pair, int key) { return pair.first < key; });
}
void setInVector(benchmark::State& state) {
  fill<Pairs>(state, [](Pairs& pairs, int key) {
    const auto place = placeIn(pairs, key);
    // The end must be ruled out first, as it can't be dereferenced. A key that exists is
    // overwritten; otherwise inserting at `place` keeps the order on which the next search relies,
    // at the price of moving all later pairs.
    if (place != pairs.end() && place->first == key) {
      place->second = key;
    } else {
      pairs.insert(place, {key, key});
    }
  });
}
void setInMap(benchmark::State& state) {
  fill<btkMap<int, int>>(state, [](auto& map, int key) { map.Set(key, key); });
}
BENCHMARK(setInVector)->Arg(100)->Arg(10000);
BENCHMARK(setInMap)->Arg(100)->Arg(10000);

void findInVector(benchmark::State& state) {
  const std::vector<int> keys = randomValues(state.range(0));
  Pairs pairs;
  // Unlike setInVector, this doesn't look for an existing key. A repeated key would give two equal
  // pairs next to each other, and since the value equals the key, a search would still find the
  // same value.
  for (int key : keys) pairs.insert(placeIn(pairs, key), {key, key});
  for (auto _ : state) {
    // Every key searched for was inserted above, so placeIn can't return the end here and its
    // result may be dereferenced.
    for (int key : keys) benchmark::DoNotOptimize(placeIn(pairs, key)->second);
  }
}
void findInMap(benchmark::State& state) {
  const std::vector<int> keys = randomValues(state.range(0));
  btkMap<int, int> map;
  for (int key : keys) map.Set(key, key);
  for (auto _ : state) {
    for (int key : keys) benchmark::DoNotOptimize(*map.Find(key));
  }
}
BENCHMARK(findInVector)->Arg(100)->Arg(10000);
BENCHMARK(findInMap)->Arg(100)->Arg(10000);

// ---- Queues: a ring buffer, to which two elements are added for each one that is removed

class Ring {
 public:
  // Elements occupy `count_` slots from `head_` on and wrap around at the end. With 8 slots,
  // `head_` 6 and `count_` 3, the new value goes to (6 + 3) & 7 = slot 1.
  void push(int value) {
    // In a full ring the next free place would be `head_` itself, so growing must come first, or
    // the oldest element would be overwritten.
    if (count_ == slots_.size()) grow();
    slots_[(head_ + count_++) & (slots_.size() - 1)] = value;
  }
  // Requires at least one element; on an empty ring `count_` would wrap around to a huge number.
  // The removed value stays in its slot until a later push replaces it.
  void pop() {
    head_ = (head_ + 1) & (slots_.size() - 1);
    count_--;
  }

 private:
  // Called when all slots are in use. Rotating first moves the oldest element to slot 0, so that
  // the added slots follow the newest one instead of splitting the sequence. With 8 slots and
  // `head_` 3, slots 3 to 7 move to 0 to 4 and slots 0 to 2 to 5 to 7; the next push then uses
  // slot 8 of 16.
  void grow() {
    std::rotate(slots_.begin(), slots_.begin() + head_, slots_.end());
    slots_.resize(2 * slots_.size());
    head_ = 0;
  }
  // The size must remain a power of two, because push and pop use `slots_.size() - 1` as a bit
  // mask in place of a division. Starting with 8 and doubling ensures that.
  std::vector<int> slots_ = std::vector<int>(8);
  size_t head_ = 0, count_ = 0;
};

void passThroughRing(benchmark::State& state) {
  fill<Ring>(state, [](Ring& ring, int value) {
    ring.push(value);
    if (value % 2 == 0) ring.pop();
  });
}
void passThroughQueue(benchmark::State& state) {
  fill<btkQueue<int>>(state, [](auto& queue, int value) {
    queue.Push(value);
    if (value % 2 == 0) queue.Pop();
  });
}
BENCHMARK(passThroughRing)->Arg(100)->Arg(100000);
BENCHMARK(passThroughQueue)->Arg(100)->Arg(100000);

// ---- Trees, compared with those of the standard library

void addToSet(benchmark::State& state) {
  const std::vector<int> values = randomValues(state.range(0));
  // Turns the three-way result of the comparison into the "less than" that std::set expects. The
  // set holds pointers into `values` but orders them by the numbers there, so `values` must not
  // change while the set exists.
  const auto isLess = [](const int* a, const int* b) { return compare_int_ptr(a, b) < 0; };
  for (auto _ : state) {
    std::set<const int*, decltype(isLess)> set(isLess);
    for (const int& value : values) set.insert(&value);
    benchmark::DoNotOptimize(set);
  }
}
void addToTree(benchmark::State& state) {
  std::vector<int> values = randomValues(state.range(0));
  for (auto _ : state) {
    btkTree* tree = btree_create(0);
    for (int& value : values) btree_add_item(tree, &value, compare_int_ptr);
    // Freeing the tree is timed too, which matches addToSet, where the set is destroyed at the end
    // of each pass.
    btree_free(&tree);
  }
}
BENCHMARK(addToSet)->Arg(100)->Arg(100000);
BENCHMARK(addToTree)->Arg(100)->Arg(100000);

// ---- Elements of any size

struct Element {
  // Must stay the first member: compare_int_ptr gets the address of a whole element and reads an
  // int there.
  int key;
  char rest[60];
};

void sortElements(benchmark::State& state, void (*sort)(std::vector<Element>& elements)) {
  std::vector<Element> elements;
  for (int key : randomValues(state.range(0))) elements.push_back({key, {}});
  for (auto _ : state) {
    std::vector<Element> sorted = elements;
    sort(sorted);
    benchmark::DoNotOptimize(sorted);
  }
}
void sortWithStandard(benchmark::State& state) {
  sortElements(state, [](std::vector<Element>& elements) {
    std::sort(elements.begin(), elements.end(),
              [](const Element& a, const Element& b) { return compare_int_ptr(&a, &b) < 0; });
  });
}
void sortByAddresses(benchmark::State& state) {
  sortElements(state, [](std::vector<Element>& elements) {
    // Passes the number and size of the elements separately, since the function sees no element
    // type, whereas std::sort above knows Element and can move it as such.
    sort_array(elements.size(), compare_int_ptr, elements.data(), sizeof(Element));
  });
}
BENCHMARK(sortWithStandard)->Arg(100)->Arg(10000);
BENCHMARK(sortByAddresses)->Arg(100)->Arg(10000);

}  // namespace
