// The user's interrupt and the end of his session, as events.
//
// While an event of a kind exists, its signal no longer ends the process. It stays signalled until Reset, or until the
// last event of its kind goes; all of one kind are signalled together.
#pragma once

#include "toolkit/streams/event.h"

enum class btkConsoleSignal : int32_t { Interrupt, Logoff };

class btkConsoleEvent : public btkEvent {
 public:
  ~btkConsoleEvent() override;
  void Reset();

 protected:
  explicit btkConsoleEvent(btkConsoleSignal signal);  // one that can't be had never fires

 private:
  btkConsoleSignal signal_;
};

struct btkInterruptEvent : btkConsoleEvent {  // Ctrl-C
  btkInterruptEvent() : btkConsoleEvent(btkConsoleSignal::Interrupt) {}
};
struct btkLogoffEvent : btkConsoleEvent {  // the terminal was closed
  btkLogoffEvent() : btkConsoleEvent(btkConsoleSignal::Logoff) {}
};
