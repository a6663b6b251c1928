/*
 * Gives the exceptions and helper types of remote calls their runtime descriptors and implements
 * their Throw functions. The descriptors link each exception to its base, either cipXException
 * directly or a more specific type such as cipXSerialization or cipXSoapTransport. The Throw
 * functions create the object with new and pass it to cipRaise, which adds the reference and
 * throws. The two fault types first let describeFault choose a description from the parts of the
 * fault.
 */
#include "objects/exceptions_remote.h"

namespace {

// Picks the most specific text for the description of a fault. With code "Server", text "Out of
// stock" and a detail that isn't a string, the result is "Out of stock"; with an empty text it is
// "Server". A string detail wins even when it is empty, and if both code and text are empty, so is
// the result.
xstring describeFault(const xstring& code, const xstring& text, const xany& detail) {
  // The kind is checked first, so that the cast is applied only to a detail that holds a string.
  if (detail.getKind() == XANY_STRING) return static_cast<xstring>(detail);
  return text.IsEmpty() ? code : text;
}

}  // namespace

const xrtti& cipExecutable::rtti() {
  // Has neither bases nor attributes, so the descriptor carries just the type name.
  static constexpr xrttistruct type("ciplib::Executable", {}, {});
  return type;
}

const xrtti& cipXArgs::rtti() {
  static constexpr xrttistruct type("ciplib::XArgs", {}, {});
  return type;
}

const xrtti& cipXFunc::rtti() {
  // Args is described as an attribute that holds a whole cipXArgs object through its handle, next
  // to the plain string Name.
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXFunc::getName, &cipXFunc::setName>("Name"),
      xrttiRow<&cipXFunc::getArgs, &cipXFunc::setArgs>("Args")};
  static constexpr xrttistruct type("ciplib::XFunc", {}, attributes);
  return type;
}

const xrtti& cipXInvalidDictKey::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  // The order of the rows follows the order of the fields in the class; CipObject and Key together
  // identify the failed lookup.
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXInvalidDictKey::getCipObject, &cipXInvalidDictKey::setCipObject>("CipObject"),
      xrttiRow<&cipXInvalidDictKey::getKey, &cipXInvalidDictKey::setKey>("Key")};
  static constexpr xrttistruct type("ciplib::XInvalidDictKey", bases, attributes);
  return type;
}

const xrtti& cipXInvalidArrayIndex::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  // Dimension and Index are separate attributes, because an index alone doesn't tell which
  // dimension of the array was exceeded.
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXInvalidArrayIndex::getCipObject, &cipXInvalidArrayIndex::setCipObject>(
          "CipObject"),
      xrttiRow<&cipXInvalidArrayIndex::getDimension, &cipXInvalidArrayIndex::setDimension>(
          "Dimension"),
      xrttiRow<&cipXInvalidArrayIndex::getIndex, &cipXInvalidArrayIndex::setIndex>("Index")};
  static constexpr xrttistruct type("ciplib::XInvalidArrayIndex", bases, attributes);
  return type;
}

const xrtti& cipXNativeException::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  // The text of the native exception is kept in StringRep, since the Description of this type is
  // always created as "Native exception".
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXNativeException::getStringRep, &cipXNativeException::setStringRep>(
          "StringRep")};
  static constexpr xrttistruct type("ciplib::XNativeException", bases, attributes);
  return type;
}

const xrtti& cipXConnectionClosed::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttistruct type("ciplib::XConnectionClosed", bases, {});
  return type;
}

const xrtti& cipXExternFunc::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXExternFunc::getFunc, &cipXExternFunc::setFunc>("Func")};
  static constexpr xrttistruct type("ciplib::XExternFunc", bases, attributes);
  return type;
}

const xrtti& cipXSoapFault::rtti() {
  // The base is cipXSerialization, not cipXException. Source is therefore described there and
  // Description one level further up, and neither is repeated in the rows below.
  static constexpr xrttigetter bases[] = {cipXSerialization::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXSoapFault::getFaultCode, &cipXSoapFault::setFaultCode>("FaultCode", true),
      xrttiRow<&cipXSoapFault::getFaultString, &cipXSoapFault::setFaultString>("FaultString", true),
      xrttiRow<&cipXSoapFault::getFaultDetail, &cipXSoapFault::setFaultDetail>("FaultDetail",
                                                                               true)};
  static constexpr xrttistruct type("ciplib::XSoapFault", bases, attributes);
  return type;
}

const xrtti& cipXBcpFault::rtti() {
  // Same base and same three attributes as cipXSoapFault, but the two types are siblings: neither
  // is described as a kind of the other.
  static constexpr xrttigetter bases[] = {cipXSerialization::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXBcpFault::getFaultCode, &cipXBcpFault::setFaultCode>("FaultCode", true),
      xrttiRow<&cipXBcpFault::getFaultString, &cipXBcpFault::setFaultString>("FaultString", true),
      xrttiRow<&cipXBcpFault::getFaultDetail, &cipXBcpFault::setFaultDetail>("FaultDetail", true)};
  static constexpr xrttistruct type("ciplib::XBcpFault", bases, attributes);
  return type;
}

const xrtti& cipXSoapTransport::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttistruct type("ciplib::XSoapTransport", bases, {});
  return type;
}

const xrtti& cipXSoapHttpTransport::rtti() {
  // Names its direct base only. The way to cipXException leads through the descriptor of
  // cipXSoapTransport, so this list must stay in step with the class declaration.
  static constexpr xrttigetter bases[] = {cipXSoapTransport::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&cipXSoapHttpTransport::getStatus, &cipXSoapHttpTransport::setStatus>("Status"),
      xrttiRow<&cipXSoapHttpTransport::getReason, &cipXSoapHttpTransport::setReason>("Reason",
                                                                                     true)};
  static constexpr xrttistruct type("ciplib::XSoapHttpTransport", bases, attributes);
  return type;
}

const xrtti& xportXCannotConnect::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&xportXCannotConnect::getHost, &xportXCannotConnect::setHost>("Host"),
      xrttiRow<&xportXCannotConnect::getPort, &xportXCannotConnect::setPort>("Port")};
  // The name begins with "cipjava", not with the prefix of the C++ class. The final false is
  // passed by the xport types alone, the ones that the header describes as not reference-counted.
  static constexpr xrttistruct type("cipjava::XCannotConnect", bases, attributes, false);
  return type;
}

const xrtti& xportXFlushFailed::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttistruct type("cipjava::XFlushFailed", bases, {}, false);
  return type;
}

const xrtti& xportXMsgStringTooLong::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&xportXMsgStringTooLong::getMsg, &xportXMsgStringTooLong::setMsg>("Msg")};
  // Keep the final false when changing this descriptor: the handlers of xport types delete the
  // object instead of releasing a reference.
  static constexpr xrttistruct type("cipjava::XMsgStringTooLong", bases, attributes, false);
  return type;
}

const xrtti& xportXNullInNonOptArg::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&xportXNullInNonOptArg::getParamName, &xportXNullInNonOptArg::setParamName>(
          "ParamName")};
  static constexpr xrttistruct type("cipjava::XNullInNonOptArg", bases, attributes, false);
  return type;
}

const xrtti& xportXTimeout::rtti() {
  static constexpr xrttigetter bases[] = {cipXException::rtti};
  static constexpr xrttiattr attributes[] = {
      xrttiRow<&xportXTimeout::getOpName, &xportXTimeout::setOpName>("OpName")};
  static constexpr xrttistruct type("cipjava::XTimeout", bases, attributes, false);
  return type;
}

// ---- Raising

void cipXInvalidDictKey::Throw(const xany& cipObject, const xstring& key) {
  cipRaise(new cipXInvalidDictKey(cipObject, key));
}
void cipXInvalidArrayIndex::Throw(const xany& cipObject, xint dimension, xint index) {
  cipRaise(new cipXInvalidArrayIndex(cipObject, dimension, index));
}
void cipXNativeException::Throw(const xstring& stringRep) {
  cipRaise(new cipXNativeException(stringRep));
}
// Returns the exception as a value, for callers that want to store it or pass it on. Throw builds
// the same object but leaves through cipRaise.
xrchandle<cipXNativeException> cipXNativeException::MakeHandle(const xstring& stringRep) {
  return new cipXNativeException(stringRep);
}
void cipXConnectionClosed::Throw() { cipRaise(new cipXConnectionClosed()); }
// The chosen description is stored in addition to the three parts, so a handler can show the
// description and still read code, string and detail unchanged.
void cipXSoapFault::Throw(const xstring& faultCode, const xstring& faultString,
                          const xany& faultDetail) {
  cipRaise(new cipXSoapFault(describeFault(faultCode, faultString, faultDetail), faultCode,
                             faultString, faultDetail));
}
// Follows the same steps as cipXSoapFault::Throw; a change to describeFault affects both fault
// types.
void cipXBcpFault::Throw(const xstring& faultCode, const xstring& faultString,
                         const xany& faultDetail) {
  cipRaise(new cipXBcpFault(describeFault(faultCode, faultString, faultDetail), faultCode,
                            faultString, faultDetail));
}
void cipXSoapTransport::Throw(const xstring& description) {
  cipRaise(new cipXSoapTransport(description));
}
// The description comes from the caller and isn't built from status and reason, which travel as
// attributes of their own.
void cipXSoapHttpTransport::Throw(const xstring& description, xint status, const xstring& reason) {
  cipRaise(new cipXSoapHttpTransport(description, status, reason));
}
// Host and port end up in attributes only; the description stays "Cannot connect" for every
// target.
void xportXCannotConnect::Throw(const xstring& host, xint port) {
  cipRaise(new xportXCannotConnect(host, port));
}
void xportXFlushFailed::Throw() { cipRaise(new xportXFlushFailed()); }
void xportXMsgStringTooLong::Throw(const xstring& msg) {
  cipRaise(new xportXMsgStringTooLong(msg));
}
void xportXNullInNonOptArg::Throw(const xstring& paramName) {
  cipRaise(new xportXNullInNonOptArg(paramName));
}
void xportXTimeout::Throw(const xstring& opName) { cipRaise(new xportXTimeout(opName)); }
