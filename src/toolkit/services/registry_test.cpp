// Everything that is stored in the registry: settings, ports, file types, policies. Each test has
// its own registry.
#include <gtest/gtest.h>
#include <unistd.h>

#include <csignal>
#include <cstdlib>
#include <string>

#include "platform/plat/env.h"
#include "platform/plat/test_folder.h"
#include "toolkit/services/file_types.h"
#include "toolkit/services/open_key.h"
#include "toolkit/services/policies.h"
#include "toolkit/services/port_map.h"
#include "toolkit/services/settings.h"
#include "toolkit/test_child.h"

namespace {

// Returns "none" if nothing can be read, so a missing value differs from an empty text in a
// failure message.
std::string textOf(win::RegistryKey root, const std::string& key, const char* name = "") {
  char text[300];
  return reg_read_string(root, key.c_str(), name, sizeof(text), text) ? text : "none";
}

// The result of the read isn't checked, so a test should expect a number other than 0.
uint32_t numberOf(win::RegistryKey root, const char* key, const std::string& name) {
  uint32_t value = 0;
  reg_read_dword(root, key, name.c_str(), &value);
  return value;
}

class Services : public testing::Test {
 protected:
  // Each test gets a registry in its own folder, so entries of one test don't show up in another.
  // As a member, `folder` exists before this body runs.
  Services() { plat::PutEnv(("BTK_REGISTRY=" + folder.path + "registry").c_str()); }
  // The variable is cleared while the folder still exists, since members are destroyed after this
  // body.
  ~Services() override { plat::PutEnv("BTK_REGISTRY="); }

  TestFolder folder;
};

}  // namespace

// ---- Settings

using Settings = Services;

// Two failures return 0 but treat the buffer differently: a missing key leaves it alone, and a
// missing value empties it.
TEST_F(Settings, AreReadAsTheyWereWritten) {
  char text[kSettingRoom] = "before";
  EXPECT_EQ(reg_value_get("Folders", "Last", text), 0);
  EXPECT_STREQ(text, "before");  // the key doesn't exist

  // The text has a character outside ASCII, which must come back unchanged.
  EXPECT_EQ(reg_value_set("Folders", "Last", "/home/\u00E9"), 1);
  EXPECT_EQ(reg_value_get_checked("Folders", "Last", text), 1);
  EXPECT_STREQ(text, "/home/\u00E9");
  EXPECT_EQ(reg_value_get("Folders", "First", text), 0);
  EXPECT_STREQ(text, "");  // the value doesn't exist

  EXPECT_EQ(reg_value_delete("Folders", "Last"), 1);
  // The first call has removed the value, so there is nothing left to delete. The same holds for
  // the key below.
  EXPECT_EQ(reg_value_delete("Folders", "Last"), 0);
  EXPECT_EQ(reg_key_delete("Folders"), 1);
  EXPECT_EQ(reg_key_delete("Folders"), 0);
}

TEST_F(Settings, RefuseWhatDoesNotFit) {
  char text[kSettingRoom] = "";
  // kSettingRoom includes the final zero, so the longest text has one character less.
  const std::string longest(kSettingRoom - 1, 'x');
  EXPECT_EQ(reg_value_set("Texts", "a", longest.c_str()), 1);
  EXPECT_EQ(reg_value_get("Texts", "a", text), 1);
  EXPECT_EQ(text, longest);
  // One character more is refused as a whole, not cut, and the earlier text must survive.
  EXPECT_EQ(reg_value_set("Texts", "a", (longest + "x").c_str()), 0);
  EXPECT_EQ(reg_value_get("Texts", "a", text), 1);
  EXPECT_EQ(text, longest) << "as before";
  EXPECT_EQ(reg_value_set(longest.c_str(), "a", "text"), 0);

  char room[5] = "old";
  EXPECT_EQ(reg_value_set_locked("Texts", "b", "four"), 1);
  // "four" takes 5 bytes with its final zero. A room of 4 fails and leaves the buffer alone, and 5
  // is just enough.
  EXPECT_EQ(reg_value_get_locked("Texts", "b", room, 4), 0);
  EXPECT_STREQ(room, "old");
  EXPECT_EQ(reg_value_get_locked("Texts", "b", room, 5), 1);
  EXPECT_STREQ(room, "four");
}

TEST_F(Settings, LieInNestedKeys) {
  char text[kSettingRoom];
  // The path is \a\\b once the escapes are resolved. Leading and doubled backslashes are dropped,
  // so the value ends up below Tool\a\b.
  EXPECT_EQ(reg_value_set_nested("Tool", "\\a\\\\b", "size", "7"), 1);
  EXPECT_EQ(textOf(win::CURRENT_USER, "Software\\ZOK\\Tool\\a\\b", "size"), "7");
  EXPECT_EQ(reg_value_get_nested("Tool", "a\\b", "size", text), 1);
  // A path of nothing but a backslash names no key, so nothing can be stored there.
  EXPECT_EQ(reg_value_set_nested("Tool", "\\", "size", "7"), 0);
  EXPECT_EQ(reg_value_set_nested("", nullptr, "size", "7"), 0);
  EXPECT_EQ(reg_key_delete_checked("Tool"), 0);  // the key has other keys below it

  EXPECT_EQ(comm_msg_exe_set("messages"), 1);
  EXPECT_EQ(comm_msg_exe_get(2, text), 1);
  EXPECT_STREQ(text, "messages");
  EXPECT_EQ(comm_msg_exe_get(3, text), 0);
  EXPECT_EQ(comm_msg_exe_delete(), 1);
  EXPECT_EQ(comm_msg_exe_get(2, text), 0);
}

// ---- Ports

class PortMap : public Services {
 protected:
  // Entries with this number belong to running processes of the user.
  const int32_t program = getpid();
};

TEST_F(PortMap, HasAPortForEachVersion) {
  EXPECT_EQ(reg_pmap_getport(program, 3, 6), 0);
  EXPECT_EQ(reg_pmap_set(program, 3, 6, 2049), 1);
  // This process itself serves version 3, so a second registration is refused, and port 2049
  // stays.
  EXPECT_EQ(reg_pmap_set(program, 3, 6, 2050), 0);
  EXPECT_EQ(reg_pmap_set(program, 4, 6, 2051), 1);
  // The port was registered with protocol 6 and is found with 17, because the protocol isn't part
  // of the entry's name.
  EXPECT_EQ(reg_pmap_getport(program, 3, 17), 2049);
  // The list of servers has one entry for the whole program, so version 4 has replaced the 2049 of
  // version 3.
  EXPECT_EQ(numberOf(win::CURRENT_USER, "Software\\ZOK\\pmap_mutex_list", std::to_string(program)),
            2051);

  EXPECT_EQ(reg_pmap_unset(program, 3), 1);
  EXPECT_EQ(reg_pmap_unset(program, 3), 0);
  EXPECT_EQ(reg_pmap_getport(program, 3, 6), 0);
  // Removing version 3 must not touch the port of version 4.
  EXPECT_EQ(reg_pmap_getport(program, 4, 6), 2051);
  EXPECT_EQ(reg_pmap_release(program, 4), 1);
  // The first release has closed the mutex, so the server no longer counts as running.
  EXPECT_EQ(reg_pmap_release(program, 4), 0);
}

// Plays the server in a process of its own. The prefix DISABLED_ keeps it out of normal runs; the
// next test starts it by name and passes the program's number in the environment.
TEST(PortMapServer, DISABLED_serve) {
  const int32_t program = atoi(getenv("PROGRAM"));
  printf("%d\n", reg_pmap_set(program, 1, 6, 700));
  // SIGKILL ends the process without writing out buffered text, so the result must leave the
  // buffer first.
  fflush(stdout);
  // The signal can't be caught, so the server has no chance to remove its entry.
  if (getenv("DIES")) raise(SIGKILL);
}

TEST_F(PortMap, GoesToTheNextServerWhenOneHasDied) {
  // The child must use the number and the registry of this process, or the two would not compete
  // for the same entry.
  const std::string environment = "PROGRAM=" + std::to_string(program);
  const std::string registry = "BTK_REGISTRY=" + folder.path + "registry";
  const char server[] = "PortMapServer.DISABLED_serve";
  EXPECT_EQ(runChild(server, {environment, registry, "DIES=1"}).output, "1");
  // The port outlives its server, since a lookup doesn't ask whether the server runs.
  EXPECT_EQ(reg_pmap_getport(program, 1, 6), 700);

  // An entry for another version of the program doesn't reserve the port.
  EXPECT_EQ(reg_pmap_set(program, 2, 6, 702), 1);
  // Port 700 is still registered, but the mutex went away with the child, so the entry can be
  // replaced.
  EXPECT_EQ(reg_pmap_set(program, 1, 6, 701), 1);
  // Now this process has the mutex. The child finds it by name, is refused and prints 0.
  EXPECT_EQ(runChild(server, {environment, registry}).output, "0");
  EXPECT_EQ(reg_pmap_getport(program, 1, 6), 701);
  // The mutexes belong to the process, not to the registry of the test, and would otherwise stay
  // until the process ends.
  reg_pmap_unset(program, 1);
  reg_pmap_unset(program, 2);
}

// ---- Types of files

// A process reads only once which types are registered, so each case runs in a process of its own.
class VersionedFileTypes : public Services {
 protected:
  // Stores the command and the icon that registration needs. The sizes 9 and 6 are the lengths
  // without a final zero, while reg_set_string_value counts it too.
  static void storeClass() {
    reg_write_string(win::CURRENT_USER, kSettingsKey, "lumomsg", 9, "lumo \"%1\"");
    reg_write_string(win::CURRENT_USER, kSettingsKey, "zokicon", 6, "lumo,2");
  }
};

TEST_F(VersionedFileTypes, DISABLED_register) {
  EXPECT_EQ(register_versioned_file_types(9), 0);  // the host hasn't stored its command yet
  storeClass();
  // The key .7 now exists, but only with a number named "other". Registration must leave it alone,
  // so no text is found there below.
  reg_write_dword(win::CLASSES_ROOT, ".7", "other", 1);
  // The types .1 to .9 are gone through, and the result is the last number, even though .7 was
  // already taken.
  EXPECT_EQ(register_versioned_file_types(9), 9);
  EXPECT_EQ(register_versioned_file_types(9), 0);
  EXPECT_EQ(textOf(win::CLASSES_ROOT, "lumoFile\\shell\\Open\\command"), "lumo \"%1\"");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, "lumoFile\\DefaultIcon"), "lumo,2");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".1"), "lumoFile");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".7"), "none");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".9"), "lumoFile");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".10"), "none");
  EXPECT_EQ(numberOf(win::CURRENT_USER, kSettingsKey, "lumoFileVers"), 9);
}

TEST_F(VersionedFileTypes, DISABLED_goOn) {
  storeClass();
  // Versions up to 384 count as done, so registration goes on with 385. That is why .384 stays
  // missing although nobody has it.
  reg_write_dword(win::CURRENT_USER, kSettingsKey, "lumoFileVers", 384);
  EXPECT_EQ(register_versioned_file_types(387), 387);
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".384"), "none");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".385"), "lumoFile");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".386"), "none");  // belongs to another program
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".387"), "lumoFile");
}

TEST_F(VersionedFileTypes, DISABLED_end) {
  storeClass();
  reg_write_dword(win::CURRENT_USER, kSettingsKey, "lumoFileVers", 997);
  // The numbers end at 999, however many are asked for. Starting after 997, only 998 and 999 are
  // left.
  EXPECT_EQ(register_versioned_file_types(1200), 999);
  EXPECT_EQ(numberOf(win::CURRENT_USER, kSettingsKey, "lumoFileVers"), 999);
}

TEST(FileTypesOfModels, AreTheirVersions) {
  for (const char* test : {"register", "goOn", "end"}) {
    // The child tests print nothing of their own, so the output must be empty.
    EXPECT_EQ(runChild(std::string("VersionedFileTypes.DISABLED_") + test).output, "");
  }
}

using ContentTypes = Services;

TEST_F(ContentTypes, AreAddedWhereTheyAreMissing) {
  // Each extension has three letters and a final zero, without the dot that its key gets.
  const char extensions[][4] = {"stp", "ste"};
  const auto add = [&](const char* program, int32_t count) {
    return register_content_type("model/step", program, "Model", "stepFile", nullptr, extensions,
                                 count);
  };
  // A negative count and a program name of 300 characters are both refused before anything is
  // written, so .stp is still missing afterwards.
  EXPECT_EQ(add("view", -1), BTK_CONTENT_TYPE_BAD_ARGUMENT);
  EXPECT_EQ(add(std::string(300, 'x').c_str(), 2), BTK_CONTENT_TYPE_BAD_ARGUMENT);
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".stp"), "none");

  // This extension already belongs to another type, and must still do so at the end.
  reg_write_string(win::CLASSES_ROOT, ".ste", "", 6, "other");
  EXPECT_EQ(add("view", 2), BTK_CONTENT_TYPE_DONE);
  // The second program finds the type in place. The call succeeds, but the command below still
  // names "view".
  EXPECT_EQ(add("another", 2), BTK_CONTENT_TYPE_DONE);
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".stp"), "stepFile");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".stp", "Content Type"), "model/step");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, ".ste"), "other");
  // The content type leads back to one extension, here the first of the two.
  EXPECT_EQ(textOf(win::CLASSES_ROOT, "MIME\\Database\\Content Type\\model/step", "Extension"),
            ".stp");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, "stepFile"), "Model");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, "stepFile\\shell\\open\\command"), "\"view\" %1");
  EXPECT_EQ(textOf(win::CLASSES_ROOT, "stepFile\\DefaultIcon"), "none");
}

// ---- Rules

using Policies = Services;

TEST_F(Policies, SayWhetherTheCommandInterpreterMayRun) {
  const std::string explorer = "Software\\Microsoft\\Windows\\CurrentVersion\\Policies\\Explorer\\";
  const auto add = [&](const char* list, const char* name, const char* program) {
    reg_set_string_value(win::CURRENT_USER, (explorer + list).c_str(), name, program);
  };
  // Without either list, nothing is forbidden.
  EXPECT_EQ(cmd_exe_allowed(), 1);
  // Longer than the 256 bytes with which policy_values_read starts. Used once as a name and once
  // as a text, it makes both buffers grow.
  const std::string longName(300, 'x');
  add("DisallowRun", longName.c_str(), "other.exe");
  add("DisallowRun", "0", longName.c_str());
  EXPECT_EQ(cmd_exe_allowed(), 1);
  add("DisallowRun", "1", "CMD.EXE");
  // Names are compared with strcmp, so the entry in capitals doesn't match.
  EXPECT_EQ(cmd_exe_allowed(), 1);
  add("DisallowRun", "2", "cmd.exe");
  EXPECT_EQ(cmd_exe_allowed(), 0);
  add("RestrictRun", "1", "notepad.exe");
  // One entry in RestrictRun is enough to make that list decide alone, and cmd.exe isn't in it.
  EXPECT_EQ(cmd_exe_allowed(), 0);
  add("RestrictRun", "2", "cmd.exe");
  // DisallowRun still contains cmd.exe, but no longer counts.
  EXPECT_EQ(cmd_exe_allowed(), 1);

  char** programs;
  // The texts come in the order in which they were added: other.exe, the long one, CMD.EXE and
  // cmd.exe.
  EXPECT_EQ(disallow_run_list(&programs), 4);
  EXPECT_EQ(programs[1], longName);
  EXPECT_STREQ(programs[2], "CMD.EXE");
  policy_list_free(&programs);
  EXPECT_EQ(programs, nullptr);
}

TEST_F(Policies, HaveTextsThatAreCutToTheRoom) {
  char text[4] = "old";
  EXPECT_EQ(reg_query_string_value(win::CURRENT_USER, "Key", "a", text, 4), 0);
  EXPECT_STREQ(text, "old");
  EXPECT_EQ(reg_set_string_value(win::CURRENT_USER, "Key", "a", "longer"), 1);
  // A room of 4 leaves three characters and the final zero. Cutting still counts as success.
  EXPECT_EQ(reg_query_string_value(win::CURRENT_USER, "Key", "a", text, 4), 1);
  EXPECT_STREQ(text, "lon");
}

// Runs in a child process, because the first result stays in a static variable and would reach
// other tests.
TEST_F(Policies, DISABLED_hidden) {
  const char key[] = "Software\\Microsoft\\Windows\\CurrentVersion\\Explorer\\Advanced";
  reg_write_dword(win::CURRENT_USER, key, "Hidden", 2);
  EXPECT_EQ(ctreg_get_display_hidden(), 0);
  reg_write_dword(win::CURRENT_USER, key, "Hidden", 1);
  // The registry now says 1, but the answer from the first call is kept.
  EXPECT_EQ(ctreg_get_display_hidden(), 0);
}
TEST_F(Policies, HideFilesAsTheyDidAtFirst) {
  EXPECT_EQ(runChild("Policies.DISABLED_hidden").output, "");
}
