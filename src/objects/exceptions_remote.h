// Exceptions of remote calls. The programs with which this system exchanges calls use the same
// types. This system never throws these exceptions itself.
//
// The exceptions of the transport (xport...) aren't reference-counted: the handler deletes them
// with xrcdestroy.
#pragma once

#include "objects/exceptions.h"

// Something that another program can be asked to execute.
class cipExecutable : public xtyped<cipExecutable, xobject> {
 public:
  static const xrtti& rtti();
};

// The arguments of a function that another program is asked to call.
class cipXArgs : public xtyped<cipXArgs, xobject> {
 public:
  static const xrtti& rtti();
};

// The name and the arguments of a function that another program is asked to call.
class cipXFunc : public xtyped<cipXFunc, xobject> {
 public:
  static const xrtti& rtti();
  // Leaves args_ as an empty handle. Code that reads Args of such an object has to allow for null
  // until setArgs is called.
  cipXFunc() = default;
  // Creates an empty argument object along with the name, so Args isn't null after this
  // constructor.
  explicit cipXFunc(const xstring& name) : name_(name), args_(new cipXArgs) {}
  // X_ATTRIBUTE ends with a private section, so other public members have to be declared before
  // the first use of it. The fields are initialized in the order of these lines.
  X_ATTRIBUTE(xstring, Name, name_)
  X_ATTRIBUTE(xrchandle<cipXArgs>, Args, args_)
};

class cipXInvalidDictKey : public xtyped<cipXInvalidDictKey, cipXException> {
 public:
  static const xrtti& rtti();
  // The defaults make an object without details: a nil object and an empty key. The description is
  // the same in either case, so the key has to be read from the attribute.
  explicit cipXInvalidDictKey(const xany& cipObject = xany::nil(), const xstring& key = {})
      : xtyped("Dictionary key is not found"), cipObject_(cipObject), key_(key) {}
  [[noreturn]] static void Throw(const xany& cipObject, const xstring& key);
  X_ATTRIBUTE(xany, CipObject, cipObject_)
  X_ATTRIBUTE(xstring, Key, key_)
};

class cipXInvalidArrayIndex : public xtyped<cipXInvalidArrayIndex, cipXException> {
 public:
  static const xrtti& rtti();
  // xintNil marks a dimension or an index that wasn't given, which keeps it distinct from the
  // valid value 0.
  explicit cipXInvalidArrayIndex(const xany& cipObject = xany::nil(), xint dimension = xintNil,
                                 xint index = xintNil)
      : xtyped("Array index is out of range"),
        cipObject_(cipObject),
        dimension_(dimension),
        index_(index) {}
  // Dimension comes before index. Both are of type xint, so the compiler won't notice if a caller
  // swaps them.
  [[noreturn]] static void Throw(const xany& cipObject, xint dimension, xint index);
  X_ATTRIBUTE(xany, CipObject, cipObject_)
  X_ATTRIBUTE(xint, Dimension, dimension_)
  X_ATTRIBUTE(xint, Index, index_)
};

class cipXNativeException : public xtyped<cipXNativeException, cipXException> {
 public:
  static const xrtti& rtti();
  // The argument becomes StringRep and not the description. Code that prints the description alone
  // shows "Native exception" and loses the actual text.
  explicit cipXNativeException(const xstring& stringRep = {})
      : xtyped("Native exception"), stringRep_(stringRep) {}
  [[noreturn]] static void Throw(const xstring& stringRep);
  // Creates the exception without throwing it; the handle owns the object.
  static xrchandle<cipXNativeException> MakeHandle(const xstring& stringRep);
  X_ATTRIBUTE(xstring, StringRep, stringRep_)
};

class cipXConnectionClosed : public xtyped<cipXConnectionClosed, cipXException> {
 public:
  static const xrtti& rtti();
  cipXConnectionClosed()
      : xtyped("Attempt to communicate with client/server after connection has been closed") {}
  [[noreturn]] static void Throw();
};

// Carries the failed function call as an object. Unlike its neighbours it has a free description
// and no Throw of its own, so raising one takes cipRaise with a new object.
class cipXExternFunc : public xtyped<cipXExternFunc, cipXException> {
 public:
  static const xrtti& rtti();
  // func may be an empty handle, which is also the default, so readers of Func have to check it.
  explicit cipXExternFunc(const xstring& description = {}, const xrchandle<cipXFunc>& func = {})
      : xtyped(description), func_(func) {}
  X_ATTRIBUTE(xrchandle<cipXFunc>, Func, func_)
};

// A fault is a kind of cipXSerialization and inherits its Source. The constructor passes only the
// description to the base, so Source stays an empty handle unless setSource is called.
class cipXSoapFault : public xtyped<cipXSoapFault, cipXSerialization> {
 public:
  static const xrtti& rtti();
  // Stores the description as given. The choice among detail, string and code is made in Throw, so
  // code that constructs a fault directly has to supply its own description.
  explicit cipXSoapFault(const xstring& description = {}, const xstring& faultCode = {},
                         const xstring& faultString = {}, const xany& faultDetail = xany::nil())
      : xtyped(description),
        faultCode_(faultCode),
        faultString_(faultString),
        faultDetail_(faultDetail) {}
  // Throws this exception. Its description is `faultDetail` if that is a string, else
  // `faultString`, or `faultCode` when `faultString` is empty.
  [[noreturn]] static void Throw(const xstring& faultCode, const xstring& faultString,
                                 const xany& faultDetail);
  X_ATTRIBUTE(xstring, FaultCode, faultCode_)
  X_ATTRIBUTE(xstring, FaultString, faultString_)
  X_ATTRIBUTE(xany, FaultDetail, faultDetail_)
};

// Has the same fields and the same rules for the description as cipXSoapFault, but is a separate
// type. Code that handles both alike can test for their common base cipXSerialization.
class cipXBcpFault : public xtyped<cipXBcpFault, cipXSerialization> {
 public:
  static const xrtti& rtti();
  explicit cipXBcpFault(const xstring& description = {}, const xstring& faultCode = {},
                        const xstring& faultString = {}, const xany& faultDetail = xany::nil())
      : xtyped(description),
        faultCode_(faultCode),
        faultString_(faultString),
        faultDetail_(faultDetail) {}
  // Throws this exception. Its description is `faultDetail` if that is a string, else
  // `faultString`, or `faultCode` when `faultString` is empty.
  [[noreturn]] static void Throw(const xstring& faultCode, const xstring& faultString,
                                 const xany& faultDetail);
  X_ATTRIBUTE(xstring, FaultCode, faultCode_)
  X_ATTRIBUTE(xstring, FaultString, faultString_)
  X_ATTRIBUTE(xany, FaultDetail, faultDetail_)
};

// Base of the transport errors of SOAP. The description is free text, since there are no
// attributes that could tell more.
class cipXSoapTransport : public xtyped<cipXSoapTransport, cipXException> {
 public:
  static const xrtti& rtti();
  explicit cipXSoapTransport(const xstring& description = {}) : xtyped(description) {}
  [[noreturn]] static void Throw(const xstring& description);
};

// Adds the HTTP status and reason to cipXSoapTransport, so a test for the base type covers this
// one too.
class cipXSoapHttpTransport : public xtyped<cipXSoapHttpTransport, cipXSoapTransport> {
 public:
  static const xrtti& rtti();
  explicit cipXSoapHttpTransport(const xstring& description = {}, xint status = xintNil,
                                 const xstring& reason = {})
      : xtyped(description), status_(status), reason_(reason) {}
  // Hides the Throw of cipXSoapTransport, which takes a description only. A call through this
  // class has to pass all three arguments.
  [[noreturn]] static void Throw(const xstring& description, xint status, const xstring& reason);
  X_ATTRIBUTE(xint, Status, status_)
  X_ATTRIBUTE(xstring, Reason, reason_)
};

class xportXCannotConnect : public xtyped<xportXCannotConnect, cipXException> {
 public:
  static const xrtti& rtti();
  // Without arguments the host is empty and the port is xintNil, not 0.
  explicit xportXCannotConnect(const xstring& host = {}, xint port = xintNil)
      : xtyped("Cannot connect"), host_(host), port_(port) {}
  [[noreturn]] static void Throw(const xstring& host, xint port);
  X_ATTRIBUTE(xstring, Host, host_)
  X_ATTRIBUTE(xint, Port, port_)
};

class xportXFlushFailed : public xtyped<xportXFlushFailed, cipXException> {
 public:
  static const xrtti& rtti();
  // The cause of the failure isn't recorded: there is only this fixed description.
  xportXFlushFailed() : xtyped("Flush on socket failed") {}
  [[noreturn]] static void Throw();
};

class xportXMsgStringTooLong : public xtyped<xportXMsgStringTooLong, cipXException> {
 public:
  static const xrtti& rtti();
  // Keeps the message itself in Msg, so the exception holds the long text as well.
  explicit xportXMsgStringTooLong(const xstring& msg = {})
      : xtyped("Message too long"), msg_(msg) {}
  [[noreturn]] static void Throw(const xstring& msg);
  X_ATTRIBUTE(xstring, Msg, msg_)
};

class xportXNullInNonOptArg : public xtyped<xportXNullInNonOptArg, cipXException> {
 public:
  static const xrtti& rtti();
  // paramName tells which parameter was null; the description is the same for all of them.
  explicit xportXNullInNonOptArg(const xstring& paramName = {})
      : xtyped("Null passed to non optional parameter argument"), paramName_(paramName) {}
  [[noreturn]] static void Throw(const xstring& paramName);
  X_ATTRIBUTE(xstring, ParamName, paramName_)
};

class xportXTimeout : public xtyped<xportXTimeout, cipXException> {
 public:
  static const xrtti& rtti();
  // opName names the operation that ran out of time and is empty by default.
  explicit xportXTimeout(const xstring& opName = {})
      : xtyped("communication timeout"), opName_(opName) {}
  [[noreturn]] static void Throw(const xstring& opName);
  X_ATTRIBUTE(xstring, OpName, opName_)
};
