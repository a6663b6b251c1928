/*
 * Runs the registry calls against a settings file in the fixture's folder, to which BTK_REGISTRY
 * points. Tests create keys with `make`, read values back with `query` and often look at the file
 * itself, so both the answers and what lands on disk are checked. Several keep handles open across
 * deletions, a lost file or a failed write to pin down what happens then.
 */
#include "platform/win/registry.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "platform/win/error.h"

using namespace win;

namespace {

class Registry : public testing::Test {
 protected:
  Registry() { plat::PutEnv(("BTK_REGISTRY=" + folder.path + "registry").c_str()); }
  ~Registry() override { plat::PutEnv("BTK_REGISTRY="); }

  static RegistryKey make(const char* path, uint32_t options = 0) {
    RegistryKey key = NO_KEY;
    EXPECT_EQ(RegCreateKeyExA(CURRENT_USER, path, options, &key), ERROR_NONE);
    return key;
  }

  // Returns exactly the bytes reported in `size`, so a text's closing zero is part of the result:
  // "text" comes back as 5 bytes. A failure becomes a text such as "error 2", which a missing
  // value gives.
  static std::string query(RegistryKey key, const char* name, uint32_t* type = nullptr) {
    char data[200];
    uint32_t size = sizeof data;
    const uint32_t error = RegQueryValueExA(key, name, type, data, &size);
    return error == ERROR_NONE ? std::string(data, size) : "error " + std::to_string(error);
  }

  TestFolder folder;
};

// Two bytes per unit in memory order. The length must be given to count a closing zero: {u"a", 2}
// gives 4 bytes.
std::string bytesOf(std::u16string_view text) {
  return std::string(reinterpret_cast<const char*>(text.data()), text.size() * sizeof(char16_t));
}

}  // namespace

TEST_F(Registry, ManyChangesAreOneStep) {
  const auto textOfFile = [&] {
    std::ostringstream text;
    text << std::ifstream(folder.path + "registry").rdbuf();
    return text.str();
  };
  RegCloseKey(make("before"));
  const std::string before = textOfFile();
  // The dropped pass must come first: once the other has written a\b, the key would be found in
  // either case.
  for (const bool isWritten : {false, true}) {
    SCOPED_TRACE(isWritten);
    {
      RegistryChanges changes;
      const RegistryKey key = make("a\\b");
      EXPECT_EQ(RegSetValueExA(key, "name", REGISTRY_TEXT, "text", 5), ERROR_NONE);
      // Pending changes are visible to reads although the file is still as before.
      EXPECT_EQ(query(key, "name"), std::string("text", 5));
      RegCloseKey(key);
      EXPECT_EQ(textOfFile(), before);
      if (isWritten) { EXPECT_EQ(changes.write(), ERROR_NONE); }
    }
    RegistryKey key = NO_KEY;
    EXPECT_EQ(RegOpenKeyA(CURRENT_USER, "a\\b", &key), isWritten ? ERROR_NONE : ERROR_NO_FILE);
    if (!isWritten) continue;
    EXPECT_EQ(query(key, "name"), std::string("text", 5));
    RegCloseKey(key);
  }
  RegCloseKey(make("after"));  // succeeds only if the settings file is no longer locked
  EXPECT_NE(textOfFile().find("after"), std::string::npos);
}

TEST_F(Registry, EachTypeComesBackInBothWidths) {
  // `set` goes in through the narrow call; `narrow` and `wide` are what the two queries return.
  // Lengths are spelled out because of embedded zeros. A text gains a closing zero if it lacks
  // one: the first is 7 bytes in UTF-8, 8 with the zero, and 7 units or 14 bytes in UTF-16. Lists
  // end at the first empty text, so the "d" behind it is lost.
  const struct {
    const char* name;
    uint32_t type;
    std::string set, narrow, wide;
  } cases[] = {
      {"text",
       REGISTRY_TEXT,
       {"\u00fc%0a=\n", 7},
       {"\u00fc%0a=\n", 8},
       bytesOf({u"\u00fc%0a=\n", 7})},
      {"with its end", REGISTRY_EXPAND_TEXT, {"a\0", 2}, {"a", 2}, bytesOf({u"a", 2})},
      {"empty text", REGISTRY_TEXT, "", {"", 1}, bytesOf({u"", 1})},
      {"texts", REGISTRY_TEXTS, {"a\0bc\0\0d", 7}, {"a\0bc\0", 6}, bytesOf({u"a\0bc\0", 6})},
      {"texts without ends",
       REGISTRY_TEXTS,
       {"a\0bc", 4},
       {"a\0bc\0", 6},
       bytesOf({u"a\0bc\0", 6})},
      {"number", REGISTRY_NUMBER, {"\x01\0\xFF\n", 4}, {"\x01\0\xFF\n", 4}, {"\x01\0\xFF\n", 4}},
      {"binary", REGISTRY_BINARY, {"\0[=%\n", 5}, {"\0[=%\n", 5}, {"\0[=%\n", 5}},
      {"unknown", 4711, "x", "x", "x"},
      {"[odd]=\n%name: \u00e9", REGISTRY_TEXT, " x ", {" x ", 4}, bytesOf({u" x ", 4})},
      {"", REGISTRY_TEXT, "default", {"default", 8}, bytesOf({u"default", 8})},
  };
  const RegistryKey key = make("Software\\Types]%");
  for (const auto& c : cases) {
    const auto size = static_cast<uint32_t>(c.set.size());
    EXPECT_EQ(RegSetValueExA(key, c.name, c.type, c.set.data(), size), ERROR_NONE);
  }
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    uint32_t type = 0;
    EXPECT_EQ(query(key, c.name, &type), c.narrow);
    EXPECT_EQ(type, c.type);

    // Without a buffer only the size is asked for, so a 1 that is too small is no error.
    uint32_t size = 1;
    const std::u16string name = plat::ToUtf16(c.name);
    EXPECT_EQ(RegQueryValueExW(key, name.c_str(), nullptr, nullptr, &size), ERROR_NONE);
    EXPECT_EQ(size, c.wide.size());
    std::string data(size, 'x');
    EXPECT_EQ(RegQueryValueExW(key, name.c_str(), nullptr, data.data(), &size), ERROR_NONE);
    EXPECT_EQ(data, c.wide);
    // One byte too few must fail and put the full size back into `size`. The set below then stores
    // `data` again, which also checks that the failed query left it whole.
    size--;
    EXPECT_EQ(RegQueryValueExW(key, name.c_str(), nullptr, data.data(), &size), ERROR_MORE_DATA);
    EXPECT_EQ(size, c.wide.size());
    EXPECT_EQ(RegSetValueExW(key, name.c_str(), c.type, data.data(), size), ERROR_NONE);
    EXPECT_EQ(query(key, c.name), c.narrow);
  }
  EXPECT_EQ(RegCloseKey(key), ERROR_NONE);
  EXPECT_EQ(RegCloseKey(key), ERROR_BAD_HANDLE);
}

TEST_F(Registry, KeysAndTheirNames) {
  const RegistryKey parent = make("Software\\Zok");
  const RegistryKey key = make("SOFTWARE\\ZOK\\Sub");
  RegSetValueExA(key, "Name", REGISTRY_TEXT, "1", 1);
  RegSetValueExA(key, "NAME", REGISTRY_TEXT, "22", 2);
  RegistryKey same = NO_KEY;
  EXPECT_EQ(RegOpenKeyW(parent, u"sub\\", &same), ERROR_NONE);
  EXPECT_STREQ(query(same, "name").c_str(), "22");
  EXPECT_EQ(query(same, "other"), "error 2");
  EXPECT_EQ(RegOpenKeyA(parent, "Other", &same), ERROR_NO_FILE);
  EXPECT_EQ(RegOpenKeyA(LOCAL_MACHINE, "SYSTEM\\CurrentControlSet", &same), ERROR_NO_FILE);
  EXPECT_EQ(RegOpenKeyA(RegistryKey{0x12345678}, "Other", &same), ERROR_BAD_HANDLE);

  RegistryCounts counts;
  EXPECT_EQ(RegQueryInfoKeyW(key, &counts), ERROR_NONE);
  EXPECT_EQ(counts.values, 1u);
  EXPECT_EQ(counts.longestName, 4u);
  // Counted in bytes of UTF-16 with the zero: "22" is 3 units, so 6. The name's length above
  // leaves the zero out.
  EXPECT_EQ(counts.longestValue, 6u);
  char name[4] = "";
  uint32_t size = 3;
  EXPECT_EQ(RegEnumKeyExA(parent, 0, name, &size), ERROR_MORE_DATA);
  // The reported length leaves out the closing zero, so one is added for the next call: 3 is too
  // little for "Sub", 4 fits.
  EXPECT_EQ(size++, 3u);
  EXPECT_EQ(RegEnumKeyExA(parent, 0, name, &size), ERROR_NONE);
  EXPECT_STREQ(name, "Sub");
  EXPECT_EQ(size++, 3u);
  EXPECT_EQ(RegEnumKeyExA(parent, 1, name, &size), ERROR_NO_MORE_FILES);

  EXPECT_EQ(RegDeleteKeyA(CURRENT_USER, "Software\\Zok"), ERROR_ACCESS_DENIED) << "holds another";
  EXPECT_EQ(RegDeleteValueW(key, u"naME"), ERROR_NONE);
  EXPECT_EQ(RegDeleteValueW(key, u"naME"), ERROR_NO_FILE);
  EXPECT_EQ(RegDeleteKeyA(parent, "SUB"), ERROR_NONE);
  // A handle outlives its key, and a set through it must not bring the key back.
  EXPECT_EQ(RegSetValueExA(key, "Name", REGISTRY_TEXT, "1", 1), ERROR_NO_FILE) << "key is gone";
  EXPECT_EQ(RegDeleteKeyA(CURRENT_USER, "Software\\Zok"), ERROR_NONE);
  EXPECT_EQ(RegDeleteKeyA(CURRENT_USER, ""), ERROR_ACCESS_DENIED);
  for (const RegistryKey open : {parent, key, same}) RegCloseKey(open);
}

TEST_F(Registry, VolatileKeysHaveAFileOfTheirOwn) {
  const RegistryKey ordinary = make("Software\\Zok");
  const RegistryKey passing = make("Software\\Zok\\map", VOLATILE_KEY);
  RegSetValueExA(passing, "port", REGISTRY_NUMBER, "\1\2\3\4", 4);
  // Made without VOLATILE_KEY, yet it must vanish with its parent: after the removal below,
  // `ordinary` may list no subkey.
  RegCloseKey(make("Software\\Zok\\map\\below"));
  char name[20];
  uint32_t size = sizeof name;
  EXPECT_EQ(RegEnumKeyExA(ordinary, 0, name, &size), ERROR_NONE);
  EXPECT_STREQ(name, "map");
  EXPECT_EQ(query(passing, "port"), "\1\2\3\4");
  EXPECT_EQ(RegDeleteKeyA(CURRENT_USER, "Software\\Zok"), ERROR_ACCESS_DENIED);

  std::filesystem::remove(folder.path + "registry.volatile");  // as when the user logs off
  EXPECT_EQ(query(passing, "port"), "error 2");
  EXPECT_EQ(RegEnumKeyExA(ordinary, 0, name, &size), ERROR_NO_MORE_FILES);
  RegCloseKey(ordinary);
  RegCloseKey(passing);
}

TEST_F(Registry, OtherLinesStayAndLoseNothing) {
  // Has an unclosed and an empty header, a value with an incomplete byte, a line without a type
  // and bytes that aren't UTF-8. These can't be read as values but must survive a rewrite. A
  // percent sign that starts no full escape stands for itself, as in "100%" and "%4".
  const std::string strange =
      "# written by "
      "hand\n[CURRENT_USER\\Damaged\nlost=1:here\n[]\nstray=1:x\n[CURRENT_USER\\Good]\n"
      "half=4:0c0\nno type=:x\n\xff\xfe%\nold=1:100%\nodd=1:%4\n";
  folder.write("registry", strange);
  const RegistryKey key = make("Good");
  EXPECT_STREQ(query(key, "old").c_str(), "100%");
  EXPECT_STREQ(query(key, "odd").c_str(), "%4");
  EXPECT_EQ(query(key, "half"), "error 2");
  EXPECT_EQ(RegSetValueExA(key, "new", REGISTRY_TEXT, "x", 1), ERROR_NONE);
  const std::string after = folder.read("registry");
  for (const char* line : {"# written by hand\n[", "Damaged", "\nlost=1:here\n[]\nstray=1:x\n",
                           "\nhalf=4:0c0\n", "\nno type=:x\n", "\n\xff\xfe%\n", "\nnew=1:x\n"}) {
    EXPECT_NE(after.find(line), after.npos) << line << " is missing in\n" << after;
  }
  RegCloseKey(key);
}

TEST_F(Registry, AFullDiskKeepsWhatWasThere) {
  const RegistryKey key = make("Full");
  RegSetValueExA(key, "name", REGISTRY_TEXT, "before", 6);
  const std::string before = folder.read("registry");
  const std::string large(10000, 'x');
  {
    // The value alone exceeds the 4096 given here, so storing it must fail, and the file must then
    // be the same byte for byte, neither cut short nor half written.
    const FullDisk full(4096);
    EXPECT_NE(RegSetValueExA(key, "name", REGISTRY_TEXT, large.data(), 10000), ERROR_NONE);
  }
  EXPECT_EQ(folder.read("registry"), before);
  RegCloseKey(key);
}

TEST_F(Registry, OnlyTheUserReadsIt) {
  // With BTK_REGISTRY empty, the place follows from XDG_CONFIG_HOME, below which the missing
  // folders must be created too.
  plat::PutEnv("BTK_REGISTRY=");
  plat::PutEnv(("XDG_CONFIG_HOME=" + folder.path + "new/config").c_str());
  RegCloseKey(make("Software"));
  plat::PutEnv("XDG_CONFIG_HOME=");
  const struct {
    const char* name;
    mode_t mode;
  } cases[] = {{"new", 0700},
               {"new/config", 0700},
               {"new/config/btk", 0700},
               {"new/config/btk/registry", 0600}};
  for (const auto& c : cases) {
    struct stat info = {};
    EXPECT_EQ(stat((folder.path + c.name).c_str(), &info), 0) << c.name;
    EXPECT_EQ(info.st_mode & 07777, c.mode) << c.name;
  }
}

TEST_F(Registry, ProcessesThatChangeItAtOnceLoseNothing) {
  constexpr int kChanges = 200;
  for (const char* process : {"a", "b"}) {
    // The parent goes on to start the next child; only the children run the rest of the loop body.
    if (fork() != 0) continue;
    bool good = true;
    const RegistryKey key = make("Shared");
    for (int i = 0; i < kChanges; i++) {
      const std::string name = process + std::to_string(i);
      // The call stands before `&& good`, so later writes still run after a failure.
      good = RegSetValueExA(key, name.c_str(), REGISTRY_NUMBER, &i, sizeof i) == 0 && good;
    }
    // Leaves without running destructors or the remaining tests, which belong to the parent; the
    // status carries the result.
    _exit(good ? 0 : 1);
  }
  // `wait` returns -1 when no children are left. A child that crashed also gives a nonzero status.
  for (int status = 0; wait(&status) > 0;) EXPECT_EQ(status, 0);
  const RegistryKey key = make("Shared");
  RegistryCounts counts;
  EXPECT_EQ(RegQueryInfoKeyA(key, &counts), ERROR_NONE);
  // The names a0 to a199 and b0 to b199 make 400; fewer would mean that one process wrote over the
  // other's changes.
  EXPECT_EQ(counts.values, 2u * kChanges);
  RegCloseKey(key);
}
