#include "toolkit/streams/process.h"

#include <ctime>
#include <utility>

#include "platform/win/files.h"
#include "platform/win/process.h"
#include "platform/win/thread.h"
#include "toolkit/paths/file_operations.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/sandbox/controller.h"
#include "toolkit/sandbox/processes.h"
#include "toolkit/streams/file.h"

btkProcess::DefaultStream btkProcess::StdStream;

namespace {

constexpr uint32_t kFirstAbnormalCode = 0x40000000;

uint32_t creationOf(uint32_t flags) {
  constexpr std::pair<uint32_t, uint32_t> kPairs[] = {
      {btkProcess::OWN_GROUP, BTK_PROCESS_GROUP},
      {btkProcess::HIDDEN, BTK_PROCESS_HIDDEN},
      {btkProcess::BY_SHELL, BTK_PROCESS_SHELL},
      {btkProcess::NO_STREAMS, BTK_PROCESS_NO_HANDLES},
  };
  uint32_t creation = 0;
  for (const auto& [flag, bit] : kPairs) {
    if (flags & flag) creation |= bit;
  }
  return creation;
}

bool beganAfter(win::Handle process, const btkTime& time) {
  constexpr int64_t kTicks = 10000000, kRounding = 2;  // ticks in a second; tolerance in seconds
  bool isLater = false;
  const auto ask = [&] {
    win::FileTime start;  // counted from the start of the machine
    timespec upTime;
    if (!win::GetProcessStart(process, &start) || clock_gettime(CLOCK_BOOTTIME, &upTime) != 0) {
      return;
    }
    const auto ticks = static_cast<int64_t>(uint64_t{start.high} << 32 | start.low);
    btkTime now;
    const int64_t began = btk_time_now(&now)->seconds - upTime.tv_sec + ticks / kTicks;
    isLater = began > time.seconds + kRounding;
  };
  btkSbCall("began_after", ask, [&](btkSbRecord& record) { record.tag(isLater); });
  return isLater;
}

}  // namespace

bool btkProcess::fail(Failure failure) {
  SetStatus(failure);
  return false;
}

// ---- Starting

bool btkProcess::Launch(const char* command, const char* folder, win::Handle input,
                        win::Handle output, win::Handle errors, uint32_t flags) {
  Close();
  if (!Process_Create(&handle_, &id_, command, folder, input, output, errors, creationOf(flags))) {
    forget();
    return fail(NOT_STARTED);
  }
  isTerminated_ = false;
  canWait_ = true;
  hasOwnGroup_ = flags & OWN_GROUP;
  return isAttached_ = true;
}

bool btkProcess::Create(const char* command, const char* folder, uint32_t flags) {
  return Create(command, folder, StdStream, StdStream, StdStream, flags);
}

bool btkProcess::Create(const char* command, const char* folder, IStream& input, OStream& output,
                        OStream& errors, uint32_t flags) {
  const win::Handle handles[] = {input.GetHandle(), output.GetHandle(), errors.GetHandle()};
  const bool areDefault[] = {&input == &StdStream, &output == &StdStream, &errors == &StdStream};
  constexpr Failure kFailures[] = {NO_INPUT, NO_OUTPUT, NO_ERRORS};
  for (int i = 0; i < 3; i++) {
    if (handles[i] == win::INVALID_HANDLE && !areDefault[i]) return fail(kFailures[i]);
  }
  return Launch(command, folder, handles[0], handles[1], handles[2], flags);
}

bool btkProcess::Run(const char* command, const char* folder, uint32_t flags) {
  if (!Create(command, folder, flags)) return false;
  Wait(btkTimeVal::Infinite());
  return true;
}

// ---- A process that runs already

bool btkProcess::Attach(uint32_t id) {
  if (isAttached_) return fail(STILL_RUNNING);
  if (!Process_Open(&handle_, id)) {
    forget();
    return fail(NOT_STARTED);
  }
  id_ = id;
  isTerminated_ = false;
  hasOwnGroup_ = false;
  canWait_ = Process_CanWait(handle_);
  return isAttached_ = true;
}

btkFSEntry btkProcess::PidFilePath(const char* name) {
  btkFSEntry file;
  if (!file.SetToTempDirectory()) file.SetToCurrentDirectory();
  file /= btkFSEntry(name);
  return file += btkFSEntry(".pid");
}

bool btkProcess::AttachPidFile(const char* name) {
  const btkFSEntry path = PidFilePath(name);
  btkFileStream file;
  uint32_t id = 0;
  if (!file.OpenRead(path.MB())) return false;
  file >> id;
  btkFSEntryInfo written(path);
  if (id == 0 || !written.Refresh() || !Attach(id)) return false;
  if (beganAfter(handle_, written.GetTime())) Close();
  return isAttached_;
}

bool btkProcess::WritePidFile(const char* name) {
  // Write the id of this process into a new file, and then give that the final name. All users can
  // write to this folder. Renaming replaces whatever another user has put there under the final
  // name, even a symbolic link.
  btkFSEntry path = PidFilePath(name), made;
  btkFileStream file;
  if (!made.MakeTempName(path.GetParent(), "pid")) return false;
  const bool isWritten = file.Open(made.MB(), BTK_FILE_WRITE) && file << Process_GetCurrentId() &&
                         file.Close() && made.Rename(path, win::MOVE_OVER);
  if (!isWritten) RemovePath(made.MB());
  return isWritten;
}

bool btkProcess::RemovePidFile(const char* name) {
  return RemovePath(PidFilePath(name).MB()) == BTK_FS_OK;
}

// ---- Releasing

void btkProcess::forget() {
  handle_ = win::INVALID_HANDLE;
  id_ = 0;
  canWait_ = false;
  isAttached_ = false;
}

int32_t btkProcess::Detach() {
  const bool isClosed = canWait_ && Process_Wait(handle_, nullptr, false, true);
  if (!isClosed) Process_Close(handle_);
  forget();
  return 0;
}

void btkProcess::Close() {
  const win::Unendable unendable;
  if (isAttached_) Detach();
}

// ---- Questions

btkProcess::State btkProcess::GetState() const {
  if (!isAttached_) return State::None;
  return Process_IsRunning(handle_) ? State::Running : State::Ended;
}

btkProcess::State btkProcess::GetState(uint32_t id) {
  btkProcess process;
  return process.Attach(id) ? process.GetState() : State::None;
}

int32_t btkProcess::GetImageFileName(btkWString* name) const {
  *name =
      isAttached_ ? btkSbProcessText("GetProcessImage", handle_, win::GetProcessImage).c_str() : "";
  return name->IsEmpty() ? 1 : 0;
}

// ---- The end

bool btkProcess::GetExitCode(uint32_t* code) {
  if (!isAttached_) return fail(NOT_ATTACHED);
  if (!canWait_) return fail(NO_EXIT_CODE);
  if (!Process_Wait(handle_, code, false, true)) return fail(STILL_RUNNING);
  forget();
  return true;
}

bool btkProcess::Wait(const btkTimeVal& timeOut) const {
  ExitEvent event(this);
  return event.btkEvent::Wait(timeOut);
}

bool btkProcess::WaitNormalExit() const {
  uint32_t code = 0;
  return Wait(btkTimeVal::Infinite()) && btkSbGetExitCodeProcess(handle_, &code) &&
         code < kFirstAbnormalCode;
}

bool btkProcess::Interrupt() {
  // Check that the process is still running: once it has ended, another process may get its id.
  return hasOwnGroup_ && IsRunning() && Process_Signal(id_);
}

bool btkProcess::Terminate() {
  if (!isAttached_ || isTerminated_) return false;
  isTerminated_ = true;
  return Process_Kill(handle_);
}

bool btkProcess::Kill(uint32_t id, uint32_t code) {
  win::Handle process;
  if (!Process_Open(&process, id)) return true;
  const bool isKilled = btkSbTerminateProcess(process, code);
  Process_Close(process);
  return !isKilled;
}

bool btkProcess::ExitEvent::Bind(const btkProcess* process) {
  process_ = process;
  const bool canWait = process && process->isAttached_ && process->canWait_;
  seen_ = canWait ? process->handle_ : win::INVALID_HANDLE;
  SetOSEvent(canWait ? std::make_unique<btkPROCESSEvent>(seen_) : nullptr);
  return canWait;
}

void btkProcess::ExitEvent::Refresh() {
  if (process_ && process_->handle_ != seen_) Bind(process_);
}
