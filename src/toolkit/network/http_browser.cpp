#include "toolkit/network/http_browser.h"

#include <chrono>
#include <sstream>

#include "platform/plat/path.h"
#include "platform/win/thread.h"
#include "toolkit/network/poller.h"
#include "toolkit/processes/primitives.h"

// ---- Between the engine and the reader

namespace {

constexpr size_t kMostWaiting = 1 << 20;
const btkTimeVal kPollTime(0, 10000);

}  // namespace

ListeningStream::ListeningStream(btkHTTPBrowserEngine* engine, const btkHTTPBrowserRequest& request)
    : engine_(engine), request_(request) {
  const std::lock_guard guard(lock_);
  const auto function = [](void* self) -> uint32_t {
    static_cast<ListeningStream*>(self)->run();
    return 0;
  };
  thread_ = CreateStrictThread(function, this);
  hasEnded_ = isBroken_ = thread_ == win::INVALID_HANDLE;
}

ListeningStream::~ListeningStream() {
  const win::Unendable unendable;
  Stop();
  wait(btkTimeVal::Infinite(), [this] { return hasEnded_; });
  if (thread_ == win::INVALID_HANDLE) return;
  WaitStrictThread(thread_, nullptr);
  FreeStrictThread(thread_);
}

void ListeningStream::run() {
  const bool isWhole = engine_->Perform(request_, *this);
  const std::lock_guard guard(lock_);
  hasEnded_ = true;
  isBroken_ = !isWhole;
  changed_.notify_all();
}

// Waits until the function `condition` returns true. If this is the main thread, it also does the
// work that other threads ask of it during the wait, because the browser engine may need that.
template <class Condition>
bool ListeningStream::wait(const btkTimeVal& timeOut, const Condition& condition) {
  const btkDeadline deadline(timeOut);
  const bool isMain = thrIsMainThread();
  std::unique_lock guard(lock_);
  while (!condition()) {
    if (deadline.HasPassed()) return false;
    const btkTimeVal left = isMain ? std::min(deadline.Left(), kPollTime) : deadline.Left();
    if (left.IsInfinite()) {
      changed_.wait(guard);
    } else {
      changed_.wait_for(guard, std::chrono::microseconds(left.Total()));
    }
    guard.unlock();
    btkAsyncPollRoutine();
    guard.lock();
  }
  return true;
}

bool ListeningStream::PutHeader(std::string_view lines) {
  const std::lock_guard guard(lock_);
  header_.assign(lines).append("\r\n\r\n");
  changed_.notify_all();
  return !isStopped_;
}

bool ListeningStream::PutBody(const void* bytes, size_t count) {
  std::unique_lock guard(lock_);
  changed_.wait(guard, [&] { return body_.size() < kMostWaiting || isStopped_; });
  body_.append(static_cast<const char*>(bytes), count);
  changed_.notify_all();
  return !isStopped_;
}

bool ListeningStream::WaitForHeader(const btkTimeVal& timeOut) {
  return wait(timeOut, [this] { return !header_.empty() || hasEnded_; });
}

std::string ListeningStream::GetHeader() {
  const std::lock_guard guard(lock_);
  return std::exchange(header_, "");
}

bool ListeningStream::WaitForBody(const btkTimeVal& timeOut) {
  return wait(timeOut, [this] { return !body_.empty() || hasEnded_; });
}

int32_t ListeningStream::Read(char* bytes, int32_t count) {
  const std::lock_guard guard(lock_);
  const size_t got = body_.copy(bytes, count);
  body_.erase(0, got);
  changed_.notify_all();
  return static_cast<int32_t>(got);
}

bool ListeningStream::IsBroken() {
  const std::lock_guard guard(lock_);
  return isBroken_;
}

void ListeningStream::Stop() {
  const std::lock_guard guard(lock_);
  isStopped_ = true;
  changed_.notify_all();
}

bool ListeningStream::HasEnded() {
  const std::lock_guard guard(lock_);
  return hasEnded_;
}

// ---- The body of a response

class btkHTTPBrowserStream::Body : public btkIStreamBuf, public xstreambuf {
 public:
  explicit Body(ListeningStream* listener) : xstreambuf(this), listener_(listener) {
    SetBufferSize(65536);
  }
  void Disconnect() { listener_ = nullptr; }
  bool IsCut() const { return isCut_; }

  bool HasInput() override { return !listener_ || listener_->WaitForBody(btkTimeVal()); }
  std::unique_ptr<btkBaseEvent> CreateReadEvent() override {
    struct Arrival : btkAppEvent {
      explicit Arrival(Body* body) : body(body) {}
      bool Poll(btkTimeVal*) override { return body->HasInput(); }
      Body* body;
    };
    return std::make_unique<Arrival>(this);
  }
  void SetTimeout(const btkTimeVal& timeOut) override { timeOut_ = timeOut; }
  btkTimeVal GetTimeout() const override { return timeOut_; }
  bool IsTimedOut() const override { return isTimedOut_; }

 private:
  int32_t ReadData(char* bytes, int32_t count) override {
    if (!listener_) return -1;
    isTimedOut_ = !listener_->WaitForBody(timeOut_);
    const int32_t got = isTimedOut_ ? 0 : listener_->Read(bytes, count);
    isCut_ = got == 0 && listener_->IsBroken();
    return got > 0 ? got : -1;
  }

  ListeningStream* listener_;  // null after the stream was closed
  btkTimeVal timeOut_ = btkTimeVal::Infinite();
  bool isTimedOut_ = false;
  bool isCut_ = false;
};

// ---- The exchange

btkHTTPBrowserStream::btkHTTPBrowserStream(btkHTTPBrowserEngine* engine) : engine_(engine) {}
btkHTTPBrowserStream::~btkHTTPBrowserStream() { Close(); }

bool btkHTTPBrowserStream::OnOpen(const btkURL& target) {
  btkURL url = target;
  url.user.clear();
  next_.url = btk_url_make(url);
  return true;
}

bool btkHTTPBrowserStream::WriteRequest() {
  next_.method = request.method;
  next_.bodyFile.clear();
  next_.headers = request.otherHeaders;
  if (std::string type; request.GetContentType(&type)) {
    next_.headers.push_back({"Content-Type", type});
  }
  if (next_.method == "POST") {
    return bodyFile_.OpenTemporary(btkBinarySerializer::Instance(), false, &bodyEntry_);
  }
  if (next_.method != "GET" && next_.method != "HEAD") return false;
  listener_ = std::make_unique<ListeningStream>(engine_, next_);
  return true;
}

bool btkHTTPBrowserStream::EndRequestBody() {
  const bool isWritten = IsGood() && bodyFile_.Flush();
  if (!bodyFile_.Close() || !isWritten) {
    response.Clear();
    response.status = 413;
    response.reason =
        "Request to the server failed because there is insufficient space in the temporary folder "
        "'" +
        plat::LinuxPath(bodyEntry_.GetParent().MB()) + "'";
    refuseBody();
    return false;
  }
  next_.bodyFile = plat::LinuxPath(bodyEntry_.MB());
  listener_ = std::make_unique<ListeningStream>(engine_, next_);
  return true;
}

bool btkHTTPBrowserStream::WaitInput(const btkTimeVal& timeOut) {
  if (!listener_) return false;
  if (listener_->WaitForHeader(timeOut)) return true;
  listener_->Stop();
  late_.push_back(std::move(listener_));
  return false;
}

bool btkHTTPBrowserStream::ReadResponseHeader() {
  std::stringbuf header(listener_->GetHeader());
  btkIStream stream;
  stream.Attach(&header, btkAsciiSerializer::Instance());
  return response.Read(stream);
}

xstreambuf* btkHTTPBrowserStream::GetBodyBuffer() {
  body_ = std::make_unique<Body>(listener_.get());
  return body_.get();
}

bool btkHTTPBrowserStream::Disconnect() {
  if (body_) body_->Disconnect();
  listener_.reset();
  std::erase_if(late_, [](const auto& listener) { return listener->HasEnded(); });
  bodyFile_.Close();
  if (bodyEntry_.Exists()) bodyEntry_.RemoveTree();
  bodyEntry_ = btkFSEntry();
  return true;
}

bool btkHTTPBrowserStream::IsCut() const {
  return btkHTTPStreamBase::IsCut() || (body_ && body_->IsCut());
}
