// Instantiators that come with the runtime.
#pragma once

#include <map>
#include <string>

#include "neutral/runtime/ndbuffer.h"

// Writes the object of a buffer through the buffer's propagator.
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

// Reads objects from `source` through the propagator called `name`, which must outlive this object.
// Without such a propagator, it creates no objects and has no type.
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
