// A connection for questions and answers: each of them has one deadline, however slowly the peer speaks.
//
//   btkTimedSocketStream stream;
//   if (stream.Connect(address, btkTimeVal(10, 0))) ...  // connecting and the first question together
//   stream.SetDeadline(btkTimeVal(10, 0));               // the next one
//
// A stream whose time was over is BAD.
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
  // The socket has it, too, and may live longer.
  std::shared_ptr<btkDeadline> deadline_ = std::make_shared<btkDeadline>(btkTimeVal::Infinite());
};
