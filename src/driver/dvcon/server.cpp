// Connects a worker, a process that does jobs, to the server that sends them, and asks the server
// for a new process.

#include <netdb.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"

int dvconServerConnect(const char* host, int port) {
  dvconCommsClose();
  dpgPrint("Connecting to server \"%s\" on port %d\n", host, port);
  const int channel = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
  if (channel < 0) return dpgError(13001, 1, "Failed to create socket\n");

  addrinfo wanted = {};
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  addrinfo* addresses = nullptr;
  int error = EHOSTUNREACH;
  if (getaddrinfo(host, std::to_string(port).c_str(), &wanted, &addresses) == 0) {
    error = connect(channel, addresses->ai_addr, addresses->ai_addrlen) == 0 ? 0 : errno;
    freeaddrinfo(addresses);
  }
  if (error != 0) {
    close(channel);
    return dpgError(13002, 1, "Failed to connect to %s:%d (%d)\n", host, port, error);
  }
  const int on = 1;  // short lines are sent at once, since the server waits for them
  setsockopt(channel, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
  dvconRunState.channel = DVCON_CHANNEL_SOCKET;
  dvconRunState.input = dvconRunState.output = channel;
  dpgPrint("Connection established\n");
  return 0;
}

namespace {

int requestRestart() {
  dvconRun& run = dvconRunState;
  if (run.runMode != DVF_RUN_WORKER || run.serverType != DVF_SERVER_HELPER) {
    return dpgError(13025, 1, "Cannot restart adapter, incorrect mode (%d,%d)\n", run.runMode,
                    run.serverType);
  }
  constexpr char kRestart[] = "$HELPER$ RESTART\n";
  constexpr char kReplyMark[] = "$WORKER$ ";
  const std::string lastError = dpgErrorGetLastText();
  dvconServerMessageSend(strlen(kRestart), kRestart);
  char bytes[128];
  if (dvconChildReadLine(bytes, sizeof bytes) < 0) {
    return dpgError(13026, 1, "dvconServerRestart helper read error, cannot restart worker\n");
  }
  std::string reply = bytes;
  if (reply.starts_with("$WORKER$ OKAY")) {
    run.runMode = DVF_RUN_RESTARTING;
    dpgErrors.jobFailed = true;
    dpgErrors.pendingAction = DPG_ABORT_EXIT;
    dpgPrint("Restarting adapter\n");
    return 0;
  }
  if (reply.ends_with('\n')) reply.pop_back();
  if (reply.starts_with(kReplyMark) && reply.size() > strlen(kReplyMark)) {
    reply.erase(0, strlen(kReplyMark));
  }
  if (reply.find("Adapter already restarted once") != std::string::npos) {
    return dpgError(13040, 1,
                    "Cannot restart adapter, as adapter already restarted once for error \"%s\" \n",
                    lastError.c_str());
  }
  const std::string text = "Cannot restart adapter, helper returned \"" + reply + "\"";
  dvconServerTell(text);
  return dpgError(13027, 1, "%s\n", text.c_str());
}

}  // namespace

int dvconServerRestart() {
  // If the server refuses, that isn't the reason for which the job has failed. dpgErrorGetReason
  // ignores errors after the failure.
  const bool hasReason = *dpgErrorGetReason() != '\0';
  const bool hadFailed = dpgErrors.jobFailed;
  dpgErrors.jobFailed |= hasReason;
  const int result = requestRestart();
  if (result != 0 && hasReason) dpgErrors.jobFailed = hadFailed;
  return result;
}
