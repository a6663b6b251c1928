// Connects objects of a client to the neutral data runtime: instantiators that ask a source for its
// objects, and propagators that only name a type (neutral/runtime/ndpropagator.h).
//
// Clients implement the sources. Like instantiators, sources for several versions of the same data
// are chained.
#pragma once

#include <span>

#include "neutral/runtime/ndpropagator.h"

class unipdmndcreator {
 public:
  virtual const char* getTypeName() = 0;
  virtual xobject* create(const char* name) = 0;  // returns a reference, or null on failure
  virtual void dispose(xobject** object) = 0;     // gives the object back

 protected:
  ~unipdmndcreator() = default;
};

class unipdmndsource : public unipdmndcreator {
 public:
  virtual unipdmndsource* getNext() { return nullptr; }
  virtual void release() {}  // called when the source isn't needed any more
  // Creators that make the objects instead of this source, for plain names and for names with a
  // '<'. Null for none.
  virtual unipdmndcreator* getPlainCreator() { return nullptr; }
  virtual unipdmndcreator* getTemplateCreator() { return nullptr; }

 protected:
  ~unipdmndsource() = default;
};

class unipdmndtypeinfo {
 public:
  virtual const char* getTypeName() = 0;
  virtual unipdmndtypeinfo* getNext() { return nullptr; }

 protected:
  ~unipdmndtypeinfo() = default;
};

// Creates an instantiator for the source. It uses the first propagator of the same type, among
// `propagators` and the versions chained to them, and releases the source in the end. Returns null
// when there is no such propagator.
std::unique_ptr<ndinstantiator> makeInstantiator(unipdmndsource* source,
                                                 std::span<ndpropagator* const> propagators);

// A propagator that refuses every object.
class unipdmndprop : public ndpropagator {
 public:
  explicit unipdmndprop(unipdmndtypeinfo& type);
  const char* getNdType() override { return type_.getTypeName(); }
  bool propagate(xobject*, const char*) override { return false; }

 private:
  unipdmndtypeinfo& type_;
};
