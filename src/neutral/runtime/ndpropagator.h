// The two ends between which neutral data is transferred: an instantiator creates objects of one
// type, and a propagator receives them. Each knows the other only by the name of the type.
//
// Both form chains for successive versions of the same data, the oldest first. Only the head of a
// chain is registered (ndregistry.h), and each element owns the next one.
#pragma once

#include <memory>

#include "objects/xobject.h"

// Creates objects of one type. An instantiator is such an object, and may contain others that
// create the objects with certain names.
class ndinstbase {
 public:
  virtual ~ndinstbase() = default;

  virtual bool writeData(void* sink, const char* objname);
  virtual bool writeDataSecondary(void* sink, const char* objname);
  virtual const char* getNdType() = 0;  // "module::Type"
  // Creates an object. Returns null when there is none. The caller gets a reference and gives it
  // back with release.
  virtual xobject* instantiate(const char* name) = 0;
  virtual void release(xobject** object) = 0;
};

// Receives objects of one type. A propagator is such an object, and may contain others that receive
// the objects with certain names.
class ndpropbase {
 public:
  virtual ~ndpropbase() = default;

  // Get an object from the place where this class stores the objects that it receives: by its key
  // there, or from a source such as a stream. Only the derived class knows the types of `key` and
  // `source`. The caller gets a reference and gives it back with release.
  virtual xobject* fetch(void* key);
  virtual xobject* fetchFromSource(void* source);
  virtual void release(xobject** object);
  virtual bool writeData(xobject* object, void* sink);
  virtual bool writeDataSecondary(xobject* object, void* sink);
  virtual const char* getNdType() = 0;
  // Receives an object that was created under the name `name`. The caller may release the object
  // after the call, so attach it (count a reference) to keep it. Returns false to refuse it.
  virtual bool propagate(xobject* object, const char* name) = 0;
};

// An instantiator creates objects, a propagator receives them. Both can form chains, and this is an
// element of such a chain. It may have alternates that do its work for objects with certain names:
// `angleAlt` for names that contain a '<', `plainAlt` for all others. An alternate is only used
// when the instantiator and the propagator that are connected both have one.
template <class Owner, class Part>
class ndregnode {
 public:
  virtual ~ndregnode() = default;
  virtual Owner* owner() = 0;

  Owner* next() const { return next_.get(); }
  Part* plainAlt() const { return plainAlt_.get(); }
  Part* angleAlt() const { return angleAlt_.get(); }

  void append(std::unique_ptr<Owner> last) { tail().next_ = std::move(last); }
  void setPlainAlt(std::unique_ptr<Part> part) { plainAlt_ = std::move(part); }
  void setAngleAlt(std::unique_ptr<Part> part) { angleAlt_ = std::move(part); }
  void setTailPlainAlt(std::unique_ptr<Part> part) { tail().setPlainAlt(std::move(part)); }
  void setTailAngleAlt(std::unique_ptr<Part> part) { tail().setAngleAlt(std::move(part)); }

 private:
  ndregnode& tail() {
    ndregnode* node = this;
    while (node->next_) node = node->next_.get();
    return *node;
  }

  std::unique_ptr<Part> angleAlt_;
  std::unique_ptr<Part> plainAlt_;
  std::unique_ptr<Owner> next_;
};

class ndinstantiator;
class ndpropagator;
using ndinstregnode = ndregnode<ndinstantiator, ndinstbase>;
using ndpropregnode = ndregnode<ndpropagator, ndpropbase>;

class ndinstantiator : public virtual ndinstbase, public virtual ndinstregnode {
 public:
  ndinstantiator* owner() override { return this; }
};

class ndpropagator : public virtual ndpropbase, public virtual ndpropregnode {
 public:
  ndpropagator* owner() override { return this; }
};
