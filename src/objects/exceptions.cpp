/*
 * Describes the framework's own exceptions to the runtime type system and raises them. Each rtti
 * function returns one constant static descriptor, and the types below cipXException name their
 * base through its rtti function, so the descriptors form a chain that can be followed upwards.
 * The static Throw functions create an exception with new and hand it to cipRaise, which holds the
 * single throw statement here. MakeHandle creates an exception without throwing it, for example to
 * pass it on as the source of another one.
 */
#include "objects/exceptions.h"

// A new object has no reference yet, so the attach supplies the one that travels with the thrown
// pointer. Without it, the release in the handler would have no matching count. The pointer is
// dereferenced first and must not be null.
void cipRaise(xthrowable* exception) {
  exception->xattach();
  throw exception;
}

// Raises a cipXTypeMismatch whose TypeName is the fixed text "data object" and whose CipObject
// wraps the given pointer.
void cipThrowNotWritable(xobject* object) { cipXTypeMismatch::Throw("data object", xany(object)); }

// ---- Types

const xrtti& xthrowable::rtti() {
  static constexpr xrttiobject type("throwable");
  return type;
}

const xrtti& cipXException::rtti() {
  // A row ties a getter and a setter to the attribute's name. The name is separate text, so
  // renaming the methods doesn't rename the attribute, and a new X_ATTRIBUTE is described only
  // once it gets a row here.
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXException::getDescription, &cipXException::setDescription>("Description",
                                                                               true)};
  // The list of bases is empty although the class derives from xthrowable, so the chain of
  // descriptors ends at this type.
  static constexpr xrttistruct type("ciplib::XException", {}, attributes);
  return type;
}

const xrtti& cipXNegativeIndex::rtti() {
  // Stores the address of the function, not its result. That address is a constant expression,
  // which lets the array be constexpr.
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXNegativeIndex::getIndex, &cipXNegativeIndex::setIndex>("Index")};
  static constexpr xrttistruct type("ciplib::XNegativeIndex", bases, attributes);
  return type;
}

const xrtti& cipXTypeMismatch::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXTypeMismatch::getTypeName, &cipXTypeMismatch::setTypeName>("TypeName"),
      xrttiRow<&cipXTypeMismatch::getCipObject, &cipXTypeMismatch::setCipObject>("CipObject")};
  static constexpr xrttistruct type("ciplib::XTypeMismatch", bases, attributes);
  return type;
}

const xrtti& cipXNull::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  // Has no attributes of its own; what it says is in the inherited Description.
  static constexpr xrttistruct type("ciplib::XNull", bases, {});
  return type;
}

const xrtti& cipXNotInitialized::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttistruct type("ciplib::XNotInitialized", bases, {});
  return type;
}

const xrtti& cipXInvalidSeqIndex::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXInvalidSeqIndex::getCipObject, &cipXInvalidSeqIndex::setCipObject>("CipObject"),
      xrttiRow<&cipXInvalidSeqIndex::getIndex, &cipXInvalidSeqIndex::setIndex>("Index")};
  static constexpr xrttistruct type("ciplib::XInvalidSeqIndex", bases, attributes);
  return type;
}

const xrtti& cipXInvalidDictIndex::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXInvalidDictIndex::getCipObject, &cipXInvalidDictIndex::setCipObject>(
          "CipObject"),
      xrttiRow<&cipXInvalidDictIndex::getIndex, &cipXInvalidDictIndex::setIndex>("Index")};
  static constexpr xrttistruct type("ciplib::XInvalidDictIndex", bases, attributes);
  return type;
}

const xrtti& cipXRefCountable::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXRefCountable::getCipObject, &cipXRefCountable::setCipObject>("CipObject")};
  static constexpr xrttistruct type("ciplib::XRefCountable", bases, attributes);
  return type;
}

const xrtti& cipXSerialization::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXSerialization::getSource, &cipXSerialization::setSource>("Source", true)};
  static constexpr xrttistruct type("ciplib::XSerialization", bases, attributes);
  return type;
}

// ---- Raising

void cipXNegativeIndex::Throw(xint index) { cipRaise(new cipXNegativeIndex(index)); }
void cipXTypeMismatch::Throw(const xstring& typeName, const xany& cipObject) {
  cipRaise(new cipXTypeMismatch(typeName, cipObject));
}
void cipXNull::Throw() { cipRaise(new cipXNull()); }
void cipXNotInitialized::Throw() { cipRaise(new cipXNotInitialized()); }
void cipXInvalidSeqIndex::Throw(const xany& cipObject, xint index) {
  cipRaise(new cipXInvalidSeqIndex(cipObject, index));
}
void cipXInvalidDictIndex::Throw(const xany& cipObject, xint index) {
  cipRaise(new cipXInvalidDictIndex(cipObject, index));
}
void cipXRefCountable::Throw(const xany& cipObject) { cipRaise(new cipXRefCountable(cipObject)); }
void cipXSerialization::Throw(const xstring& description, const xrchandle<cipXException>& source) {
  cipRaise(new cipXSerialization(description, source));
}

// The returned handle owns the new object, so unlike after Throw there is no reference to release
// by hand.
xrchandle<cipXSerialization> cipXSerialization::MakeHandle(const xstring& description,
                                                           const xrchandle<cipXException>& source) {
  return new cipXSerialization(description, source);
}
