// The file is "xo" and the version 1, then one value. Numbers are little-endian.
//
//   value    kind of xany (u8), then nothing for uninit and nil, the number, a text, the type's name
//            and a number for an enumeration, an object
//   text     size in bytes (u32), UTF-8; the size 0xFFFFFFFF is a string without text
//   object   its number (u32), from 0 in the order in which they are met. What follows stands after
//            the first mention only: type, contents
//   type     its number (u32), likewise. After the first mention: name (text), number of stored
//            attributes (u32)
//   contents structure: its stored attributes, those of the bases first
//            sequence: size (u32), elements; dictionary: size (u32), keys (text) with their values
//            union: label (i32), value of the variant when the label selects one that is stored
#include "objects/serializer.h"

#include <cstring>
#include <map>
#include <memory>
#include <vector>

#include "objects/xcontainers.h"

namespace {

constexpr char kMagic[] = {'x', 'o', 1};
constexpr uint32_t kNoText = ~0u;
constexpr int kDeepest = 1000;  // objects in objects: both sides recurse

// An attribute without a setter could not be restored, so it is left out. Writer and Reader both
// use this list, and its order is the order of the values in the file.
std::vector<const xrttiattr*> storedAttributes(const xrttistruct& type) {
  auto attributes = type.getAllAttrs(true);
  std::erase_if(attributes, [](const xrttiattr* attribute) { return !attribute->setter; });
  return attributes;
}

// Written with each type at its first mention and compared by the reader. Types that aren't
// structures have 0.
uint32_t storedCount(const xrtti& type) {
  return type.kind() == xrttikind::structure
             ? static_cast<uint32_t>(storedAttributes(xrttiAs<xrttistruct>(type)).size())
             : 0;
}

// Since it never returns, callers need no return after it, as at the end of Reader::value.
[[noreturn]] void fail(const xstring& description) {
  cipXSerialization::Throw(description, nullptr);
}

// ---- Writing

class Writer {
 public:
  std::string bytes{kMagic, sizeof kMagic};

  // Writes the kind as one byte, then what belongs to it. Reader::value must read the same widths
  // in the same order.
  void value(const xany& value) {
    number(static_cast<uint8_t>(value.getKind()));
    switch (value.getKind()) {
      case XANY_UNINIT:
      case XANY_NIL:
        return;
      case XANY_INT:
        return number(static_cast<xint>(value));
      case XANY_LONG:
        return number(static_cast<xlong>(value));
      case XANY_BYTE:
        return number(static_cast<xbyte>(value));
      case XANY_SHORT:
        return number(static_cast<xshort>(value));
      case XANY_BOOL:
        return number(static_cast<xbool>(value));
      case XANY_REAL:
        return number(static_cast<xreal>(value));
      case XANY_STRING:
        return text(static_cast<xstring>(value));
      case XANY_ENUM:
        // An enumeration's name is written in full each time; only the types of objects get
        // numbers.
        text(value.getTypeName());
        return number(static_cast<xint>(value));
      case XANY_OBJECT:
        return object(static_cast<xobject*>(value));
    }
  }

 private:
  // The type of the argument decides how many bytes are written, which is why the callers cast.
  // The bytes are copied in the order in which the host holds them.
  template <class T>
  void number(T value) {
    char raw[sizeof value];
    memcpy(raw, &value, sizeof value);
    bytes.append(raw, sizeof raw);
  }

  void text(const xstring& text) {
    if (text.IsNull()) return number(kNoText);
    const std::string_view narrow = text.c_str();
    number(static_cast<uint32_t>(narrow.size()));
    bytes += narrow;
  }

  // The number is the count of objects met before. When a sequence holds the same object twice,
  // the sequence is 0, the element is 1 with its contents, and the second mention is just the
  // number 1.
  void object(xobject* object) {
    const auto [known, isNew] = objects_.try_emplace(object, Known{objects_.size(), true});
    number(static_cast<uint32_t>(known->second.number));
    // An object is open until its contents are written, so meeting an open one again means a
    // cycle. A closed one is merely shared, which is allowed.
    if (!isNew && known->second.isOpen) fail("An object lies inside itself");
    if (!isNew) return;
    held_.emplace_back(object);
    if (++depth_ > kDeepest) fail("Objects are nested too deeply");
    const xrtti& type = object->getRtti();
    this->type(type);
    contents(type, object);
    depth_--;
    // The contents may have added objects to the map, but insertion into a std::map leaves its
    // iterators valid.
    known->second.isOpen = false;
  }

  void type(const xrtti& type) {
    const auto [known, isNew] = types_.try_emplace(type.name(), types_.size());
    number(static_cast<uint32_t>(known->second));
    if (!isNew) return;
    // Creates an object on trial and destroys it at once, because the reader can only create
    // objects by the name of their type. It also refuses types that aren't counted, so such a type
    // already fails while writing.
    if (!type.isRefCounted() || !std::unique_ptr<xobject>(xrtti::create(type.name()))) {
      fail(xstring::Printf("Type %s can't be read again", type.name()));
    }
    text(type.name());
    number(storedCount(type));
  }

  void contents(const xrtti& type, xobject* object) {
    switch (type.kind()) {
      case xrttikind::structure:
        for (const xrttiattr* attribute : storedAttributes(xrttiAs<xrttistruct>(type))) {
          value(attribute->getValue(object));
        }
        return;
      case xrttikind::sequence: {
        const auto& sequence = xrttiAs<xrttisequence>(type);
        const int length = sequence.getLength(object);
        number(static_cast<uint32_t>(length));
        for (int i = 0; i < length; i++) value(sequence.getElement(object, i));
        return;
      }
      case xrttikind::dictionary:
        return entries(xrttiAs<xrttidictionary>(type), object);
      case xrttikind::unions: {
        const auto& choice = xrttiAs<xrttiunion>(type);
        const auto label = static_cast<xint>(choice.getDiscriminator()->getValue(object));
        number(label);
        const xrttiattr* member = choice.findMember(label, true);
        // The reader decides with the same two tests whether a value follows the label, so they
        // must change together.
        if (member && member->setter) value(member->getValue(object));
        return;
      }
      case xrttikind::array:
        fail(xstring::Printf("Type %s can't be read again", type.name()));
      // Objects of the remaining kinds have no contents; their number and type are all that is
      // written.
      default:
        return;
    }
  }

  // The number of entries is known only after all slots were tried, so a 0 is written first and
  // replaced at the end. With 3 of 8 slots in use, those four bytes finally hold 3.
  void entries(const xrttidictionary& type, xobject* object) {
    // An offset and not a pointer, since appending may move the buffer.
    const size_t place = bytes.size();
    uint32_t count = 0;
    number(count);
    const int capacity = type.getCapacity(object);
    for (int i = 0; i < capacity; i++) {
      xstring key;
      xany entry;
      if (!type.getKeyAt(object, i, key) || !type.getValueAt(object, i, entry)) continue;
      text(key);
      value(entry);
      count++;
    }
    memcpy(bytes.data() + place, &count, sizeof count);
  }

  struct Known {
    size_t number;
    bool isOpen;
  };
  std::map<xobject*, Known> objects_;
  // The keys are views of the names that the types return, not copies.
  std::map<std::string_view, size_t> types_;
  std::vector<xrchandle<xobject>> held_;  // a getter may make them, and an address must stay taken
  int depth_ = 0;
};

// ---- Reading

class Reader {
 public:
  // Keeps only a view, so the bytes must outlive the reader.
  explicit Reader(std::string_view bytes) : rest_(bytes) {}

  xany all() {
    if (take(sizeof kMagic) != std::string_view(kMagic, sizeof kMagic)) fail("Not a written value");
    xany result = value();
    // The value must use up the input exactly.
    if (!rest_.empty()) fail("Bytes are left after the value");
    return result;
  }

 private:
  xany value() {
    switch (number<uint8_t>()) {
      case XANY_UNINIT:
        return {};
      case XANY_NIL:
        return xany::nil();
      case XANY_INT:
        return number<xint>();
      case XANY_LONG:
        return number<xlong>();
      case XANY_BYTE:
        return number<xbyte>();
      case XANY_SHORT:
        return number<xshort>();
      case XANY_BOOL:
        return number<xbool>();
      case XANY_REAL:
        return number<xreal>();
      case XANY_STRING: {
        const xstring text = this->text();
        return text.IsNull() ? xany(static_cast<const char*>(nullptr)) : xany(text);
      }
      case XANY_ENUM: {
        const xrtti* type = xrtti::Find(text().c_str());
        if (!type) fail("Unknown enumeration");
        return {number<xint>(), xrttiAs<xrttienum>(*type)};
      }
      case XANY_OBJECT:
        return object();
      default:
        fail("Unknown kind of value");
    }
  }

  // All reading goes through here, so this is the one check against the end of the input. It comes
  // before anything is consumed.
  std::string_view take(size_t size) {
    if (size > rest_.size()) fail("The value is cut off");
    const std::string_view taken = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return taken;
  }

  template <class T>
  T number() {
    T value;
    // Copied because a number can start at any offset, while a direct read would need proper
    // alignment.
    memcpy(&value, take(sizeof value).data(), sizeof value);
    return value;
  }

  xstring text() {
    const auto size = number<uint32_t>();
    if (size == kNoText) return {};
    const std::string text(take(size));
    // The xstring is made from a zero-terminated text, so a zero inside would silently cut off the
    // rest.
    if (text.find('\0') != text.npos) fail("A text holds a zero");
    return text.c_str();
  }

  // Everything that is counted takes a byte at least.
  uint32_t size() {
    const auto size = number<uint32_t>();
    // Stops a count that can't be right before the loop starts: 1000000 elements with 10 bytes
    // left fail here.
    if (size > rest_.size()) fail("The value is cut off");
    return size;
  }

  // Numbers appear without gaps. When objects 0 and 1 are known, 0 or 1 refers back, 2 introduces
  // a new object, and 3 is an error.
  xrchandle<xobject> object() {
    const auto index = number<uint32_t>();
    if (index < objects_.size()) {
      // Such a ring of objects would never be released.
      if (objects_[index].isNull()) fail("An object lies inside itself");
      return objects_[index];
    }
    if (index > objects_.size()) fail("Unknown object");
    if (++depth_ > kDeepest) fail("Objects are nested too deeply");
    const xrtti& type = this->type();
    const xrchandle<xobject> object = xrtti::create(type.name());
    if (object.isNull()) fail("Unknown type");
    // The place must be taken before the contents are read, because objects inside get the numbers
    // that follow.
    objects_.emplace_back();  // stays null while the object is open
    contents(type, object);
    // Found again by index, since objects read in between may have moved the vector's elements.
    objects_[index] = object;
    depth_--;
    return object;
  }

  const xrtti& type() {
    const auto index = number<uint32_t>();
    if (index < types_.size()) return *types_[index];
    if (index > types_.size()) fail("Unknown type");
    const xstring name = text();
    const xrtti* type = xrtti::Find(name.c_str());
    if (!type) fail(xstring::Printf("Unknown type %s", name.c_str()));
    if (!type->isRefCounted()) {  // nobody would own the object
      fail(xstring::Printf("Type %s can't be read", name.c_str()));
    }
    // With another number of attributes, the reader would take the following bytes for the wrong
    // values, so it stops before the contents.
    if (number<uint32_t>() != storedCount(*type)) {
      fail(xstring::Printf("Type %s has changed", name.c_str()));
    }
    types_.push_back(type);
    return *type;
  }

  // Must consume just what Writer::contents has written for the same kind, or all that follows is
  // misread.
  void contents(const xrtti& type, xobject* object) {
    switch (type.kind()) {
      case xrttikind::structure:
        for (const xrttiattr* attribute : storedAttributes(xrttiAs<xrttistruct>(type))) {
          attribute->setter(object, value());
        }
        return;
      case xrttikind::sequence: {
        auto& sequence = dynamic_cast<xbasesequence&>(*object);
        for (uint32_t left = size(); left > 0; left--) sequence.appendAny(value());
        return;
      }
      case xrttikind::dictionary: {
        auto& dictionary = dynamic_cast<xbasedictionary&>(*object);
        for (uint32_t left = size(); left > 0; left--) {
          // Read in a statement of its own: C++ doesn't fix the order in which arguments are
          // evaluated, and the key stands before the value.
          const xstring key = text();
          dictionary.putAny(key.IsNull() ? nullptr : key.c_str(), value());
        }
        return;
      }
      case xrttikind::unions: {
        const auto& choice = xrttiAs<xrttiunion>(type);
        // The label is read even when the discriminator has no setter, because it also decides
        // whether a value follows.
        const auto label = number<xint>();
        const xrttiattr* discriminator = choice.getDiscriminator();
        if (discriminator->setter) discriminator->setter(object, label);  // it may select nothing
        const xrttiattr* member = choice.findMember(label, true);
        if (member && member->setter) member->setter(object, value());
        return;
      }
      default:
        return;
    }
  }

  std::string_view rest_;
  std::vector<xrchandle<xobject>> objects_;  // by number
  std::vector<const xrtti*> types_;
  int depth_ = 0;
};

}  // namespace

std::string cipWriteValue(const xany& value) {
  Writer writer;
  writer.value(value);
  // A member isn't moved automatically on return, so without std::move the whole text would be
  // copied.
  return std::move(writer.bytes);
}

// What the setters refuse becomes the source of the reader's own exception.
xany cipReadValue(std::string_view bytes) {
  try {
    return Reader(bytes).all();
  } catch (xthrowable* thrown) {
    const auto held = xrchandle<xthrowable>::adopt(thrown);
    // The reader's own errors already have the right type and are passed on as they are; only
    // others get wrapped.
    if (xtryNarrow<cipXSerialization>(held)) cipRaise(held);
    cipXSerialization::Throw("A value doesn't fit", xnarrow<cipXException>(held));
  }
}
