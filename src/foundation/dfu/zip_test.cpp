/*
 * Runs the archive functions on real files in a temporary folder and checks the archives, files
 * and error codes that result. The fixture's pack() builds a.zip, entries() reads its list back
 * with the zip library, and unpack() extracts it into "out". Tests of damage take the bytes of
 * such an archive, cut or alter them, and write them back before the call under test. Others place
 * links, hidden folders or a second process in the way. salvage() reads an entry without the code
 * under test, so the tests of changed archives don't rely on the reader they check.
 */
#include "foundation/dfu/zip.h"

#include <gtest/gtest.h>
#include <minizip/unzip.h>
#include <minizip/zip.h>
#include <sys/wait.h>
#include <unistd.h>
#include <zlib.h>

#include <csignal>
#include <cstring>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

#include "foundation/dfu/earlier_files.h"
#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "platform/plat/test_folder.h"

namespace {

namespace fs = std::filesystem;

class dfuZip : public testing::Test {
 protected:
  dfuZip() {
    fs::create_directory(folder.path + "in");
    fs::create_directory(folder.path + "out");
  }

  // Creates an archive whose entries have exactly these names.
  void pack(const std::vector<std::pair<std::string, std::string>>& entries) const {
    // APPEND_STATUS_CREATE begins a new archive, so a test can call pack() repeatedly and each
    // call replaces the previous a.zip.
    void* zip = dfuZipOpen(archive.c_str(), APPEND_STATUS_CREATE);
    for (const auto& [name, contents] : entries) {
      // A failed ASSERT leaves only pack(), not the test that called it, so the test then goes on
      // with an incomplete archive.
      ASSERT_EQ(dfuZipOpenNewFile(zip, name.c_str()), ZIP_OK);
      zipWriteInFileInZip(zip, contents.data(), contents.size());
      zipCloseFileInZip(zip);
    }
    ASSERT_EQ(zipClose(zip, nullptr), ZIP_OK);
  }

  // Returns the names of all entries, each followed by a blank, in the order of the archive.
  std::string entries() const {
    std::string names;
    void* zip = dfuUnzOpen(archive.c_str());
    // This text can't be mistaken for a list of names, so a test can also expect that no archive
    // was created.
    if (!zip) return "no archive";
    for (int status = unzGoToFirstFile(zip); status == UNZ_OK; status = unzGoToNextFile(zip)) {
      // The library ends the name with a zero byte only if the buffer has room for it, so archives
      // with names of 100 bytes or more don't suit this method.
      char name[100];
      unz_file_info information;
      unzGetCurrentFileInfo(zip, &information, name, sizeof name, nullptr, 0, nullptr, 0);
      names += std::string(name) + " ";
      // These checks run for each entry, also after an archive was changed. So they show as well
      // that Changer::writeEntry() keeps the UTF-8 flag, date and version of entries that it
      // copies.
      EXPECT_EQ(information.flag & 0x800, 0x800u) << name;
      EXPECT_EQ(information.size_file_extra, 0u) << name;
      EXPECT_GT(information.tmu_date.tm_mday, 0u) << "no day of a month";
      // The shift is done before the "or", so the expected number is 10 * 256 + 20 = 2580. The zip
      // format keeps the system of origin in the upper byte, which other programs use to choose
      // the character set of names.
      EXPECT_EQ(information.version, 10u << 8 | 20) << "unzip would take the name for another code";
    }
    unzClose(zip);
    return names;
  }

  // The tests expect 1 from dfuUnzip for success and -1 for failure, whereas the functions that
  // create archives give 0 for success.
  int unpack() const { return dfuUnzip(archive.c_str(), out().c_str(), nullptr, nullptr); }
  std::string out() const { return folder.path + "out"; }

  // Must stay in front of `archive`, whose initial value uses folder.path: members are initialized
  // in the order of their declaration.
  const TestFolder folder;
  const std::string archive = folder.path + "a.zip";
};

TEST_F(dfuZip, AFolderThereAndBack) {
  fs::create_directories(folder.path + "in/sub/empty");
  // This link leads back to the folder that is packed, so following it would never come to an end.
  // The list expected below has no entry for it, nor for the empty folder.
  fs::create_directory_symlink(folder.path + "in", folder.path + "in/sub/circle");
  folder.write("in/a.txt", std::string(20000, 'a') + "end");
  folder.write("in/sub/größe", "");
  folder.write("in/old.zip", "replaced by the archive itself");
  fs::rename(folder.path + "in/old.zip", folder.path + "in/a.zip");
  // The first three belong to jobs and must be left out silently. The last is a single name with a
  // backslash in it, which is left out with a warning.
  for (const char* name :
       {".left_by_jobs", ".two.ed.shapes", ".earlier_1/a.txt", "sub/back\\slash"}) {
    folder.write(std::string("in/") + name, "");
  }
  // Clears what was counted before, so that the one warning expected below must come from
  // dfuZipCreate.
  dpgErrorCountsReset();

  // The new archive lies in the very folder that is packed, where a file of that name already
  // exists. Neither may become an entry.
  const std::string inside = folder.path + "in/a.zip";
  ASSERT_EQ(dfuZipCreate((folder.path + "in").c_str(), inside.c_str()), 0);
  fs::rename(inside, archive);
  EXPECT_EQ(entries(), "a.txt sub/größe ");
  EXPECT_EQ(dpgWarningGetCount(), 1) << "of the name with a backslash";

  char** paths = nullptr;
  int32_t count = 0;
  EXPECT_EQ(dfuUnzip(archive.c_str(), out().c_str(), &paths, &count), 1);
  ASSERT_EQ(count, 2);
  EXPECT_EQ(paths[1], out() + "/sub/größe");
  EXPECT_EQ(folder.read("out/a.txt"), folder.read("in/a.txt"));
  EXPECT_TRUE(folder.has("out/sub/größe"));
  // The caller owns the array as well as each string in it, so both are freed here.
  for (int i = 0; i < count; i++) free(paths[i]);
  free(paths);
}

TEST_F(dfuZip, NamesMayBeInTheOldCharacterSetOfTheFormat) {
  void* zip = dfuZipOpen(archive.c_str(), APPEND_STATUS_CREATE);
  // The first name has ö and ß as the single bytes 94 and E1 of the old character set. Its literal
  // is split, since the compiler would otherwise read the "e" as a further digit of \xE1. The
  // second name is UTF-8.
  for (const char* name : {"gr\x94\xE1"
                           "e",
                           "größe 2"}) {
    const zip_fileinfo information = {};
    // Calling the library directly leaves the UTF-8 flag unset for both names, which
    // dfuZipOpenNewFile would not. So the reader has to tell the two character sets apart by the
    // bytes alone.
    zipOpenNewFileInZip(zip, name, &information, nullptr, 0, nullptr, 0, nullptr, 0, 0);
    zipCloseFileInZip(zip);
  }
  ASSERT_EQ(zipClose(zip, nullptr), ZIP_OK);
  EXPECT_EQ(unpack(), 1);
  EXPECT_TRUE(folder.has("out/größe"));
  EXPECT_TRUE(folder.has("out/größe 2"));
}

// Whoever may write in a folder can put a link in the place of a subfolder while it is packed.
TEST_F(dfuZip, AFolderThatBecomesALinkIsNotFollowed) {
  static std::string sub;
  // The hook below captures nothing and can only reach a static variable. It is assigned apart
  // from its declaration, since an initializer would run only once even if the test is repeated in
  // the same process.
  sub = folder.path + "in/sub";
  folder.write("in/a.txt", "");
  folder.write("in/sub/b.txt", "");
  folder.write("home/keys", "private");
  // The hook may run several times: remove_all deletes a link itself, not the folder behind it.
  // The target "../home" counts from the folder of the link, so in/sub leads to the folder "home"
  // with the private file.
  const auto before = std::exchange(dpgDriver.progressUpdate, [] {
    fs::remove_all(sub);
    fs::create_directory_symlink("../home", sub);
  });
  EXPECT_EQ(dfuZipCreate((folder.path + "in").c_str(), archive.c_str()), -1);
  // The hook is global, so it has to be put back before other tests run. That is why the check
  // above is an EXPECT, which doesn't leave the test.
  dpgDriver.progressUpdate = before;
  // Shows that the hook did run during packing; without that, the test would prove nothing.
  EXPECT_TRUE(fs::is_symlink(sub));
  EXPECT_EQ(entries(), "no archive");
}

TEST_F(dfuZip, OnlyListedNames) {
  for (const char* name : {"part.prt.12", "part.prt.x2", "part.prt.02", "PART.prt", "lid.prt"}) {
    folder.write(std::string("in/") + name, "x");
  }
  // The name matches regardless of case and also with a number behind it, as in part.prt.12. The
  // endings "x2" and "02" don't count as such numbers.
  const char* names[] = {"PART.PRT"};
  ASSERT_EQ(dfuZipCreateFiltered((folder.path + "in/").c_str(), archive.c_str(), names, 1), 0);
  EXPECT_EQ(entries(), "PART.prt part.prt.12 ");
}

TEST_F(dfuZip, FilesAreAddedAndRemoved) {
  const std::string a = folder.write("in/a", "1");
  const std::string b = folder.write("in/b", "2");
  const std::string absent = folder.path + "in/absent";
  const char* files[] = {a.c_str(), absent.c_str(), b.c_str()};
  EXPECT_EQ(dfuZipAppendFiles(archive.c_str(), files, 1, false), -1) << "nothing to append to";
  EXPECT_EQ(dpgErrorGetLastCode(), 2032);

  // Takes "a" and the absent file. A file that doesn't exist is passed over and is no failure.
  EXPECT_EQ(dfuZipCreateFromFiles(archive.c_str(), files, 2, false), 0);
  // Takes the absent file and "b". The last argument asks for packed files to be removed, so "b"
  // is gone afterwards, while "a" from the call before is still there.
  EXPECT_EQ(dfuZipAppendFiles(archive.c_str(), files + 1, 2, true), 0);
  EXPECT_EQ(entries(), "a b ");
  EXPECT_TRUE(folder.has("in/a"));
  EXPECT_FALSE(folder.has("in/b"));
}

TEST_F(dfuZip, AnArchiveThatGetsMoreFilesStaysWhereItIsAndPrivate) {
  const std::string a = folder.write("in/a", "1"), b = folder.write("in/b", "2");
  const char* files[] = {a.c_str(), b.c_str()};
  ASSERT_EQ(dfuZipCreateFromFiles(archive.c_str(), files, 1, false), 0);
  const auto isPrivate = fs::perms::owner_read | fs::perms::owner_write;
  fs::permissions(archive, isPrivate);
  const std::string link = folder.path + "link.zip";
  fs::create_symlink(archive, link);
  // The archive is replaced by a new file, which would normally get default permissions and take
  // the place of the link. The checks below make sure that neither happens.
  EXPECT_EQ(dfuZipAppendFiles(link.c_str(), files + 1, 1, false), 0);
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_EQ(entries(), "a b ");
  EXPECT_EQ(fs::status(archive).permissions(), isPrivate);
}

TEST_F(dfuZip, AFullDiskLeavesArchiveAndFiles) {
  pack({{"old", "1"}});
  const std::string before = folder.read("a.zip");
  std::string noise;
  // Makes bytes that hardly compress, so the packed file stays far above the limit of 100000
  // bytes. The unsigned state wraps at 2^32 and its top byte is used: 1 becomes 69070, which gives
  // 0, and then 475628535, which gives 28.
  for (uint32_t i = 0, state = 1; i < 200000; i++) noise += (state = state * 69069 + 1) >> 24;
  const std::string big = folder.write("in/big", noise);
  const char* files[] = {big.c_str()};

  {
    // The limit lasts until the end of this block, so the checks behind it run without it.
    const FullDisk disk(100000);
    EXPECT_EQ(dfuZipAppendFiles(archive.c_str(), files, 1, true), -1);
    // Both calls ask for the packed file to be removed, and this one would replace the existing
    // archive. After a failure, the file and the old archive must both still be there.
    EXPECT_EQ(dfuZipCreateFromFiles(archive.c_str(), files, 1, true), -1);
    const std::string error = dpgErrorGetLastText();
    EXPECT_NE(error.find("/in/big\" to zip file"), std::string::npos) << error;
    EXPECT_TRUE(error.ends_with(": File too large\n")) << error;
  }
  EXPECT_EQ(folder.read("a.zip"), before);
  EXPECT_TRUE(folder.has("in/big"));
  // The three are "in", "out" and a.zip.
  const auto left = std::distance(fs::directory_iterator(folder.path), fs::directory_iterator());
  EXPECT_EQ(left, 3) << "unfinished archives are removed";
}

TEST_F(dfuZip, NoNameLeavesTheFolder) {
  folder.write("in/kept", "kept");
  // The entry "link/kept" below differs from this link only in case. It must not be written
  // either, since the two are the same name on a file system that ignores case.
  fs::create_directory_symlink(folder.path + "in", folder.path + "out/Link");
  fs::create_symlink(folder.path + "in/kept", folder.path + "out/file");
  std::string deep;
  for (int level = 0; level < 51; level++) deep += "d/";
  // Only the last three entries may be unpacked. "c:" is refused at the start of a name, even
  // behind "./", but is an ordinary folder further inside. Backslashes count as separators, and
  // "//" and "/./" collapse, so "sub\a//./b" becomes sub/a/b.
  pack({{"../up", "x"},
        {"/tmp/absolute", "x"},
        {"..\\up", "x"},
        {"\\absolute", "x"},
        {"sub/../../up", "x"},
        {"c:\\drive", "x"},
        {"./c:/tmp/drive", "x"},
        {"link/kept", "x"},
        {".Earlier_7/kept", "x"},
        {"sub/.unfinished_1", "x"},
        {".temporary_1", "x"},
        {".left_by_jobs", "x"},
        {".LEFT_BY_JOBS", "x"},
        {".frame.ed.shapes", "x"},
        {std::string(3000, 'n'), "x"},
        {deep + "x", "x"},
        {"file", "replaces the link"},
        {"sub\\a//./b", "inside"},
        {"sub/c:/b", "a folder like any other"}});
  // Refused names don't make the whole call fail.
  EXPECT_EQ(unpack(), 1);
  EXPECT_EQ(folder.read("in/kept"), "kept");
  EXPECT_EQ(folder.read("out/file"), "replaces the link");
  EXPECT_EQ(folder.read("out/sub/a/b"), "inside");
  EXPECT_EQ(folder.read("out/sub/c:/b"), "a folder like any other");
  std::string files;
  for (const auto& entry : fs::recursive_directory_iterator(folder.path)) {
    if (entry.is_regular_file()) files += entry.path().filename().string() + " ";
  }
  // Compares only the lengths, since the order in which a folder is listed isn't defined. The five
  // names with their blanks make 6 + 5 + 5 + 2 + 2 = 20 characters.
  EXPECT_EQ(files.size(), strlen("a.zip kept file b b ")) << files;
}

// A small archive can stand for files that fill any disk.
TEST_F(dfuZip, AnArchiveLeavesHalfOfTheFreeDiskToOthers) {
  constexpr size_t kSize = 24;  // position in the central directory's record of an entry
  std::vector<std::pair<std::string, std::string>> files;
  for (int number = 0; number < 10000; number++) files.emplace_back(std::to_string(number), "x");
  pack(files);
  std::string contents = folder.read("a.zip");
  for (size_t at = 0; (at = contents.find("PK\x01\x02", at)) != std::string::npos; at += kSize) {
    // The bytes are stored lowest first and mean 4294967294, one less than the value that refers
    // to a 64-bit size elsewhere. With 10000 entries, the archive claims to hold about 43 TB.
    contents.replace(at + kSize, 4, "\xFE\xFF\xFF\xFF");  // almost 4 GB
  }
  folder.write("a.zip", contents);
  EXPECT_EQ(unpack(), -1);
  EXPECT_NE(std::string(dpgErrorGetLastText()).find("half of the free disk"), std::string::npos);
  EXPECT_TRUE(fs::is_empty(out()));
}

TEST_F(dfuZip, EarlierFilesComeBack) {
  folder.write("out/Lid.prt", "mine");
  // The name occurs twice, so the second entry replaces a file that came from the first. What
  // comes back later must still be "mine", not "first".
  pack({{"Lid.prt", "first"}, {"Lid.prt", "second"}, {"new.prt", "new"}});
  for (bool isKilled : {true, false}) {
    SCOPED_TRACE(isKilled ? "the process is killed" : "the next one works in the folder");
    dfuEarlierFiles earlier;
    EXPECT_EQ(dfuUnzip(archive.c_str(), out().c_str(), nullptr, nullptr, &earlier), 1);
    EXPECT_EQ(folder.read("out/Lid.prt"), "second");
    dfuEarlierFilesRecover(out() + "/Lid.prt");
    EXPECT_EQ(folder.read("out/Lid.prt"), "second") << "somebody is at work";
    dfuEarlierFiles others;
    EXPECT_FALSE(dfuEarlierFilesBegin(&others, out() + "/", 0)) << "they would take the new ones";
    if (isKilled) {
      // The system closes the files of a killed process in the same way, which gives up the lock.
      // Only then may the recovery put the earlier files back.
      close(earlier.lock);
      dfuEarlierFilesRecover(out() + "/Lid.prt");
      EXPECT_EQ(folder.read("out/Lid.prt"), "mine") << "before any job there";
    } else {
      dfuEarlierFilesRestore(&earlier);
    }
  }
  EXPECT_EQ(folder.read("out/Lid.prt"), "mine");
  const auto left = std::distance(fs::directory_iterator(out()), fs::directory_iterator());
  EXPECT_EQ(left, 2) << "with new.prt";
}

// Another user who may write in the folder can leave folders and links there, and rename those of
// this user. They must be ignored.
TEST_F(dfuZip, EarlierFilesOfOthersStayWhereTheyAre) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give files away";
  const struct {
    const char* name;
    std::function<void(const std::string& hidden)> change;
    bool isOwn;
  } cases[] = {
      {"the user's own, but a link leads out", [](const std::string&) {}, true},
      {"a stranger's",
       [](const std::string& hidden) { ASSERT_EQ(chown(hidden.c_str(), 65534, 65534), 0); }, false},
      {"others may write in it",
       [](const std::string& hidden) { fs::permissions(hidden, fs::perms(0770)); }, false},
      {"another folder of the user",
       [](const std::string& hidden) { fs::rename(hidden, hidden + "1"); }, false},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    fs::remove_all(out());
    folder.write("home/keys", "mine");
    folder.write("out/l/keys", "evil");
    folder.write("out/plain", "earlier");
    dfuEarlierFiles left;
    ASSERT_TRUE(dfuEarlierFilesBegin(&left, out() + "/"));
    // Both files are now kept in the hidden folder. Closing the lock without restoring them leaves
    // the folder in the state of a job that was killed.
    ASSERT_TRUE(dfuEarlierFileKeep(&left, "l/keys") && dfuEarlierFileKeep(&left, "plain"));
    close(left.lock);
    folder.write("out/plain", "mine");
    // This deletes only an empty folder, so it relies on l/keys having been moved away and not
    // just copied. With the link in its place, putting l/keys back by its path would overwrite
    // home/keys.
    fs::remove(out() + "/l");
    fs::create_directory_symlink("../home", out() + "/l");
    // "out" is made anew for each case, so the hidden folder has the number 0 each time. The last
    // case renames it to ".earlier_01".
    c.change(out() + "/.earlier_0");
    dfuEarlierFilesRecover(out() + "/Lid.prt");
    EXPECT_EQ(folder.read("home/keys"), "mine");
    // The file "plain" shows whether the hidden folder was used at all. It comes back only in the
    // first case, where just the link must be passed over.
    EXPECT_EQ(folder.read("out/plain"), c.isOwn ? "earlier" : "mine");
  }
}

TEST_F(dfuZip, EarlierFilesStayAwayWhileOthersLookForThem) {
  const pid_t other = fork();
  if (other == 0) {
    // Ends the child after a minute if the parent stops before it can kill it. The child stays in
    // its loop and so never runs the rest of the tests.
    alarm(60);
    for (;;) dfuEarlierFilesRecover(out() + "/");
  }
  for (int i = 0; i < 200; i++) {
    folder.write("out/a", "mine");
    dfuEarlierFiles earlier;
    EXPECT_TRUE(dfuEarlierFilesBegin(&earlier, out() + "/"));
    EXPECT_TRUE(dfuEarlierFileKeep(&earlier, "a"));
    folder.write("out/a", "new");
    // Gives the other process time to find the hidden folder while the lock is held. If it took
    // the folder for an abandoned one, "mine" would be back too early.
    usleep(200);
    EXPECT_EQ(folder.read("out/a"), "new");
    dfuEarlierFilesRestore(&earlier);
    EXPECT_EQ(folder.read("out/a"), "mine");
  }
  kill(other, SIGKILL);
  waitpid(other, nullptr, 0);
}

TEST_F(dfuZip, DamagedArchivesAreReported) {
  // The digits at the end don't repeat, so they take up several bytes of packed data. The change
  // made 8 bytes before the central list therefore hits this entry.
  pack({{"first", "whole"}, {"text", std::string(500, 'x') + "0123456789"}});
  const std::string whole = folder.read("a.zip");
  // Includes the empty file and cuts within the entries, the central list and the end record.
  for (size_t size = 0; size < whole.size(); size += 7) {
    SCOPED_TRACE(testing::Message() << size << " of " << whole.size());
    folder.write("a.zip", whole.substr(0, size));
    EXPECT_EQ(unpack(), -1);
  }
  std::string damaged = whole;
  damaged[damaged.find("PK\x01\x02") - 8] ^= 1;  // changes the second entry's data
  folder.write("a.zip", damaged);
  EXPECT_EQ(unpack(), -1);
  EXPECT_EQ(dpgErrorGetLastCode(), 2033);
  EXPECT_EQ(folder.read("out/first"), "whole");
  EXPECT_FALSE(folder.has("out/text"));

  pack({});
  EXPECT_EQ(unpack(), 1) << "an archive without entries";
  pack({{"folder/", ""}, {"folder/text", "whole"}});
  EXPECT_EQ(unpack(), 1) << "an entry for the folder itself";
  EXPECT_EQ(folder.read("out/folder/text"), "whole");
}

TEST_F(dfuZip, FilesGetOtherContentsBesideDamagedOnes) {
  pack({{"in/a.job", "old"}, {"b.job/text", "old"}, {"../c", "no place"}, {"d", "0123456789"}});
  std::string damaged = folder.read("a.zip");
  damaged[damaged.find("PK\x01\x02") - 8] ^= 1;  // changes the last entry's data
  folder.write("a.zip", damaged);
  const auto none = [](std::string*) { return false; };
  // Only "a.job" matches, as folders in front of a name don't count. With nothing to change,
  // write() isn't called and the file stays the same byte for byte, although its last entry is
  // damaged.
  EXPECT_TRUE(dfuZipChangeFiles(archive.c_str(), ".job", none));
  EXPECT_EQ(folder.read("a.zip"), damaged);

  const auto renew = [](std::string* contents) {
    *contents += " and new";
    return true;
  };
  EXPECT_TRUE(dfuZipChangeFiles(archive.c_str(), ".job", renew));
  EXPECT_EQ(entries(), "in/a.job b.job/text ../c d ");
  EXPECT_EQ(unpack(), -1) << "still damaged";
  EXPECT_EQ(folder.read("out/in/a.job"), "old and new");
  EXPECT_EQ(folder.read("out/b.job/text"), "old");

  const std::string before = folder.read("a.zip");
  // Changer::run() fails at the checksum, and the archive is then tried once more by
  // dfuZipChangeDamaged. Since it could be opened, `mayGrow` is false there. That attempt must
  // leave the archive alone, too.
  EXPECT_FALSE(dfuZipChangeFiles(archive.c_str(), "d", renew)) << "it can't be read";
  EXPECT_EQ(folder.read("a.zip"), before);
  // An absent archive counts as success: ArchiveBytes has size 0, both searches end at once, and
  // write() has no changes to store.
  EXPECT_TRUE(dfuZipChangeFiles((folder.path + "absent").c_str(), "", renew));
}

TEST_F(dfuZip, AChangedArchiveStaysWhereItIsAndPrivate) {
  const auto renew = [](std::string* contents) {
    *contents = "new";
    return true;
  };
  const std::string link = folder.path + "link.zip";
  fs::create_symlink(archive, link);
  for (bool isCut : {false, true}) {
    pack({{"a.job", "old"}});
    const std::string whole = folder.read("a.zip");
    // Without its end record the archive can't be opened by the library, so this round goes
    // through dfuZipChangeDamaged and the other one through Changer.
    if (isCut) folder.write("a.zip", whole.substr(0, whole.find("PK\x05\x06")));
    fs::permissions(archive, fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_TRUE(dfuZipChangeFiles(link.c_str(), ".job", renew));
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_NE(folder.read("a.zip"), whole);
    EXPECT_EQ(fs::status(archive).permissions(), fs::perms::owner_read | fs::perms::owner_write);
  }
}

// Another user could put the link in the place of an archive whose job is running.
TEST_F(dfuZip, AnArchiveBehindALinkOfAnotherUserStaysAsItIs) {
  if (geteuid() != 0) GTEST_SKIP() << "only root can give links away";
  pack({{"a.job", "old"}});
  const std::string before = folder.read("a.zip"), link = folder.path + "link.zip";
  fs::create_symlink(archive, link);
  // lchown changes the owner of the link itself; chown would give away the archive behind it.
  ASSERT_EQ(lchown(link.c_str(), 65534, 65534), 0);
  EXPECT_FALSE(dfuZipChangeFiles(link.c_str(), ".job", [](std::string* contents) {
    *contents = "new";
    return true;
  }));
  EXPECT_EQ(folder.read("a.zip"), before);
}

TEST_F(dfuZip, FilesToChangeHaveALimit) {
  const auto renew = [](std::string* contents) {
    *contents = "new";
    return true;
  };
  const std::string half(DFU_LONGEST_TEXT / 2, ' ');
  pack({{"a.job", half}, {"b.job", half}});
  // The limit holds for all matching files together: the first half leaves bytesLeft_ at one half,
  // and the second uses it up exactly. The next archive has one byte more than the limit in a
  // single file.
  EXPECT_TRUE(dfuZipChangeFiles(archive.c_str(), ".job", renew));
  pack({{"a.job", half + half + " "}});
  EXPECT_FALSE(dfuZipChangeFiles(archive.c_str(), ".job", renew));
}

// Reads the entry `name` without the archive's central list, up to the end of the file.
std::string salvage(const std::string& archive, const std::string& name) {
  // Assumes that the entry has no further fields, so its packed bytes follow the name directly.
  // The first match is the entry's own header, since the central list comes behind all files.
  const size_t at = archive.find(name), start = at + name.size();
  if (at == std::string::npos || start >= archive.size()) return "";
  // The name begins 30 bytes into the header and the compression method is at 8, so it is 22 bytes
  // before the name. Such a result runs to the end of the archive, including later entries, so
  // callers compare only its beginning.
  if (archive[at - 22] == 0) return archive.substr(start);  // stored without compression
  std::string contents(10000, '\0');
  z_stream stream = {};
  inflateInit2(&stream, -MAX_WBITS);
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(archive.data())) + start;
  stream.avail_in = archive.size() - start;
  stream.next_out = reinterpret_cast<Bytef*>(contents.data());
  stream.avail_out = contents.size();
  // The status is ignored on purpose: for a file that is cut off it is an error, but total_out
  // still tells how much could be decompressed.
  inflate(&stream, Z_FINISH);
  inflateEnd(&stream);
  return contents.substr(0, stream.total_out);
}

TEST_F(dfuZip, FilesOfAnArchiveThatCannotBeOpenedGetOtherContents) {
  const auto hide = [](std::string* contents) {
    const std::string before = *contents;
    // Ends because the replacement doesn't contain the word again. It is also as long as the word,
    // so the text keeps its length.
    for (size_t at; (at = contents->find("secret")) != std::string::npos;) {
      contents->replace(at, 6, "******");
    }
    return *contents != before;
  };
  const std::string text = "a workspace and its secret, which nobody else reads\n";
  pack({{"first", "secret plans"}, {"in/a.job", text}, {"last", std::string(500, 'x')}});
  const std::string whole = folder.read("a.zip");
  const size_t end = whole.find("PK\x05\x06");
  for (size_t size = 1; size < whole.size(); size += 4) {
    SCOPED_TRACE(testing::Message() << size << " of " << whole.size());
    const std::string cut = whole.substr(0, size);
    const std::string left = salvage(cut, "in/a.job");
    folder.write("a.zip", cut);
    EXPECT_TRUE(dfuZipChangeFiles(archive.c_str(), ".job", hide));
    std::string hidden = left;
    // Applies the same change to what was readable before. If that had no complete "secret", the
    // archive must be unchanged; otherwise its entry must now begin with the hidden text.
    if (!hide(&hidden)) {
      EXPECT_EQ(folder.read("a.zip"), cut);
    } else {
      EXPECT_EQ(salvage(folder.read("a.zip"), "in/a.job").substr(0, hidden.size()), hidden);
    }
  }

  // Somebody who repairs the archive must not find the secret either.
  folder.write("a.zip", whole.substr(0, end));
  EXPECT_TRUE(dfuZipChangeFiles(archive.c_str(), ".job", hide));
  // The old end record still gives the former position and size of the central list. It fits only
  // because changeEntry() fills the space left over with zeros, and unpacking succeeds only
  // because changeList() has updated the checksum and sizes.
  folder.write("a.zip", folder.read("a.zip") + whole.substr(end));
  EXPECT_EQ(unpack(), 1);
  EXPECT_EQ(folder.read("out/first"), "secret plans");
  EXPECT_EQ(folder.read("out/in/a.job"), "a workspace and its ******, which nobody else reads\n");
  EXPECT_EQ(folder.read("out/last"), std::string(500, 'x'));

  std::string damaged = whole.substr(0, end);
  // The name has 8 bytes, so this alters the fifth byte of the packed data.
  damaged[damaged.find("in/a.job") + 12] ^= 0x55;
  folder.write("a.zip", damaged);
  EXPECT_FALSE(dfuZipChangeFiles(archive.c_str(), ".job", hide)) << "the rest can't be read";
}

// Whichever bit is wrong, either the secret is removed, or the caller learns that
// it may still be there.
TEST_F(dfuZip, NoDamageHidesAFile) {
  const auto hide = [](std::string* contents) {
    // Looks for more than the word that must disappear. If damage hits "key=", nothing is found
    // although "secret" is still readable, and changeEntry() has to notice this by the checksum.
    const size_t at = contents->find("key=secret");
    if (at == std::string::npos) return false;
    contents->replace(at, 10, "key=******");
    return true;
  };
  pack({{"first", std::string(90, 'x') + "1"},
        {"a.job", "a user and its key=secret, a user"},
        {"last", "x"}});
  const std::string whole = folder.read("a.zip");
  const size_t job = whole.find("a.job"), last = whole.find("PK\x03\x04", job);
  // Tries each bit of the first two entries, with headers and data, and leaves the central list
  // intact.
  for (size_t bit = 0; bit < 8 * last; bit++) {
    if (bit / 8 >= job && bit / 8 < job + 5) continue;  // a damaged name makes it another file
    std::string damaged = whole;
    // The remainder is taken before the shift: bit 19 is in byte 2 and is flipped with 1 << 3 = 8.
    damaged[bit / 8] ^= 1 << bit % 8;
    folder.write("a.zip", damaged);
    const bool isDone = dfuZipChangeFiles(archive.c_str(), ".job", hide);
    const bool isHidden =
        salvage(folder.read("a.zip"), "a.job").find("secret") == std::string::npos;
    EXPECT_TRUE(isHidden || !isDone) << "bit " << bit % 8 << " of byte " << bit / 8;
  }
}

TEST_F(dfuZip, AnArchiveMayBecomeShorterWhileItIsChanged) {
  const std::string noise = [] {
    std::string bytes;
    for (uint32_t number = 1; bytes.size() < 300000; number = number * 1664525 + 1013904223) {
      bytes += static_cast<char>(number >> 24);
    }
    return bytes;
  }();
  pack({{"a.job", "secret"}, {"noise", noise}, {"b.job", "secret"}});
  // Cuts off the central list, so that the archive is changed by dfuZipChangeDamaged, which reads
  // it piece by piece.
  fs::resize_file(archive, folder.read("a.zip").find("PK\x01\x02"));
  static std::string shortened;
  shortened = archive;
  const auto shorten = [](std::string* contents) {
    // Runs while a.job is being changed. The noise is larger than the 65536 bytes that
    // ArchiveBytes reads ahead, so the rest must be read from the shortened file. That clears
    // isWhole_, and write() then doesn't finish the new archive.
    fs::resize_file(shortened, 50);
    contents->assign("******");
    return true;
  };
  EXPECT_FALSE(dfuZipChangeFiles(archive.c_str(), ".job", shorten));
  EXPECT_EQ(fs::file_size(archive), 50u) << "half an archive doesn't replace it";
}

// Many entries use the same bytes, so a small archive could fill the disk.
TEST_F(dfuZip, EntriesDoNotShareTheirBytes) {
  pack({{"zeros", std::string(1000000, '\0')}});
  const std::string one = folder.read("a.zip");
  const size_t directory = one.find("PK\x01\x02");
  const size_t end = one.find("PK\x05\x06");
  std::string bomb = one.substr(0, directory);
  // Each copy of the list's record points to the same header, so a tiny archive would unpack to
  // 100 files of 1000000 bytes.
  for (int i = 0; i < 100; i++) bomb += one.substr(directory, end - directory);
  std::string trailer = one.substr(end);
  // The end record has the number of entries twice, at 8 and 10, and the size of the list at 12.
  // Setting the low bytes is enough for 100. The position of the list stays valid, as it still
  // begins at the same place.
  trailer[8] = trailer[10] = 100;
  const uint32_t size = 100 * (end - directory);
  memcpy(&trailer[12], &size, sizeof size);
  folder.write("a.zip", bomb + trailer);
  EXPECT_EQ(unpack(), -1);
}

TEST_F(dfuZip, PackageGivesItsStructureFile) {
  // Makes the packages unpack below the test's own folder.
  setenv("TEMP", folder.path.c_str(), 1);
  const struct {
    const char* name;
    std::vector<std::pair<std::string, std::string>> entries;
    const char* found;
  } cases[] = {
      {"by name", {{"other.kss", ""}, {"a.kss", ""}}, "a.kss"},
      {"the only one", {{"other.kss", ""}, {"a.ol", ""}}, "other.kss"},
      {"none", {{"a.ol", ""}}, ""},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    pack(c.entries);
    const dpgOwned<char> found(dfuPackageUnpack(archive.c_str()));
    EXPECT_EQ(found ? fs::path(found.get()).filename() : "", c.found);
    // The file lies in a folder made for this package, which the caller has to remove. For a
    // package without such a file, the function must have cleaned up by itself, as the last check
    // shows.
    if (found) fs::remove_all(fs::path(found.get()).parent_path());
  }
  EXPECT_FALSE(folder.has("a0")) << "nothing stays of a package that can't be used";
}

}  // namespace
