// Measures the counted objects in which the host hands over its descriptions of models (neutral
// data): reading an attribute, counting references, looking up a key.
//
// Reading an attribute through its type description should take little longer than copying a
// handle, which is part of it. The dictionary should be as fast as that of the standard library.
#include <benchmark/benchmark.h>

#include <random>
#include <string>
#include <unordered_map>
#include <vector>

#include "objects/xcontainers.h"

namespace {

// The smallest counted object with one attribute. xobject is a virtual base, and C++ allows no
// static_cast from a virtual base down to the derived class, so castTo() has to find the Item from
// inside the object.
class Item : public virtual xobject {
 public:
  // Both tables are static constants, so the compiler builds them and each call returns the same
  // object. The row for "Number" names getter and setter as template arguments, which ties it to
  // their signatures.
  static const xrtti& rtti() {
    static constexpr xrttiattr attributes[] = {
        xrttiRow<&Item::getNumber, &Item::setNumber>("Number")};
    static constexpr xrttistruct type("bench::Item", {}, attributes);
    return type;
  }
  const xrtti& getRtti() const override { return rtti(); }
  void* castTo(const xrtti& type) override { return xcastTo<Item, xobject>(this, type); }
  virtual xint getNumber() { return number_; }
  void setNumber(xint value) { number_ = value; }

 private:
  xint number_ = 5;
};

void attributeThroughGetter(benchmark::State& state) {
  const auto held = xnew<Item>();
  Item* item = held;
  for (auto _ : state) {
    // Makes the compiler assume that the pointer may have changed. Otherwise it could derive the
    // type from xnew<Item>(), drop the virtual call and fold the result to 5.
    benchmark::DoNotOptimize(item);
    benchmark::DoNotOptimize(item->getNumber());
  }
}
BENCHMARK(attributeThroughGetter);

void attributeThroughType(benchmark::State& state) {
  const auto item = xnew<Item>();
  // The search by name happens once, before the loop, so that only getValue() is timed.
  const xrttiattr* attribute = xrttiAs<xrttistruct>(Item::rtti()).findAttr("Number", true);
  for (auto _ : state) benchmark::DoNotOptimize(attribute->getValue(item));
}
BENCHMARK(attributeThroughType);

void copyHandle(benchmark::State& state) {
  const auto item = xnew<Item>();
  for (auto _ : state) {
    // The copy dies at the end of each iteration, so the time covers making and destroying a
    // handle.
    const xrchandle<Item> copy = item;
    benchmark::DoNotOptimize(copy.get());
  }
}
BENCHMARK(copyHandle);

// ---- Dictionaries

std::vector<std::string> makeKeys(int count) {
  // The fixed seed gives the same keys in each run and for both kinds of dictionary, which keeps
  // the rows comparable. A key has 11 to 20 characters: the prefix and a 32-bit number.
  std::mt19937 random(7);
  std::vector<std::string> keys;
  for (int i = 0; i < count; i++) keys.push_back("PARAMETER_" + std::to_string(random()));
  return keys;
}

void fillDictionary(benchmark::State& state) {
  const auto keys = makeKeys(int(state.range(0)));
  for (auto _ : state) {
    // Created anew in each iteration, so growing from empty and freeing belong to the time.
    xintdictionary dictionary;
    for (const auto& key : keys) dictionary.put(key.c_str(), 1);
    benchmark::DoNotOptimize(dictionary.count());
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(fillDictionary)->Arg(20)->Arg(10000);

void fillStandardMap(benchmark::State& state) {
  const auto keys = makeKeys(int(state.range(0)));
  for (auto _ : state) {
    std::unordered_map<std::string, int> map;
    // The C string makes the map build a std::string for each key, because the dictionary above
    // also gets only a C string.
    for (const auto& key : keys) map[key.c_str()] = 1;
    benchmark::DoNotOptimize(map.size());
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(fillStandardMap)->Arg(20)->Arg(10000);

void findInDictionary(benchmark::State& state) {
  const auto keys = makeKeys(int(state.range(0)));
  xintdictionary dictionary;
  for (const auto& key : keys) dictionary.put(key.c_str(), 1);
  for (auto _ : state) {
    for (const auto& key : keys) {
      // Only receives the result. Each key was put in above, so this measures successful searches
      // only.
      int value;
      benchmark::DoNotOptimize(dictionary.get(key.c_str(), &value));
    }
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(findInDictionary)->Arg(20)->Arg(10000);

void findInStandardMap(benchmark::State& state) {
  const auto keys = makeKeys(int(state.range(0)));
  std::unordered_map<std::string, int> map;
  for (const auto& key : keys) map[key] = 1;
  for (auto _ : state) {
    // As in fillStandardMap, c_str() adds the making of a temporary std::string to each search.
    for (const auto& key : keys) benchmark::DoNotOptimize(map.find(key.c_str()));
  }
  state.SetItemsProcessed(state.iterations() * state.range(0));
}
BENCHMARK(findInStandardMap)->Arg(20)->Arg(10000);

}  // namespace
