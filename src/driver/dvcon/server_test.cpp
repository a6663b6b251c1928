// Tests a worker and its server: the connection, the request for a new process, and the signals.

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <thread>

#include "driver/dvcon/options.h"
#include "driver/dvcon/start.h"
#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"

namespace {

class Server : public testing::Test {
 protected:
  void SetUp() override {
    dvconReset();
    dpgMessage.console = DPG_CONSOLE_NONE;
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    listener_ = socket(AF_INET, SOCK_STREAM, 0);
    ASSERT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&address), size), 0);
    ASSERT_EQ(listen(listener_, 1), 0);
    ASSERT_EQ(getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size), 0);
    port_ = ntohs(address.sin_port);
    dvconRunState.runMode = DVF_RUN_WORKER;
  }
  void TearDown() override {
    dvconReset();
    for (const int end : {listener_, server_}) {
      if (end >= 0) close(end);
    }
  }
  void connect() {
    ASSERT_EQ(dvconServerConnect("localhost", port_), 0);
    server_ = accept(listener_, nullptr, nullptr);
  }
  void send(const std::string& text) {
    ASSERT_EQ(write(server_, text.data(), text.size()), static_cast<ssize_t>(text.size()));
  }
  std::string receive() {
    char bytes[1024];
    const ssize_t count = recv(server_, bytes, sizeof bytes, MSG_DONTWAIT);
    return std::string(bytes, count > 0 ? static_cast<size_t>(count) : 0);
  }

  int listener_ = -1;
  int server_ = -1;
  int port_ = 0;
};

TEST_F(Server, TalksOverASocket) {
  connect();
  EXPECT_EQ(dvconCommsGet(), DVCON_CHANNEL_SOCKET);
  send("$SERVER$ helper 800\n");
  char line[64];
  EXPECT_EQ(dvconChildReadLine(line, sizeof line), 20);
  EXPECT_STREQ(line, "$SERVER$ helper 800\n");
  dvconChildWrite("WORKER me CAD", 13);
  EXPECT_EQ(receive(), "WORKER me CAD");
}

// A service is asked to end with a signal, whose handler calls the same function.
TEST_F(Server, AWorkerCanBeEndedBetweenTwoJobs) {
  connect();
  EXPECT_FALSE(dvconIdleInterrupt()) << "it is busy";
  std::thread signal([] {
    while (!dvconIdleInterrupt()) std::this_thread::yield();
  });
  char line[64];
  EXPECT_EQ(dvconChildReadLine(line, sizeof line), -1);
  signal.join();
  EXPECT_FALSE(dvconIdleInterrupt()) << "the next signal ends the process at once";
  EXPECT_FALSE(dvconIdleEnd());
}

TEST_F(Server, NobodyListening) {
  close(listener_);
  listener_ = -1;
  EXPECT_EQ(dvconServerConnect("localhost", port_), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 13002);
  EXPECT_EQ(dvconCommsGet(), DVCON_CHANNEL_NONE);
}

TEST_F(Server, TheHelperDecidesAboutANewProcess) {
  const struct {
    const char* name;
    int32_t serverType;
    const char* reply;
    int result;
    int32_t error;
    int32_t runMode;
  } cases[] = {
      {"accepted", DVF_SERVER_HELPER, "$WORKER$ OKAY\n", 0, 0, DVF_RUN_RESTARTING},
      {"second time", DVF_SERVER_HELPER, "$WORKER$ Adapter already restarted once\n", -1, 13040,
       DVF_RUN_WORKER},
      {"refused", DVF_SERVER_HELPER, "$WORKER$ busy\n", -1, 13027, DVF_RUN_WORKER},
      {"no helper", DVF_SERVER_HQN, "", -1, 13025, DVF_RUN_WORKER},
  };
  connect();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    dvconRunState.runMode = DVF_RUN_WORKER;
    dvconRunState.serverType = c.serverType;
    dpgErrorClearLast();
    send(c.reply);
    EXPECT_EQ(dvconServerRestart(), c.result);
    EXPECT_EQ(dpgErrorGetLastCode(), c.error);
    EXPECT_EQ(dvconRunModeGet(), c.runMode);
    EXPECT_EQ(dpgErrors.pendingAction, c.result == 0 ? DPG_ABORT_EXIT : DPG_ABORT_NONE);
    dpgErrors = dpgErrorPolicy();
  }
  EXPECT_THAT(receive(),
              testing::HasSubstr("$MSG$ Cannot restart adapter, helper returned \"busy\""));

  dvconRunState.serverType = DVF_SERVER_HELPER;
  dpgError(13032, 1, "The vault is closed");
  send("$WORKER$ busy\n");
  EXPECT_EQ(dvconServerRestart(), -1);
  EXPECT_STREQ(dpgErrorGetReason(), "The vault is closed") << "not that there is no new process";
}

int hostCalls = 0;
void noteForHost(int) { hostCalls++; }

void (*handlerOf(int number))(int) {
  struct sigaction current;
  sigaction(number, nullptr, &current);
  return current.sa_handler;
}

// The host's handler may save the user's work.
TEST(Signals, AreTheHostsFirst) {
  const auto before = signal(SIGTERM, noteForHost);
  const auto crashes = handlerOf(SIGSEGV);
  dvconRunModeSet(DVF_RUN_INTERACTIVE);
  dvconCoreDumpSetup();
  EXPECT_EQ(handlerOf(SIGTERM), noteForHost);
  EXPECT_EQ(handlerOf(SIGSEGV), crashes);
  dvconRunModeSet(DVF_RUN_WORKER);
  dvconCoreDumpSetup();
  EXPECT_NE(handlerOf(SIGTERM), noteForHost);
  raise(SIGTERM);
  EXPECT_EQ(hostCalls, 1) << "and the job goes on";
  dvconReset();
  EXPECT_EQ(handlerOf(SIGTERM), noteForHost);
  EXPECT_EQ(handlerOf(SIGSEGV), crashes);
  signal(SIGTERM, before);
}

TEST(Signals, EndTheProcessWithAMessage) {
  for (const bool leaveCrashes : {false, true}) {
    const pid_t child = fork();
    if (child == 0) {
      signal(SIGABRT, SIG_DFL);
      if (leaveCrashes) setenv("KSTEL_CORE_DUMP", "1", 1);
      dvconCoreDumpSetup();
      abort();
    }
    int status = 0;
    waitpid(child, &status, 0);
    EXPECT_EQ(WIFSIGNALED(status), leaveCrashes);
    EXPECT_EQ(WEXITSTATUS(status), leaveCrashes ? 0 : 255);
  }
}

}  // namespace
