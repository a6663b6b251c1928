// Editing objects that belong to others: overlays, the copies that they make, and views of collections.
//
// An overlay answers what the object underneath answers, until getModified makes a copy of that one
// object; from then on it answers from the copy. Changes go into the copy only. Its parts are overlays
// again, and its collections views that hand out overlays, so that a change deep inside a model copies
// the objects on the way to it and nothing else:
//
//   const auto model = xnew<ND_Model_L05_m>(host);
//   model->getModified()->Descriptor->getModified()->setName("BOLT");
//
// The classes are made from the schema: neutral/schema/overlays.h. One thread at a time.
#pragma once

#include "objects/xcontainers.h"

// `startsEmpty`: without anything underneath there is still a copy, an empty one.
template <class Interface, class Copy, bool startsEmpty = false>
class ndOverlay : public virtual Interface {
 public:
  explicit ndOverlay(xrchandle<Interface> underlying) : underlying_(std::move(underlying)) {}

  // What the overlay shows: the copy, else the object underneath.
  xrchandle<Interface> getCurrent() const {
    return modified_.isNull() ? underlying_ : xrchandle<Interface>(modified_);
  }
  // The same copy each time; null when there is nothing underneath.
  xrchandle<Copy> getModified() {
    if (!modified_.isNull()) return modified_;
    if (xisobject(underlying_.get())) {
      modified_ = makeCopy(*underlying_);
    } else if constexpr (startsEmpty) {
      modified_ = makeCopy(*xnew<typename Interface::Data>());
    }
    return modified_;
  }

 protected:
  // An unset value when there is nothing to ask.
  template <class Owner, class Value>
  Value read(Value (Owner::*getter)()) const {
    // Without a handle: lists are searched through this.
    Interface* current = underlying_.get();
    if (!modified_.isNull()) current = modified_.get();
    return xisobject(current) ? (current->*getter)() : xblank<Value>();
  }

 private:
  virtual xrchandle<Copy> makeCopy(Interface& from) const = 0;

  xrchandle<Interface> underlying_;
  xrchandle<Copy> modified_;
};

// What an overlay or a view in a copy shows; null without one.
template <class Part>
auto ndShown(const xrchandle<Part>& part) {
  return part.isNull() ? decltype(part->getCurrent())() : part->getCurrent();
}

// ---- Collections

// The class of the overlays of a collection's elements.
template <class Collection>
using ndElementOverlay = typename Collection::ElemType::element_type::Overlay;

// A sequence whose elements can be edited. An element is wrapped when it is first asked for.
template <class Sequence>
class xtcseq_m : public xtbsequence<xrchandle<ndElementOverlay<Sequence>>> {
 public:
  using Overlay = ndElementOverlay<Sequence>;
  using Handle = xrchandle<Overlay>;

  explicit xtcseq_m(const xrchandle<Sequence>& underlying) {
    if (xisobject(underlying.get())) current_->insertSequence(0, *underlying);
  }

  xrchandle<Sequence> getCurrent() const { return current_; }  // for readers

  int getarraysize() const override { return current_->getarraysize(); }

  Handle get(int index) const override {
    const auto element = current_->get(index);
    if (!xisobject(element.get())) return nullptr;
    if (index < overlays_->getarraysize()) {
      if (Handle overlay = overlays_->get(index); !overlay.isNull()) return overlay;
    }
    const auto overlay = xnew<Overlay>(element);
    overlays_->set(index, overlay);
    current_->set(index, overlay);
    return overlay;
  }

  void set(int index, Handle overlay) override {
    current_->set(index, overlay);
    overlays_->set(index, overlay);
  }
  void insert(int index, Handle overlay) override {
    current_->insert(index, overlay);
    overlays_->insert(index, overlay);
  }
  void insertSequence(int index, const xtbsequence<Handle>& other) override {
    for (const Handle& overlay : other.copyElements()) insert(index++, overlay);
  }
  void removeRange(int a, int b) override {
    current_->removeRange(a, b);
    overlays_->removeRange(a, b);
  }
  void appendAny(const xany& value) override {
    this->append(xnew<Overlay>(xvalueOf<typename Sequence::ElemType>(value)));
  }

 private:
  xrchandle<Sequence> current_ = xnew<Sequence>();
  // Those made so far, at the places of their elements; shorter than `current_` or as long.
  xrchandle<xtcsequence<Handle>> overlays_ = xnew<xtcsequence<Handle>>();
};

// A dictionary whose values can be edited. Slots are those of the dictionary that readers see.
template <class Dictionary>
class xtcdict_m : public xtbdictionary<xrchandle<ndElementOverlay<Dictionary>>> {
 public:
  using Overlay = ndElementOverlay<Dictionary>;
  using Handle = xrchandle<Overlay>;
  using Base = xtbdictionary<Handle>;
  using Base::get;
  using Base::put;
  using Base::remove;

  // Entries without a name are left out.
  explicit xtcdict_m(const xrchandle<Dictionary>& underlying) {
    if (!xisobject(underlying.get())) return;
    for (int slot = 0; slot < underlying->capacity(); slot++) {
      xstring key;
      typename Dictionary::ElemType value;
      if (underlying->keyAt(slot, &key) && !key.IsEmpty() && underlying->valueAt(slot, &value)) {
        current_->put(key, value);
      }
    }
  }

  xrchandle<Dictionary> getCurrent() const { return current_; }  // for readers

  int capacity() const override { return current_->capacity(); }
  int count() const override { return current_->count(); }

  bool get(const char* key, Handle* value) const override {
    typename Dictionary::ElemType element;
    if (!current_->get(key, &element)) return false;
    if (!value || overlays_->get(key, value)) return true;
    *value = xisobject(element.get()) ? xnew<Overlay>(element) : Handle();
    if (!value->isNull()) const_cast<xtcdict_m*>(this)->put(key, *value);
    return true;
  }
  void put(const char* key, Handle value) override {
    current_->put(key, value);
    overlays_->put(key, value);
  }
  bool keyAt(int slot, xstring* key) const override { return current_->keyAt(slot, key); }
  bool valueAt(int slot, Handle* value) const override {
    xstring key;
    return keyAt(slot, &key) && get(key, value);
  }
  void setValueAt(int slot, Handle value) override {
    this->checkSlot(slot);
    xstring key;
    if (keyAt(slot, &key)) put(key, value);
  }
  bool remove(const char* key) override {
    overlays_->remove(key);
    return current_->remove(key);
  }
  bool removeAt(int slot) override {
    this->checkSlot(slot);
    xstring key;
    return keyAt(slot, &key) && remove(key);
  }
  void removeAll() override {
    overlays_->removeAll();
    current_->removeAll();
  }
  void putAny(const char* key, const xany& value) override {
    put(key, xnew<Overlay>(xvalueOf<typename Dictionary::ElemType>(value)));
  }

 private:
  xrchandle<Dictionary> current_ = xnew<Dictionary>();
  xrchandle<xtcdictionary<Handle>> overlays_ = xnew<xtcdictionary<Handle>>();  // those made so far
};
