#include "toolkit/network/base_server.h"

#include <cstdio>

#include "platform/win/error.h"
#include "platform/win/thread.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/sandbox/controller.h"

namespace {

const btkTimeVal kAcceptTime(0, 100000);

}  // namespace

class btkNetBaseServer::ConnectionEvent : public btkEventProcessor::Event {
 public:
  explicit ConnectionEvent(btkNetBaseServer* server)
      : Event(&event_, kAcceptTime), event_(server), server_(server) {}
  bool OnEvent() override { return server_->serveWaiting(); }
  bool OnTimeout() override { return server_->Idle(); }

 private:
  AcceptEvent event_;
  btkNetBaseServer* server_;
};

// ---- Connections that fail some time after their server has stopped

struct btkNetBaseServer::LastCall {
  std::atomic<bool> isOut{false};
  btkDeadline deadline{btkTimeVal::Infinite()};  // isn't changed once isOut is set

  bool isOver() const { return isOut && deadline.HasPassed(); }
};

class btkNetBaseServer::Connection : public btkStreamSocket {
 public:
  explicit Connection(std::shared_ptr<const LastCall> lastCall) : lastCall_(std::move(lastCall)) {}

 private:
  bool ReceiveData(void* bytes, int32_t length, int32_t* count, bool isUrgent) override {
    return isServed() && btkStreamSocket::ReceiveData(bytes, length, count, isUrgent);
  }
  bool SendData(const void* bytes, int32_t length, int32_t* count, bool isUrgent) override {
    return isServed() && btkStreamSocket::SendData(bytes, length, count, isUrgent);
  }
  bool isServed() const {
    if (!lastCall_->isOver()) return true;
    win::SetLastError(win::SOCKET_TIMED_OUT);
    return false;
  }

  std::shared_ptr<const LastCall> lastCall_;
};

std::unique_ptr<btkStreamSocket> btkNetBaseServer::AcceptConnection() {
  auto socket = std::make_unique<Connection>(lastCall_);
  return Listener() && Listener()->AcceptInto(socket.get()) ? std::move(socket) : nullptr;
}

// ---- Requests on threads

class btkNetBaseServer::AsyncRequest {
 public:
  AsyncRequest(btkNetBaseServer* server, std::unique_ptr<btkSocketStream> connection)
      : server_(server), connection_(std::move(connection)) {}
  ~AsyncRequest() {
    if (thread_ != win::INVALID_HANDLE) Join();
  }

  bool Start() {
    if (!stop_.Open()) return false;
    thread_ = CreateStrictThread(
        [](void* request) { return static_cast<AsyncRequest*>(request)->run(); }, this);
    if (thread_ == win::INVALID_HANDLE) return false;
    ended_.SetOSEvent(std::make_unique<btkPROCESSEvent>(thread_));
    return true;
  }
  void SendStop() {
    if (!isToldToStop_) stop_.Output() << char(0) << btkFlush;
    isToldToStop_ = true;
  }
  bool IsFinished() const { return btkSbIsSet("request_ended", isFinished_); }
  btkEvent* ExitEvent() { return &ended_; }
  btkServe Join() {
    uint32_t code = 0;
    WaitStrictThread(thread_, &code);
    FreeStrictThread(thread_);
    thread_ = win::INVALID_HANDLE;
    return static_cast<btkServe>(code);
  }

 private:
  uint32_t run() {
    btkICLStream::Event stop(&stop_.Input());
    const btkServe result = server_->ProcessAsyncRequest(*connection_, stop);
    connection_.reset();
    isFinished_ = true;
    return static_cast<uint32_t>(result);
  }

  btkNetBaseServer* server_;
  std::unique_ptr<btkSocketStream> connection_;
  btkPipeStream stop_;
  btkEvent ended_;
  win::Handle thread_ = win::INVALID_HANDLE;
  std::atomic<bool> isFinished_{false};
  bool isToldToStop_ = false;
};

void btkNetBaseServer::SpawnAsyncRequest(std::unique_ptr<btkSocketStream> connection) {
  auto request = std::make_unique<AsyncRequest>(this, std::move(connection));
  if (request->Start()) {
    requests_.push_back(std::move(request));
  } else {
    fprintf(stderr, "btkNetBaseServer::SpawnAsyncRequest: create thread failed\n");
  }
}

btkServe btkNetBaseServer::ReapRequests(const btkTimeVal& timeOut) {
  if (timeOut > 0) {
    btkEvent::List ended;
    for (const auto& request : requests_) ended.push_back(request->ExitEvent());
    btkEventProcessor::Wait(ended, timeOut, btkTimeVal());
  }
  btkServe result = btkServe::Done;
  std::erase_if(requests_, [&](const auto& request) {
    if (!request->IsFinished()) return false;
    if (request->Join() == btkServe::Stop) result = btkServe::Stop;
    return true;
  });
  return result;
}

// ---- Life

btkNetBaseServer::btkNetBaseServer() = default;
btkNetBaseServer::~btkNetBaseServer() { Stop(); }

bool btkNetBaseServer::Listen(int port, const char* host) {
  if (!btkServerSocket::Listen(port, host)) return false;
  // A server that is still running keeps the one that its present connections have.
  if (!lastCall_ || lastCall_->isOut) lastCall_ = std::make_shared<LastCall>();
  isRunning_ = OnListen();
  if (!isRunning_) return false;
  if (connectionEvent_) Remove(connectionEvent_.get());
  connectionEvent_ = std::make_unique<ConnectionEvent>(this);
  Add(connectionEvent_.get());
  return true;
}

void btkNetBaseServer::Run() {
  btkEventProcessor::Run(btkTimeVal::Infinite(), btkTimeVal::Infinite());
}

void btkNetBaseServer::Stop() {
  if (!isRunning_) return;
  const win::Unendable unendable;
  btkServerSocket::Close();
  lastCall_->deadline = btkDeadline(patience_);
  lastCall_->isOut = true;
  for (const auto& request : requests_) request->SendStop();
  while (!requests_.empty()) ReapRequests(btkTimeVal(1, 0));
  isRunning_ = false;
}

// ---- Connections

std::unique_ptr<btkSocketStream> btkNetBaseServer::Accept(const btkTimeVal& timeOut) {
  auto connection = std::make_unique<btkSocketStream>();
  if (!btkServerSocket::Accept(connection.get(), timeOut)) return nullptr;
  connection->SetTimeout(patience_);
  connection->Socket()->SetSendTimeout(patience_);
  return connection;
}

bool btkNetBaseServer::ServeConnection(std::unique_ptr<btkSocketStream> connection) {
  if (!connection) connection = Accept(kAcceptTime);
  btkServe next = connection ? ProcessRequest(*connection) : btkServe::Done;
  if (next != btkServe::Done && next != btkServe::Stop) {
    next = DispatchConnection(connection);
    if (next == btkServe::OnThread) SpawnAsyncRequest(std::move(connection));
  }
  connection.reset();
  return ReapRequests(btkTimeVal()) != btkServe::Stop && next != btkServe::Stop;
}

// Serves all clients that are waiting, because thousands may have connected since the last call.
// Returns false when the server should stop.
bool btkNetBaseServer::serveWaiting() {
  while (WaitForConnection(btkTimeVal())) {
    std::unique_ptr<btkSocketStream> connection = Accept(btkTimeVal());
    // The system can't open another connection at the moment, and trying again at once would fail
    // as well.
    if (!connection) {
      kAcceptTime.Sleep();
      return Idle();
    }
    if (!ServeConnection(std::move(connection))) return false;
  }
  return true;
}

bool btkNetBaseServer::Idle() {
  const bool goesOn = OnIdle() != btkServe::Stop;
  return ReapRequests(btkTimeVal()) != btkServe::Stop && goesOn;
}
