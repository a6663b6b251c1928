// Edits objects that belong to others: overlays, the copies that they make, and views of
// collections. Only programs outside the repository use this header.
//
// An overlay returns the data of the object underneath, until getModified makes a copy of that one
// object; from then on it returns the data of the copy. Changes only go into the copy. The parts of
// a copy are overlays again, and its collections are views that contain overlays. So a change deep
// inside a model copies only the objects on the way to it:
//
//   const auto model = xnew<ND_Model_L05_m>(host);
//   model->getModified()->Descriptor->getModified()->setName("BOLT");
//
// The classes are generated from the schema: neutral/schema/overlays.h. Use an overlay in one
// thread at a time.
#pragma once

#include <map>
#include <memory>

#include "neutral/runtime/list_index.h"

// Returns the value that a field of an editable copy gets when it is set to `value`. A part that is
// set to null becomes an empty one, which later edits pass over or fill.
template <class T>
T ndPresent(T value) {
  if constexpr (requires { value->getCurrent(); }) {
    if (value.isNull()) return xnew<typename T::element_type>(nullptr);
  }
  return value;
}

// A field of an editable copy that holds an overlay or an editable collection.
template <class Part>
class ndPart : public xrchandle<Part> {
 public:
  ndPart() = default;
  ndPart& operator=(xrchandle<Part> part) {
    ndPresent(std::move(part)).swap(*this);
    return *this;
  }
};

// A field of an editable copy by which lists are searched (marked `key` in the schema). It reports
// every assignment, so that the indexes of these lists are updated.
template <class T>
class ndKeyField {
 public:
  explicit ndKeyField(xobject* owner) : owner_(owner) {}
  ndKeyField(const ndKeyField&) = delete;
  ndKeyField& operator=(T value) {
    value = ndPresent(std::move(value));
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

// The base of all overlays. An overlay shows another object, and makes a copy of it when it is
// changed. With `startsEmpty`, getModified makes an empty copy when there is no object to show.
template <class Interface, class Copy, bool startsEmpty = false>
class ndOverlay : public virtual Interface {
 public:
  explicit ndOverlay(xrchandle<Interface> underlying) : underlying_(std::move(underlying)) {}

  // Returns the object from which the overlay takes its data: the original or, after a change, the
  // overlay's own copy.
  xrchandle<Interface> getCurrent() const {
    return modified_.isNull() ? underlying_ : xrchandle<Interface>(modified_);
  }
  // Returns the overlay's own copy of the object that it shows. The copy is made at the first call
  // and may be changed. When there is no object to copy, returns null or, with `startsEmpty`, makes
  // an empty copy.
  xrchandle<Copy> getModified() {
    if (!modified_.isNull()) return modified_;
    if (xisobject(underlying_.get())) {
      modified_ = makeCopy(*underlying_);
    } else if constexpr (startsEmpty) {
      modified_ = makeCopy(*xnew<typename Interface::Data>());
    }
    this->reportChange();  // its content is in other objects now
    return modified_;
  }

  bool isModified() const { return !modified_.isNull(); }

  // The number of the editable collection that contained this overlay first, or 0 if none has. By
  // this number, a collection recognises the overlays that may be changed through it.
  uint64_t view = 0;

 protected:
  // Calls a getter of the object that the overlay shows now: the original or, after a change, the
  // changed copy. Returns an unset value when there is no object.
  template <class Owner, class Value>
  Value read(Value (Owner::*getter)()) const {
    // Use a plain pointer instead of a handle: searches of lists call this function often, and
    // counting references would slow them down.
    Interface* current = underlying_.get();
    if (!modified_.isNull()) current = modified_.get();
    return xisobject(current) ? (current->*getter)() : xblank<Value>();
  }

 private:
  virtual xrchandle<Copy> makeCopy(Interface& from) const = 0;

  xrchandle<Interface> underlying_;
  xrchandle<Copy> modified_;
};

// An overlay shows the data of an original object until the object is edited, and then those of an
// edited copy. Returns the object whose data it shows now. For an editable collection, returns the
// collection that holds its elements. Returns null when `part` is null.
template <class Part>
auto ndShown(const xrchandle<Part>& part) {
  return part.isNull() ? decltype(part->getCurrent())() : part->getCurrent();
}

// Returns `part` itself: an overlay, which shows an original object or, once that was edited, a
// changed copy. So the caller sees later changes, too. In contrast, ndShown returns the object that
// is shown now. Returns null when the overlay shows no object.
template <class Part>
xrchandle<typename Part::Interface> ndDirect(const xrchandle<Part>& part) {
  if (!xisobject(ndShown(part).get())) return nullptr;
  return part;
}

// ---- Collections

// In an editable collection, each element is shown through an overlay, an object that copies the
// element when it is changed. This is the class of these overlays.
template <class Collection>
using ndElementOverlay = typename Collection::ElemType::element_type::Overlay;

// Knows which overlays belong to an editable collection, so that changes may go into them. If the
// collection was made from another editable one, its elements are overlays already. But those
// belong to the other collection and must not be changed, so they get overlays of their own here.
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
  // Returns the overlay through which an element can be edited. If the element already is an
  // overlay of this collection, that is the element itself. Otherwise creates a new overlay, which
  // shows the element, and passes it to `keep`, which stores it in the collection.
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
  // Elements that were added to this collection after another one had contained them. They may be
  // changed through both.
  std::map<const Overlay*, xrchandle<Overlay>> shared_;
};

// An editable copy of a sequence. Each element gets an overlay when it is first read: an object
// that shows the element and copies it when it is changed. So changes don't reach the original
// elements.
template <class Sequence>
class xtcseq_m : public xtbsequence<xrchandle<ndElementOverlay<Sequence>>> {
 public:
  using Overlay = ndElementOverlay<Sequence>;
  using Handle = xrchandle<Overlay>;

  explicit xtcseq_m(const xrchandle<Sequence>& underlying) {
    if (xisobject(underlying.get())) current_->insertSequence(0, *underlying);
  }

  xrchandle<Sequence> getCurrent() const { return current_; }  // for reading only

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

  // Calls `visit` with the index of every element that has one of the names, in ascending order,
  // until a call returns true. Returns true when one did. `visit` may also be called for other
  // elements, so it must compare the names itself. As long as it returns false, it may replace
  // elements, but not add or remove any. The schema marks the attributes that count as names with
  // `key`. If one of the names is empty, all elements are visited.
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
  // An index for finding elements by their names is only made after this many searches, since
  // making it takes as long as they do.
  static constexpr int kSearches = 8;

  ndOwnOverlays<Overlay> own_;
  xrchandle<Sequence> current_ = xnew<Sequence>();
  int searches_ = 0;
  std::unique_ptr<ndListIndex> index_;  // of `current_`
};

// An editable copy of a dictionary. Each value is wrapped in an overlay, an object that shows the
// value and copies it only when it is changed. So changes don't reach the original values. Keys and
// values have the same positions as in the dictionary that getCurrent returns.
template <class Dictionary>
class xtcdict_m : public xtbdictionary<xrchandle<ndElementOverlay<Dictionary>>> {
 public:
  using Overlay = ndElementOverlay<Dictionary>;
  using Handle = xrchandle<Overlay>;
  using Base = xtbdictionary<Handle>;
  using Base::get;
  using Base::put;
  using Base::remove;

  // Copies the entries of `underlying`, except those with an empty key.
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

  xrchandle<Dictionary> getCurrent() const { return current_; }  // for reading only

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
