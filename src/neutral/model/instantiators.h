// Ends of the neutral data runtime over objects of a client: instantiators that ask a source for their
// objects, and propagators that only name a type (neutral/runtime/ndpropagator.h).
//
// Clients implement the sources. A source chains versions of one kind of data as instantiators do.
#pragma once

#include <span>

#include "neutral/runtime/ndpropagator.h"

class unipdmndcreator {
 public:
  virtual const char* getTypeName() = 0;
  virtual xobject* create(const char* name) = 0;  // with a reference; null when it can't
  virtual void dispose(xobject** object) = 0;     // gives the object back

 protected:
  ~unipdmndcreator() = default;
};

class unipdmndsource : public unipdmndcreator {
 public:
  virtual unipdmndsource* getNext() { return nullptr; }
  virtual void release() {}  // nobody needs it any more
  // What makes objects with plain names, and those with '<' in their names, in its place.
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

// An instantiator for the source, paired with the first of the propagators, or of the versions chained
// to them, that has its type. It releases the source in the end. Null when none fits.
std::unique_ptr<ndinstantiator> makeInstantiator(unipdmndsource* source,
                                                 std::span<ndpropagator* const> propagators);

// Refuses every object.
class unipdmndprop : public ndpropagator {
 public:
  explicit unipdmndprop(unipdmndtypeinfo& type);
  const char* getNdType() override { return type_.getTypeName(); }
  bool propagate(xobject*, const char*) override { return false; }

 private:
  unipdmndtypeinfo& type_;
};
