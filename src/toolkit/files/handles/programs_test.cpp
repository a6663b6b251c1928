#include "toolkit/files/handles/programs.h"

#include <gtest/gtest.h>

#include "platform/plat/test_folder.h"
#include "toolkit/files/handles/connections.h"
#include "toolkit/files/handles/stream_record.h"
#include "toolkit/network/address.h"
#include "toolkit/processes/primitives.h"
#include "toolkit/runtime/table.h"

namespace {

std::string restOf(PF_File_Ptr* stream) {
  std::string text;
  char byte;
  while (pfu_fgetc(stream, &byte) == PFU_SUCCESS) text += byte;
  return text;
}

uint32_t endOf(btkProc** process) {
  uint32_t code = 99;
  EXPECT_TRUE(Process_Wait((*process)->handle, &code, true, false));
  zem_free_proc(process);
  return code;
}

}  // namespace

TEST(HandlePipe, EndsWhenItsWriterHasGone) {
  pfuOpenStream writeEnd, readEnd;
  ASSERT_EQ(pfu_pipe(PFU_TEXT, PFU_TEXT, 64, 64, &writeEnd, &readEnd), PFU_SUCCESS);
  EXPECT_EQ(pfu_fputs(writeEnd, "bolt\n"), PFU_SUCCESS);
  EXPECT_EQ(pfu_fflush(writeEnd), PFU_SUCCESS);
  char line[10];
  EXPECT_EQ(pfu_fgets(readEnd, line, sizeof(line)), PFU_SUCCESS);
  EXPECT_STREQ(line, "bolt\n");
  EXPECT_EQ(pfu_ftell(readEnd), -1);
  EXPECT_EQ(pfu_fseek(readEnd, 0, 0), PFU_MISUSE);
  EXPECT_EQ(writeEnd.close(), PFU_SUCCESS);
  EXPECT_EQ(pfu_fgets(readEnd, line, sizeof(line)), PFU_END_OF_FILE);
}

TEST(HandlePrograms, TalkThroughPipes) {
  char command[] = "  cat - /no/such/file \n rest";
  pfuOpenStream toChild, fromChild;
  btkProc* process;
  ASSERT_EQ(pfu_spawn_piped(command, 0, 64, 64, &toChild, &fromChild, &process), PFU_SUCCESS);
  EXPECT_EQ(pfu_fputs(toChild, "bolt\n"), PFU_SUCCESS);
  EXPECT_EQ(toChild.close(), PFU_SUCCESS);  // otherwise `cat` would wait for more input
  const std::string output = restOf(fromChild);
  EXPECT_TRUE(output.starts_with("bolt\n")) << output;
  EXPECT_NE(output.find("/no/such/file"), output.npos) << output;  // error messages arrive as well
  EXPECT_EQ(endOf(&process), 1u);

  char missing[] = "no-such-program";
  EXPECT_EQ(pfu_spawn(missing, &process), PFU_NOT_FOUND);
}

TEST(HandlePrograms, TakeStreamsOfTheCaller) {
  const TestFolder folder;
  folder.write("input", "bolt");
  pfuOpenStream input, output;
  ASSERT_EQ(pfuOpenExisting((folder.path + "input").c_str(), PFU_BINARY, &input), PFU_SUCCESS);
  ASSERT_EQ(pfuOpenEmpty((folder.path + "output").c_str(), PFU_BINARY, &output), PFU_SUCCESS);
  char command[] = "cat";
  btkProc* process;
  ASSERT_EQ(pfu_spawn_with_streams(command, input, output, nullptr, &process), PFU_SUCCESS);
  EXPECT_EQ(endOf(&process), 0u);
  EXPECT_EQ(folder.read("output"), "bolt");
}

TEST(HandleConnection, CarriesBytesBothWays) {
  int32_t port = 0;
  pfu_listener* listener;
  if (pfu_listen(5, &port, &listener) != PFU_SUCCESS) GTEST_SKIP() << "no IPv6 here";
  EXPECT_GT(port, 0);
  pfu_listener* second;
  EXPECT_NE(pfu_listen(5, &port, &second), PFU_SUCCESS);

  constexpr int32_t kBoth = PFU_READ | PFU_WRITE;
  pfuOpenStream client, server;
  ASSERT_EQ(pfu_connect("localhost", port, kBoth, PFU_BINARY, 64, &client), PFU_SUCCESS);
  ASSERT_EQ(pfu_accept(listener, kBoth, PFU_BINARY, 64, &server), PFU_SUCCESS);
  EXPECT_EQ(pfu_fputs(server, "hello\nready\n"), PFU_SUCCESS);
  EXPECT_EQ(pfu_fflush(server), PFU_SUCCESS);
  char line[10];
  EXPECT_EQ(pfu_fgets(client, line, sizeof(line)), PFU_SUCCESS);
  EXPECT_EQ(pfu_fflush(client), PFU_SUCCESS);
  EXPECT_EQ(pfu_fputs(client, "bolt"), PFU_SUCCESS);
  EXPECT_EQ(pfu_fgets(client, line, sizeof(line)), PFU_SUCCESS);
  EXPECT_STREQ(line, "ready\n") << "was received before the client has written";
  EXPECT_EQ(client.close(), PFU_SUCCESS);
  EXPECT_EQ(restOf(server), "bolt");
  EXPECT_EQ(pfu_fseek(server, 0, 0), PFU_MISUSE);
  pfu_close_listener(&listener);
  EXPECT_EQ(pfu_connect("no-such-host.invalid", port, kBoth, PFU_BINARY, 64, &client),
            PFU_NOT_FOUND);
}

// Resolves every host name to two addresses: 127.0.0.2, where nobody answers, and 127.0.0.1.
int findTwoAddresses(const char*, const char*, const win::AddressRecord*,
                     win::AddressRecord** found) {
  static win::SocketAddress addresses[2];
  static win::AddressRecord records[2];
  for (int i = 0; i < 2; i++) {
    btk_addr_resolve(&addresses[i], 0, i == 0 ? "127.0.0.2" : "127.0.0.1", 0);
    records[i] = {0, win::FAMILY_IPV4, 1, 0, 16, nullptr, &addresses[i], nullptr};
  }
  records[0].next = &records[1];
  *found = records;
  return 0;
}

TEST(HandleConnection, IsMadeToWhicheverAddressAnswers) {
  int32_t port = 0;
  pfu_listener* listener;
  if (pfu_listen(5, &port, &listener) != PFU_SUCCESS) GTEST_SKIP() << "no IPv6 here";
  btkRtlFuncs calls;
  calls.set(btk_getaddrinfo, findTwoAddresses);
  calls.set(btk_freeaddrinfo, [](win::AddressRecord*) {});
  calls.set(btk_connect, [](win::Socket socket, const win::SocketAddress* to, int size) {
    return btk_addr_text(*to) == "127.0.0.2" ? -1 : btk_connect.byDefault(socket, to, size);
  });
  btk_rtl_install_overrides(calls);
  pfuOpenStream client;
  EXPECT_EQ(pfu_connect("twin", port, PFU_READ, PFU_BINARY, 64, &client), PFU_SUCCESS);
  btk_rtl_reset_overrides();
  pfu_close_listener(&listener);
}

TEST(HandleConnection, TextsEndWithinAStream) {
  const TestFolder folder;
  pfuOpenStream writeEnd, readEnd;
  ASSERT_EQ(pfu_pipe(PFU_BINARY, PFU_BINARY, 64, 64, &writeEnd, &readEnd), PFU_SUCCESS);
  EXPECT_EQ(pfu_send_file(folder.write("from", "a\r\nb").c_str(), writeEnd), PFU_SUCCESS);
  EXPECT_EQ(pfu_send_file(folder.write("wrong", "c\4d").c_str(), writeEnd), PFU_MISUSE);
  EXPECT_EQ(pfu_send_file((folder.path + "no").c_str(), writeEnd), PFU_NOT_FOUND);
  EXPECT_EQ(writeEnd.close(), PFU_SUCCESS);
  EXPECT_EQ(pfu_recv_file(readEnd, (folder.path + "to").c_str()), PFU_SUCCESS);
  EXPECT_EQ(folder.read("to"), "a\r\nb");
  EXPECT_EQ(pfu_recv_file(readEnd, (folder.path + "rest").c_str()), PFU_END_OF_FILE);
  EXPECT_EQ(folder.read("rest"), "c");
}
