// Instantiators that come with the runtime. An instantiator creates objects of neutral data
// (ndpropagator.h). Only programs outside the repository use this header.
#pragma once

#include <map>
#include <string>

#include "neutral/runtime/ndbuffer.h"

// An instantiator normally creates objects, and a propagator receives them through a buffer, which
// connects the two. This instantiator creates none. It only writes the object that `buffer` already
// holds, through the propagator to which the buffer is connected.
class ndinstantiator_buff : public ndinstantiator {
 public:
  explicit ndinstantiator_buff(std::unique_ptr<ndbuffer> buffer) : buffer_(std::move(buffer)) {}

  bool writeData(void* sink, const char* objname) override;
  bool writeDataSecondary(void* sink, const char* objname) override;
  const char* getNdType() override { return buffer_->instantiator()->getNdType(); }
  xobject* instantiate(const char*) override { return nullptr; }
  void release(xobject**) override {}

 private:
  std::unique_ptr<ndbuffer> buffer_;
};

// Creates objects by reading them from `source`. Only a propagator (a receiver of such objects)
// knows the type of the source, so the one that is called `name` in `propagators` does the reading.
// It must outlive this object. When there is no such propagator, no objects are created, and
// getNdType returns null.
class ndinstantiator_stream : public ndinstantiator {
 public:
  using Propagators = std::map<std::string, ndpropagator*, std::less<>>;

  ndinstantiator_stream(const Propagators& propagators, const char* name, void* source);

  const char* getNdType() override { return propagator_ ? propagator_->getNdType() : nullptr; }
  xobject* instantiate(const char*) override {
    return propagator_ ? propagator_->fetchFromSource(source_) : nullptr;
  }
  void release(xobject** object) override {
    if (propagator_) propagator_->release(object);
  }

 private:
  ndpropagator* propagator_ = nullptr;
  void* source_;
};
