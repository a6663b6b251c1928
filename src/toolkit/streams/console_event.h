// Events for the interrupt key and for the signal that the user has logged off. Only programs
// outside the repository use this header.
//
// While an event object exists, its signal no longer ends the process. When the signal arrives, all
// events of this kind fire, until Reset is called or the last of them is destroyed.
#pragma once

#include "toolkit/streams/event.h"

enum class btkConsoleSignal : int32_t { Interrupt, Logoff };

class btkConsoleEvent : public btkEvent {
 public:
  ~btkConsoleEvent() override;
  void Reset();

 protected:
  // Makes an event for a signal: Interrupt means that Ctrl-C was pressed, Logoff that the terminal
  // was closed. If the system can't watch that signal, the event is never signalled.
  explicit btkConsoleEvent(btkConsoleSignal signal);

 private:
  btkConsoleSignal signal_;
};

struct btkInterruptEvent : btkConsoleEvent {  // Ctrl-C was pressed
  btkInterruptEvent() : btkConsoleEvent(btkConsoleSignal::Interrupt) {}
};
struct btkLogoffEvent : btkConsoleEvent {  // the terminal was closed
  btkLogoffEvent() : btkConsoleEvent(btkConsoleSignal::Logoff) {}
};
