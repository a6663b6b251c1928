/*
 * Holds every receive and send of a stream's socket to a deadline that the stream and the socket
 * share. SetDeadline replaces the value behind the shared pointer, so a socket made earlier
 * follows the new limit at once. Each transfer waits only for the time left, and so the pauses of
 * a slow peer add up.
 */
#include "toolkit/network/timed_stream.h"

#include "platform/win/error.h"

class btkTimedSocketStream::TimedSocket : public btkStreamSocket {
 public:
  explicit TimedSocket(std::shared_ptr<btkDeadline> deadline) : deadline_(std::move(deadline)) {}

 private:
  bool ReceiveData(void* bytes, int32_t length, int32_t* count, bool isUrgent) override {
    return isReady(ToRead) && btkStreamSocket::ReceiveData(bytes, length, count, isUrgent);
  }
  bool SendData(const void* bytes, int32_t length, int32_t* count, bool isUrgent) override {
    // Being ready means only that there is some room. A large block could still stall in the send
    // itself, so that gets the remaining time as its limit too.
    return isReady(ToWrite) && SetSendTimeout(deadline_->Left()) &&
           btkStreamSocket::SendData(bytes, length, count, isUrgent);
  }
  bool isReady(Condition condition) const {
    // Look at the deadline first: for a peer that sends without a pause, waiting would always
    // succeed.
    const Waited waited = deadline_->HasPassed() ? TimedOut : WaitFor(deadline_->Left(), condition);
    // Sets the error that a timed-out socket call would leave, so the failure can be told from a
    // broken connection.
    if (waited == TimedOut) win::SetLastError(win::SOCKET_TIMED_OUT);
    return waited == Ready;
  }

  std::shared_ptr<btkDeadline> deadline_;
};

std::unique_ptr<btkStreamSocket> btkTimedSocketStream::NewSocket() {
  return std::make_unique<TimedSocket>(deadline_);
}

bool btkTimedSocketStream::Connect(const btkNetAddress& address, const btkTimeVal& timeOut) {
  // Set before connecting, so the time that connecting takes counts against the first exchange.
  SetDeadline(timeOut);
  return btkSocketStream::Connect(address, timeOut);
}
