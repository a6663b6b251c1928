// Connects objects of a client to the neutral data runtime (neutral/runtime/ndpropagator.h), where
// instantiators create objects and propagators receive them. The instantiators here ask a client's
// source for its objects; the propagators only name a type. Only programs outside the repository
// use this header.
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
  // Return creators that make certain objects instead of this source: getTemplateCreator for
  // objects whose names contain a '<', getPlainCreator for all others. Null: the source makes them
  // itself.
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

// Creates an instantiator, an object from which the runtime gets the objects of `source`. It
// releases the source when it is deleted itself.
//
// Propagators are objects that can write data of one type. The instantiator uses the first one of
// `propagators` that is for the type of the source, and the further versions chained to that one.
// Returns null when there is no such propagator.
std::unique_ptr<ndinstantiator> makeInstantiator(unipdmndsource* source,
                                                 std::span<ndpropagator* const> propagators);

// A propagator normally receives objects of one type. This one only tells the runtime the name of
// the type, and refuses every object.
class unipdmndprop : public ndpropagator {
 public:
  explicit unipdmndprop(unipdmndtypeinfo& type);
  const char* getNdType() override { return type_.getTypeName(); }
  bool propagate(xobject*, const char*) override { return false; }

 private:
  unipdmndtypeinfo& type_;
};
