#include "toolkit/processes/frames.h"

#include <cxxabi.h>
#include <dlfcn.h>
#include <elf.h>
#include <setjmp.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <sys/user.h>
#include <sys/wait.h>
#include <ucontext.h>
#include <unistd.h>
#include <unwind.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <iterator>

namespace {

_Unwind_Reason_Code keepFrame(_Unwind_Context* context, void* frames) {
  auto* all = static_cast<btkFrames*>(frames);
  const auto* call = reinterpret_cast<const void*>(_Unwind_GetIP(context));
  if (!call || all->count == btkFrames::kMost) return _URC_END_OF_STACK;
  all->calls[all->count++] = call;
  return _URC_NO_REASON;
}

void dropBefore(btkFrames* frames, const void* place) {
  const void** end = frames->calls + frames->count;
  const void** first = place ? std::find(frames->calls, end, place) : end;
  if (first == end) return;
  frames->count = static_cast<int>(std::copy(first, end, frames->calls) - frames->calls);
}

std::string lineOf(const void* call, const char* function, const char* module, const void* base) {
  char addresses[2][24];
  snprintf(addresses[0], sizeof(addresses[0]), "%p", call);
  snprintf(addresses[1], sizeof(addresses[1]), "%p", base);
  return std::string(addresses[0]) + "\t" + function + " (" + module + ":" + addresses[1] + ")\n";
}

void pauseMs(int milliseconds) {
  const timespec pause = {0, milliseconds * 1000000};
  nanosleep(&pause, nullptr);
}

// ---- Registers of a stopped thread

uintptr_t instructionOf(const user_regs_struct& registers) {
#if defined(__x86_64__)
  return registers.rip;
#else
  return registers.pc;
#endif
}

uintptr_t stackOf(const user_regs_struct& registers) {
#if defined(__x86_64__)
  return registers.rsp;
#else
  return registers.sp;
#endif
}

void putInto(mcontext_t* machine, const user_regs_struct& registers) {
#if defined(__x86_64__)
  const std::pair<int, unsigned long long> all[] = {
      {REG_RIP, registers.rip}, {REG_RSP, registers.rsp}, {REG_RBP, registers.rbp},
      {REG_RBX, registers.rbx}, {REG_R12, registers.r12}, {REG_R13, registers.r13},
      {REG_R14, registers.r14}, {REG_R15, registers.r15}, {REG_RAX, registers.rax},
      {REG_RCX, registers.rcx}, {REG_RDX, registers.rdx}, {REG_RSI, registers.rsi},
      {REG_RDI, registers.rdi}, {REG_R8, registers.r8},   {REG_R9, registers.r9},
      {REG_R10, registers.r10}, {REG_R11, registers.r11}};
  for (const auto& [place, value] : all) machine->gregs[place] = static_cast<greg_t>(value);
#elif defined(__aarch64__)
  std::copy(std::begin(registers.regs), std::end(registers.regs), machine->regs);
  machine->sp = registers.sp;
  machine->pc = registers.pc;
#else
#error "Which registers does a signal handler find?"
#endif
}

// ---- Stopping a thread of the original process

bool seize(pid_t thread) {
  // How often to try again if the system refuses access to the thread. This process is a copy of
  // the original one, which may not have allowed the access yet.
  static int patience = 20;
  while (ptrace(PTRACE_SEIZE, thread, nullptr, nullptr) != 0) {
    if (errno != EPERM || patience == 0) return false;
    patience--;
    pauseMs(5);
  }
  return true;
}

// Stops a thread, so that its registers can be read. Returns false for a thread in a system call
// that can't be interrupted.
bool stop(pid_t thread) {
  if (!seize(thread)) return false;
  if (ptrace(PTRACE_INTERRUPT, thread, nullptr, nullptr) != 0) return false;
  for (int i = 0; i < 50; i++) {
    int status = 0;
    if (waitpid(thread, &status, __WALL | WNOHANG) == thread) return WIFSTOPPED(status);
    pauseMs(2);
  }
  return false;
}

// Copies the stack of a thread from the original process, from the address `from` on, to the same
// addresses in this process. This process is a copy made with fork and has only an old state of
// that stack: the thread may have run on.
void takeStack(pid_t process, uintptr_t from) {
  constexpr size_t kPage = 4096, kPages = 64,
                   kBelow = 128;  // functions may use this many bytes below the stack pointer
  iovec pages[kPages];
  uintptr_t at = from - kBelow;
  for (iovec& page : pages) {  // reads until the end of the stack
    const uintptr_t end = (at / kPage + 1) * kPage;
    page = {reinterpret_cast<void*>(at), end - at};
    at = end;
  }
  // Call the system directly. The library function would report an error to the address sanitizer.
  syscall(SYS_process_vm_readv, process, pages, kPages, pages, kPages, 0);
}

// ---- Walking the stack

// The call stack that walk(), a signal handler, has found. The variables here can be global, since
// this is only done in a copy of the process, which has a single thread.
btkFrames walked;
user_regs_struct walkedFrom;
sigjmp_buf afterWalk;

// A signal handler that walks the stack of another thread. When _Unwind_Backtrace reaches a signal
// handler, it continues with the registers in `context`. So these are replaced by the registers of
// the stopped thread, and restored afterwards.
void walk(int, siginfo_t*, void* context) {
  mcontext_t* machine = &static_cast<ucontext_t*>(context)->uc_mcontext;
  const mcontext_t own = *machine;
  putInto(machine, walkedFrom);
  _Unwind_Backtrace(keepFrame, &walked);
  *machine = own;
}

void leaveWalk(int) { siglongjmp(afterWalk, 1); }

void walkCalls() {
  struct sigaction walking = {}, leaving = {};
  walking.sa_sigaction = walk;
  walking.sa_flags = SA_SIGINFO;
  leaving.sa_handler = leaveWalk;
  leaving.sa_flags = SA_NODEFER;
  sigaction(SIGUSR1, &walking, nullptr);
  sigaction(SIGSEGV, &leaving, nullptr);
  sigaction(SIGBUS, &leaving, nullptr);
  sigset_t used;
  sigemptyset(&used);
  for (const int number : {SIGUSR1, SIGSEGV, SIGBUS}) sigaddset(&used, number);
  sigprocmask(SIG_UNBLOCK, &used, nullptr);
  // If the stack is damaged, walking it ends with a signal, and the calls found so far are kept.
  if (sigsetjmp(afterWalk, 1) == 0) raise(SIGUSR1);
  signal(SIGSEGV, SIG_DFL);
  signal(SIGBUS, SIG_DFL);
}

}  // namespace

btkFrames btkOwnFrames(const void* place) {
  btkFrames frames;
  _Unwind_Backtrace(keepFrame, &frames);
  dropBefore(&frames, place);
  return frames;
}

btkFrames btkFramesInOriginal(pid_t thread) {
  walked.count = 0;
  if (!stop(thread)) return walked;
  iovec place = {&walkedFrom, sizeof(walkedFrom)};
  const bool isKnown = ptrace(PTRACE_GETREGSET, thread, NT_PRSTATUS, &place) == 0;
  if (isKnown) takeStack(getppid(), stackOf(walkedFrom));
  ptrace(PTRACE_DETACH, thread, nullptr, nullptr);
  if (!isKnown) return walked;
  walkCalls();
  dropBefore(&walked, reinterpret_cast<const void*>(instructionOf(walkedFrom)));
  return walked;
}

void btkLetCopySeeThreads(pid_t copy) { prctl(PR_SET_PTRACER, copy); }

std::string btkFrameText(const void* call) {
  Dl_info info = {};
  dladdr(call, &info);
  char* plain =
      info.dli_sname ? abi::__cxa_demangle(info.dli_sname, nullptr, nullptr, nullptr) : nullptr;
  const char* name = plain ? plain : info.dli_sname ? info.dli_sname : "NULL";
  const std::string text =
      lineOf(call, name, info.dli_fname ? info.dli_fname : "NULL", info.dli_fbase);
  free(plain);
  return text;
}

std::string btkPlaceInProcess(pid_t process, pid_t thread) {
  const std::string folder = "/proc/" + std::to_string(process);
  // This file has one line. If the thread is waiting, it holds the number of the system call, its
  // arguments, the stack pointer and the instruction pointer; otherwise the word "running".
  std::ifstream waiting(folder + "/task/" + std::to_string(thread) + "/syscall");
  std::string line;
  std::getline(waiting, line);
  const size_t last = line.rfind(" 0x");
  if (last == line.npos) return "";
  const uintptr_t call = strtoull(line.c_str() + last, nullptr, 16);
  // Each line describes a part of the process's memory, and the file from which it was loaded:
  //   7f0012340000-7f0012360000 r-xp 00001000 08:01 1234   /lib/libc.so.6
  std::ifstream maps(folder + "/maps");
  uintptr_t base = 0;
  std::string module;
  while (std::getline(maps, line)) {
    unsigned long start = 0, end = 0, offset = 0;
    int nameAt = 0;
    sscanf(line.c_str(), "%lx-%lx %*s %lx %*s %*s %n", &start, &end, &offset, &nameAt);
    const std::string name = nameAt > 0 ? line.substr(nameAt) : "";
    if (name != module || offset == 0) base = start;
    module = name;
    if (call >= start && call < end) break;
  }
  return lineOf(reinterpret_cast<const void*>(call), "NULL",
                module.empty() ? "NULL" : module.c_str(), reinterpret_cast<const void*>(base));
}
