/*
 * Implements both ends of two protocols in which a client's first byte chooses what happens. On
 * the server side readCommand fetches that byte, and the result tells the base class whether to go
 * on or stop. On the client side a failed step of connecting or sending skips the rest, so the
 * caller gets the failure value. Sessions are started in DispatchConnection, removed in
 * ReapSessions once finished, and waited for in EndAllSessions.
 */
#include "toolkit/network/command_server.h"

#include "platform/win/thread.h"
#include "toolkit/network/timed_stream.h"

namespace {

const btkTimeVal kAnswerTime(10, 0);
// How long a client may take to send its first byte. It is short because the server handles no
// other client during this time.
const btkTimeVal kCommandTime(2, 0);

constexpr std::string_view kVersion = "btkNetServer Version 0.99";

enum Command : char { NOTHING = 0, PING = 1, VERSION = 2, STOP = 3 };
enum SessionCommand : char { OPEN_SESSION = 'R', STOP_SERVER = 'S' };

// A client that sends nothing in time counts as NOTHING, which the callers treat like an unknown
// command. The usual time-out is put back because a session goes on using the connection.
char readCommand(btkSocketStream& connection) {
  const btkTimeVal usual = connection.Adapter()->GetTimeout();
  char command = NOTHING;
  connection.SetTimeout(kCommandTime);
  connection >> command;
  connection.SetTimeout(usual);
  return command;
}

// Returns the address, with the host "localhost" if it has none. The machine's own name wouldn't
// do: it may stand for another address than the one on which a local server listens.
btkNetAddress withHost(const btkNetAddress& address) {
  return address.HasHost() ? address : btkNetAddress(address.port, "localhost");
}

template <class Stream>
bool connect(Stream* stream, const btkNetAddress& server, const btkTimeVal& timeOut) {
  return !server.HasStatus() && stream->Connect(withHost(server), timeOut);
}

bool say(btkSocketStream* stream, char command) {
  *stream << command << btkFlush;
  return stream->IsGood();
}

bool ask(btkTimedSocketStream* stream, const btkNetAddress& server, Command command) {
  return connect(stream, server, kAnswerTime) && say(stream, command);
}

}  // namespace

// ---- Commands

btkServe btkNetServer::ProcessRequest(btkSocketStream& connection) {
  switch (readCommand(connection)) {
    case PING:
      connection << char(1) << btkFlush;
      return btkServe::Done;
    case VERSION:
      // The length travels in one byte, so the text may have at most 255 characters.
      connection << static_cast<uint8_t>(kVersion.size());
      connection.Write(kVersion.data(), kVersion.size()).Flush();
      return btkServe::Done;
    case STOP:
      return btkServe::Stop;
    default:
      return btkServe::Done;
  }
}

bool btkNetServer::Ping(const btkNetAddress& server) {
  btkTimedSocketStream stream;
  char answer = 0;
  if (ask(&stream, server, PING)) stream >> answer;
  return answer == 1;
}

btkString btkNetServer::GetVersion(const btkNetAddress& server) {
  btkTimedSocketStream stream;
  uint8_t length = 0;
  if (ask(&stream, server, VERSION)) stream >> length;
  std::string text(length, 0);
  // A text that was cut counts as no answer: if the length says 5 and only 3 bytes arrive, the
  // result is empty.
  return stream.Read(text.data(), length) == length ? text.c_str() : "";
}

// Asks a server to end. Returns true if it closed the connection without sending a byte, which is
// how it confirms the request.
bool btkNetServer::Shutdown(const btkNetAddress& server) {
  btkTimedSocketStream stream;
  char answer;
  // Reading 0 bytes isn't enough, because a failed read may look the same. The state must show
  // that the server closed the connection.
  return ask(&stream, server, STOP) && stream.Read(&answer, 1) == 0 &&
         stream.State() == BTK_STREAM_END;
}

bool btkNetServer::Probe(btkSocketStream* stream, const btkNetAddress& peer,
                         const btkTimeVal& timeOut) {
  // The deadline starts before connecting, so both steps share the time: of 5 seconds, 3 spent on
  // connecting leave 2 for the answer.
  const btkDeadline deadline(timeOut);
  char byte = 0;
  if (connect(stream, peer, timeOut) && stream->Socket()->Send(&byte, 1) == 1 &&
      stream->Socket()->WaitFor(deadline.Left(), btkSocket::ToRead) == btkSocket::Ready &&
      stream->Socket()->Receive(&byte, 1) == 1 && byte == 1) {
    return true;
  }
  stream->Close();
  return false;
}

// ---- Sessions

void btkMTSession::OnExit() {
  thrThread::OnExit();
  // Comes last, because ReapSessions may pick up the session as soon as this is set.
  isFinished_ = true;
}

btkServe btkMultiSessionServer::DispatchConnection(std::unique_ptr<btkSocketStream>& connection) {
  ReapSessions();
  switch (readCommand(*connection)) {
    case OPEN_SESSION: {
      std::unique_ptr<btkMTSession> session = CreateSession(std::move(connection));
      if (session && session->Start(thrThread::JOINABLE)) sessions_.push_back(std::move(session));
      return btkServe::Done;
    }
    case STOP_SERVER:
      return btkServe::Stop;
    default:
      return btkServe::Done;
  }
}

btkServe btkMultiSessionServer::OnIdle() {
  ReapSessions();
  return btkServe::Done;
}

void btkMultiSessionServer::ReapSessions() {
  std::erase_if(sessions_, [](const std::unique_ptr<btkMTSession>& session) {
    if (!session->IsFinished()) return false;
    // The thread itself sets isFinished_ while it is still ending, so its real end must be awaited
    // before the session is destroyed.
    session->Wait();
    return true;
  });
}

void btkMultiSessionServer::EndAllSessions() {
  const win::Unendable unendable;
  // This doesn't ask the sessions to end. Without a Stop before it, the wait can last as long as a
  // client keeps its session busy.
  for (const std::unique_ptr<btkMTSession>& session : sessions_) session->Wait();
  sessions_.clear();
}

void btkMultiSessionServer::Shutdown() {
  Stop();  // must come first: from here on the time of slow clients runs out
  EndAllSessions();
}

bool btkMultiSessionServer::OpenSession(btkSocketStream* stream, const btkNetAddress& server,
                                        const btkTimeVal& timeOut) {
  return connect(stream, server, timeOut) && say(stream, OPEN_SESSION);
}

bool btkMultiSessionServer::StopServer(const btkNetAddress& server, btkSocketStream* stream) {
  btkSocketStream own;
  if (!stream) stream = &own;
  return connect(stream, server, kAnswerTime) && say(stream, STOP_SERVER);
}

// ---- Words

btkOStream& operator<<(btkOStream& to, const std::vector<btkString>& words) {
  to << static_cast<int32_t>(words.size());
  for (const btkString& word : words) to << word;
  return to;
}

btkIStream& operator>>(btkIStream& from, std::vector<btkString>& words) {
  words.clear();
  int32_t count = 0;
  from >> count;
  if (count < 0) from.SetState(BTK_STREAM_FAILED);
  // The count is tested first, so that no read waits for a word after the last one. If the count
  // is 3 and only one word arrives, the list holds that word and the stream has failed.
  for (btkString word; count > 0 && from >> word; count--) words.push_back(word);
  return from;
}
