/*
 * Walks a value through the type descriptors and reports each step to a visitor, then uses that
 * walk to compare two values. cipTraverse starts at Walk::value, which reports simple values
 * directly and sends objects through object, kind and contents; these call value again for each
 * part. The visitor's answers pass through check, except that of visitError, so an abort leaves
 * the recursion as an exception. Comparison relies on the order of the calls: an enter function
 * puts the second value's part into current_, and the next visitSimple, visitEnum or enterObject
 * compares it.
 */
#include "objects/traverser.h"

#include <algorithm>

#include "objects/exceptions.h"

namespace {

// Thrown by check and caught in cipTraverse alone. It carries nothing, since the visitor already
// knows why it aborted.
struct Abort {};

// Returns the visitor's answer unchanged. When the answer is XVISIT_ABORT, throws an exception that
// ends the whole walk.
xvisit check(xvisit answer) {
  if (answer == XVISIT_ABORT) throw Abort();
  return answer;
}

// State of a single walk. path_ holds plain pointers; they stay good because the xany passed to
// value at each level holds its object until that call returns.
class Walk {
 public:
  explicit Walk(cipTraverser& visitor) : visitor_(visitor) {}

  void value(const xany& value);

 private:
  // Path: the objects from the outermost one to the one that is being visited. Types: the base
  // types whose contents were already visited for that object, so none is visited twice.
  using Path = std::vector<xobject*>;
  using Types = std::vector<const xrttiobject*>;

  void object(xobject* object);
  // The descriptor class is a template parameter so that the enter and leave functions of one kind
  // must take the same descriptor type.
  template <class Kind>
  void kind(const xrttiobject& type, xobject* object,
            xvisit (cipTraverser::*enter)(const Kind&, xobject*),
            xvisit (cipTraverser::*leave)(const Kind&, xobject*));
  bool contents(const xrttiobject& type, xobject* object, Types& seen);
  bool structure(const xrttistruct& type, xobject* object);
  void sequence(const xrttisequence& type, xobject* object);
  void dictionary(const xrttidictionary& type, xobject* object);
  bool array(const xrttiarray& type, int dimension, std::vector<xint>& indices, xobject* object);
  void unions(const xrttiunion& type, xobject* object);

  // Calls `read` and returns its result. If it throws, reports the exception to the visitor and
  // returns an empty value.
  template <class Read>
  auto guarded(Read read) -> decltype(read()) {
    // Only the read itself may run inside this try. A call to check in here would have its Abort
    // swallowed by the catch-all below, and the walk would go on.
    try {
      return read();
    } catch (xthrowable* thrown) {
      visitor_.visitError("CIP exception", xrchandle<xthrowable>::adopt(thrown));
    } catch (...) { visitor_.visitError("Unknown exception", nullptr); }
    // The empty result makes the callers do nothing more: a length of 0 visits no elements, false
    // passes over a dictionary slot, and an uninit xany makes value return at once.
    return {};
  }

  cipTraverser& visitor_;
  Path path_;
};

void Walk::value(const xany& value) {
  switch (value.getKind()) {
    case XANY_UNINIT:
      return;
    case XANY_ENUM:
      check(visitor_.visitEnum(xrttiAs<xrttienum>(value.getRtti()), static_cast<xint>(value)));
      return;
    case XANY_OBJECT:
      break;
    // Nil arrives here too, also for a null object, because xany stores a null pointer as nil.
    default:
      check(visitor_.visitSimple(value));
      return;
  }
  auto* const object = static_cast<xobject*>(value);
  // Only the objects that are still open are searched, not all that were seen. If A.Next is A, the
  // path is [A] when Next is read, so A is reported as repeated; an object under two keys of a
  // dictionary is off the path again before the second key.
  if (std::find(path_.begin(), path_.end(), object) != path_.end()) {
    check(visitor_.visitRepeated(object));
    return;
  }
  path_.push_back(object);
  // The local variable hides the method of the same name, hence `this->`.
  this->object(object);
  path_.pop_back();
}

void Walk::object(xobject* object) {
  const auto& type = static_cast<const xrttiobject&>(object->getRtti());
  if (check(visitor_.enterObject(type, object)) == XVISIT_SKIP) return;
  switch (type.kind()) {
    case xrttikind::structure:
      return kind(type, object, &cipTraverser::enterStruct, &cipTraverser::leaveStruct);
    case xrttikind::sequence:
      return kind(type, object, &cipTraverser::enterSequence, &cipTraverser::leaveSequence);
    case xrttikind::dictionary:
      return kind(type, object, &cipTraverser::enterDictionary, &cipTraverser::leaveDictionary);
    case xrttikind::array:
      return kind(type, object, &cipTraverser::enterArray, &cipTraverser::leaveArray);
    case xrttikind::unions:
      return kind(type, object, &cipTraverser::enterUnion, &cipTraverser::leaveUnion);
    // Other kinds have no contents to walk, so leaveObject follows enterObject directly.
    default:
      check(visitor_.leaveObject(type, object));
  }
}

template <class Kind>
void Walk::kind(const xrttiobject& type, xobject* object,
                xvisit (cipTraverser::*enter)(const Kind&, xobject*),
                xvisit (cipTraverser::*leave)(const Kind&, xobject*)) {
  const auto& exact = static_cast<const Kind&>(type);
  // A skip at this point leaves out leaveObject as well as the leave function of the kind.
  if (check((visitor_.*enter)(exact, object)) == XVISIT_SKIP) return;
  Types seen;
  // The result is ignored on purpose: a stop ends the contents, but both leave functions are still
  // called.
  contents(type, object, seen);
  check((visitor_.*leave)(exact, object));
  check(visitor_.leaveObject(type, object));
}

// Visits the contents of an object as its type describes them, those of the base types first.
// `seen` lists the types that were already visited. Returns false when the visitor doesn't want to
// see the rest of this object.
bool Walk::contents(const xrttiobject& type, xobject* object, Types& seen) {
  for (int i = 0; i < type.getBaseCount(); i++) {
    const xrttiobject* base = type.getBase(i);
    // With a type derived from Leaf and Side, which both derive from Node, Node is visited below
    // Leaf and passed over below Side.
    if (std::find(seen.begin(), seen.end(), base) != seen.end()) continue;
    seen.push_back(base);
    // Only a structure makes this false. A stop in a base structure thus also drops the attributes
    // of the types derived from it.
    if (!contents(*base, object, seen)) return false;
  }
  switch (type.kind()) {
    case xrttikind::structure:
      return structure(static_cast<const xrttistruct&>(type), object);
    case xrttikind::sequence:
      sequence(static_cast<const xrttisequence&>(type), object);
      break;
    case xrttikind::dictionary:
      dictionary(static_cast<const xrttidictionary&>(type), object);
      break;
    case xrttikind::array: {
      const auto& exact = static_cast<const xrttiarray&>(type);
      std::vector<xint> indices(exact.getDimensionCount());
      // The recursion writes indices[0] first, so an array without dimensions must not get there.
      if (!indices.empty()) array(exact, 0, indices, object);
      break;
    }
    case xrttikind::unions:
      unions(static_cast<const xrttiunion&>(type), object);
      break;
    default:
      break;
  }
  return true;
}

bool Walk::structure(const xrttistruct& type, xobject* object) {
  for (const xrttiattr& attribute : type.attributes()) {
    const xvisit entered = check(visitor_.enterAttribute(type, attribute, object));
    if (entered == XVISIT_SKIP) continue;
    if (entered == XVISIT_STOP) return false;
    // The getter runs only after the visitor has agreed, so a skipped attribute is never read. If
    // the getter throws, visitError is called and leaveAttribute still follows.
    value(guarded([&] { return attribute.getValue(object); }));
    if (check(visitor_.leaveAttribute(type, attribute, object)) == XVISIT_STOP) return false;
  }
  return true;
}

void Walk::sequence(const xrttisequence& type, xobject* object) {
  // The length is read once, before the first element.
  const int length = guarded([&] { return type.getLength(object); });
  for (int i = 0; i < length; i++) {
    const xvisit entered = check(visitor_.enterElement(type, i, object));
    if (entered == XVISIT_SKIP) continue;
    if (entered == XVISIT_STOP) return;
    value(guarded([&] { return type.getElement(object, i); }));
    if (check(visitor_.leaveElement(type, i, object)) == XVISIT_STOP) return;
  }
}

void Walk::dictionary(const xrttidictionary& type, xobject* object) {
  const int capacity = guarded([&] { return type.getCapacity(object); });
  for (int i = 0; i < capacity; i++) {
    xstring key = "";
    // Slots are numbered up to the capacity, not the number of entries. A slot for which no key is
    // returned is passed over without telling the visitor.
    if (!guarded([&] { return type.getKeyAt(object, i, key); })) continue;
    const xvisit entered = check(visitor_.enterEntry(type, key, object));
    if (entered == XVISIT_SKIP) continue;
    if (entered == XVISIT_STOP) return;
    value(guarded([&] {
      // A key without a readable value is shown to the visitor as the text "<uninit>", so it
      // reaches visitSimple, which a real uninit value would not.
      xany value;
      return type.getValueAt(object, i, value) ? value : xany("<uninit>");
    }));
    if (check(visitor_.leaveEntry(type, key, object)) == XVISIT_STOP) return;
  }
}

bool Walk::array(const xrttiarray& type, int dimension, std::vector<xint>& indices,
                 xobject* object) {
  // Each level of recursion runs one index. For 2 x 3 elements, level 0 enters dimension index 0,
  // level 1 visits cells (0,0), (0,1) and (0,2), and then index 1 follows. Entries behind
  // `dimension` are left over from the previous round: the second enterDimension sees (1,2).
  const bool isLast = dimension == type.getDimensionCount() - 1;
  for (int i = 0; i < type.getDimension(dimension); i++) {
    indices[dimension] = i;
    if (isLast) {
      const xvisit entered = check(visitor_.enterCell(type, indices, object));
      if (entered == XVISIT_SKIP) continue;
      // False goes up through all levels, so a stop at cell (0,1) also leaves out row 1.
      if (entered == XVISIT_STOP) return false;
      value(guarded([&] { return type.getElementAt(object, indices.data()); }));
      if (check(visitor_.leaveCell(type, indices, object)) == XVISIT_STOP) return false;
    } else {
      if (check(visitor_.enterDimension(type, dimension, indices, object)) == XVISIT_STOP) {
        return false;
      }
      if (!array(type, dimension + 1, indices, object)) return false;
      if (check(visitor_.leaveDimension(type, dimension, indices, object)) == XVISIT_STOP) {
        return false;
      }
    }
  }
  return true;
}

void Walk::unions(const xrttiunion& type, xobject* object) {
  const xrttiattr& discriminator = *type.getDiscriminator();
  // Read before the visitor is asked, because the label is needed to find the member even when the
  // visitor skips the discriminator.
  const xany label = guarded([&] { return discriminator.getValue(object); });
  const xvisit entered = check(visitor_.enterDiscriminator(type, discriminator, object));
  if (entered == XVISIT_STOP) return;
  if (entered != XVISIT_SKIP) {
    value(label);
    if (check(visitor_.leaveDiscriminator(type, discriminator, object)) == XVISIT_STOP) return;
  }
  const xrttiattr* member = type.findMember(label, true);
  // The visitor is also told when no member fits the label, but then nothing is read and
  // leaveMember isn't called.
  if (check(visitor_.enterMember(type, member, object)) == XVISIT_SKIP || !member) return;
  value(guarded([&] { return member->getValue(object); }));
  check(visitor_.leaveMember(type, member, object));
}

}  // namespace

void cipTraverse(const xany& value, cipTraverser& visitor) {
  // The copy keeps the outermost object alive even if the visitor changes the variable that
  // `value` refers to.
  const xany held = value;
  try {
    // Exceptions other than Abort, such as those a visitor throws, pass on to the caller.
    Walk(visitor).value(held);
  } catch (const Abort&) {}
}

// ---- Comparing

namespace {

// Compares two values by walking through the first one. While a part of it is visited, `current_`
// is the corresponding part of the second value.
class Comparison : public cipTraverser {
 public:
  explicit Comparison(const xany& second) : current_(second) {}
  bool isEqual() const { return equal_; }

  xvisit visitSimple(const xany& value) override { return answer(value == current_); }
  xvisit visitEnum(const xrttienum& type, xint value) override {
    // Building an xany applies the same rules for nil as when the second value was made, and the
    // comparison then covers the type as well as the number.
    return answer(current_ == xany(value, type));
  }

  xvisit enterObject(const xrttiobject& type, xobject*) override {
    // The second object must have the type of the first or one derived from it. The later calls
    // depend on this, as they read it through the descriptors of the first.
    if (current_.getKind() != XANY_OBJECT || !current_.getRtti().isAssignableFrom(type)) {
      return answer(false);
    }
    // The handle is made before current_ is cleared, since current_ may be the last holder of the
    // object.
    open_.emplace_back(static_cast<xobject*>(current_));
    current_ = xany();
    return XVISIT_CONTINUE;
  }
  xvisit leaveObject(const xrttiobject&, xobject*) override {
    open_.pop_back();
    return XVISIT_CONTINUE;
  }

  xvisit enterAttribute(const xrttistruct&, const xrttiattr& attribute, xobject*) override {
    return take(attribute.getValue(other()));
  }
  xvisit enterSequence(const xrttisequence& type, xobject* object) override {
    // Equal lengths are settled first, so each index that enterElement gets exists in the second
    // sequence too.
    return answer(type.getLength(object) == type.getLength(other()));
  }
  xvisit enterElement(const xrttisequence& type, int index, xobject*) override {
    return take(type.getElement(other(), index));
  }
  xvisit enterEntry(const xrttidictionary& type, const xstring& key, xobject*) override {
    // Only keys of the first dictionary are looked up, so further keys in the second go unnoticed.
    // A hit puts the value into current_.
    return answer(type.lookup(other(), key.c_str(), current_));
  }
  xvisit enterCell(const xrttiarray& type, std::span<const xint> indices, xobject*) override {
    return take(type.getElementAt(other(), indices.data()));
  }
  xvisit enterDiscriminator(const xrttiunion&, const xrttiattr& label, xobject*) override {
    return take(label.getValue(other()));
  }
  xvisit enterMember(const xrttiunion&, const xrttiattr* member, xobject*) override {
    // The discriminator was visited before, so labels 1 and 2 have ended the walk by now, and both
    // unions are read through the same member.
    return member ? take(member->getValue(other())) : XVISIT_CONTINUE;
  }

  xvisit visitError(const char*, xthrowable* exception) override {
    if (exception) cipRaise(exception);
    // The walk ignores this answer and goes on, but equal_ stays false, and that decides the
    // result.
    return answer(false);
  }

 private:
  // Needs an open object; enterObject has pushed one before any part is visited.
  xobject* other() const { return open_.back(); }
  xvisit take(xany value) {
    current_ = std::move(value);
    return XVISIT_CONTINUE;
  }
  xvisit answer(bool equal) {
    equal_ &= equal;
    return equal ? XVISIT_CONTINUE : XVISIT_ABORT;
  }

  xany current_;
  std::vector<xrchandle<xobject>> open_;  // held, because a getter may have just made them
  bool equal_ = true;
};

}  // namespace

bool cipCompare(const xany& first, const xany& second) {
  // The walk calls no visitor function for uninit, so without this line an uninit first value
  // would equal everything.
  if (first.isUninit()) return second.isUninit();
  Comparison comparison(second);
  cipTraverse(first, comparison);
  return comparison.isEqual();
}
