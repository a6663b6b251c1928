#include "neutral/model/instantiators.h"

#include <cstring>

namespace {

// Gives the runtime objects of neutral data: the client's `creator` creates them, and `propagator`
// writes them. Without `creator` there are no objects, without `propagator` none is written. `Base`
// is ndinstantiator, or ndinstbase for a part of an instantiator that only handles objects with
// certain names.
template <class Base>
class Instantiator : public Base {
 public:
  Instantiator(unipdmndcreator* creator, ndpropagator* propagator)
      : creator_(creator), propagator_(propagator) {}

  bool writeData(void* sink, const char* name) override {
    return write(&ndpropbase::writeData, sink, name);
  }
  bool writeDataSecondary(void* sink, const char* name) override {
    return write(&ndpropbase::writeDataSecondary, sink, name);
  }
  const char* getNdType() override {
    return creator_ ? creator_->getTypeName() : propagator_ ? propagator_->getNdType() : nullptr;
  }
  xobject* instantiate(const char* name) override {
    return creator_ ? creator_->create(name) : nullptr;
  }
  void release(xobject** object) override {
    if (creator_) creator_->dispose(object);
  }

 private:
  bool write(bool (ndpropbase::*operation)(xobject*, void*), void* sink, const char* name) {
    xobject* object = propagator_ ? instantiate(name) : nullptr;
    if (!object) return false;
    const bool isWritten = (propagator_->*operation)(object, sink);
    release(&object);
    return isWritten;
  }

  unipdmndcreator* creator_;
  ndpropagator* propagator_;
};

// Offers the objects of a client's source to the runtime. The source may have a chain of further
// sources, one for each version of the data. Each of them gets its own SourceInstantiator, in a
// chain of the same order. Each SourceInstantiator also gets a propagator, the object that writes
// data of the same version.
class SourceInstantiator : public Instantiator<ndinstantiator> {
 public:
  SourceInstantiator(unipdmndsource* source, ndpropagator* propagator, bool isOwner)
      : Instantiator(source, propagator), owned_(isOwner ? source : nullptr) {
    if (!source) return;
    if (auto* plain = source->getPlainCreator()) {
      setPlainAlt(std::make_unique<Instantiator<ndinstbase>>(plain, propagator));
    }
    if (auto* angle = source->getTemplateCreator()) {
      setAngleAlt(std::make_unique<Instantiator<ndinstbase>>(angle, propagator));
    }
    if (auto* next = source->getNext()) {
      append(std::make_unique<SourceInstantiator>(next, propagator ? propagator->next() : nullptr,
                                                  false));
    }
  }
  ~SourceInstantiator() override {
    if (owned_) owned_->release();
  }

 private:
  unipdmndsource* owned_;
};

bool isSameType(const char* a, const char* b) { return a && b && !strcmp(a, b); }

}  // namespace

std::unique_ptr<ndinstantiator> makeInstantiator(unipdmndsource* source,
                                                 std::span<ndpropagator* const> propagators) {
  for (ndpropagator* propagator : propagators) {
    if (isSameType(source->getTypeName(), propagator->getNdType())) {
      return std::make_unique<SourceInstantiator>(source, propagator, true);
    }
    ndpropagator* const next = propagator->next();
    if (!next) continue;
    if (auto found = makeInstantiator(source, {&next, 1})) {
      auto head = std::make_unique<SourceInstantiator>(nullptr, propagator, false);
      head->append(std::move(found));
      return head;
    }
  }
  return nullptr;
}

unipdmndprop::unipdmndprop(unipdmndtypeinfo& type) : type_(type) {
  if (auto* next = type.getNext()) append(std::make_unique<unipdmndprop>(*next));
}
