// Functions that exist only in the shared library, not in test programs. exports.map lists
// everything that the library exports.

#include "toolkit/core/machine.h"
#include "toolkit/streams/process.h"
#include "toolkit/strings/charmode.h"

// ---- Data of the toolkit that other libraries look up here; the references make it linked

[[gnu::used]] static const void* const kToolkitData[] = {
    &ZEM_MACHINE_TYPE, &ZEM_OS_TYPE, &btkEvent::CurrentKind, &btkProcess::StdStream,
    &btkMBStrFunc::mbsMode};

// ---- Markers: empty functions whose names tell a host which releases this library needs

#define MARKER(name) \
  extern "C" __attribute__((visibility("default"))) void name() {}

MARKER(dont_ever_call_me_000)
MARKER(dont_ever_call_me_222)
MARKER(dont_ever_call_me_k03_000)
MARKER(dont_ever_call_me_k03_222)
MARKER(dont_ever_call_me_l01_000)
MARKER(dont_ever_call_me_l01_222)
MARKER(dont_ever_call_me_l03_000)
MARKER(dont_ever_call_me_l05_000)
MARKER(dont_ever_call_me_p10_000)
MARKER(dont_ever_call_me_p20_000)
MARKER(dont_ever_call_me_p30_000)
MARKER(dont_ever_call_me_p30_222)
MARKER(dont_ever_call_me_p50_000)
MARKER(dont_ever_call_me_p50_222)
MARKER(i_am_362018350_000)
MARKER(i_am_362018470_000)
