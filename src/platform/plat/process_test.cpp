#include "platform/plat/process.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <cerrno>

#include "platform/plat/time.h"

namespace {

std::string ReadAll(int descriptor) {
  std::string text;
  char buffer[256];
  for (ssize_t n; (n = read(descriptor, buffer, sizeof buffer)) > 0;) text.append(buffer, n);
  return text;
}

TEST(Process, ArgumentsArriveAsTheyAre) {
  plat::Child child;
  ASSERT_TRUE(plat::Start({"printf", "%s|", "a b", "$(id)", "\"; ls"}, plat::CHILD_OUTPUT, &child));
  EXPECT_EQ(ReadAll(child.output), "a b|$(id)|\"; ls|");
  EXPECT_EQ(plat::Wait(child, -1), 0);
  plat::ClosePipes(&child);
}

// A second child that kept the first one's pipe open would leave `cat` waiting for ever.
TEST(Process, APipeEndsWhenItsOwnerClosesIt) {
  plat::Child cat;
  plat::Child other;
  ASSERT_TRUE(plat::Start({"cat"}, plat::CHILD_INPUT | plat::CHILD_OUTPUT, &cat));
  ASSERT_TRUE(plat::Start({"sleep", "60"}, 0, &other));
  EXPECT_EQ(write(cat.input, "x", 1), 1);
  close(cat.input);
  cat.input = -1;
  EXPECT_EQ(ReadAll(cat.output), "x");
  EXPECT_EQ(plat::Wait(cat, 10000), 0);
  EXPECT_EQ(plat::Wait(other, 0), -1);
  plat::Kill(other);
  plat::ClosePipes(&cat);
}

// The pipe stays open as long as `sleep` lives.
TEST(Process, WhatAProgramStartedEndsWithIt) {
  plat::Child shell;
  ASSERT_TRUE(plat::Start({"sh", "-c", "sleep 20; echo late"}, plat::CHILD_OUTPUT, &shell));
  plat::SleepMs(200);
  const int64_t start = plat::TickMs();
  plat::Kill(shell);
  EXPECT_EQ(ReadAll(shell.output), "");
  EXPECT_LT(plat::TickMs() - start, 10000);
  plat::ClosePipes(&shell);
}

TEST(Process, AMissingProgramIsSaid) {
  plat::Child child;
  EXPECT_FALSE(plat::Start({"no-such-program"}, 0, &child));
  EXPECT_EQ(errno, ENOENT);
  EXPECT_NE(plat::FindProgram("cat.exe"), "");
}

}  // namespace
