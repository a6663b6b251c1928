// For tests: returns the whole output of a program or a stream.
#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "platform/plat/process.h"
#include "toolkit/streams/stream.h"

// Returns the standard output of a program, which must succeed.
inline std::string outputOf(const std::vector<std::string>& command) {
  plat::Child child;
  EXPECT_TRUE(plat::Start(command, plat::CHILD_OUTPUT, &child));
  std::string all;
  char piece[4096];
  for (ssize_t count; (count = read(child.output, piece, sizeof(piece))) > 0;) {
    all.append(piece, count);
  }
  plat::ClosePipes(&child);
  EXPECT_EQ(plat::Wait(child, -1), 0);
  return all;
}

inline std::string readAll(btkIStream& stream) {
  std::string all;
  char piece[100];
  while (const int64_t count = stream.Read(piece, sizeof(piece))) all.append(piece, count);
  return all;
}
