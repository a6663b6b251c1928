/*
 * Checks the counting, symbol lookup and refusals of the library loader against two small
 * libraries, and asks the system itself whether they are still loaded.
 */
#include "foundation/dso/shared_object.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include "foundation/dpg/error.h"

namespace {

// RTLD_NOLOAD finds a library only if it is already loaded. A hit adds a reference, which dlclose
// gives back; otherwise the test itself would keep the library loaded.
bool isLoaded(const char* name) {
  void* module = dlopen(name, RTLD_NOW | RTLD_NOLOAD);
  if (module) dlclose(module);
  return module != nullptr;
}

TEST(dsoFile, IsLoadedOnceForAllUsers) {
  dsoFile* first = dsoFileOpen(SAMPLE, true);
  ASSERT_NE(first, nullptr);
  EXPECT_EQ(dsoFileOpen(SAMPLE, false), first);
  EXPECT_EQ(first->refCount, 2);
  dsoFile* other = dsoFileOpen(PLAIN_SAMPLE, false);
  ASSERT_NE(other, nullptr);

  EXPECT_EQ(dsoFileGetInfo(first), 362);
  // Opened without `requireInfo`, so its `info` is null.
  EXPECT_EQ(dsoFileGetInfo(other), 0);
  auto* answer = reinterpret_cast<int (*)()>(dsoFileGetSymbolAddress(first, "answer"));
  ASSERT_NE(answer, nullptr);
  EXPECT_EQ(answer(), 42);
  EXPECT_EQ(dsoFileGetSymbolAddress(first, "question"), nullptr);

  EXPECT_EQ(dsoFileClose(first), 0);
  // One of two uses remains.
  EXPECT_TRUE(isLoaded(SAMPLE));
  EXPECT_EQ(dsoFileClose(first), 0);
  EXPECT_FALSE(isLoaded(SAMPLE));
  EXPECT_EQ(dsoFileClose(other), 0);
}

TEST(dsoFile, WhatCannotBeUsedIsRefused) {
  EXPECT_EQ(dsoFileOpen("absent.so", false), nullptr);
  EXPECT_EQ(dpgErrorGetLastCode(), 14000);
  EXPECT_EQ(dsoFileOpen(PLAIN_SAMPLE, true), nullptr);
  EXPECT_EQ(dpgErrorGetLastCode(), 14001);
  EXPECT_FALSE(isLoaded(PLAIN_SAMPLE)) << "a refused library doesn't stay";
}

}  // namespace
