// Registers who creates and who receives neutral data, and finds out which of them fit together.
//
// A registry owns what is added to it, and has to outlive its buffers. An entry is only found by a
// search whose mask shares a bit with the entry's mask, so a mask of 0 finds nothing.
//
// To deliver a model's objects to all receivers, add their instantiators to a registry for the
// model:
//
//   receivers.findPropagators(key, mask, props);
//   makers.connectPropagators(props, mask, nullptr, nullptr, buffers);
//   for (auto& buffer : buffers) buffer->propagate(name);
#pragma once

#include <cstdint>
#include <vector>

#include "neutral/runtime/ndbuffer.h"

using ndkeycompare = int32_t (*)(uint32_t entryKey, uint32_t key);  // returns non-zero for a match
using ndtypefilter = bool (*)(void* context, const char* ndtype);

// All registered instantiators, which create objects, or all propagators, which receive them, in
// the order in which they were added.
template <class Stored>
class ndintregistry {
 public:
  explicit ndintregistry(ndkeycompare compare) : compare_(compare) {}
  ndintregistry(const ndintregistry&) = delete;
  ndintregistry& operator=(const ndintregistry&) = delete;
  ~ndintregistry() {  // in reverse order, as a later object may use an earlier one
    while (!entries_.empty()) entries_.pop_back();
  }

  void add(uint32_t key, uint32_t mask, std::unique_ptr<Stored> object) {
    if (object) entries_.push_back({key, mask, std::move(object)});
  }
  void find(uint32_t key, uint32_t mask, std::vector<Stored*>& out) const {
    out.clear();
    for (const Entry& entry : entries_)
      if ((entry.mask & mask) && (!compare_ || compare_(entry.key, key)))
        out.push_back(entry.object.get());
  }
  // Returns the first object for which `accepts` returns true, or null. Only considers objects that
  // were added with a mask that has a bit in common with `mask`.
  template <class Accepts>
  Stored* first(uint32_t mask, Accepts accepts) const {
    for (const Entry& entry : entries_)
      if ((entry.mask & mask) && accepts(entry.object.get())) return entry.object.get();
    return nullptr;
  }

 private:
  struct Entry {
    uint32_t key;
    uint32_t mask;
    std::unique_ptr<Stored> object;
  };
  ndkeycompare compare_;
  std::vector<Entry> entries_;
};

// Contains instantiators, which create objects, and propagators, which receive them, and connects
// those for the same type of object. The host calls the virtual functions by their position in the
// table, so their order must not change, and none may come before them.
class ndregistry final {
 public:
  using Buffers = std::vector<std::unique_ptr<ndbuffer>>;

  // Every object is registered with a key, and searches for objects have a key, too. `compare`
  // tells whether the two match. Without it, every key matches.
  explicit ndregistry(ndkeycompare compare = nullptr)
      : propagators_(compare), instantiators_(compare) {}

  virtual bool addInstantiator(uint32_t key, uint32_t mask, std::unique_ptr<ndinstantiator> inst);
  virtual bool addPropagator(uint32_t key, uint32_t mask, std::unique_ptr<ndpropagator> prop);
  virtual bool findPropagators(uint32_t key, uint32_t mask, std::vector<ndpropagator*>& out);
  virtual bool findInstantiators(uint32_t key, uint32_t mask, std::vector<ndinstantiator*>& out);

  // An instantiator creates objects, a propagator receives them. Connects each instantiator with
  // the first propagator of the same type that was added with a mask that has a bit in common with
  // `mask`. For each such pair it stores a buffer, which passes objects between the two, in `out`.
  // Instantiators without a partner are skipped. Always returns true.
  //
  // When both are chains of versions, the newest version that both have is connected. A second
  // propagator of the same type is only reached by connectPropagators.
  virtual bool connectInstantiators(const std::vector<ndinstantiator*>& insts, uint32_t mask,
                                    Buffers& out);
  // An instantiator creates objects, a propagator receives them. Connects each propagator with the
  // first instantiator of the same type that was added with a mask that has a bit in common with
  // `mask`. For each such pair it stores a buffer, which passes objects between the two, in `out`.
  // `filter`, unless it is null, returns false for types that must not be connected; it gets
  // `context`. Always returns true.
  virtual bool connectPropagators(const std::vector<ndpropagator*>& props, uint32_t mask,
                                  ndtypefilter filter, void* context, Buffers& out);

  virtual bool hasPropagatorFor(ndinstantiator* inst, uint32_t mask);
  bool hasInstantiatorFor(ndpropagator* prop, uint32_t mask, ndtypefilter filter, void* context);

 private:
  ndintregistry<ndpropagator> propagators_;
  // Declared last, so that the instantiators are destroyed before the propagators: some
  // instantiators need a propagator to release their objects.
  ndintregistry<ndinstantiator> instantiators_;
};
