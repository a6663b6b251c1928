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

#include <map>
#include <memory>

#include "neutral/runtime/list_index.h"

// A field of a copy by which lists are searched (`key` in the schema). Assigning to it is reported.
template <class T>
class ndKeyField {
 public:
  explicit ndKeyField(xobject* owner) : owner_(owner) {}
  ndKeyField(const ndKeyField&) = delete;
  ndKeyField& operator=(T value) {
    std::swap(value_, value);
    owner_->reportChange();
    return *this;
  }
  const T& get() const { return value_; }
  operator const T&() const { return value_; }
  const T& operator->() const { return value_; }
  decltype(auto) operator*() const { return *value_; }

 private:
  xobject* const owner_;
  T value_ = xblank<T>();
};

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
    this->reportChange();  // what it shows lies in other objects now
    return modified_;
  }

  bool isModified() const { return !modified_.isNull(); }

  // Number of the first view that hands it out for changes; 0: none.
  uint64_t view = 0;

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

// The overlay itself, whose holder sees later changes; null when it shows nothing.
template <class Part>
xrchandle<typename Part::Interface> ndDirect(const xrchandle<Part>& part) {
  if (!xisobject(ndShown(part).get())) return nullptr;
  return part;
}

// ---- Collections

// The class of the overlays of a collection's elements.
template <class Collection>
using ndElementOverlay = typename Collection::ElemType::element_type::Overlay;

// Which overlays are a view's own. Those of earlier views underneath look the same, but may not change.
template <class Overlay>
class ndOwnOverlays {
 public:
  ndOwnOverlays() : view_(++lastView()) {}

  const xrchandle<Overlay>& add(const xrchandle<Overlay>& overlay) {
    if (!xisobject(overlay.get())) return overlay;
    if (overlay->view == 0) overlay->view = view_;
    if (overlay->view != view_) shared_.emplace(overlay.get(), overlay);
    return overlay;
  }
  // The element, when it is one of them. `keep` gets a new one for any other element.
  template <class Element, class Keep>
  xrchandle<Overlay> of(const xrchandle<Element>& element, Keep keep) const {
    if (!xisobject(element.get())) return nullptr;
    auto* own = dynamic_cast<Overlay*>(element.get());
    if (own && (own->view == view_ || shared_.contains(own))) return own;
    const auto overlay = xnew<Overlay>(element);
    overlay->view = view_;
    keep(overlay);
    return overlay;
  }

 private:
  static std::atomic<uint64_t>& lastView() {
    static std::atomic<uint64_t> last = 0;
    return last;
  }
  const uint64_t view_;
  std::map<const Overlay*, xrchandle<Overlay>> shared_;  // those that another view had first
};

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
    return own_.of(current_->get(index), [&](const Handle& overlay) {
      current_->set(index, overlay);
      if (index_) index_->replaced(index);
    });
  }

  void set(int index, Handle overlay) override {
    const bool isThere = index < getarraysize();
    current_->set(index, own_.add(overlay));
    if (index_ && isThere) index_->replaced(index);
  }
  void insert(int index, Handle overlay) override {
    const bool isLast = index == getarraysize();
    current_->insert(index, own_.add(overlay));
    if (index_ && isLast) index_->appended();
  }
  void insertSequence(int index, const xtbsequence<Handle>& other) override {
    for (const Handle& overlay : other.copyElements()) insert(index++, overlay);
  }
  void removeRange(int a, int b) override {
    current_->removeRange(a, b);
    if (index_) index_->removed(a, b);
  }
  void appendAny(const xany& value) override {
    this->append(xnew<Overlay>(xvalueOf<typename Sequence::ElemType>(value)));
  }

  // Calls `visit` for the place of every element that has one of the names, and perhaps for others, in
  // their order, until it answers true: then so does this function. Until then it may replace elements,
  // but not add or remove any. What counts as a name is marked `key` in the schema; an empty one stands
  // for all elements.
  template <class Visit>
  bool visitNamed(std::span<const xstring> names, Visit visit) {
    const int size = getarraysize();
    const bool isNameless =
        std::any_of(names.begin(), names.end(), [](const xstring& name) { return name.IsEmpty(); });
    if (!isNameless && names.size() < static_cast<size_t>(size) / 8) {
      if (!index_ && ++searches_ > kSearches) index_ = std::make_unique<Index>(*current_);
      if (index_) {
        const std::vector<int> places = index_->find(names);
        return std::any_of(places.begin(), places.end(), visit);
      }
    }
    for (int i = 0; i < size; i++) {
      if (visit(i)) return true;
    }
    return false;
  }
  template <class Visit>
  bool visitNamed(const xstring& name, Visit visit) {
    return visitNamed(std::span(&name, 1), visit);
  }

 private:
  class Index : public ndListIndex {
   public:
    explicit Index(Sequence& list) : ndListIndex(list), list_(list) {}

   private:
    int size() const override { return list_.getarraysize(); }
    void readKeys(int place, ndKeys& keys) const override { keys.add(list_.get(place)); }
    Sequence& list_;
  };
  // Making an index takes as long as so many searches without one.
  static constexpr int kSearches = 8;

  ndOwnOverlays<Overlay> own_;
  xrchandle<Sequence> current_ = xnew<Sequence>();
  int searches_ = 0;
  std::unique_ptr<ndListIndex> index_;  // of `current_`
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
    if (value) {
      *value = own_.of(element, [&](const Handle& overlay) {  // its slot stays the same
        current_->setValueAt(current_->slotOf(key), overlay);
      });
    }
    return true;
  }
  void put(const char* key, Handle value) override { current_->put(key, own_.add(value)); }
  bool keyAt(int slot, xstring* key) const override { return current_->keyAt(slot, key); }
  bool valueAt(int slot, Handle* value) const override {
    typename Dictionary::ElemType element;
    if (!current_->valueAt(slot, &element)) return false;
    if (value) {
      *value =
          own_.of(element, [&](const Handle& overlay) { current_->setValueAt(slot, overlay); });
    }
    return true;
  }
  void setValueAt(int slot, Handle value) override {
    this->checkSlot(slot);
    current_->setValueAt(slot, own_.add(value));
  }
  bool remove(const char* key) override { return current_->remove(key); }
  bool removeAt(int slot) override {
    this->checkSlot(slot);
    return current_->removeAt(slot);
  }
  void removeAll() override { current_->removeAll(); }
  void putAny(const char* key, const xany& value) override {
    put(key, xnew<Overlay>(xvalueOf<typename Dictionary::ElemType>(value)));
  }

 private:
  ndOwnOverlays<Overlay> own_;
  xrchandle<Dictionary> current_ = xnew<Dictionary>();
};
