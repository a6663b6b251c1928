// A connection for requests and answers with one deadline for each exchange, even if the peer sends
// slowly but steadily.
//
//   btkTimedSocketStream stream;
//   if (stream.Connect(address, btkTimeVal(10, 0))) ...  // includes the first exchange
//   stream.SetDeadline(btkTimeVal(10, 0));               // for the next exchange
//
// When the deadline has passed, the state of the stream is BAD.
#pragma once

#include "toolkit/network/socket_stream.h"

class btkTimedSocketStream : public btkSocketStream {
 public:
  bool Connect(const btkNetAddress& address, const btkTimeVal& timeOut);
  void SetDeadline(const btkTimeVal& timeOut) { *deadline_ = btkDeadline(timeOut); }

 protected:
  std::unique_ptr<btkStreamSocket> NewSocket() override;

 private:
  class TimedSocket;
  // When the present exchange, a request and its answer, has to be complete. The socket uses this
  // as well, and may live longer than this stream.
  std::shared_ptr<btkDeadline> deadline_ = std::make_shared<btkDeadline>(btkTimeVal::Infinite());
};
