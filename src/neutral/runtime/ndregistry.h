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

// The registered objects of one kind, in the order of registration.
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
  // Returns the first object with this mask for which `accepts` returns true, or null.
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

// The host calls the virtual functions by their position in the table, so their order must not
// change, and none may come before them.
class ndregistry final {
 public:
  using Buffers = std::vector<std::unique_ptr<ndbuffer>>;

  // Without `compare`, every key matches.
  explicit ndregistry(ndkeycompare compare = nullptr)
      : propagators_(compare), instantiators_(compare) {}

  virtual bool addInstantiator(uint32_t key, uint32_t mask, std::unique_ptr<ndinstantiator> inst);
  virtual bool addPropagator(uint32_t key, uint32_t mask, std::unique_ptr<ndpropagator> prop);
  virtual bool findPropagators(uint32_t key, uint32_t mask, std::vector<ndpropagator*>& out);
  virtual bool findInstantiators(uint32_t key, uint32_t mask, std::vector<ndinstantiator*>& out);

  // Creates a buffer for each element that has a partner of its type, and skips the others. Two
  // chains are connected at the last level down to which their types agree. Only the first partner
  // counts, so a second receiver of the same type is only reached by connectPropagators.
  virtual bool connectInstantiators(const std::vector<ndinstantiator*>& insts, uint32_t mask,
                                    Buffers& out);
  // `filter` may be null. It returns false for types of propagators that are refused.
  virtual bool connectPropagators(const std::vector<ndpropagator*>& props, uint32_t mask,
                                  ndtypefilter filter, void* context, Buffers& out);

  virtual bool hasPropagatorFor(ndinstantiator* inst, uint32_t mask);
  bool hasInstantiatorFor(ndpropagator* prop, uint32_t mask, ndtypefilter filter, void* context);

 private:
  ndintregistry<ndpropagator> propagators_;
  // Destroyed first: some give objects back to propagators.
  ndintregistry<ndinstantiator> instantiators_;
};
