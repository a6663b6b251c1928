#include "toolkit/network/ftp.h"

#include <algorithm>
#include <atomic>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <iterator>

#include "platform/plat/ascii.h"
#include "toolkit/runtime/streams.h"

namespace {

constexpr size_t kLongestReply = 65536;
constexpr int32_t kReady = 220, kActionDone = 250, kPath = 257, kNewName = 350, kUnknown = 500;

std::atomic<bool> isTraced = false;

// Returns the next line without its line feed and removes it from `bytes`.
std::string_view nextLine(std::string_view* bytes) {
  const size_t end = bytes->find('\n');
  const std::string_view line = bytes->substr(0, end);
  bytes->remove_prefix(end == bytes->npos ? bytes->size() : end + 1);
  return line;
}

bool codeOf(std::string_view line, int32_t* code) {
  return btkString(line.substr(0, 3)).ToInt(code);
}

bool goesOn(std::string_view line) { return line.size() > 3 && line[3] == '-'; }

// Gets the path from a server's reply such as: 257 "/a b" is the current folder. A quote inside the
// path is doubled. Returns false if the reply contains no path.
bool pathOf(std::string_view line, btkString* path) {
  const size_t begin = line.find('"');
  if (begin == line.npos) return false;
  std::string text;
  for (size_t at = begin + 1; at < line.size(); at++) {
    if (line[at] == '"' && line.substr(at + 1, 1) != "\"") {
      *path = text.c_str();
      return true;
    }
    if (line[at] == '"') at++;
    text += line[at];
  }
  return false;
}

}  // namespace

const char* ftpAnonymousPassword = "guestuser@quietboxz";

// ---- The trace

void ftpConnection::SetTrace(bool on) { isTraced = on; }
bool ftpConnection::GetTrace() { return isTraced; }

void ftpTrace(const char* format, ...) {
  if (!isTraced) return;
  btkString line;
  va_list arguments;
  va_start(arguments, format);
  line.AssignVFormat(format, arguments);
  va_end(arguments);
  fprintf(btk_stderr(), "%s\n", line.c_str());
  fflush(btk_stderr());
}

// ---- Replies

size_t ftpConnection::ReadReply(std::string_view bytes, bool isEnd, ftpReply* reply) {
  *reply = {};
  std::string_view rest = bytes;
  for (bool isWhole = false; !isWhole;) {
    if (rest.find('\n') == rest.npos && !isEnd) return 0;
    if (rest.empty()) {  // the connection ended within the reply, so its code can't be trusted
      reply->code = 0;
      break;
    }
    std::string line(nextLine(&rest));
    std::erase(line, '\r');
    int32_t code = 0;
    const bool hasCode = codeOf(line, &code);
    if (reply->lines.IsEmpty()) {
      reply->code = code;
      isWhole = !hasCode || !goesOn(line);
    } else {
      isWhole = hasCode && code == reply->code && !goesOn(line);
    }
    reply->lines.Append(btkString(line.c_str()));
  }
  return bytes.size() - rest.size();
}

bool ftpConnection::receive() {
  char piece[4096];
  const int32_t count = control_->Receive(piece, sizeof(piece));
  if (count > 0) input_.append(piece, count);
  return count > 0;
}

ftpConnection::Input ftpConnection::checkInput() {
  if (!control_) return Input::Closed;
  if (!input_.empty()) return Input::Waiting;
  if (control_->WaitFor(btkTimeVal(), btkSocket::ToRead) != btkSocket::Ready) return Input::Idle;
  return receive() ? Input::Waiting : Input::Closed;
}

// Waits for the next reply. A reply that is incomplete when the time is over stays in `input_` for
// the next call.
ftpResult ftpConnection::awaitReply(const ftpBudget& budget, ftpReply* reply) {
  for (bool isEnd = false;;) {
    if (const size_t length = ReadReply(input_, isEnd, reply)) {
      input_.erase(0, length);
      if (owed_ > 0 && reply->Class() != 1) owed_--;
      if (doubt_ == Doubt::Asked && reply->Class() == 2 && !ftpIsClosing(reply->code)) {
        doubt_ = Doubt::None;
        owed_ = 0;
      }
      for (const btkString& line : reply->lines) ftpTrace("<-- %s", line.c_str());
      return ftpOk;
    }
    *reply = {};
    if (isEnd) return ftpNotConnected;
    if (input_.size() >= kLongestReply) {
      control_.reset();
      return ftpFailed;
    }
    if (control_->WaitFor(budget.Left(), btkSocket::ToRead) != btkSocket::Ready) return ftpTimeout;
    isEnd = !receive();
  }
}

bool ftpIsClosing(int32_t code) {
  constexpr int32_t kCodes[] = {225, 226, 250, 425, 426, 451, 452, 551, 552};
  return std::find(std::begin(kCodes), std::end(kCodes), code) != std::end(kCodes);
}

// Looks at the server's next reply without removing it, so that the next call finds it again.
// Returns false when the server says nothing for a second.
bool ftpConnection::peekReply(const ftpBudget& budget, ftpReply* reply) {
  const ftpBudget patience(std::min(budget.Left(), btkTimeVal(1, 0)));
  while (!ReadReply(input_, false, reply)) {
    if (input_.size() >= kLongestReply ||
        control_->WaitFor(patience.Left(), btkSocket::ToRead) != btkSocket::Ready || !receive()) {
      return false;
    }
  }
  return true;
}

// Returns whether a reply that was just read ends the file transfer; otherwise it answers a
// command. Most codes occur in only one of these cases. But some servers end a transfer with 250,
// which is also the answer to DELE and other commands. Then the next reply decides: if it answers a
// command, this one has ended the transfer.
bool ftpConnection::endsTransfer(const ftpReply& reply, const ftpBudget& budget) {
  if (owed_ == 0) return true;
  if (reply.code != kActionDone) return ftpIsClosing(reply.code);
  ftpReply next;
  return peekReply(budget, &next) && (next.code == kActionDone || !ftpIsClosing(next.code));
}

// If the reply belongs to the end of the open file transfer, keeps it for EndTransfer and returns
// true.
bool ftpConnection::keepIfClosing(const ftpReply& reply, const ftpBudget& budget) {
  if (!data_ || closing_ || !endsTransfer(reply, budget)) return false;
  closing_ = reply;
  return true;
}

// Waits for the reply to the last command and skips the replies to earlier ones. The reply to an
// open transfer may arrive at any moment; it is stored for EndTransfer.
ftpResult ftpConnection::awaitOwnReply(const ftpBudget& budget, ftpReply* reply) {
  for (;;) {
    const bool isOwn = owed_ <= (data_ && !closing_ ? 2 : 1);
    const ftpResult result = awaitReply(budget, reply);
    if (result != ftpOk || (!keepIfClosing(*reply, budget) && isOwn)) return result;
  }
}

// After the command ABOR, which ends a transfer, some servers send two replies. This skips the
// second one, so that the next command doesn't take it for its own reply. For that it sends the
// command TYPE, whose reply can't be mistaken for the one to ABOR.
ftpResult ftpConnection::clearDoubt(const ftpBudget& budget) {
  if (!control_) return ftpNotConnected;
  if (doubt_ == Doubt::Open) {
    if (!WriteCommand({"TYPE", isImage_ ? "I" : "A"}, budget)) return ftpFailed;
    doubt_ = Doubt::Asked;
  }
  ftpReply dropped;
  ftpResult result = ftpOk;
  while (doubt_ != Doubt::None && result == ftpOk) result = awaitReply(budget, &dropped);
  return result;
}

bool ftpConnection::WaitReply(const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  return control_ && awaitReply(budget, reply ? reply : &own) == ftpOk;
}

bool ftpConnection::HasPendingReply() { return checkInput() == Input::Waiting; }

bool ftpConnection::CheckConnection() {
  constexpr int kMostDropped = 1000;  // a server could send replies for ever
  ftpReply dropped;
  for (int i = 0; i < kMostDropped && checkInput() == Input::Waiting; i++) {
    if (awaitReply(btkTimeVal(), &dropped) != ftpOk) break;
    keepIfClosing(dropped, btkTimeVal());
  }
  return control_ && checkInput() != Input::Closed;
}

ftpResult ftpResultOf(const ftpReply& reply, int32_t expectedClass) {
  if (reply.Class() == expectedClass) return ftpOk;
  return reply.Class() >= 1 && reply.Class() <= 3 ? ftpUnexpected : ftpRefused;
}

// ---- Commands

bool ftpConnection::WriteCommand(const ftpCommand& command, const ftpBudget& budget) {
  std::string line = command.word;
  const size_t wordLength = line.size();
  if (!command.argument.IsEmpty()) line.append(" ").append(command.argument.c_str());
  if (line.find_first_of("\r\n") != line.npos) return false;
  const bool isSecret = plat::IsSameIgnoringCase(command.word, "PASS");
  ftpTrace("--> %s", isSecret ? line.substr(0, wordLength).c_str() : line.c_str());

  if (!control_->SetSendTimeout(budget.Left())) return false;
  // These bytes are signals of the Telnet protocol. They make a server look at its commands during
  // a transfer.
  if (command.isUrgent) {
    constexpr struct {
      uint8_t byte;
      bool isUrgent;
    } kInterrupt[] = {{255, false}, {244, false}, {255, true}, {242, true}};
    for (const auto& each : kInterrupt) control_->Send(&each.byte, 1, each.isUrgent);
  }
  line += "\r\n";
  for (size_t sent = 0; sent < line.size();) {
    const int32_t count = control_->Send(&line[sent], static_cast<int32_t>(line.size() - sent));
    if (count <= 0) return false;
    sent += count;
  }
  owed_++;
  return true;
}

ftpResult ftpConnection::SendCommand(const ftpCommand& command, const ftpBudget& budget,
                                     ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  *reply = {};
  if (doubt_ != Doubt::None) {
    const ftpResult result = clearDoubt(budget);
    if (result != ftpOk) return result;
  }
  switch (checkInput()) {
    case Input::Closed:
      return ftpNotConnected;
    case Input::Waiting: {  // the server said goodbye, or a reply came too late
      const ftpResult result = awaitReply(budget, reply);
      if (result == ftpOk) keepIfClosing(*reply, budget);
      return result == ftpOk ? ftpFailed : result;
    }
    default:
      return WriteCommand(command, budget) ? awaitOwnReply(budget, reply) : ftpFailed;
  }
}

ftpResult ftpConnection::Execute(const ftpCommand& command, const ftpBudget& budget,
                                 ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  const ftpResult result = SendCommand(command, budget, reply);
  return result == ftpOk ? ftpResultOf(*reply, 2) : result;
}

// ---- Connecting

ftpResult ftpConnection::Open(const char* host, int32_t port, const ftpBudget& budget,
                              ftpReply* reply) {
  Close();
  host_ = host;
  port_ = port;
  const ftpResult result = connect(budget, reply);
  if (result != ftpOk) Close();
  return result;
}

ftpResult ftpConnection::connect(const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  *reply = {};
  input_.clear();
  owed_ = 0;
  doubt_ = Doubt::None;
  control_ = std::make_unique<btkStreamSocket>();
  if (!control_->ConnectHost(host_.c_str(), port_, win::FAMILY_ANY, budget.Left())) {
    control_.reset();
    return ftpFailed;
  }
  ftpResult result = awaitReply(budget, reply);
  if (result == ftpOk && reply->code != kReady) result = ftpRefused;
  if (result != ftpOk) {
    Close();
    return result;
  }
  serverKind_ = ANY_SERVER;
  listingStyle_ = ListingStyle::Unknown;
  for (const btkString& line : reply->lines) {
    if (line.Find("GuildFTPd") >= 0) serverKind_ = GUILD;
    if (line.Find("Microsoft FTP Service") >= 0) serverKind_ = MICROSOFT;
    if (serverKind_ != ANY_SERVER) break;
  }
  return ftpOk;
}

void ftpConnection::Close() {
  control_.reset();
  data_.reset();
  input_.clear();
  closing_.reset();
  host_ = user_ = password_ = account_ = currentDir_ = "";
  port_ = -1;
  isImage_ = true;
  canRestart_ = false;
}

ftpResult ftpConnection::Reconnect(bool onlyIfClosed, const ftpBudget& budget, ftpReply* reply) {
  if (reply) *reply = {};
  if (port_ < 0) return ftpNotConnected;
  if (onlyIfClosed && CheckConnection()) return ftpOk;
  data_.reset();
  closing_.reset();
  ftpResult result = connect(budget, reply);
  if (result == ftpOk && !user_.IsEmpty()) result = SendCredentials(budget, reply);
  if (result == ftpOk && !user_.IsEmpty() && !currentDir_.IsEmpty()) {
    result = Execute({"CWD", currentDir_}, budget, reply);
  }
  return result;
}

// ---- Logging in

bool ftpConnection::GetLoginInfo(btkString* user, btkString* password, btkString* account) {
  *user = "anonymous";
  *password = ftpAnonymousPassword;
  *account = "";
  return true;
}

ftpResult ftpConnection::Login(const ftpBudget& budget, ftpReply* reply) {
  if (reply) *reply = {};
  btkString user, password, account;
  if (!GetLoginInfo(&user, &password, &account)) return ftpFailed;
  return Login(user.c_str(), password.c_str(), account.c_str(), budget, reply);
}

ftpResult ftpConnection::Login(const char* user, const char* password, const char* account,
                               const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  isImage_ = true;
  canRestart_ = false;
  user_ = user;
  password_ = password;
  account_ = account ? account : "";
  ftpResult result = SendCredentials(budget, reply);
  if (result != ftpOk) {
    user_ = password_ = account_ = "";
    return result;
  }
  if (PrintDir(&currentDir_, budget, reply) == ftpOk) homeDir_ = currentDir_;
  result = SendCommand({"REST", "0"}, budget, reply);
  if (result == ftpOk && reply->Class() != 3 && reply->code != kUnknown) {
    // Some servers can continue a partial file only in binary mode, while a connection starts in
    // text mode.
    result = SendCommand({"TYPE", "I"}, budget, reply);
    if (result == ftpOk) result = SendCommand({"REST", "0"}, budget, reply);
  }
  canRestart_ = result == ftpOk && reply->Class() == 3;
  return result;
}

ftpResult ftpConnection::SendCredentials(const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  for (const ftpCommand& command :
       {ftpCommand{"USER", user_}, {"PASS", password_}, {"ACCT", account_}}) {
    const ftpResult result = SendCommand(command, budget, reply);
    if (result != ftpOk) return result;
    if (reply->Class() != 3) break;
  }
  return ftpResultOf(*reply, 2);
}

// ---- Folders and files

ftpResult ftpConnection::enterDir(const ftpCommand& command, const ftpBudget& budget,
                                  ftpReply* reply) {
  const ftpResult result = Execute(command, budget, reply);
  return result == ftpOk ? PrintDir(&currentDir_, budget, reply) : result;
}

ftpResult ftpConnection::ChangeDir(const char* path, const ftpBudget& budget, ftpReply* reply) {
  return enterDir({"CWD", path}, budget, reply);
}

ftpResult ftpConnection::ChangeDirUp(const ftpBudget& budget, ftpReply* reply) {
  return enterDir({"CDUP", ""}, budget, reply);
}

ftpResult ftpConnection::PrintDir(btkString* path, const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  *reply = {};
  if (!path) return ftpFailed;
  const ftpResult result = Execute({"PWD", ""}, budget, reply);
  if (result != ftpOk) return result;
  if (reply->code != kPath) return ftpUnexpected;
  return pathOf(reply->lines[0].view(), path) ? ftpOk : ftpFailed;
}

ftpResult ftpConnection::MakeDir(const char* path, const ftpBudget& budget, ftpReply* reply) {
  return Execute({"MKD", path}, budget, reply);
}
ftpResult ftpConnection::RemoveDir(const char* path, const ftpBudget& budget, ftpReply* reply) {
  return Execute({"RMD", path}, budget, reply);
}
ftpResult ftpConnection::Delete(const char* path, const ftpBudget& budget, ftpReply* reply) {
  return Execute({"DELE", path}, budget, reply);
}
ftpResult ftpConnection::Noop(const ftpBudget& budget, ftpReply* reply) {
  return Execute({"NOOP", ""}, budget, reply);
}
ftpResult ftpConnection::Quit(const ftpBudget& budget, ftpReply* reply) {
  return Execute({"QUIT", ""}, budget, reply);
}

ftpResult ftpConnection::Rename(const char* from, const char* to, const ftpBudget& budget,
                                ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  const ftpResult result = SendCommand({"RNFR", from}, budget, reply);
  if (result != ftpOk || reply->code != kNewName) {
    return result == ftpOk ? ftpResultOf(*reply, 2) : result;
  }
  return Execute({"RNTO", to}, budget, reply);
}
