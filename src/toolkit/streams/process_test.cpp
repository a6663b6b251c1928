#include "toolkit/streams/process.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <random>
#include <string>

#include "platform/plat/test_folder.h"
#include "platform/win/process.h"
#include "toolkit/streams/file.h"
#include "toolkit/streams/piped_process.h"

namespace {

const btkTimeVal kForever = btkTimeVal::Infinite();
constexpr uint32_t kAllPipes =
    btkProcess::PIPE_INPUT | btkProcess::PIPE_OUTPUT | btkProcess::PIPE_ERRORS;

std::string allOf(btkIStream& stream) {
  std::ostringstream text;
  stream >> text;
  return text.str();
}

}  // namespace

TEST(Process, ExitCodes) {
  const struct {
    const char* command;
    uint32_t flags, code;
    bool isNormal;
  } cases[] = {{"true", 0, 0, true},
               {"sh -c \"exit 7\"", 0, 7, true},
               {"exit 8", btkProcess::BY_SHELL, 8, true},
               {"sh -c \"kill -9 $$\"", 0, 0x40000009, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.command);
    btkProcess process;
    uint32_t code = 0;
    ASSERT_TRUE(process.Run(c.command, nullptr, c.flags));
    EXPECT_EQ(process.GetState(), btkProcess::State::Ended);
    EXPECT_EQ(process.WaitNormalExit(), c.isNormal);
    EXPECT_TRUE(process.GetExitCode(&code));
    EXPECT_EQ(code, c.code);
    EXPECT_FALSE(process.GetExitCode(&code));
    EXPECT_EQ(process.GetStatus(), btkProcess::NOT_ATTACHED);
    EXPECT_FALSE(process.Wait(btkTimeVal(0, 1000))) << "there is none";
  }
  btkProcess process;
  EXPECT_FALSE(process.Run("/no/such/program", nullptr, 0));
  EXPECT_EQ(process.GetStatus(), btkProcess::NOT_STARTED);
}

TEST(Process, WhatCanBeAskedAndDoneWhileItRuns) {
  btkProcess process, other;
  uint32_t code = 0;
  ASSERT_TRUE(process.Create("sleep 100", "/", btkProcess::OWN_GROUP));
  EXPECT_FALSE(process.GetExitCode(&code));
  EXPECT_EQ(process.GetStatus(), btkProcess::STILL_RUNNING);
  EXPECT_FALSE(process.Wait(btkTimeVal(0, 1000)));
  btkWString image;
  EXPECT_EQ(process.GetImageFileName(&image), 0);
  EXPECT_TRUE(image.EndsWith("sleep") || image.EndsWith("coreutils") || image.EndsWith("busybox"));
  EXPECT_EQ(btkProcess::GetState(process.GetId()), btkProcess::State::Running);

  ASSERT_TRUE(other.Attach(process.GetId()));
  EXPECT_FALSE(other.Attach(process.GetId()));
  EXPECT_EQ(other.GetStatus(), btkProcess::STILL_RUNNING);
  EXPECT_FALSE(other.Interrupt()) << "only who started it knows that it has a group";
  EXPECT_TRUE(process.Interrupt());
  EXPECT_TRUE(other.Wait(kForever));
  EXPECT_FALSE(process.WaitNormalExit());
  EXPECT_FALSE(process.Interrupt());

  ASSERT_TRUE(process.Create("sleep 100", nullptr, 0));
  EXPECT_FALSE(process.Interrupt());
  EXPECT_TRUE(process.Terminate());
  EXPECT_FALSE(process.Terminate());
  EXPECT_TRUE(process.Wait(kForever));
  EXPECT_TRUE(process.GetExitCode(&code));
  EXPECT_EQ(code, 2u);

  ASSERT_TRUE(process.Create("sleep 100", nullptr, 0));
  EXPECT_FALSE(btkProcess::Kill(process.GetId(), 3)) << "false means that it worked";
  EXPECT_TRUE(process.Wait(kForever));
  EXPECT_TRUE(btkProcess::Kill(process.GetId(), 3));
}

TEST(Process, AnExitEventFollowsItsObject) {
  btkProcess process;
  btkProcess::ExitEvent event(&process);
  EXPECT_FALSE(event.Wait(btkTimeVal(0, 1000)));
  for (int i = 0; i < 3; i++) {
    uint32_t code;
    ASSERT_TRUE(process.Create("cat", nullptr, btkProcess::OWN_GROUP));
    EXPECT_TRUE(process.Terminate() || process.GetState() == btkProcess::State::Ended);
    EXPECT_TRUE(event.Wait(kForever));
    EXPECT_TRUE(process.GetExitCode(&code));
  }
}

TEST(Process, FilesAsStreamsOfAChild) {
  const TestFolder folder;
  folder.write("in", "b\na\n");
  btkFileStream in, out, closed;
  ASSERT_TRUE(in.OpenRead((folder.path + "in").c_str()));
  ASSERT_TRUE(out.OpenCreate((folder.path + "out").c_str()));
  btkProcess process;
  ASSERT_TRUE(process.Create("sort", nullptr, in, out, btkProcess::StdStream, 0));
  EXPECT_TRUE(process.Wait(kForever));
  EXPECT_EQ(folder.read("out"), "a\nb\n");

  const struct {
    btkProcess::IStream& input;
    btkProcess::OStream &output, &errors;
    int32_t status;
  } cases[] = {{closed, out, out, 129}, {in, closed, out, 130}, {in, out, closed, 131}};
  for (const auto& c : cases) {
    EXPECT_FALSE(process.Create("sort", nullptr, c.input, c.output, c.errors, 0));
    EXPECT_EQ(process.GetStatus(), c.status);
  }
}

TEST(Process, AChildGoesOnWhereItsParentWas) {
  const TestFolder folder;
  folder.write("in", "one\ntwo\nthree\n");
  for (btkIOSerializer* serializer :
       {btkAsciiSerializer::Instance(), btkBinarySerializer::Instance()}) {
    btkFileStream in, out;
    ASSERT_TRUE(in.OpenRead((folder.path + "in").c_str(), serializer));
    ASSERT_TRUE(out.OpenCreate((folder.path + "out").c_str(), serializer));
    char line[4];
    EXPECT_EQ(in.Read(line, 4), 4);
    out.Write("<", 1);
    btkProcess process;
    ASSERT_TRUE(process.Create("cat", nullptr, in, out, btkProcess::StdStream, 0));
    EXPECT_TRUE(process.Wait(kForever));
    out.Write(">", 1);
    EXPECT_EQ(in.Read(line, 4), 0) << "the child has read the rest";
    EXPECT_TRUE(out.Close());
    EXPECT_EQ(folder.read("out"), "<two\nthree\n>");
  }
}

TEST(Process, AnIdInAFile) {
  const std::string name = "process_test" + std::to_string(getpid());
  const std::string path = btkProcess::PidFilePath(name.c_str()).MB();
  btkProcess process;
  EXPECT_FALSE(process.AttachPidFile(name.c_str()));
  EXPECT_TRUE(btkProcess::WritePidFile(name.c_str()));
  EXPECT_TRUE(btkProcess::WritePidFile(name.c_str()));
  EXPECT_TRUE(process.AttachPidFile(name.c_str()));
  EXPECT_EQ(process.GetId(), uint32_t(getpid()));
  process.Close();

  // A file that an earlier process left, whose id this process has now.
  btkFSEntryInfo file(path.c_str());
  const timespec longAgo[] = {{1000000000, 0}, {1000000000, 0}};
  const std::string linuxPath = std::filesystem::temp_directory_path() / (name + ".pid");
  ASSERT_EQ(utimensat(AT_FDCWD, linuxPath.c_str(), longAgo, 0), 0);
  EXPECT_FALSE(process.AttachPidFile(name.c_str()));
  EXPECT_EQ(process.GetState(), btkProcess::State::None);

  // A symbolic link that another user made isn't followed.
  const TestFolder folder;
  folder.write("precious", "x");
  EXPECT_TRUE(btkProcess::RemovePidFile(name.c_str()));
  EXPECT_FALSE(btkProcess::RemovePidFile(name.c_str()));
  std::filesystem::create_symlink(folder.path + "precious", linuxPath);
  EXPECT_TRUE(btkProcess::WritePidFile(name.c_str()));
  EXPECT_EQ(folder.read("precious"), "x");
  EXPECT_TRUE(btkProcess::RemovePidFile(name.c_str()));
}

TEST(Process, TheShellReadsLines) {
  const TestFolder folder;
  const std::string lines = "cd " + folder.path + "\necho one >out\necho two >>out";
  EXPECT_TRUE(btkProcess::RunShell(lines.c_str(), true));
  EXPECT_EQ(folder.read("out"), "one\ntwo\n");
}

// ---- Pipes

TEST(PipedProcess, ThreeStreams) {
  btkPipedProcess process;
  ASSERT_TRUE(
      process.CreatePiped("cat; echo no >&2; exit 3", nullptr, kAllPipes | btkProcess::BY_SHELL));
  process.Input() << "some " << 42;
  EXPECT_TRUE(process.Input().Close());
  EXPECT_TRUE(process.Wait(kForever));
  uint32_t code = 0;
  EXPECT_TRUE(process.GetExitCode(&code));
  EXPECT_EQ(code, 3u);
  EXPECT_EQ(allOf(process.Output()), "some 42") << "also after the end";
  EXPECT_EQ(allOf(process.Errors()), "no\n");
}

TEST(PipedProcess, ChildrenThatDontDoTheirPart) {
  const std::string much(1 << 20, 'x');
  const struct {
    const char* name;
    const char* command;
  } cases[] = {{"closes early", "exec <&-; exec sleep 100"},
               {"ends", "exit 0"},
               {"is killed", "kill -9 $$"},
               {"never reads", "exec sleep 100"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    btkPipedProcess process;
    ASSERT_TRUE(process.CreatePiped(c.command, nullptr, kAllPipes | btkProcess::BY_SHELL));
    process.Input().SetTimeout(btkTimeVal(0, 50000));
    process.Input().Write(much.data(), much.size());
    EXPECT_EQ(process.Input().State(), BTK_STREAM_BAD);
    process.Terminate();
    EXPECT_EQ(allOf(process.Output()), "");
    EXPECT_TRUE(process.Wait(kForever));
  }
}

TEST(PipedProcess, OneLoopKeepsBothDirectionsGoing) {
  std::string sent, got;
  std::mt19937 random(1);
  while (sent.size() < 500000) sent += static_cast<char>(random());
  btkPipedProcess process;
  ASSERT_TRUE(
      process.CreatePiped("cat", nullptr, btkProcess::PIPE_INPUT | btkProcess::PIPE_OUTPUT));
  btkOCLStream::Event canWrite(&process.Input());
  btkICLStream::Event canRead(&process.Output());
  btkEvent::List events;
  events.push_back(&canWrite);
  events.push_back(&canRead);
  for (size_t written = 0; got.size() < sent.size();) {
    ASSERT_GT(btkEventProcessor::Wait(events, kForever, kForever), 0);
    if (canWrite.IsSignalled()) {
      const size_t count = std::min<size_t>(4096, sent.size() - written);
      process.Input().Write(&sent[written], count).Flush();
      written += count;
      if (written == sent.size()) process.Input().Close();
    }
    while (process.Output().CheckInput() == btkInput::Waiting) {
      char piece[5000];
      got.append(piece, process.Output().Read(
                            piece, std::min<int64_t>(process.Output().Available(), 5000)));
    }
  }
  EXPECT_TRUE(got == sent);
}
