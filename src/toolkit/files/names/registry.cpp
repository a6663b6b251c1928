/*
 * Keeps a table with one row of functions per location type and finds the function to call for a
 * record. Registering opens a row with pfa_loc_register_setup or pfa_loc_register_append, fills or
 * inherits its entries and closes it with pfa_loc_register_setup(0); the lock is held all that
 * time. Calls go through pfaloc_get_func, which follows substitute records and then reads the
 * table without that lock. The toolkit's own types are registered on demand, before another type
 * is set up or when a lookup finds nothing.
 */
#include <atomic>

#include "platform/plat/lasting.h"
#include "toolkit/core/once.h"
#include "toolkit/files/location_call.h"
#include "toolkit/files/stream.h"
#include "toolkit/report/errors.h"
#include "toolkit/report/run_mode.h"
#include "toolkit/threads/mutex.h"

constinit pfaFunctionRow pfaRows[PFA_LOCATION_TYPES] = {};  // the first one stays empty

namespace {

constexpr const char* kTypeNames[PFA_LOCATION_TYPES] = {
    "NoLocation",     "PfaStdFilesystem", "UniFilesystem",
    "PfaWorkspace",   "PfaUNC",           "PfaInSession",
    "PfaVaultline",   "PfaList",          "PfaStdio",
    "PfaCommonspace", "PfaFavorites",     "PfaZip",
    "PfaConcepts",    "PfaSearch",        "PfaTryOut",
    "PfaBufferSet",   "PfaSandbox",       "a type without a name"};

// Stays true once it is set, even after pfa_location_unregister has cleared the row.
constinit std::atomic<bool> areRegistered[PFA_LOCATION_TYPES] = {};
// The type whose row is open, or PFA_NO_LOCATION. It is set and reset while registryLock is held,
// but the checks read it without taking the lock, which is why it is atomic.
constinit std::atomic<int32_t> opened = PFA_NO_LOCATION;
constinit btkOnce ownTypes;

plat::Lasting<thrMutex> registryLock;

bool isType(int32_t type) { return type >= 0 && type < PFA_LOCATION_TYPES; }
bool isMethod(int32_t method) { return method >= 0 && method < PFA_METHODS; }
const char* nameOf(int32_t method) { return kPfaMethods[method].name.data(); }

int32_t noAccess(pfa*, int32_t, int32_t) { return 0; }

// A location type is a kind of place for files, such as the local disk. Begins to register
// functions for the type `type`. Locks the table of all types, which stays locked until
// pfa_loc_register_setup(0) is called, and returns 1. If there is no such type, or isAllowed()
// returns false, locks nothing and returns 0.
template <class Check>
int32_t openRow(const char* routine, int32_t type, Check isAllowed) {
  if (!isType(type) || type == PFA_NO_LOCATION) {
    dbg_err_crash(routine, "invalid type index %d", type);
    return 0;
  }
  registryLock->Lock();
  // Asked under the lock, so the state it looks at can't change before the row is open. After a
  // refusal the caller has nothing to close.
  if (!isAllowed()) {
    registryLock->Unlock();
    return 0;
  }
  opened = type;
  return 1;
}

bool isOpened(const char* routine, int32_t type, int32_t method) {
  if (!isType(type) || !isMethod(method)) {
    dbg_err_crash(routine, "invalid input");
    return false;
  }
  if (type == opened) return true;
  dbg_err_crash(routine, "registry open for type %s, not type %s", kTypeNames[opened],
                kTypeNames[type]);
  return false;
}

bool canInherit(const char* routine, int32_t type, int32_t from) {
  if (!isType(type) || !isType(from)) {
    dbg_err_crash(routine, "args out of range");
  } else if (type != opened) {
    dbg_err_crash(routine, "not currently registering %s", kTypeNames[type]);
  } else if (!areRegistered[from]) {
    dbg_err_crash(routine, "can't inherit methods from as-yet-unregistered %s", kTypeNames[from]);
  } else {
    return true;
  }
  return false;
}

// Registers the kinds of places for files that the toolkit itself supports, such as the local disk.
// This has to happen before the table is used for the first time, since other kinds can take over
// functions from them.
void registerOwnTypes() {
  btkCallOnce(
      &ownTypes, nullptr,
      [](void*) {
        pfafs_register();
        pfafs_register_unc();
      },
      nullptr);
}

bool hasMethod(int32_t type, int32_t method) {
  return pfaloc_get_func_low(type, method, kPfaMethods[method].call, nullptr) == 1;
}

}  // namespace

// ---- Registering

int32_t pfa_loc_register_setup(int32_t type) {
  if (type == PFA_NO_LOCATION) {
    if (opened == PFA_NO_LOCATION) {
      dbg_err_crash(__func__, "closing unopened registry");
      return 0;
    }
    // Has to come before Unlock(): otherwise it could wipe out the type that the next thread has
    // just opened.
    opened = PFA_NO_LOCATION;
    registryLock->Unlock();
    return 1;
  }
  // If the functions in registerOwnTypes set up one of these types, calling it here would enter
  // the same btkOnce from within.
  const bool isOwn = type == PFA_STD_FILESYSTEM || type == PFA_STDIO || type == PFA_UNC;
  if (!isOwn) registerOwnTypes();
  return openRow("pfa_loc_register_setup", type, [type] {
    areRegistered[PFA_NO_LOCATION] = true;
    // exchange() tests and sets in one step. A type can be set up once in the life of the process;
    // later changes go through pfa_loc_register_append.
    if (!areRegistered[type].exchange(true)) return true;
    dbg_err_crash("pfa_loc_register_setup", "type %s (%d) already registered", kTypeNames[type],
                  type);
    return false;
  });
}

int32_t pfa_loc_register_append(int32_t type) {
  registerOwnTypes();
  return openRow("pfa_loc_register_append", type, [type] {
    if (areRegistered[type]) return true;
    dbg_err_crash("pfa_loc_register_append", "type index %d not registered", type);
    return false;
  });
}

void pfa_loc_method_register(int32_t type, int32_t method, int32_t call, pfaFunction function) {
  if (!isOpened(__func__, type, method)) return;
  const int32_t declared = kPfaMethods[method].call;
  if (call < 0 || call >= static_cast<int32_t>(std::size(kPfaCalls))) {
    dbg_err_crash(__func__, "unknown calling sequence code %d", call);
  } else if (call != declared) {
    // Callers cast the stored pointer to the signature of the declared sequence, so a function
    // registered for another one is turned away before it gets into the table.
    dbg_err_crash(__func__, "%s should be PLM_CALL_%s, not PLM_CALL_%s", nameOf(method),
                  kPfaCalls[declared].data(), kPfaCalls[call].data());
    return;
  }
  pfaRows[type][method] = function;
}

void pfa_loc_method_unregister(int32_t type, int32_t method) {
  if (isOpened(__func__, type, method)) pfaRows[type][method] = nullptr;
}

int32_t pfa_loc_type_inherit_methods(int32_t type, int32_t from) {
  if (!canInherit(__func__, type, from)) return 0;
  // Takes over empty entries too, and thus replaces whatever was registered in this row before. A
  // type's own functions have to be registered afterwards.
  for (int32_t i = 0; i < PFA_METHODS; i++) pfaRows[type][i] = pfaRows[from][i].load();
  return 1;
}

int32_t pfa_loc_type_inherit_method(int32_t type, int32_t from, int32_t method) {
  if (!canInherit(__func__, type, from) || !isOpened(__func__, type, method)) return 0;
  const pfaFunction function = pfaRows[from][method];
  pfaRows[type][method] = function;
  // 0 also means that the source had no such function; the entry is then empty.
  return function ? 1 : 0;
}

int32_t pfa_location_unregister(int32_t type) {
  if (!isType(type) || type == PFA_NO_LOCATION) {
    dbg_err_crash(__func__, "invalid type index %d", type);
    return 0;
  }
  const thrLocker locker(&*registryLock);
  if (!areRegistered[type]) return 0;
  for (int32_t i = 0; i < PFA_METHODS; i++) {
    // The access entry isn't emptied but replaced below, so a lookup at the same time finds either
    // the old function or noAccess. PfaClaimLocation stays as it is.
    if (i != PfaClaimLocation && i != PfaAccess) pfaRows[type][i] = nullptr;
  }
  pfaRows[type][PfaAccess] = pfaFunctionOf<PfaAccess, noAccess>();
  return 1;
}

// ---- Finding functions

int32_t pfaloc_get_func_low(int32_t type, int32_t method, int32_t call, pfaFunction* function) {
  if (!isMethod(method)) {
    dbg_err_crash(__func__, "no such method %d", method);
    return 0;
  }
  if (call != kPfaMethods[method].call) {
    dbg_err_crash(__func__, "tried to call %s with attrs %d", nameOf(method), call);
    return 0;
  }
  if (!isType(type)) {
    dbg_err_crash(__func__, "unknown location type %d (out of range)", type);
    return 0;
  }
  const auto lookUp = [=] { return pfaRows[type][method].load(std::memory_order_acquire); };
  pfaFunction found = lookUp();
  // An empty entry may just mean that the toolkit's own types aren't registered yet, so this is
  // done and the entry read again. A filled one costs no more than the first load.
  if (!found) {
    registerOwnTypes();
    found = lookUp();
  }
  if (!found) {
    // A missing function is an ordinary answer. It is reported only while tracing, and not for
    // files without a location.
    if (type != PFA_NO_LOCATION && pfaIsTraced()) {
      dbg_err_order_debug(__func__, "calling undefined %s method for %s", nameOf(method),
                          kTypeNames[type]);
    }
    return 0;
  }
  if (function) *function = found;
  return 1;
}

int32_t pfaloc_get_func(pfa** file, int32_t method, int32_t call, pfaFunction* function) {
  // A substitute hands the methods marked isStream to the record in its stream's handle, possibly
  // over several steps. `*file` then points to that record, and the caller has to pass this one to
  // the function. Other methods stay with the record itself.
  while (pfa_has_flag(*file, PFA_SUBSTITUTE) && isMethod(method) && kPfaMethods[method].isStream) {
    const pfa_stream* const stream = pfaStreamOf(*file);
    if (!stream) return PFA_NO_STREAM;
    *file = static_cast<pfa*>(stream->handle);
  }
  return pfa_is_valid(*file) ? pfaloc_get_func_low((*file)->location, method, call, function) : 0;
}

pfa_stream* pfaStreamOf(pfa* file) {
  if (!file->stream) dbg_err_crash(__func__, "pfa_stream missing");
  return file->stream;
}

bool pfaIsTraced() { return run_mode_active(9998); }

// ---- Calls with the streams of two files

int32_t pfaloc_call_FLFLPP(pfa* file, pfaMethod method, pfa* other, const void* a, void* b) {
  pfaFunction function = nullptr;
  const int32_t found = pfaloc_get_func(&file, method, pfaCallNumber("FLFLPP"), &function);
  if (found != 1) return found == PFA_NO_STREAM ? PFA_NO_STREAM : PFA_NO_METHOD;
  if (!pfa_is_valid(other)) return PFA_NO_METHOD;
  pfa_stream* const stream = pfaStreamOf(file);
  pfa_stream* const otherStream = pfaStreamOf(other);
  if (!stream || !otherStream) return PFA_NO_STREAM;
  using Function = int32_t (*)(void*, void*, void*, void*, void*, void*);
  return reinterpret_cast<Function>(function)(file, stream, other, otherStream,
                                              const_cast<void*>(a), b);
}

int32_t pfaloc_call_FLFIIIPPP(pfa* file, pfaMethod method, pfa* other, int32_t a, int32_t b,
                              int32_t c, void* d, void* e, void* f) {
  pfaFunction function = nullptr;
  const int32_t found = pfaloc_get_func(&file, method, pfaCallNumber("FLFIIIPPP"), &function);
  if (found != 1) return found == PFA_NO_STREAM ? PFA_NO_STREAM : PFA_NO_METHOD;
  // Unlike in the function above, the file may come without a stream. The called function then
  // gets this empty one, which is gone afterwards, so a handle stored in it would be lost and is
  // reported.
  pfa_stream none;
  using Function = int32_t (*)(void*, void*, void*, int64_t, int64_t, int64_t, void*, void*, void*);
  const int32_t status = reinterpret_cast<Function>(function)(
      file, file->stream ? file->stream : &none, other, a, b, c, d, e, f);
  if (none.handle) {
    dbg_err_crash(__func__, "stream not provided by caller but modified by function");
  }
  return status;
}

// ---- Queries

int32_t pfaloc_type_registered(int32_t type) {
  registerOwnTypes();
  return isType(type) && areRegistered[type] ? 1 : 0;
}

int32_t pfaloc_set_type(pfa* file, int32_t type) {
  if (!pfa_is_valid(file)) return PFA_E_NOT_VALID;
  if (!pfaloc_type_registered(type)) return PFA_E_INVALID_INPUT;
  file->location = type;
  return PFA_E_NO_ERROR;
}

int32_t pfaloc_supports_method(pfa* file, int32_t method) {
  // An entry in the table isn't enough: the type is then asked through PfaLocSupportsMethod and
  // can still say no.
  if (!pfa_is_valid(file) || !isMethod(method) || !hasMethod(file->location, method)) return 0;
  return pfaloc_call_FI(file, PfaLocSupportsMethod, method);
}

void pfaloc_get_part_indices(pfa* file, int32_t* host, int32_t* device, int32_t* path) {
  const auto ask = [file](pfaMethod method, int32_t* part) {
    if (!part) return;
    *part = pfaloc_call_F(file, method);
    // Whatever the call returns outside of the location parts becomes -1, so callers have a single
    // value for "none".
    if (*part < PFA_PART_LOC1 || *part > PFA_PART_LOC3) *part = -1;
  };
  ask(PfaHostIdx, host);
  ask(PfaDeviceIdx, device);
  ask(PfaPathIdx, path);
}
