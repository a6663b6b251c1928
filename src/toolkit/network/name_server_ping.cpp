/*
 * Asks name servers by datagrams and hands their answers to virtual functions. btkNMSProbe works
 * alone with one socket. In btkNMSPingProcessor, Query encodes a record and gives it to Send,
 * which puts the service and a request id in front, sends the bytes to one target after another
 * and then waits. Collect runs in both phases and passes what arrives through receive to OnReply.
 * They share isDone_, which ends sending as well as waiting once a callback returns false.
 */
#include "toolkit/network/name_server_ping.h"

#include <algorithm>

#include "toolkit/network/host_info.h"

using win::SocketAddress;

namespace {

constexpr size_t kRoom = 16384;  // largest datagram in bytes
constexpr int32_t kBetweenSends = 10;
constexpr int kMostTries = 500;

}  // namespace

// An answer counts if it begins with the question including its zero, so "nmsrv2" isn't taken for
// "nmsrv". With 7 seconds there are 7 / 3 + 1 = 3 attempts, with 0 seconds one.
bool btkNMSProbe(const btkNMSAddress& address, const char* service, int32_t seconds) {
  constexpr int32_t kAttempt = 3;
  std::string question(service ? service : "nmsrv");
  question += '\0';
  SocketAddress server;
  btkDatagramSocket socket;
  if (btk_addr_resolve(&server, win::FAMILY_ANY, address.host.c_str(), address.port) !=
          btkAddressStatus::Done ||
      !socket.OpenBroadcast(server.family) || !socket.BindTo(0, nullptr)) {
    return false;
  }
  for (int32_t left = seconds / kAttempt + 1; left > 0; left--) {
    char answer[1024];
    int32_t count;
    SocketAddress sender;
    if (socket.SendTo(server, question.data(), static_cast<int32_t>(question.size())) &&
        socket.WaitFor(btkTimeVal(kAttempt, 0), btkSocket::ToRead) == btkSocket::Ready &&
        socket.ReceiveFrom(&sender, answer, sizeof(answer), &count) &&
        std::string_view(answer, count).starts_with(question)) {
      return true;
    }
  }
  return false;
}

// ---- Questions

btkNMSPingProcessor::btkNMSPingProcessor() : port(btkNMSPort()) {}

bool btkNMSPingProcessor::Query(btkIPAddressFactory* targets, const btkNMSRecord& query,
                                const btkTimeVal& timeOut, const char* service) {
  char bytes[kRoom];
  std::span<char> room = bytes;
  return btkNMSPutRecord(&room, "NMSREQ_QUERY", query) &&
         Send(targets, {bytes, kRoom - room.size()}, timeOut, service);
}

bool btkNMSPingProcessor::Send(btkIPAddressFactory* targets, std::string_view message,
                               const btkTimeVal& timeOut, const char* service) {
  btkString host;
  if (!btk_host_name(&host)) return false;
  service_ = service;
  // Servers send this text back with their answers, so these can be recognised. The number at its
  // end is always 0, because each object of this class has its own sockets.
  requestId_ = std::string("nmsping:") + host.c_str() + '0';
  std::string bytes;
  for (const std::string& text : {service_, requestId_}) bytes.append(text).push_back(0);
  bytes += message;
  // The limit includes the two texts in front, so a message that alone fits into kRoom can still
  // be refused here, before anything is sent.
  if (bytes.size() > kRoom || !targets->Begin()) return false;

  isDone_ = false;
  bool isSent = true;
  for (SocketAddress target; isSent && !isDone_ && targets->Next(&target);) {
    btk_addr_set_port(&target, port);
    isSent = sendTo(target, bytes);
  }
  const auto hasSocket = [](const auto& channel) { return channel.second.socket.IsOpen(); };
  // sendTo can report success even if no socket could be opened. If no family has one, nobody was
  // asked, so the result is corrected.
  if (!channels_.empty() && std::none_of(channels_.begin(), channels_.end(), hasSocket))
    isSent = false;
  targets->End();
  waitForReplies(timeOut);
  channels_.clear();
  return isSent;
}

btkDatagramSocket* btkNMSPingProcessor::GetSocket(int family) {
  btkDatagramSocket* socket = &channels_[family].socket;
  if (!socket->IsOpen()) socket->OpenBroadcast(family);
  return socket;
}

// Sends a datagram. If the system has no buffer for it at the moment, waits and tries again;
// returns false if that lasts too long. Returns true even if the target can't be reached.
bool btkNMSPingProcessor::sendTo(const SocketAddress& target, std::string_view bytes) {
  btkDatagramSocket* socket = GetSocket(target.family);
  bool isSent = false;
  for (int tries = 0; !isSent && tries < kMostTries; tries++) {
    // Collect follows each try, also a successful one. This spaces the datagrams by 10 ms and
    // picks up early answers. 500 tries last about 5 seconds.
    isSent = socket->SendTo(target, bytes.data(), static_cast<int32_t>(bytes.size())) ||
             socket->Status() != btkIOStatus::NoBuffers;
    Collect(kBetweenSends);
  }
  return isSent;
}

// ---- Answers

void btkNMSPingProcessor::waitForReplies(const btkTimeVal& timeOut) {
  const int32_t total = timeOut.ToMilliseconds();
  // A step lasts at least 1 ms: 10 steps in 5 ms become 5, and OnProgress gets 10, 4, 3, 2, 1, 0.
  // If the time is 0, there are no steps, and the division below isn't reached.
  const int32_t steps = steps_ < 1 ? total : std::min(steps_, total);
  if (!isDone_) isDone_ = !OnProgress(steps_);
  for (int32_t left = steps - 1; !isDone_ && left >= 0; left--) {
    Collect(total / steps);
    if (!isDone_) isDone_ = !OnProgress(left);
  }
}

void btkNMSPingProcessor::Collect(int32_t milliseconds) {
  const btkDeadline deadline(btkTimeVal::OfMicroseconds(milliseconds * int64_t{1000}));
  btkEvent::List events;
  // The events point into channels_, so OnReply must not call Send on this object: that would
  // clear the map during the loop.
  for (auto& [family, channel] : channels_) events.push_back(&channel.ready);
  while (!isDone_ && !deadline.HasPassed()) {
    btkEventProcessor::Wait(events, deadline.Left(), btkTimeVal());
    for (auto& [family, channel] : channels_) {
      if (!isDone_ && channel.ready.IsSignalled()) receive(&channel.socket);
    }
  }
}

void btkNMSPingProcessor::receive(btkDatagramSocket* socket) {
  char bytes[kRoom];
  int32_t count;
  SocketAddress sender;
  if (!socket->ReceiveFrom(&sender, bytes, sizeof(bytes), &count)) return;
  // The views point into `bytes`, so OnReply must copy what it wants to keep.
  std::string_view data(bytes, count), service, request;
  if (!btkNMSTakeText(&data, &service) || service != service_) return;
  if (btkNMSTakeText(&data, &request) && request != requestId_) return;
  isDone_ = !OnReply(sender, data);
}

bool btkNMSPingProcessor::HandleAck(const SocketAddress& sender, std::string_view data) {
  std::string request;
  btkNMSRecord record;
  if (!btkNMSTakeRecord(&data, &request, &record) || request != "NMSACK_RECORD") return true;
  return OnRecord(sender, record);
}
