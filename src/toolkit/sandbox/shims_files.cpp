// Shims for functions of the C run time that open or close files, or return names.
#include <sys/stat.h>
#include <unistd.h>

#include "platform/win/crt.h"
#include "platform/win/texts.h"
#include "toolkit/sandbox/opens.h"
#include "toolkit/sandbox/shims.h"

namespace sb {
namespace {

// ---- Opening

// For functions that open a file and return its descriptor: tells the class Opens, which records
// such calls (opens.h), how the file is opened. The flag OPEN_ONLY_NEW is removed, since a replay
// opens a copy that exists already.
struct Descriptor {
  static constexpr int kNone = -1;
  static Contents contentsFor(int flags) {
    if (!(flags & (win::OPEN_WRITE | win::OPEN_BOTH))) return Contents::KEPT;
    return flags & win::OPEN_TRUNCATE ? Contents::NEW : Contents::KEPT_IF_THERE;
  }
  static int how(auto& call) { return at<1>(call) & ~win::OPEN_ONLY_NEW; }
  static int open(auto&, const char* copy, int flags) { return btk_open.byDefault(copy, flags, 0); }
};
struct NewDescriptor : Descriptor {
  static int how(auto&) { return win::OPEN_BOTH | win::OPEN_CREATE | win::OPEN_TRUNCATE; }
};
struct Stream {
  static constexpr FILE* kNone = nullptr;
  static Contents contentsFor(const std::string& mode) {
    if (mode.find('r') != mode.npos) return Contents::KEPT;
    return mode.find('a') != mode.npos ? Contents::KEPT_IF_THERE : Contents::NEW;
  }
  static std::string how(auto& call) {
    std::string mode = narrow(at<1>(call));
    std::erase(mode, 'x');
    return mode;
  }
  static FILE* open(auto&, const char* copy, const std::string& mode) {
    return btk_fopen.byDefault(copy, mode.c_str());
  }
};
struct SameStream : Stream {
  static FILE* open(auto& call, const char* copy, const std::string& mode) {
    return btk_freopen.byDefault(copy, mode.c_str(), at<2>(call));
  }
};

struct Mode : Field {
  void exchange(auto& call, btkSbRecord& record) { record.same("mode", narrow(at<1>(call))); }
};
template <int N>
struct Permission : Field {  // only used for new files
  void exchange(auto& call, btkSbRecord& record) {
    record.same("permission", at<1>(call) & win::OPEN_CREATE ? at<N>(call) : 0);
  }
};

// Reads from a device and records what was read. Streams of devices read through this function,
// since otherwise their reading wouldn't be recorded.
ssize_t readDevice(void* device, char* buffer, size_t room) {
  ssize_t result = -1;
  btkSbCall(
      "device_read", [&] { result = read(fileno(static_cast<FILE*>(device)), buffer, room); },
      [&](btkSbRecord& record) {
        size_t count = std::max<ssize_t>(result, 0);
        record.number(result);
        record.optionalBytes(buffer, &count, room);
        record.errors();
      });
  return result;
}
int closeDevice(void* device) { return fclose(static_cast<FILE*>(device)); }

struct ReadsDevice : Field {  // must follow Opens
  void exchange(auto& call, btkSbRecord& record) {
    const std::string mode = narrow(at<1>(call));
    struct stat info;
    const bool isDevice = call.result && fstat(fileno(call.result), &info) == 0 &&
                          !S_ISREG(info.st_mode) && !S_ISDIR(info.st_mode);
    if (record.isReading() || !isDevice || mode[0] != 'r' || mode.find('+') != mode.npos) return;
    call.result = fopencookie(call.result, "r", {readDevice, nullptr, nullptr, closeDevice});
    if (!call.result) btkSbController::Abort("no memory");
  }
};

struct OpensDescriptor : Field {  // opens a stream for a descriptor
  void exchange(auto& call, btkSbRecord& record) {
    record.same("mode", narrow(at<1>(call)));
    bool isOpen = call.result;
    record.tag(isOpen);
    if (!record.isReading() || !isOpen) return;
    call.result = btk_fdopen.byDefault(at<0>(call), narrow(at<1>(call)).c_str());
    if (!call.result) record.fail("the descriptor isn't open");
  }
};

// ---- Closing. In a replay, the copies of files are open and have to be closed, too

struct ClosesLost : Field {  // freopen has closed the old stream but couldn't open the new one
  void exchange(auto& call, btkSbRecord& record) {
    if (record.isReading() && !call.result) btk_fclose.byDefault(at<2>(call));
  }
};
struct ClosesStream : Field {
  // If this returns true, other threads can't complete a recorded call while the stream is closed.
  // It is true for files: closing may still write the last bytes, and a replay has to make all
  // changes in the same order. It must be false for a pipe, because closing it may wait for the
  // reader.
  static bool keepsOrder(auto& call) {
    struct stat info;
    return at<0>(call) && fstat(fileno(at<0>(call)), &info) == 0 && S_ISREG(info.st_mode);
  }
  void exchange(auto& call, btkSbRecord& record) {
    if (record.isReading()) btk_fclose.byDefault(at<0>(call));
  }
};
// Closes a file in a replay, but only if that has succeeded in the recording. Otherwise the
// descriptor may belong to another file. In the list of a call's fields, this one has to stand
// after Result, which reads from the recording whether the call has succeeded.
struct ClosesDescriptor : Field {
  void exchange(auto& call, btkSbRecord& record) {
    if (record.isReading() && call.result == 0) btk_close.byDefault(at<0>(call));
  }
};

// ---- Names

// Records a text that a call returns. It is in the caller's buffer. If `buffer` is null, it is in
// new memory, which the caller releases with free().
template <class Character>
void exchangeAnswer(btkSbRecord& record, Character*& result, Character* buffer, size_t room) {
  std::string name = record.isReading() ? "" : narrow(result);
  bool isThere = result;
  record.text(name);
  record.tag(isThere);
  if (!record.isReading() || !isThere) return;
  if (!buffer) {
    room = std::max(room, name.size() + 1);
    buffer = static_cast<Character*>(calloc(room, sizeof(Character)));
  }
  const bool fits = buffer && win::answerText(name, static_cast<uint32_t>(room), buffer) < room;
  if (!fits) record.fail("no room for the name");
  result = buffer;
}

template <int N>
struct Folder : Field {  // the next argument is the size of the buffer
  void exchange(auto& call, btkSbRecord& record) {
    record.sameTag("buffer", at<N>(call));
    record.same("size", at<N + 1>(call));
    exchangeAnswer(record, call.result, at<N>(call), std::max(at<N + 1>(call), 0));
  }
};

// The result of tempnam: a new file name, in memory that the caller releases.
struct NewName : Field {
  void exchange(auto& call, btkSbRecord& record) { exchangeAnswer(record, call.result, {}, 0); }
};

struct NameInBuffer : Field {
  void exchange(auto& call, btkSbRecord& record) {
    using Character = std::remove_pointer_t<decltype(call.result)>;
    thread_local Character own[win::NAME_ROOM];
    record.sameTag("buffer", at<0>(call));
    exchangeAnswer(record, call.result, at<0>(call) ? at<0>(call) : own, win::NAME_ROOM);
  }
};

struct FilledPattern : Field {
  std::string pattern;
  void before(auto& call) { pattern = narrow(at<0>(call)); }
  void exchange(auto& call, btkSbRecord& record) {
    record.same("pattern", pattern);
    exchangeAnswer(record, call.result, at<0>(call), pattern.size() + 1);
  }
};

}  // namespace

void fillFiles() {
#define WIDE(mark, name, log, ...) \
  put<btk_##name, __VA_ARGS__>(mark #name, log), put<btk_w##name, __VA_ARGS__>("_w" #name, log)
  // Each entry below installs the code that records the calls of a function of the C library. It
  // names the function, the form of its line in the log, and the data to record. The columns are
  // aligned by hand.
  // clang-format off
  WIDE("",  open,    "(%0, %1)",     Opens<Descriptor, Number<1>, Permission<2>>, Errors);
  WIDE("_", sopen,   "(%0, %1, %2)", Opens<Descriptor, Number<1>, Number<2>, Permission<3>>, Errors);
  WIDE("",  creat,   "(%0, %1)",     Opens<NewDescriptor, Number<1>>, Errors);
  put<btk_close, Result, ClosesDescriptor, Errors>("close", "(%0)");
  WIDE("",  fopen,   nullptr,        Opens<Stream, Mode>, ReadsDevice, Errors);
  WIDE("_", fsopen,  nullptr,        Opens<Stream, Mode, Number<2>>, ReadsDevice, Errors);
  WIDE("",  freopen, nullptr,        Opens<SameStream, Mode>, ClosesLost, Errors);
  WIDE("",  fdopen,  nullptr,        OpensDescriptor, Errors);
  put<btk_fclose, Result, ClosesStream, Errors>("fclose", nullptr);

  WIDE("",  getcwd,  "(%1)",         Folder<0>, Errors);
  WIDE("_", getdcwd, "(%0, %2)",     Number<0>, Folder<1>, Errors);
  WIDE("",  tmpnam,  "()",           NameInBuffer, Errors);
  WIDE("",  mktemp,  nullptr,        FilledPattern, Errors);
  // The list of recorded functions ends here.
  // clang-format on
#undef WIDE
  put<btk_tempnam_rtl, MaybeText<0>, MaybeText<1>, NewName, Errors>("tempnam", "(%0, %1)");
  put<btk_wtempnam_rtl, MaybeText<0>, MaybeText<1>, NewName, Errors>("_wtempnam", "(%0, %1)");
}

}  // namespace sb
