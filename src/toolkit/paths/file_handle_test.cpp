#include "toolkit/paths/file_handle.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>
#include <memory>
#include <string>

#include "platform/plat/test_folder.h"
#include "toolkit/paths/mapping.h"
#include "toolkit/paths/modules.h"
#include "toolkit/test_child.h"

namespace {

// The file's locks as the system lists them, one per line: "WRITE 0 EOF" and so on.
std::string locksOf(const std::string& path) {
  struct stat info;
  if (stat(path.c_str(), &info) != 0) return "no file";
  std::ifstream table("/proc/locks");
  std::string found;
  for (std::string line; std::getline(table, line);) {
    std::istringstream words(line);
    std::string number, kind, how, type, process, file, begin, end;
    words >> number >> kind >> how >> type >> process >> file >> begin >> end;
    if (file.ends_with(":" + std::to_string(info.st_ino)))
      found += type + " " + begin + " " + end + "\n";
  }
  return found;
}

TEST(FileHandle, OpensAsAsked) {
  const TestFolder folder;
  const std::string name = folder.write("old", "12345"), missing = folder.path + "missing";
  const struct {
    const char* why;
    const std::string& name;
    int32_t access, flags;
    btkStatus status;
  } cases[] = {
      {"no such file", missing, BTK_FILE_BOTH, 0, BTK_E_FILE_NOT_FOUND},
      {"no such access", name, 4, 0, BTK_E_INVALID_ARG},
      {"truncated by a reader", name, BTK_FILE_READ, BTK_OPEN_CREATE | BTK_OPEN_TRUNCATE,
       BTK_E_ACCESS_DENIED},
      {"created by a reader", missing, BTK_FILE_READ, BTK_OPEN_CREATE, BTK_E_ACCESS_DENIED},
      {"not new", name, BTK_FILE_WRITE, BTK_OPEN_CREATE | BTK_OPEN_EXCLUSIVE, BTK_E_ALREADY_EXISTS},
      {"there already", name, BTK_FILE_WRITE, BTK_OPEN_CREATE, BTK_E_OK},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.why);
    btkFileHandle file;
    EXPECT_EQ(file.Open(c.name.c_str(), c.access, c.flags), c.status);
    EXPECT_EQ(file.Handle() != win::NO_HANDLE, c.status == BTK_E_OK);
  }
  EXPECT_EQ(folder.read("old"), "12345");
}

TEST(FileHandle, ReadsWritesAndTruncates) {
  const TestFolder folder;
  const std::string name = folder.path + "f";
  btkFileHandle file;
  ASSERT_EQ(file.Open(name.c_str(), BTK_FILE_BOTH, BTK_OPEN_CREATE | BTK_OPEN_WRITE_THROUGH),
            BTK_E_OK);
  EXPECT_EQ(file.Write("0123456789", 10), 10u);
  EXPECT_EQ(file.Truncate(4), BTK_E_OK);
  EXPECT_EQ(file.Tell(), 10);
  EXPECT_EQ(file.GetSize(), 4);
  char text[8] = {};
  EXPECT_EQ(file.SeekTo(1), 1);
  EXPECT_EQ(file.Read(text, 8), 3u);
  EXPECT_STREQ(text, "123");
  {
    const FullDisk disk(4);
    EXPECT_EQ(file.Write("more", 4), kBtkIoFailed);
  }
  const win::Handle handle = file.Detach();
  EXPECT_EQ(file.Close(), BTK_E_OK);
  EXPECT_EQ(file.Tell(), -1);
  EXPECT_TRUE(win::CloseHandle(handle));
}

TEST(FileHandle, StaysOpenWhenAttachedToItself) {
  const TestFolder folder;
  const std::string name = folder.path + "f";
  btkFileHandle file;
  ASSERT_EQ(file.Open(name.c_str(), BTK_FILE_BOTH, BTK_OPEN_CREATE), BTK_E_OK);
  EXPECT_EQ(file.Attach(file.Handle(), true, true), BTK_E_OK);
  EXPECT_EQ(file.Write("a", 1), 1u);
  file.Attach(file.Handle(), true);
  EXPECT_EQ(file.Write("b", 1), 1u);

  btkFileRangeLock lock;
  const win::Handle copy = file.Duplicate();
  for (int i = 0; i < 2; i++) {
    EXPECT_EQ(lock.Attach(copy, true), BTK_E_OK);
    EXPECT_EQ(lock.Lock(BTK_LOCK_ALONE), BTK_E_OK);
  }
}

TEST(RangeLock, IsSeenByTheSystem) {
  const TestFolder folder;
  const std::string name = folder.write("f", "");
  btkFileHandle file, second;
  ASSERT_EQ(file.Open(name.c_str(), BTK_FILE_BOTH, 0), BTK_E_OK);
  ASSERT_EQ(second.Open(name.c_str(), BTK_FILE_BOTH, 0), BTK_E_OK);
  btkFileRangeLock lock(file), other(second);
  EXPECT_EQ(btkFileRangeLock().Lock(BTK_LOCK_ALONE), BTK_E_NOT_INITIALIZED);
  EXPECT_EQ(lock.Unlock(), BTK_E_NOT_LOCKED);
  EXPECT_EQ(lock.LockRange(BTK_LOCK_ALONE, -1, 1), BTK_E_INVALID_ARG);
  EXPECT_EQ(lock.Lock(BTK_LOCK_NONE), BTK_E_INVALID_ARG);

  EXPECT_EQ(lock.LockRange(BTK_LOCK_ALONE, 10, 5), BTK_E_OK);
  EXPECT_EQ(locksOf(name), "WRITE 10 14\n");
  EXPECT_EQ(lock.Lock(BTK_LOCK_ALONE), BTK_E_ALREADY_LOCKED);
  EXPECT_EQ(other.TryLock(BTK_LOCK_SHARED), BTK_E_LOCK_FAILED);
  EXPECT_EQ(other.TryLockRange(BTK_LOCK_SHARED, 15, 0), BTK_E_OK);
  EXPECT_EQ(locksOf(name).find("READ 15 EOF") != std::string::npos, true);
  EXPECT_EQ(other.Unlock(), BTK_E_OK);
  EXPECT_EQ(lock.Unlock(), BTK_E_OK);
  EXPECT_EQ(locksOf(name), "");
}

TEST(RangeLock, AReaderCanHaveAFileAlone) {
  const TestFolder folder;
  const std::string name = folder.write("f", "");
  btkFileHandle file, second;
  ASSERT_EQ(file.Open(name.c_str(), BTK_FILE_READ, 0), BTK_E_OK);
  ASSERT_EQ(second.Open(name.c_str(), BTK_FILE_READ, 0), BTK_E_OK);
  btkFileRangeLock other(second);
  {
    btkFileRangeLock lock(file);
    EXPECT_EQ(lock.TryLockRange(BTK_LOCK_ALONE, 0, 1), BTK_E_OK);
    EXPECT_EQ(other.TryLockRange(BTK_LOCK_SHARED, 0, 1), BTK_E_LOCK_FAILED);
    EXPECT_EQ(lock.Unlock(), BTK_E_OK);
    EXPECT_EQ(other.TryLockRange(BTK_LOCK_SHARED, 0, 1), BTK_E_OK);
    EXPECT_EQ(other.Unlock(), BTK_E_OK);
    EXPECT_EQ(lock.TryLockRange(BTK_LOCK_ALONE, 0, 1), BTK_E_OK);
  }
  file.Close();
  EXPECT_EQ(other.TryLockRange(BTK_LOCK_ALONE, 0, 1), BTK_E_OK) << "it went with its file";
}

TEST(LockFile, DISABLED_taker) {
  btkLockFile lock("a-name-of-more-than-16");
  printf("%d ", lock.Open(getenv("LOCK_FOLDER")));
  printf("%d", lock.lock.TryLock(BTK_LOCK_ALONE));
}

TEST(LockFile, HoldsBetweenPrograms) {
  const TestFolder folder;
  const std::string variable = "LOCK_FOLDER=" + folder.path;
  const auto takenElsewhere = [&] {
    return runChild("LockFile.DISABLED_taker", {variable}).output;
  };
  btkLockFile lock(u"a-name-of-more-than-16");
  ASSERT_EQ(lock.Open(folder.path.c_str()), BTK_E_OK);
  EXPECT_EQ(takenElsewhere(), "0 0");
  EXPECT_EQ(lock.lock.TryLock(BTK_LOCK_ALONE), BTK_E_OK);
  EXPECT_EQ(takenElsewhere(), "0 135");
  EXPECT_EQ(locksOf(folder.path + "a-name-of-more-t"), "WRITE 0 EOF\n");
  EXPECT_EQ(lock.Close(), BTK_E_OK);
  EXPECT_EQ(takenElsewhere(), "0 0");
  EXPECT_EQ(lock.lock.TryLock(BTK_LOCK_ALONE), BTK_E_NOT_INITIALIZED);
}

// ---- Mappings

TEST(Mapping, ShowsTheFile) {
  const TestFolder folder;
  btkFileHandle file, empty;
  ASSERT_EQ(file.Open(folder.write("f", "0123").c_str(), BTK_FILE_BOTH, 0), BTK_E_OK);
  ASSERT_EQ(empty.Open(folder.write("empty", "").c_str(), BTK_FILE_BOTH, 0), BTK_E_OK);
  btkFileMapping mapping;
  btkMappedView view;
  EXPECT_EQ(mapping.Create(empty, BTK_MAP_READ), BTK_E_FILE_IS_EMPTY);
  EXPECT_EQ(mapping.Create(btkFileHandle(), BTK_MAP_READ), BTK_E_NOT_INITIALIZED);
  ASSERT_EQ(mapping.Create(file, BTK_MAP_COPY), BTK_E_OK);
  ASSERT_EQ(view.Map(mapping, 4, 0), BTK_E_OK);
  static_cast<char*>(view.Address())[0] = 'x';
  EXPECT_EQ(folder.read("f"), "0123");
  ASSERT_EQ(mapping.Create(file, BTK_MAP_BOTH), BTK_E_OK);
  ASSERT_EQ(view.Map(mapping, 4, 0), BTK_E_OK);
  EXPECT_EQ(mapping.Close(), BTK_E_OK);
  static_cast<char*>(view.Address())[0] = 'y';
  EXPECT_EQ(btk_flush_view(view.Address(), 4), BTK_E_OK);
  EXPECT_EQ(btk_flush_view(static_cast<char*>(view.Address()) + 1, 2), BTK_E_OK);
  EXPECT_EQ(folder.read("f"), "y123");
  EXPECT_EQ(view.Map(mapping, 0, 0), BTK_E_INVALID_ARG);
  EXPECT_EQ(view.Address(), nullptr);
}

std::string memoryName(int owner) { return "paths-test-" + std::to_string(owner); }

TEST(SharedMemory, DISABLED_writer) {
  btkSharedMemory memory;
  btkFileMapping mapping;
  btkMappedView view;
  const std::string name = memoryName(getppid());
  printf("%d ",
         memory.Open(name.c_str(), BTK_MAP_BOTH, BTK_OPEN_CREATE | BTK_OPEN_EXCLUSIVE, 4096));
  printf("%d ", memory.Open(name.c_str(), BTK_MAP_BOTH, 0, 0));
  printf("%d ", mapping.Attach(memory, BTK_MAP_BOTH, true));
  printf("%d", view.Map(mapping, 4096, 0));
  if (view.Address()) strcpy(static_cast<char*>(view.Address()), "from the child");
}

TEST(SharedMemory, IsSeenByOtherPrograms) {
  btkSharedMemory memory;
  btkFileMapping mapping;
  btkMappedView view;
  const std::string name = memoryName(getpid());
  EXPECT_EQ(memory.Open(name.c_str(), BTK_MAP_BOTH, 0, 0), BTK_E_FILE_NOT_FOUND);
  ASSERT_EQ(memory.Open(name.c_str(), BTK_MAP_BOTH, BTK_OPEN_CREATE | BTK_OPEN_EXCLUSIVE, 4096),
            BTK_E_OK);
  EXPECT_EQ(memory.Open("a\\b", BTK_MAP_BOTH, 0, 0), BTK_E_INVALID_ARG);
  ASSERT_EQ(mapping.Attach(memory, BTK_MAP_READ, false), BTK_E_OK);
  ASSERT_EQ(view.Map(mapping, 4096, 0), BTK_E_OK);
  EXPECT_EQ(runChild("SharedMemory.DISABLED_writer").output, "261 0 0 0");
  EXPECT_STREQ(static_cast<char*>(view.Address()), "from the child");
  EXPECT_NE(view.Map(mapping, 1 << 20, 0), BTK_E_OK);  // behind the end of the mapping
}

TEST(SharedMemory, MayHaveALongName) {
  std::string name = memoryName(getpid());
  for (int i = 0; i < 60; i++) name += "\u0416";
  btkSharedMemory memory, same, longer;
  EXPECT_EQ(memory.Open(name.c_str(), BTK_MAP_BOTH, BTK_OPEN_CREATE, 4096), BTK_E_OK);
  EXPECT_EQ(same.Open(name.c_str(), BTK_MAP_BOTH, 0, 0), BTK_E_OK);
  EXPECT_EQ(longer.Open((name + "2").c_str(), BTK_MAP_BOTH, 0, 0), BTK_E_FILE_NOT_FOUND);
}

TEST(Mapping, ByPointer) {
  btkFileMapping* mapping = nullptr;
  btkSharedMemory* memory = nullptr;
  ASSERT_EQ(btk_fmap_alloc(&mapping), BTK_E_OK);
  ASSERT_EQ(btk_shm_alloc(&memory), BTK_E_OK);
  ASSERT_EQ(memory->Open(memoryName(getpid()).c_str(), BTK_MAP_BOTH, BTK_OPEN_CREATE, 4096),
            BTK_E_OK);
  const win::Handle source = memory->Handle();
  EXPECT_EQ(btk_fmap_attach(mapping, &source, BTK_MAP_BOTH, 2), BTK_E_OK);
  EXPECT_EQ(btk_fmap_close(mapping), BTK_E_OK);
  EXPECT_EQ(btk_fmap_map_view(nullptr, mapping, 1, 0), BTK_E_INVALID_ARG);
  EXPECT_EQ(btk_shm_close(memory), BTK_E_OK);
  EXPECT_FALSE(win::CloseHandle(source));
  btk_fmap_free(&mapping);
  btk_shm_free(&memory);
  EXPECT_EQ(memory, nullptr);
  btk_shm_free(&memory);
}

// ---- Modules

TEST(Modules, AreFoundAndTellTheirVersion) {
  btkString own, program;
  EXPECT_EQ(btk_module_file_name_str(reinterpret_cast<void*>(btk_module_free), &own), BTK_E_OK);
  EXPECT_EQ(btk_self_image_name_str(&program), BTK_E_OK);
  EXPECT_STREQ(own, program);
  EXPECT_TRUE(program.EndsWith("\\toolkit_paths_test"));
  EXPECT_EQ(btk_program_base_name(&own), BTK_E_OK);
  EXPECT_STREQ(own, "toolkit_paths_test");
  char16_t room[6];
  EXPECT_EQ(btk_self_image_name_w(room, 6), BTK_E_BUFFER_OVERFLOW);
  EXPECT_EQ(room[5], 0);
  int local;
  EXPECT_EQ(btk_module_file_name_str(&local, &own), BTK_E_MODULE_NOT_FOUND);
  EXPECT_STREQ(own, "");

  const std::string sample = VERSION_SAMPLE;
  btkModuleVersion version = {};
  EXPECT_EQ(btk_dll_get_version(sample.c_str(), &version), BTK_E_OK);
  EXPECT_EQ(version.major * 100 + version.minor * 10 + version.build, 723u);
  win::Module module;
  EXPECT_EQ(
      btk_module_load_dir(&module, sample.substr(0, sample.rfind('/')).c_str(), "version_sample"),
      BTK_E_OK);
  EXPECT_EQ(btk_module_free(module), BTK_E_OK);
  EXPECT_NE(btk_module_load(&module, "no such library"), BTK_E_OK);
}

}  // namespace
