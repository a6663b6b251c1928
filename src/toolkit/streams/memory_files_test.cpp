#include "toolkit/streams/memory_files.h"

#include <gtest/gtest.h>

#include <random>

#include "platform/plat/test_folder.h"
#include "toolkit/streams/search_path.h"

namespace {

struct Told : btkMemFS {
  ~Told() override { Clear(); }
  void OnCreate(btkMFSEntry* entry) override { note("+", entry); }
  void OnDelete(btkMFSEntry* entry) override { note("-", entry); }
  void note(const char* sign, btkMFSEntry* entry) {
    btkString path;
    entry->GetFullPath(&path);
    log += sign + std::string(path.c_str()) + " ";
    count += *sign == '+' ? 1 : -1;
  }
  std::string takeLog() { return std::exchange(log, ""); }
  std::string log;
  int count = 0;
};

}  // namespace

TEST(MemoryFiles, TheFileSystemIsTold) {
  Told files;
  for (const char* path : {static_cast<const char*>(nullptr), "", "a", "a/b"}) {
    EXPECT_FALSE(files.Lookup(path) || files.MakeDir(path) || files.CreateFile(path) ||
                 files.Remove(path));
  }
  EXPECT_EQ(files.takeLog(), "");
  EXPECT_FALSE(files.Lookup("/x"));
  EXPECT_EQ(files.takeLog(), "+/ ");
  EXPECT_TRUE(files.MakeDir("/a//b/c/"));
  EXPECT_EQ(files.takeLog(), "+/a +/a/b +/a/b/c ");
  EXPECT_TRUE(files.CreateFile("/a/f"));
  EXPECT_TRUE(files.CreateFile("/a/f"));
  EXPECT_EQ(files.takeLog(), "+/a/f -/a/f +/a/f ");
  EXPECT_FALSE(files.MakeDir("/a/f/x") || files.MakeDir("/a/f") || files.CreateFile("/a/f/x"));
  EXPECT_FALSE(files.CreateFile("/") || files.CreateFile("/a") || files.Remove("/"));
  btkString rest;
  EXPECT_EQ(files.LookupPartial("/a/b/x/y", &rest), files.Lookup("/a/b/"));
  EXPECT_STREQ(rest.c_str(), "/x/y");
  btkMemDir* b = files.MakeDir("/a/b");
  EXPECT_TRUE(b->AddChild(files.Lookup("/a/f")));
  EXPECT_FALSE(b->AddChild(files.Lookup("/a")));
  EXPECT_TRUE(files.Lookup("/a/b/f") && !files.Lookup("/a/f"));
  EXPECT_EQ(files.takeLog(), "");
  EXPECT_TRUE(files.Remove("/a"));
  EXPECT_EQ(files.takeLog(), "-/a -/a/b -/a/b/c -/a/b/f ");
  files.Clear();
  EXPECT_EQ(files.count, 0);
}

TEST(MemoryFiles, AsOnDisk) {
  namespace fs = std::filesystem;
  const TestFolder folder;
  Told files;
  std::mt19937 random(1);
  for (int round = 0; round < 500; round++) {
    std::string path;
    for (int i = random() % 4; i >= 0; i--) path += std::string("/") + "abc"[random() % 3];
    const fs::path onDisk = folder.path + path;
    const int what = random() % 4;
    SCOPED_TRACE(std::to_string(what) + path);
    std::error_code error;
    if (what == 0) {
      fs::create_directories(onDisk, error);
      ASSERT_EQ(files.MakeDir(path.c_str()) != nullptr, fs::is_directory(onDisk, error));
    } else if (what == 1) {
      fs::create_directories(onDisk.parent_path(), error);
      std::ofstream(onDisk) << "x";
      ASSERT_EQ(files.CreateFile(path.c_str()) != nullptr, fs::is_regular_file(onDisk, error));
    } else if (what == 2) {
      const auto count = fs::remove_all(onDisk, error);
      ASSERT_EQ(files.Remove(path.c_str()), !error && count > 0);
    }
    const btkMFSEntry* entry = files.Lookup(path.c_str());
    ASSERT_EQ(entry && entry->IsDir(), fs::is_directory(onDisk, error));
    ASSERT_EQ(entry && !entry->IsDir(), fs::is_regular_file(onDisk, error));
  }
}

TEST(MemoryFiles, FoldersMayBeDeep) {
  std::string path;
  for (int i = 0; i < 200000; i++) path += "/d";
  btkMemFS files;
  EXPECT_TRUE(files.CreateFile(path.c_str()));
  EXPECT_TRUE(files.Remove("/d/d"));
  EXPECT_TRUE(files.MakeDir(path.c_str()));
  files.Clear();
  EXPECT_FALSE(files.Lookup("/d"));
}

TEST(MemoryFiles, Dump) {
  btkMemFS files;
  files.CreateFile("/d/f");
  testing::internal::CaptureStdout();
  files.GetRoot()->Dump();
  EXPECT_EQ(testing::internal::GetCapturedStdout(),
            "/ -> directory\n/d -> directory\n/d/f -> file\n\n\n\n");
}

TEST(SearchPath, NamesAndFiles) {
  btkSearchPath path("a b  a c");
  EXPECT_STREQ(path.Remove("a"), "b c");
  EXPECT_STREQ(path.Append(""), "b c");
  EXPECT_STREQ(path.Append("d"), "b c d");
  EXPECT_STREQ(btkSearchPath("a").Remove("a"), nullptr);
  path.Clear();
  EXPECT_EQ(path.Get(), nullptr);
  EXPECT_TRUE(path.FindFile("f").IsNull());

  const TestFolder folder;
  folder.write("one/f/x", "");
  folder.write("two/f", "");
  const std::string two = folder.path + "two";
  path.Append((folder.path + "one").c_str());
  EXPECT_TRUE(path.FindFile("f").IsNull()) << "a folder";
  path.Append(two.c_str());
  EXPECT_STREQ(path.FindDirectory("f").c_str(), two.c_str());
  EXPECT_STREQ(path.FindFile("f").c_str(), (two + "/f").c_str());
  EXPECT_TRUE(path.FindFile(nullptr).IsNull());
}
