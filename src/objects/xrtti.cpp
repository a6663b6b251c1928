/*
 * Answers questions about types at run time and keeps the process-wide registry of them.
 * Descriptors are constant static objects, and the registry maps their names to them and to
 * functions that create objects. A type is identified by its name, so two descriptors with the
 * same name share their identity, properties and attribute words. One lock guards all tables of
 * the registry, and it isn't recursive, so no function may call another locking one while it holds
 * the lock. Queries about bases and attributes read the constant descriptors and need no lock.
 */
#include "objects/xrtti.h"

#include <cstring>
#include <map>
#include <mutex>
#include <set>
#include <string>
#include <string_view>
#include <tuple>

#include "objects/exceptions_remote.h"
#include "objects/xcontainers.h"
#include "platform/plat/lasting.h"

namespace {

// The framework's own types. They can be found by name, but objects of them can't be created by
// name.
constexpr xrttigetter kTypes[] = {
    xrttiOf<xbool>,    xrttiOf<xint>,     xrttiOf<xlong>,        xrttiOf<xbyte>,
    xrttiOf<xshort>,   xrttiOf<xreal>,    xstring::rtti,         xany::rtti,
    xobject::rtti,     xthrowable::rtti,  xrtti::rtti,           xrttibasic::rtti,
    xrttienum::rtti,   xrttiobject::rtti, xrttiattrobject::rtti, xrttiattrseq::rtti,
    xrttistruct::rtti, xrttiarray::rtti,  xrttisequence::rtti,   xrttidictionary::rtti,
    xrttiunion::rtti,
};

struct Registry {
  Registry() {
    // Without a maker, create returns null for these names.
    for (const xrttigetter type : kTypes) add(type(), nullptr);
    addClasses<cipExecutable, cipXException, cipXNegativeIndex, cipXTypeMismatch, cipXNull,
               cipXNotInitialized, cipXInvalidSeqIndex, cipXInvalidDictIndex, cipXRefCountable,
               cipXSerialization, cipXArgs, cipXFunc, cipXExternFunc, cipXInvalidArrayIndex,
               cipXInvalidDictKey, cipXNativeException, cipXConnectionClosed, cipXSoapFault,
               cipXSoapTransport, cipXSoapHttpTransport, cipXBcpFault, xportXCannotConnect,
               xportXMsgStringTooLong, xportXFlushFailed, xportXNullInNonOptArg, xportXTimeout>();
    addCollections<xbool, xint, xlong, xbyte, xshort, xreal, xstring, xany>();
  }

  template <class... Classes>
  void addClasses() {
    (add(Classes::rtti(), xmake<Classes>), ...);
  }
  // Registers a sequence and a dictionary for each element type, both with a maker.
  template <class... Elements>
  void addCollections() {
    (add(xbasicsequence<Elements>::rtti(), xmake<xbasicsequence<Elements>>), ...);
    (add(xbasicdictionary<Elements>::rtti(), xmake<xbasicdictionary<Elements>>), ...);
  }
  void add(const xrtti& type, xmaker maker) {
    // First remove an earlier type of this name. Replacing only its value would keep the old key,
    // which points to the name of the earlier type.
    types.erase(type.name());
    types.emplace(type.name(), Entry{&type, maker});
  }

  std::mutex lock;
  // The maker is null for a type that can be found but not created.
  struct Entry {
    const xrtti* type;
    xmaker maker;
  };
  // The keys are views of the names inside the descriptors, so a registered descriptor must live
  // as long as its entry.
  std::map<std::string_view, Entry> types;
  // Type names and property names are copied here, so callers may pass temporary text. The values
  // are plain pointers that the registry doesn't own or delete.
  std::map<std::pair<std::string, std::string>, void*> properties;    // by type and name
  std::set<std::tuple<std::string, std::string, std::string>> words;  // type, attribute, word
};

// All types. They register while the library is still being loaded.
plat::Lasting<Registry> registry;

// Returns a pointer into the list, or null for an index outside it. The sign is tested first,
// since -1 as a size_t would be a huge number. The getters below turn the null into nil or null
// for their callers.
template <class T>
const T* at(std::span<T> list, int index) {
  return index >= 0 && size_t(index) < list.size() ? &list[index] : nullptr;
}

// Relies on the order of xrttikind: object and all kinds after it must belong to classes derived
// from xrttiobject, or the cast would be wrong. Basic types and enumerations give null.
const xrttiobject* asObject(const xrtti& type) {
  return type.kind() >= xrttikind::object ? static_cast<const xrttiobject*>(&type) : nullptr;
}

}  // namespace

xstring xrtti::getName() const { return name_; }

bool xrtti::isSame(const xrtti& other) const {
  // The same address is a shortcut. Different addresses still mean the same type when the names
  // agree.
  return this == &other || !strcmp(name_, other.name_);
}

// Tells whether a value of this type can be used where `expected` is asked for. For Leaf and Node,
// the names differ and Leaf is an object type, so its bases are tried, and Node matches itself.
// The recursion covers bases of bases.
bool xrtti::isAssignableFrom(const xrtti& expected) const {
  if (expected.isSame(xany::rtti()) || isSame(expected)) return true;
  const xrttiobject* object = asObject(*this);
  if (!object) return false;
  // Every object type fits "object", even when its descriptor doesn't list it as a base.
  if (expected.isSame(xobject::rtti())) return true;
  for (int i = 0; i < object->getBaseCount(); i++) {
    if (object->getBase(i)->isAssignableFrom(expected)) return true;
  }
  return false;
}

bool xrtti::isRefCounted() const {
  const xrttiobject* object = asObject(*this);
  return object && object->isRefCounted();
}

// ---- Registry

void xrtti::Register(const xrtti& type, xmaker maker) {
  Registry& all = *registry;
  const std::lock_guard guard(all.lock);
  all.add(type, maker);
}

const xrtti* xrtti::Find(const char* name) {
  Registry& all = *registry;
  const std::lock_guard guard(all.lock);
  const auto found = all.types.find(name);
  // The pointer leads to the descriptor, not into the map, so it stays usable when a later
  // Register replaces the entry.
  return found == all.types.end() ? nullptr : found->second.type;
}

xobject* xrtti::create(const char* name) {
  xmaker maker = nullptr;
  {
    Registry& all = *registry;
    const std::lock_guard guard(all.lock);
    const auto found = all.types.find(name);
    if (found != all.types.end()) maker = found->second.maker;
  }
  // The maker runs after the lock is released. A constructor that looks up or registers a type
  // would otherwise block on the lock its own thread holds.
  return maker ? maker() : nullptr;
}

void xrtti::setProperty(const char* name, void* value) const {
  Registry& all = *registry;
  const std::lock_guard guard(all.lock);
  // A second call with the same name replaces the value.
  all.properties[{name_, name}] = value;
}

void* xrtti::getProperty(const char* name) const { return xrttiFindTypeProperty(name_, name); }

// Needs just the name of the type, so it also works for a type that was never registered.
void* xrttiFindTypeProperty(const char* typeName, const char* name) {
  Registry& all = *registry;
  const std::lock_guard guard(all.lock);
  const auto found = all.properties.find({typeName, name});
  return found == all.properties.end() ? nullptr : found->second;
}

void xrttiAddMetaAttr(const xrtti& type, const char* attribute, const char* word) {
  Registry& all = *registry;
  const std::lock_guard guard(all.lock);
  // The words form a set, so adding the same one again has no effect.
  all.words.emplace(type.name(), attribute, word);
}

bool xrttiHasMetaAttr(const xrtti& type, const char* attribute, const char* word) {
  Registry& all = *registry;
  const std::lock_guard guard(all.lock);
  // The test for an empty set comes first because the lookup has to build three strings, which is
  // wasted work as long as no words exist.
  return !all.words.empty() && all.words.contains({type.name(), attribute, word});
}

void xrttiThrowKind(const char* expected) { cipXTypeMismatch::Throw(expected, xany::nil()); }

// ---- Enumerations, structures, unions

xstring xrttienum::getValueName(int value) const {
  const char* const* name = at(valueNames_, value);
  return name ? *name : nullptr;
}

int xrttienum::getValueIndex(const char* name) const {
  // A null name skips the loop and gives xintNil, like an unknown one. With the names "red" and
  // "green", "green" gives 1.
  for (int i = 0; name && i < getValueCount(); i++) {
    if (!strcmp(valueNames_[i], name)) return i;
  }
  return xintNil;
}

// Bases are stored as functions that return the descriptor, so the base is looked up at the time
// of the call. An index out of range gives null.
const xrttiobject* xrttiobject::getBase(int index) const {
  const xrttigetter* base = at(bases_, index);
  return base ? asObject((*base)()) : nullptr;
}

xstring xrttiattr::getName() const { return name; }

xany xrttiattr::getValue(xobject* holder) const { return accessor(holder); }

const xrttiattr* xrttistruct::getAttr(int index) const { return at(attributes_, index); }

// The attributes of the class itself come first, so they hide inherited ones of the same name.
// Then the bases are searched in their order, each one completely before the next. Bases that
// aren't structures are passed over, because xrttiAs throws for another kind.
const xrttiattr* xrttistruct::findAttr(const char* name, bool searchBases) const {
  for (const xrttiattr& attribute : attributes_) {
    if (!strcmp(attribute.name, name)) return &attribute;
  }
  for (int i = 0; searchBases && i < getBaseCount(); i++) {
    if (getBase(i)->kind() != kindOf) continue;  // the base is "object"
    if (const auto* found = xrttiAs<xrttistruct>(*getBase(i)).findAttr(name, true)) return found;
  }
  return nullptr;
}

// Lists the attributes of the bases before those of the class, at each level. A class without
// bases gives just its own rows, in the order of its descriptor.
std::vector<const xrttiattr*> xrttistruct::attributesWithBases() const {
  std::vector<const xrttiattr*> all;
  for (int i = 0; i < getBaseCount(); i++) {
    if (getBase(i)->kind() != kindOf) continue;  // the base is "object"
    const auto inherited = xrttiAs<xrttistruct>(*getBase(i)).attributesWithBases();
    all.insert(all.end(), inherited.begin(), inherited.end());
  }
  for (const xrttiattr& attribute : attributes_) all.push_back(&attribute);
  return all;
}

// Returns a new sequence that the caller must delete with xdestroy, as its type isn't counted. Its
// elements are the shared objects from xrttiattrobject::of.
xrttiattrseq* xrttistruct::getAllAttrs(bool withBases) const {
  xrttiattrseq* all = xrttiattrseq::create();
  const auto add = [&](const xrttiattr& row) { all->append(xrttiattrobject::of(row)); };
  if (withBases) {
    for (const xrttiattr* attribute : attributesWithBases()) add(*attribute);
  } else {
    for (const xrttiattr& attribute : attributes_) add(attribute);
  }
  return all;
}

int xrttiunion::getMemberDiscriminator(int index) const {
  const xrttimember* member = at(members_, index);
  return member ? member->label : xintNil;
}

const xrttiattr* xrttiunion::getMember(int index) const {
  const xrttimember* member = at(members_, index);
  return member ? &member->attribute : nullptr;
}

const xrttiattr* xrttiunion::findMember(int label, bool searchBases) const {
  for (const xrttimember& member : members_) {
    if (member.label == label) return &member.attribute;
  }
  // The default member takes every label that has no member of its own, so the bases are searched
  // only when this union has no default.
  if (defaultMember_) return defaultMember_;
  for (int i = 0; searchBases && i < getBaseCount(); i++) {
    if (const auto* found = xrttiAs<xrttiunion>(*getBase(i)).findMember(label, true)) return found;
  }
  return nullptr;
}

const xrttiattr* xrttiunion::findMember(const xany& label, bool searchBases) const {
  // Other kinds are sorted out before the conversion, since converting a string, for example, to
  // xint would report an abort.
  return label.isInt() || label.isEnum() ? findMember(static_cast<xint>(label), searchBases)
                                         : nullptr;
}

// ---- Collections

int xrttiarray::getDimension(int index) const {
  const xint* dimension = at(dimensions_, index);
  return dimension ? *dimension : xintNil;
}

xany xrttiarray::getElement(xobject* holder, const xrchandle<xintsequence>& indices) const {
  // Null, the uninit marker and a sequence with too few indices all give nil. The values of the
  // indices aren't compared with the dimensions, so the accessor receives them as they are.
  if (!xisobject(indices.get()) || indices->getarraysize() < getDimensionCount()) {
    return xany::nil();
  }
  // The copy is a temporary that lives until the end of this statement, so the pointer to its
  // elements is valid during the call of the accessor.
  return getElementAt(holder, indices->copyElements().data());
}

xany xrttiarray::getElementAt(xobject* holder, const xint* indices) const {
  return accessor_(holder, indices);
}

xany xrttisequence::getElement(xobject* holder, int index) const {
  return accessor_(holder, index);
}

// ---- Basic types

namespace xrttiDetail {
// As constexpr the descriptor needs no code to initialize it, so other code can use it while the
// library is still being loaded.
#define X_BASIC(type, name)                  \
  const xrtti& Getter<type>::get() {         \
    static constexpr xrttibasic basic(name); \
    return basic;                            \
  }
X_BASIC(xint, "int")
X_BASIC(xlong, "long")
X_BASIC(xbyte, "byte")
X_BASIC(xshort, "short")
X_BASIC(xbool, "bool")
X_BASIC(xreal, "real")
#undef X_BASIC
}  // namespace xrttiDetail

// ---- The types of descriptors

const xrtti& xrtti::rtti() {
  // The false makes the type uncounted. A handle to a descriptor then stores -1 and won't try to
  // delete a static object.
  static constexpr xrttistruct type("xrtti", {}, {}, false);
  return type;
}

const xrtti& xrttiattrobject::rtti() {
  static constexpr xrttistruct type("xrttiattr", {}, {}, false);
  return type;
}

// Returns the one object that stands for a row, and creates it at the first request. Rows are told
// apart by their address, so a row has to stay where it is for good. The map is allocated and
// never freed, which keeps it usable while static objects are being destroyed.
xrttiattrobject* xrttiattrobject::of(const xrttiattr& row) {
  static std::mutex lock;
  static auto& objects = *new std::map<const xrttiattr*, xrttiattrobject*>;
  const std::lock_guard guard(lock);
  // A new row gets a null entry here, and the reference lets the next line fill it in without a
  // second lookup.
  xrttiattrobject*& object = objects[&row];
  if (!object) object = new xrttiattrobject(row);
  return object;
}

// Defines rtti() for a descriptor class, with the name of the class as the name of its type. The
// base is given as a function and isn't called here, so the order of the definitions doesn't
// matter, and xrttistruct can be described by an xrttistruct.
#define X_DESCRIPTOR(name, base)                                \
  const xrtti& name::rtti() {                                   \
    static constexpr xrttigetter bases[] = {base::rtti};        \
    static constexpr xrttistruct type(#name, bases, {}, false); \
    return type;                                                \
  }
X_DESCRIPTOR(xrttibasic, xrtti)
X_DESCRIPTOR(xrttienum, xrtti)
X_DESCRIPTOR(xrttiobject, xrtti)
X_DESCRIPTOR(xrttistruct, xrttiobject)
X_DESCRIPTOR(xrttiarray, xrttiobject)
X_DESCRIPTOR(xrttisequence, xrttiobject)
X_DESCRIPTOR(xrttidictionary, xrttiobject)
X_DESCRIPTOR(xrttiunion, xrttiobject)
#undef X_DESCRIPTOR

const xrtti& xrttiattrseq::rtti() {
  // The element type is passed as a function too, and the two templates give access to the length
  // and the elements without knowledge of the class.
  static constexpr xrttisequence type("xrttiattrseq", xrttiOf<xrttiattrobject>, false,
                                      xseqLength<xrttiattrseq>, xseqElement<xrttiattrseq>, false);
  return type;
}
