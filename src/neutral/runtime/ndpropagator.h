// The two ends between which neutral data is transferred: an instantiator creates objects of one
// type, and a propagator receives them. Each knows the other only by the name of the type.
//
// Both form chains for successive versions of the same data, the oldest first. Only the head of a
// chain is registered (ndregistry.h), and each element owns the next one.
#pragma once

#include <memory>

#include "objects/xobject.h"

// The part of an instantiator that handles one type.
class ndinstbase {
 public:
  virtual ~ndinstbase() = default;

  virtual bool writeData(void* sink, const char* objname);
  virtual bool writeDataSecondary(void* sink, const char* objname);
  virtual const char* getNdType() = 0;  // "module::Type"
  // Returns an object with a reference for the caller, who gives it back with release. Null for
  // none.
  virtual xobject* instantiate(const char* name) = 0;
  virtual void release(xobject** object) = 0;
};

// The part of a propagator that handles one type.
class ndpropbase {
 public:
  virtual ~ndpropbase() = default;

  // fetch and fetchFromSource give the caller a reference, which release takes back.
  virtual xobject* fetch(void* key);
  virtual xobject* fetchFromSource(void* source);
  virtual void release(xobject** object);
  virtual bool writeData(xobject* object, void* sink);
  virtual bool writeDataSecondary(xobject* object, void* sink);
  virtual const char* getNdType() = 0;
  // Receives an object, which still belongs to the caller: attach it to keep it.
  virtual bool propagate(xobject* object, const char* name) = 0;
};

// An element of a chain. An alternate replaces its element when both ends have one: `plainAlt` for
// objects whose names have no '<', `angleAlt` for names with it.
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
