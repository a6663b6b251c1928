// Tests files of the C run time: a replay must read the same contents as the recorded program, and
// leave the same files.
#include <sys/stat.h>

#include <map>

#include "platform/plat/text.h"
#include "toolkit/runtime/table.h"
#include "toolkit/sandbox/replay_test.h"

namespace {

using Files = std::map<std::string, std::string>;

// kNew doesn't truncate, so existing contents stay unless a call adds OPEN_TRUNCATE. The shim
// distinguishes these cases, too: KEPT_IF_THERE without that flag, NEW with it.
constexpr int kBoth = win::OPEN_BOTH, kNew = win::OPEN_WRITE | win::OPEN_CREATE;

// Reads a stream to its end, writes `text` and closes it. Returns what was read.
std::string use(FILE* stream, const char* text = "") {
  if (!stream) return "not open";
  std::string contents;
  // `c` is an int because a char couldn't distinguish EOF from a byte 0xFF. A stream that is open
  // for writing alone yields EOF at once, so its contents appear as empty.
  for (int c; (c = fgetc(stream)) != EOF;) contents += static_cast<char>(c);
  // C demands a change of position between reading and writing unless the reading has met the end
  // of the file. Going to the end also makes sure that the text is appended.
  fseek(stream, 0, SEEK_END);
  fputs(text, stream);
  return contents + " " + std::to_string(btk_fclose(stream));
}
// Like the function for streams, but the text is part of the result if it was written. With
// "contents" in the file and the text "+", the result is "contents+ 0". The write begins where the
// read has stopped, which is the end, as the files here are shorter than the buffer.
std::string use(int descriptor, const char* text = "") {
  if (descriptor < 0) return "not open";
  char contents[100];
  const ssize_t count = read(descriptor, contents, sizeof(contents));
  // Fails for a descriptor that is open for reading alone. The text is then dropped, so the result
  // shows what really happened.
  if (write(descriptor, text, strlen(text)) < 0) text = "";
  return std::string(contents, std::max<ssize_t>(count, 0)) + text + " " +
         std::to_string(btk_close(descriptor));
}

// The map sorts by name, so two folders compare as equal even if the system lists their files in
// different orders.
Files filesIn(const std::string& folder) {
  Files all;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    std::stringstream contents;
    contents << std::ifstream(entry.path()).rdbuf();
    all[entry.path().filename()] = contents.str();
  }
  return all;
}

// Uses a folder that contains the file "old" in many ways, and returns the results.
std::string work(const std::string& folder) {
  // The calls use relative names, so the change of folder has to come first, and later calls build
  // on the files of earlier ones. "log", for example, grows from "one " to "one two " and ends as
  // "one two three".
  const std::vector<ReplayedCall> calls = {
      {"go there", [&] { return std::to_string(btk_chdir(folder.c_str())); }},
      {"read", [] { return use(btk_open("old", 0, 0)); }},
      {"allow changes", [] { return std::to_string(btk_chmod("old", 0600)); }},
      {"change", [] { return use(btk_wopen(u"old", kBoth, 0), "+"); }},
      {"read again", [] { return use(btk_sopen("old", 0, 64, 0)); }},
      {"write anew",
       [] { return use(btk_wsopen(u"old", kNew | win::OPEN_TRUNCATE, 64, 0600), "shorter"); }},
      {"read that", [] { return use(btk_fopen("old", "r")); }},
      {"make", [] { return use(btk_open("new", kNew | win::OPEN_ONLY_NEW, 0600), "first"); }},
      {"make twice", [] { return use(btk_open("new", kNew | win::OPEN_ONLY_NEW, 0600)); }},
      {"remove", [] { return std::to_string(btk_remove("new")); }},
      {"make once more", [] { return use(btk_wfopen(u"new", u"wx"), "second"); }},
      {"creat", [] { return use(btk_creat("last", 0400), "read-only"); }},
      {"creat anew", [] { return use(btk_wcreat(u"new", 0600), "third"); }},
      {"rename", [] { return std::to_string(btk_rename("new", "newest")); }},
      {"begin a log", [] { return use(btk_fopen("log", "a"), "one "); }},
      {"go on", [] { return use(btk_fsopen("log", "a+", 64), "two "); }},
      {"look into it", [] { return use(btk_wfsopen(u"old", u"r+", 64), ", but not empty"); }},
      {"missing", [] { return use(btk_fopen("/none/file", "w")); }},
      {"a file without a size", [] { return use(btk_fopen("/proc/version", "r")); }},
      {"device", [] { return use(btk_fopen("/dev/null", "r+"), "gone"); }},
      {"another file in a stream",
       [] { return use(btk_freopen("log", "r+", btk_fopen("old", "r")), "three"); }},
      {"a missing file in a stream",
       [] { return use(btk_wfreopen(u"X:/file", u"r", btk_fopen("old", "r"))); }},
      {"a stream on a descriptor", [] { return use(btk_fdopen(btk_open("log", 0, 0), "r")); }},
      {"of another kind",
       [] {
         // The descriptor is open for reading, so a stream for writing is refused. A refused
         // fdopen leaves the descriptor open, which is why use() can still read from it and has to
         // close it.
         const int descriptor = btk_open("log", 0, 0);
         const bool isRefused = !btk_wfdopen(descriptor, u"w");
         return std::to_string(isRefused) + use(descriptor);
       }},
      {"close nothing", [] { return std::to_string(btk_close(-1)); }},
  };
  return makeAll(calls);
}

struct FileShims : testing::Test {
  std::string run(const btkSbSettings& settings) {
    // work() changes the current folder of the whole process, and the test deletes that folder
    // later. So the old one is restored after each run.
    const std::filesystem::path before = std::filesystem::current_path();
    testing::internal::CaptureStderr();
    btkSbStart(settings);
    const std::string result = work(folder.path + "work");
    btkSbStop();
    testing::internal::GetCapturedStderr();
    std::filesystem::current_path(before);
    return result;
  }
  const TestFolder folder;
};

}  // namespace

TEST_F(FileShims, AReplayReadsAndLeavesTheSameFiles) {
  const std::string first = folder.path + "first/", second = folder.path + "second/";
  const std::string copies = folder.path + "copies/";
  // The file starts as read-only, so the call "change" depends on the chmod before it.
  chmod(folder.write("work/old", "contents").c_str(), 0400);
  const std::string seen = run({BTK_SB_RECORD, first});
  const Files left = filesIn(folder.path + "work");
  // The files are "old", "last", "log" and "newest", which was renamed from "new". The paths that
  // can't be opened and the devices add nothing here.
  EXPECT_EQ(left.size(), 4u);

  // From here on, the contents of "old" can come from the recording alone.
  std::filesystem::remove_all(folder.path + "work");
  EXPECT_EQ(run({BTK_SB_REPLAY, second, first, copies}), seen);
  // This path has two slashes in a row, which count as one. The copies must equal the files that
  // the recorded run has left, including those that were renamed or appended to.
  EXPECT_EQ(filesIn(copies + folder.path + "work"), left);
  // A replay must not even make the original folder again, although its calls create files there.
  EXPECT_FALSE(folder.has("work"));

  std::filesystem::remove_all(first);  // a replay's own recording must be complete
  EXPECT_EQ(run({BTK_SB_REPLAY, "", second}), seen);
  if (HasFailure()) printf("%s", seen.c_str());
}
