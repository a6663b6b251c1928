// Files that are replaced as a whole: when their encoding changes, and when they are encrypted.

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <filesystem>
#include <string>

#include "platform/plat/test_folder.h"
#include "platform/plat/text.h"
#include "platform/win/crt.h"
#include "toolkit/files/encoding.h"
#include "toolkit/files/names.h"
#include "toolkit/files/operations.h"
#include "toolkit/files/stream.h"
#include "toolkit/files/streams/container.h"
#include "toolkit/files/test_reports.h"
#include "toolkit/memory/array.h"
#include "toolkit/test_child.h"
#include "toolkit/text/languages.h"
#include "toolkit/unicode/encodings.h"

namespace {

using namespace std::string_literals;

// Gives each test a folder of its own. Names are appended to folder.path directly. The tests
// compare two views of a file: textOf reads it through the library, decoded and deciphered, while
// folder.read shows the bytes that are stored.
class Replaced : public testing::Test {
 protected:
  pfaOwner named(const char* name) {
    return pfaOwner(pfa_alloc_parsed((folder.path + name).c_str()));
  }
  pfaOwner open(const char* name, const char* mode) {
    return pfaOwner(pfa_fopen_name((folder.path + name).c_str(), mode, PFA_AS_NAMED));
  }
  // Reads at most 200 bytes, so longer texts come back cut. A file that can't be opened or read
  // gives "none", which differs from the texts expected here.
  std::string textOf(const char* name) {
    const pfaOwner file = open(name, "r");
    std::string text(200, 0);
    int32_t got = 0;
    if (!file || pfa_read_file(file.get(), 200, &got, text.data()) != 0) return "none";
    return text.substr(0, got);
  }
  // Counts what lies directly in the folder, so that a temporary file left behind by a replacement
  // is noticed.
  int entries() {
    return static_cast<int>(std::distance(std::filesystem::directory_iterator(folder.path), {}));
  }

  const TestFolder folder;
};

}  // namespace

// ---- In another encoding

TEST_F(Replaced, ChangesTheEncodingAndNothingElse) {
  // The text has 20006 bytes, more than the 16384 that copyText reads at once, so it is copied in
  // several pieces.
  const std::string name = folder.write("text.txt", "é\n日"s + std::string(20000, 'a'));
  ASSERT_EQ(chmod(name.c_str(), 0600), 0);
  const pfaOwner file = named("text.txt");
  ASSERT_EQ(pfa_convert_file_encoding(file.get(), ENC_UTF16_BE, PFA_AS_NAMED), 0);
  EXPECT_FALSE(pfa_is_open(file.get()));
  // FE FF is the byte order mark, 00 E9 is é, 00 0A the line feed and 65 E5 is 日.
  EXPECT_EQ(folder.read("text.txt").substr(0, 8), "\xFE\xFF\0\xE9\0\n\x65\xE5"s);
  // On the way through Latin-1, 日 is kept as an escape sequence, because rewrite sets
  // BTK_SUBST_ESCAPE for the new file. The next conversion has to read it back as one character.
  ASSERT_EQ(pfa_convert_file_encoding(file.get(), BTK_ENC_LATIN1, PFA_AS_NAMED), 0);
  ASSERT_EQ(pfa_convert_file_encoding(file.get(), ENC_UTF8, PFA_AS_NAMED), 0);
  EXPECT_EQ(textOf("text.txt").substr(0, 7), "é\n日a");  // although Latin-1 doesn't have 日
  struct stat info;
  ASSERT_EQ(stat(name.c_str(), &info), 0);
  // The new file has to take over the permissions of the one it replaces.
  EXPECT_EQ(info.st_mode & 0777, 0600u);
  EXPECT_EQ(entries(), 1);
}

TEST_F(Replaced, KeepsLinksAndWhatIsNoText) {
  folder.write("text.txt", "é");
  // The link's target is relative to the folder of the link. The conversion has to replace
  // text.txt and leave the link in place, which is why rewrite first asks behindLinks for the
  // target.
  std::filesystem::create_symlink("text.txt", folder.path + "link");
  ASSERT_EQ(pfa_convert_file_encoding(named("link").get(), ENC_UTF16_BE, PFA_AS_NAMED), 0);
  EXPECT_TRUE(std::filesystem::is_symlink(folder.path + "link"));
  EXPECT_EQ(folder.read("text.txt"), "\xFE\xFF\0\xE9"s);

  // Three texts that can't be converted without loss: UTF-8 with the byte FF, which never occurs
  // there; UTF-16 with D800, the first half of a surrogate pair, followed by an ordinary b; and
  // UTF-8 that ends after C3, the first byte of a two-byte character.
  for (const std::string& text : {"\xEF\xBB\xBF"
                                  "ab\xFF"
                                  "cd"s,
                                  "\xFF\xFE"
                                  "a\0\0\xD8"
                                  "b\0"s,
                                  "\xEF\xBB\xBF"
                                  "ab\xC3"s}) {
    folder.write("text.txt", text);
    // The target has to differ from the encoding that the mark announces. Otherwise
    // pfa_convert_file_encoding would close the file and return 0 without having looked at the
    // text.
    const int32_t encoding = text[0] == '\xFF' ? int32_t{ENC_UTF8} : int32_t{ENC_UTF16_LE};
    EXPECT_NE(pfa_convert_file_encoding(named("text.txt").get(), encoding, PFA_AS_NAMED), 0);
    EXPECT_EQ(folder.read("text.txt"), text);
  }
  // These are text.txt and the link; the failed conversions left no unfinished file.
  EXPECT_EQ(entries(), 2);
}

TEST_F(Replaced, KeepsTheOldFileWhenTheDiskIsFull) {
  const std::string text(20000, 'a');
  folder.write("text.txt", text);
  {
    // In UTF-16 the 20000 letters need 40000 bytes, more than the 30000 given here, so writing the
    // new file fails partway.
    const FullDisk disk(30000);
    EXPECT_NE(pfa_convert_file_encoding(named("text.txt").get(), ENC_UTF16_LE, PFA_AS_NAMED), 0);
  }
  EXPECT_TRUE(folder.read("text.txt") == text);
  EXPECT_EQ(entries(), 1);
}

TEST_F(Replaced, GoesFromTheLanguageToShiftJisAndBack) {
  ASSERT_EQ(btk_language_switch_by_word("japanese"), 0);
  pfaOwner file = open("text.txt", "wb");
  ASSERT_EQ(pfa_put_encode(file.get(), ENC_T_LANG), 0);
  ASSERT_EQ(pfa_fputs(file.get(), "日本\n"), 0);
  // Letting go of the file has to close it, because the next line reads the stored bytes.
  file = nullptr;
  const std::string before = folder.read("text.txt");
  const std::u16string name = plat::ToUtf16(folder.path + "text.txt");
  // Version 0 selects the newest version. The text has no byte order mark; if it had one, the
  // function would leave the file as it is and still return 0.
  ASSERT_EQ(pfa_reencode_text_file(name.c_str(), 0, true), 0);
  EXPECT_EQ(folder.read("text.txt"), "\x93\xFA\x96\x7B\n");
  ASSERT_EQ(pfa_reencode_text_file(name.c_str(), 0, false), 0);
  EXPECT_EQ(folder.read("text.txt"), before);
  EXPECT_EQ(pfa_reencode_text_file(u"C:\\none\\text.txt", 0, true), PFA_E_NOT_FOUND);
}

// ---- Encrypted files

namespace {

// The array has 17 bytes because of the final zero; the calls pass only the first 16 as the key.
constexpr uint8_t kKey[] = "sixteen bytes...";

// The search respects case and covers the whole name it is given, so a folder called "secrets"
// counts as well.
int32_t chooseSecrets(pfa*, const char* name) {
  return std::string_view(name).find("secret") != std::string_view::npos;
}

// The size is checked first because pfac_has_magic gets a bare pointer. The search for "plain"
// tells something only about texts that contain this word; for others the magic alone decides.
bool isEnciphered(const std::string& bytes) {
  return bytes.size() >= 4 && pfac_has_magic(bytes.data()) && bytes.find("plain") == bytes.npos;
}

}  // namespace

// Encryption can't be switched off again in a process.
TEST_F(Replaced, DISABLED_container) {
  const std::string text = "some plain text of more than two blocks";
  folder.write("secret.old", text);  // existed before encryption was switched on
  EXPECT_EQ(reportsOf([] { pfac_init(chooseSecrets, kKey, 16); }), "");
  EXPECT_EQ(reportsOf([] { pfac_init(chooseSecrets, kKey, 16); }),
            "pfac_init:  callback already set!\n");

  const auto write = [&](const char* name, const char* mode, const std::string& what) {
    pfa* file = open(name, mode).release();
    ASSERT_TRUE(file) << name;
    EXPECT_EQ(pfa_fputs(file, what.c_str()), 0);
    // The status matters here: encrypted data is stored in the real file only on closing, so a
    // failure may not show before.
    EXPECT_EQ(pfa_dispose(&file), 0);
  };
  write("other.txt", "wb", text);
  EXPECT_EQ(folder.read("other.txt"), text);
  write("secret.txt", "w", text);
  EXPECT_TRUE(isEnciphered(folder.read("secret.txt")));
  EXPECT_EQ(textOf("secret.txt"), text);
  write("secret.txt", "a", "ß");
  EXPECT_EQ(textOf("secret.txt"), text + "ß");
  // Overwrites the first four bytes and has to keep all the rest, including the appended ß.
  write("secret.txt", "r+", "SOME");
  EXPECT_EQ(textOf("secret.txt"), "SOME" + text.substr(4) + "ß");
  EXPECT_TRUE(isEnciphered(folder.read("secret.txt")));

  // An existing plain file isn't encrypted until it is written anew.
  EXPECT_EQ(textOf("secret.old"), text);
  write("secret.old", "a", "!");
  EXPECT_EQ(folder.read("secret.old"), text + "!");

  // A file that is listed, but not encrypted, must not be treated as an empty one.
  const std::string name = "C:" + folder.path + "secret.old";
  std::string listed = name;
  std::replace(listed.begin(), listed.end(), '/', '\\');
  // One byte more than the name, because std::string::copy doesn't write a final zero.
  char* const copy = static_cast<char*>(getmem(static_cast<uint32_t>(listed.size() + 1)));
  listed.copy(copy, listed.size());
  copy[listed.size()] = 0;
  char** names = nullptr;
  xar_alloc_or_append(&names, 1, sizeof copy, 4, &copy);
  pfac_filelist_set(names);
  EXPECT_FALSE(open("secret.old", "a"));
  EXPECT_EQ(folder.read("secret.old"), text + "!");

  // On a full disk the old contents are kept.
  {
    // The text has 39 bytes and doesn't fit into 20.
    const FullDisk disk(20);
    pfa* file = open("secret.txt", "w").release();
    ASSERT_TRUE(file);
    const int32_t written = pfa_fputs(file, text.c_str());
    // The failure may show while writing or only on closing, so either is accepted. The file is
    // closed here only if writing succeeded; pfa_dispose then releases the record in both cases.
    EXPECT_TRUE(written != 0 || pfa_close(file) != 0);
    pfa_dispose(&file);
  }
  EXPECT_EQ(textOf("secret.txt"), "SOME" + text.substr(4) + "ß");

  for (int version = 1; version <= 2; version++) {
    pfaOwner file(pfa_fopen_name((folder.path + "secret.prt").c_str(), "wb", PFA_NEXT));
    ASSERT_TRUE(file);
    EXPECT_EQ(file->version, version);
  }

  // The list of encrypted files follows moves and copies.
  const pfaOwner first = named("secret.txt"), second = named("copy.txt"),
                 third = named("moved.txt");
  // Neither copy.txt nor moved.txt contains "secret", so chooseSecrets doesn't select them by
  // name.
  ASSERT_EQ(pfa_copy_file(false, first.get(), PFA_AS_NAMED, second.get(), PFA_AS_NAMED), 0);
  ASSERT_EQ(pfa_move_file(second.get(), third.get()), 0);
  EXPECT_EQ(textOf("moved.txt"), textOf("secret.txt"));
  std::filesystem::create_directory(folder.path + "sub");
  write("sub/secret.txt", "w", text);
  ASSERT_EQ(pfa_rename(named("sub/secret.txt").get(), u"renamed", PFA_RENAME_NAMED), 0);
  const pfaOwner dir(pfa_alloc_dir(("C:" + folder.path + "sub").c_str()));
  const pfaOwner place(pfa_alloc_dir(("C:" + folder.path + "place").c_str()));
  // Moving the folder changes the path of a file inside it that isn't named in the call.
  ASSERT_EQ(pfa_move_dir(dir.get(), place.get()), 0);
  EXPECT_EQ(textOf("place/renamed.txt"), text);

  // A plain file that is copied or moved to the name of an encrypted one is encrypted, too.
  write("secret.new", "w", text);
  const pfaOwner plain = named("other.txt"), over = named("secret.new");
  ASSERT_EQ(pfa_copy_file(false, plain.get(), PFA_AS_NAMED, over.get(), PFA_AS_NAMED), 0);
  EXPECT_EQ(textOf("secret.new"), text);
  EXPECT_TRUE(isEnciphered(folder.read("secret.new")));
  ASSERT_EQ(pfa_move_file(plain.get(), over.get()), 0);
  EXPECT_EQ(textOf("secret.new"), text);
  EXPECT_TRUE(isEnciphered(folder.read("secret.new")));
  EXPECT_FALSE(folder.has("other.txt"));

  // Opening with flags works for encrypted files, too.
  const pfaOwner byFlags = named("secret.txt");
  // The file exists, so modeOfFlags starts with "r", and OPEN_TRUNCATE turns that into "w".
  ASSERT_EQ(pfa_open(byFlags.get(), PFA_AS_NAMED, win::OPEN_WRITE | win::OPEN_TRUNCATE, 0), 0);
  EXPECT_EQ(pfa_fputs(byFlags.get(), text.c_str()), 0);
  EXPECT_EQ(pfa_close(byFlags.get()), 0);
  EXPECT_TRUE(isEnciphered(folder.read("secret.txt")));
  EXPECT_EQ(textOf("secret.txt"), text);
  const int32_t createsNew = win::OPEN_WRITE | win::OPEN_CREATE | win::OPEN_ONLY_NEW;
  // With OPEN_ONLY_NEW, openSubstitute has to reserve the name with the mode "wbx" first, which an
  // existing file prevents. Its contents must survive the attempt.
  EXPECT_EQ(pfa_open(byFlags.get(), PFA_AS_NAMED, createsNew, 0600), PFA_E_EXIST);
  EXPECT_EQ(textOf("secret.txt"), text);

  const pfaOwner raw = named("secret.txt");
  // A raw file is read as it is stored, so the magic appears instead of the text.
  pfa_set_raw(raw.get());
  ASSERT_EQ(pfa_fopen_a(raw.get(), PFA_AS_NAMED, "rb"), 0);
  char magic[4];
  int32_t got = 0;
  EXPECT_EQ(pfa_read_file(raw.get(), 4, &got, magic), 0);
  EXPECT_TRUE(pfac_has_magic(magic));
  const char** all = nullptr;
  pfac_filelist_get(&all);
  EXPECT_EQ(xar_count(&all), 7);
  xar_free(&all);
}
TEST_F(Replaced, FilesLieEncipheredAndAreReadPlain) {
  // The disabled test runs in a process of its own, so encryption stays off for the other tests in
  // this one.
  const ChildResult child = runChild("Replaced.DISABLED_container");
  EXPECT_EQ(child.output, "");
  EXPECT_EQ(child.status, 0);
}

TEST_F(Replaced, DISABLED_containerLikeOtherFiles) {
  pfac_init(chooseSecrets, kKey, 16);
  const auto write = [](pfaOwner file, const char* mode, const char* text) {
    EXPECT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, mode), 0);
    EXPECT_EQ(pfa_fputs(file.get(), text), 0);
    EXPECT_EQ(pfa_close(file.get()), 0);
  };
  std::filesystem::create_directory(folder.path + "sub");
  std::filesystem::create_directory_symlink("sub", folder.path + "link");
  write(named("sub/secret.txt"), "wb", "one");
  EXPECT_EQ(textOf("link/secret.txt"), "one");
  // The path leads through the link and the name differs in case, yet it has to reach the same
  // encrypted file: " two" is appended to "one", and no second file appears.
  write(named("link/Secret.txt"), "ab", " two");
  EXPECT_EQ(textOf("sub/secret.txt"), "one two");
  EXPECT_FALSE(folder.has("sub/Secret.txt"));

  const pfaOwner file = named("sub/secret.txt");
  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "a+b"), 0);
  EXPECT_EQ(pfa_rewind(file.get()), 0);
  EXPECT_EQ(pfa_fgetc(file.get()), 'o');
  // After one character was read the position is 1, but in append mode the text still has to go to
  // the end.
  EXPECT_EQ(pfa_fputs(file.get(), " three"), 0);
  EXPECT_EQ(pfa_close(file.get()), 0);
  EXPECT_EQ(textOf("sub/secret.txt"), "one two three");

  ASSERT_EQ(pfa_fopen_a(file.get(), PFA_AS_NAMED, "rb"), 0);
  const int32_t written = pfa_fputs(file.get(), "lost"), closed = pfa_close(file.get());
  EXPECT_TRUE(written != 0 || closed != 0) << "it is open for reading only";
  const std::u16string name = plat::ToUtf16(folder.path + "sub/secret.txt");
  // An encrypted file is open through a substitute, which makes rewrite close it and refuse.
  EXPECT_EQ(pfa_reencode_text_file(name.c_str(), 0, true), PFA_E_NOT_ALLOWED);
  EXPECT_TRUE(isEnciphered(folder.read("sub/secret.txt")));

  // A folder with plain files is encrypted where the program demands that.
  const std::string text = "plain text of more than one block";
  folder.write("plain/sub/text", text);
  const pfaOwner dir(pfa_alloc_dir(("C:" + folder.path + "plain").c_str()));
  const pfaOwner place(pfa_alloc_dir(("C:" + folder.path + "secrets").c_str()));
  // The new path contains "secret", so the move has to encrypt the file in the subfolder, too.
  ASSERT_EQ(pfa_move_dir(dir.get(), place.get()), 0);
  EXPECT_TRUE(isEnciphered(folder.read("secrets/sub/text")));
  EXPECT_EQ(textOf("secrets/sub/text"), text);
  EXPECT_FALSE(folder.has("plain"));

  std::filesystem::current_path(folder.path);
  const pfaOwner relative(pfa_fopen_name("secret", "wb", PFA_AS_NAMED));
  EXPECT_EQ(pfa_fputs(relative.get(), "here"), 0);
  // The encrypted data is stored on closing. It has to go to the folder that was current on
  // opening, although the relative name would now lead into sub.
  std::filesystem::current_path(folder.path + "sub");
  EXPECT_EQ(pfa_close(relative.get()), 0);
  EXPECT_EQ(textOf("secret"), "here");

  // Closing the file couldn't replace the old one, so it isn't opened.
  ASSERT_EQ(chmod(folder.path.c_str(), 0755), 0);
  ASSERT_EQ(chmod((folder.path + "sub/secret.txt").c_str(), 0666), 0);
  // The file itself stays writable, but without write permission for its folder no new file can
  // take its place.
  ASSERT_EQ(chmod((folder.path + "sub").c_str(), 0555), 0);
  {
    const OrdinaryUser user;
    // Without a temporary folder, opening could fail for another reason than the one tested here.
    if (user.hasTemporaryFolder()) {
      EXPECT_NE(pfa_fopen_a(file.get(), PFA_AS_NAMED, "wb"), 0);
      EXPECT_EQ(textOf("sub/secret.txt"), "one two three");
    }
  }
  // Entries of sub can be deleted again only when the folder is writable.
  ASSERT_EQ(chmod((folder.path + "sub").c_str(), 0755), 0);
}
TEST_F(Replaced, EncipheredFilesAreUsedLikeOthers) {
  const ChildResult child = runChild("Replaced.DISABLED_containerLikeOtherFiles");
  EXPECT_EQ(child.output, "");
  EXPECT_EQ(child.status, 0);
}
