#include <algorithm>
#include <charconv>
#include <utility>

#include "toolkit/network/address_text.h"
#include "toolkit/network/ftp.h"

namespace {

constexpr int32_t kPassive = 227, kExtendedPassive = 229, kPortTaken = 200, kBrokenOff = 426;
constexpr int32_t kAlreadyOpen = 125, kOpening = 150;

// Returns the number at the start of `text`, which must be followed by `end`, and removes both.
// Returns -1 if there is no such number or if it is greater than `largest`.
int numberUntil(std::string_view* text, char end, int largest) {
  int number = -1;
  const auto [next, error] = std::from_chars(text->data(), text->data() + text->size(), number);
  const size_t length = next - text->data();
  if (error != std::errc() || text->substr(length, 1) != std::string_view(&end, 1)) return -1;
  text->remove_prefix(length + 1);
  return number >= 0 && number <= largest ? number : -1;
}

// Parses "(10,1,2,3,4,1)" without the first parenthesis: an address and its port in two bytes.
// Returns false if the text has another form.
bool parsePassive(std::string_view text, btkNetAddress* address) {
  int fields[6];
  for (int i = 0; i < 6; i++) {
    fields[i] = numberUntil(&text, i < 5 ? ',' : ')', 255);
    if (fields[i] < 0) return false;
  }
  btkString host;
  host.Format("%d.%d.%d.%d", fields[0], fields[1], fields[2], fields[3]);
  address->SetHost(host.c_str());
  address->port = fields[4] * 256 + fields[5];
  return address->port > 0;
}

// Parses "(|||1025|)" without the first parenthesis: a port of the server's own host. Returns false
// if the text has another form.
bool parseExtendedPassive(std::string_view text, btkNetAddress* address) {
  if (!text.starts_with("|||")) return false;
  text.remove_prefix(3);
  address->port = numberUntil(&text, '|', 65535);
  return address->port > 0;
}

}  // namespace

ftpResult ftpConnection::SetImageType(bool isImage) {
  isImage_ = isImage;
  return ftpOk;
}

// ---- Addresses

ftpResult ftpConnection::Passive(btkNetAddress* address, const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  *reply = {};
  if (!address) return ftpFailed;
  const bool isIPv4 = control_ && control_->Family() == win::FAMILY_IPV4;
  const ftpResult result = Execute({isIPv4 ? "PASV" : "EPSV", ""}, budget, reply);
  if (result != ftpOk) return result;
  if (reply->code != (isIPv4 ? kPassive : kExtendedPassive)) return ftpUnexpected;

  std::string_view text = reply->lines[0].view();
  text.remove_prefix(std::min(text.find('('), text.size() - 1) + 1);
  if (isIPv4) return parsePassive(text, address) ? ftpOk : ftpFailed;
  address->SetHost(control_->GetPeerAddressText().c_str());
  return parseExtendedPassive(text, address) ? ftpOk : ftpFailed;
}

ftpResult ftpConnection::Port(const btkNetAddress& address, const ftpBudget& budget,
                              ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  *reply = {};
  win::SocketAddress numeric;
  if (!btkResolveAddress(&numeric, win::FAMILY_IPV4, address.GetHost().c_str(), address.port)) {
    return ftpFailed;
  }
  btkString argument;
  argument.Format("%s,%d,%d", btk_addr_text(numeric).c_str(), address.port / 256,
                  address.port % 256);
  argument.Substitute(".", ",");
  const ftpResult result = Execute({"PORT", argument}, budget, reply);
  return result == ftpOk && reply->code != kPortTaken ? ftpUnexpected : result;
}

// ---- Opening

ftpResult ftpConnection::OpenTransfer(const ftpCommand& command, int64_t offset,
                                      const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  // If the last transfer is still open, end it first. Otherwise the server's reply to it would be
  // taken for the reply to the next command.
  ftpResult result = data_ ? EndTransfer(budget, reply) : ftpOk;
  if (result == ftpOk) result = Execute({"TYPE", isImage_ ? "I" : "A"}, budget, reply);
  btkNetAddress address;
  if (result == ftpOk) result = Passive(&address, budget, reply);
  if (result == ftpOk && offset >= 0) {
    btkString text;
    text.Format("%lld", static_cast<long long>(offset));
    result = SendCommand({"REST", text}, budget, reply);
    if (result == ftpOk) result = ftpResultOf(*reply, 3);
  }
  if (result != ftpOk) return result;
  *reply = {};
  if (!WriteCommand(command, budget)) return ftpFailed;
  return connectData(address.port, budget, reply);
}

// Opens the data connection. It always leads to the server's own host, because a hostile server
// could name another machine and use this client to attack it.
ftpResult ftpConnection::connectData(int port, const ftpBudget& budget, ftpReply* reply) {
  win::SocketAddress peer;
  if (!control_->GetPeerAddress(&peer)) return ftpNotConnected;
  btk_addr_set_port(&peer, port);
  auto data = std::make_unique<btkStreamSocket>();
  if (!data->ConnectTo(&peer, 0, budget.Left())) return ftpFailed;
  const ftpResult result = awaitOwnReply(budget, reply);
  if (result != ftpOk) return result;
  if (reply->code == kAlreadyOpen || reply->code == kOpening) {
    data_ = std::move(data);
    return ftpOk;
  }
  return reply->Class() >= 1 && reply->Class() <= 3 ? ftpUnexpected : ftpRefused;
}

ftpResult ftpConnection::Retrieve(const char* path, int64_t offset, const ftpBudget& budget,
                                  ftpReply* reply) {
  return OpenTransfer({"RETR", path}, offset, budget, reply);
}
ftpResult ftpConnection::Store(const char* path, int64_t offset, const ftpBudget& budget,
                               ftpReply* reply) {
  return OpenTransfer({"STOR", path}, offset, budget, reply);
}
ftpResult ftpConnection::Append(const char* path, int64_t offset, const ftpBudget& budget,
                                ftpReply* reply) {
  return OpenTransfer({"APPE", path}, offset, budget, reply);
}

ftpResult ftpConnection::StoreUnique(const char* name, btkString* uniqueName,
                                     const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  *reply = {};
  if (!uniqueName) return ftpFailed;
  const btkString wanted = name;  // `name` may be the text of `uniqueName`
  *uniqueName = "";
  const ftpResult result = OpenTransfer({"STOU", wanted}, -1, budget, reply);
  if (result != ftpOk) return result;
  const std::string_view line = reply->lines[0].view();
  const size_t begin = line.find(wanted.view());
  if (begin == line.npos) {
    Abort(budget);
    return ftpFailed;
  }
  const size_t end = line.find(' ', begin + wanted.view().size());  // the name may have blanks
  *uniqueName = btkString(line.substr(begin, end - begin));
  return ftpOk;
}

// ---- Data

ftpResult ftpConnection::readPiece(char* bytes, int32_t size, int32_t* count,
                                   const ftpBudget& budget) {
  while (*count < size) {
    if (data_->WaitFor(budget.Left(), btkSocket::ToRead) != btkSocket::Ready) return ftpTimeout;
    const int32_t got = data_->Receive(bytes + *count, size - *count);
    if (got <= 0) return got == 0 ? ftpEndOfData : ftpFailed;
    *count += got;
    if (*count < size && budget.HasPassed()) return ftpTimeout;
  }
  return ftpOk;
}

ftpResult ftpConnection::Read(void* buffer, int32_t size, int32_t* count, const ftpBudget& budget) {
  *count = 0;
  if (!control_) return ftpNotConnected;
  if (!data_) return ftpNoTransfer;
  const ftpResult result = readPiece(static_cast<char*>(buffer), size, count, budget);
  const char* const how = result == ftpEndOfData ? ", EOF"
                          : result == ftpTimeout ? ", TIMEOUT"
                          : result == ftpFailed  ? ", FAILED"
                                                 : "";
  ftpTrace("==> READ (%d --> %d)%s", size, *count, how);
  return result;
}

ftpResult ftpConnection::Write(const void* buffer, int32_t size, int32_t* count,
                               const ftpBudget& budget) {
  *count = 0;
  if (!control_) return ftpNotConnected;
  if (!data_) return ftpNoTransfer;
  const char* const bytes = static_cast<const char*>(buffer);
  while (*count < size) {
    // A server doesn't send anything over the data connection during an upload. So if there is
    // something to read, it is the end of the connection.
    if (data_->WaitFor(btkTimeVal(), btkSocket::ToRead) == btkSocket::Ready) return ftpFailed;
    if (data_->WaitFor(budget.Left(), btkSocket::ToWrite) != btkSocket::Ready) return ftpTimeout;
    data_->SetSendTimeout(budget.Left());
    const int32_t piece = data_->Send(bytes + *count, size - *count);
    if (piece <= 0) return budget.HasPassed() ? ftpTimeout : ftpFailed;
    *count += piece;
    if (*count < size && budget.HasPassed()) return ftpTimeout;
  }
  return ftpOk;
}

ftpResult ftpConnection::EndTransfer(const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  *reply = {};
  if (!data_) return ftpNoTransfer;
  data_.reset();
  if (closing_) {
    *reply = *std::exchange(closing_, std::nullopt);
    return ftpOk;
  }
  if (!control_) return ftpNotConnected;
  for (;;) {  // replies to earlier commands that timed out may come first
    const ftpResult result = awaitReply(budget, reply);
    if (result != ftpOk || endsTransfer(*reply, budget)) return result;
  }
}

ftpResult ftpConnection::Abort(const ftpBudget& budget, ftpReply* reply) {
  ftpReply own;
  if (!reply) reply = &own;
  const ftpCommand command = {"ABOR", "", true};
  if (!data_) return Execute(command, budget, reply);
  // If there is a reply already, the transfer has ended by itself and needn't be aborted.
  if (closing_ || HasPendingReply()) {
    const ftpResult result = EndTransfer(budget, reply);
    return result == ftpOk ? ftpResultOf(*reply, 2) : result;
  }
  *reply = {};
  if (!control_ || !WriteCommand(command, budget)) return control_ ? ftpFailed : ftpNotConnected;

  // The server sends two replies. The first one, which is read here, belongs to the transfer, and
  // the second one to the command ABOR. The transfer may have been completed before ABOR arrived.
  ftpResult result = awaitReply(budget, reply);
  if (result != ftpOk) return result;
  closing_ = *reply;
  const bool isBrokenOff = reply->code == kBrokenOff;
  if (isBrokenOff) {
    data_.reset();
    closing_.reset();
  }
  const btkTimeVal patience = isBrokenOff ? btkTimeVal::Infinite() : btkTimeVal(1, 0);
  result = awaitReply(std::min(budget.Left(), patience), reply);
  if (result == ftpTimeout && !isBrokenOff) {  // some servers send a single reply for both
    owed_ = 0;
    doubt_ = Doubt::Open;
    *reply = *closing_;
    result = ftpOk;
  }
  return result == ftpOk ? ftpResultOf(*reply, 2) : result;
}
