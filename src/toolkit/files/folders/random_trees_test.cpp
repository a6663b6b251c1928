// Makes the same random changes to two folder trees, one through file records and one through the
// standard library, and compares the trees.
#include <gtest/gtest.h>

#include <random>

#include "toolkit/files/folders/entries.h"
#include "toolkit/files/folders/test_records.h"
#include "toolkit/files/operations.h"

namespace {

namespace fs = std::filesystem;

// Names that are easily misread: dots and numbers inside, a dot at the end, a bar or a colon,
// signs that a shell would expand, and letters outside ASCII.
const std::vector<std::string> kNames = {
    "bolt.prt", "frame.asm", "notes.txt",     "a.b.prt",   "größe.txt", "日本.prt",
    ".profile", "x",         "two words.prt", "a|b.txt",   "end.",      "v1.2.txt",
    "$HOME",    "~",         "Bolt-2.PRT",    "data.json", "12:30.txt"};
// The first is the top of the tree. The others end with a slash, so a name can be appended
// directly, and "backup.3/" looks like a version without being one.
const std::vector<std::string> kFolders = {"",        "one/",    "one/two/",
                                           "Dir.v2/", "drei ß/", "backup.3/"};

// Holds the two trees and the choices of the current step. Each step changes mine_ with the
// toolkit and theirs_ with the standard library, and what is expected is always worked out from
// theirs_.
class Work {
 public:
  // The seed alone decides the choices, so a failing run can be repeated.
  explicit Work(unsigned seed) : random_(seed) {
    for (const std::string& folder : kFolders) {
      fs::create_directories(mine_.path + folder);
      fs::create_directories(theirs_.path + folder);
    }
  }

  void step(int number) {
    folder_ = pick(kFolders);
    name_ = pick(kNames);
    // The text is different in each step of a run, so a file that was written to the wrong place
    // or not replaced shows up in the comparison.
    text_ = std::to_string(number) + "\n";
    SCOPED_TRACE(folder_ + name_);
    file_ = fileAt(mine_.path + folder_ + name_);
    file_->flags |= PFA_LISTED;
    // saveNext stands here twice, so it is chosen in 2 of 9 cases and versions pile up for the
    // other steps.
    void (Work::*const steps[])() = {&Work::saveNext,   &Work::saveNext,     &Work::saveAsNamed,
                                     &Work::readNewest, &Work::deleteNewest, &Work::copy,
                                     &Work::move,       &Work::list,         &Work::copyTree};
    (this->*steps[random_() % std::size(steps)])();
  }

  void compare() { EXPECT_EQ(treeAt(mine_.path), treeAt(theirs_.path)); }

 private:
  const std::string& pick(const std::vector<std::string>& all) {
    return all[random_() % all.size()];
  }

  // The newest version, or -1 if there is none.
  int newest() const {
    // A file without a number counts as 0, below each numbered one. For "x", the files "x" and
    // "x.3" give 3, and "x" alone gives 0.
    int best = -1;
    for (const auto& entry : fs::directory_iterator(theirs_.path + folder_)) {
      const std::string found = entry.path().filename();
      if (found == name_) best = std::max(best, 0);
      // The dot belongs to the comparison, or "x1" would pass for a version of "x".
      if (!found.starts_with(name_ + ".")) continue;
      const std::string number = found.substr(name_.size() + 1);
      const bool isNumber = number.find_first_not_of("0123456789") == std::string::npos;
      if (isNumber && number[0] != '0') best = std::max(best, std::stoi(number));
    }
    return best;
  }
  // Numbers from 0 down mean the plain name: version(0) is "x" and version(3) is "x.3".
  std::string version(int number) const {
    return theirs_.path + folder_ + name_ + (number > 0 ? "." + std::to_string(number) : "");
  }

  void write(int32_t choice) {
    ASSERT_EQ(pfa_fopen_a(file_.get(), choice, "wb"), 0);
    EXPECT_EQ(pfa_write_file(file_.get(), static_cast<int32_t>(text_.size()), text_.data()), 0);
    EXPECT_EQ(pfa_close(file_.get()), 0);
  }

  void saveNext() {
    if (name_ == "a|b.txt") return;  // this name's version is a text
    const int last = newest();
    write(PFA_NEXT);
    // The first version is 1. A file without a number counts as the first, so the next one is 2;
    // after 4 comes 5.
    std::ofstream(version(last < 0 ? 1 : last == 0 ? 2 : last + 1)) << text_;
  }
  void saveAsNamed() {
    write(PFA_AS_NAMED);
    std::ofstream(version(0)) << text_;
  }
  void readNewest() {
    const int last = newest();
    const int32_t status = pfa_fopen_a(file_.get(), PFA_NEWEST, "rb");
    ASSERT_EQ(status, last < 0 ? PFA_E_NOT_FOUND : PFA_E_NO_ERROR);
    if (status != 0) return;
    // The texts are a step number and a line end, far below 99 bytes, and the last byte stays 0 to
    // end the text.
    char text[100] = {};
    int32_t count = 0;
    EXPECT_EQ(pfa_read_file(file_.get(), sizeof text - 1, &count, text), 0);
    EXPECT_EQ(pfa_close(file_.get()), 0);
    std::ostringstream wanted;
    wanted << std::ifstream(version(last)).rdbuf();
    EXPECT_EQ(text, wanted.str());
  }
  void deleteNewest() {
    const int last = newest();
    EXPECT_EQ(pfa_delete_file(file_.get(), PFA_DELETE_NEWEST), last < 0 ? PFA_E_NOT_FOUND : 0);
    // If `last` is 0, this is the plain file, which is deleted only when no numbered version
    // exists.
    if (last >= 0) fs::remove(version(last));
  }
  std::string otherPlace() {
    // Two statements fix the order of the two picks. In a single expression the compiler could
    // choose it, and one seed would give different runs.
    const std::string folder = pick(kFolders);
    return folder + pick(kNames);
  }
  void copy() {
    const std::string target = otherPlace();
    // fs::copy_file() reports an error if source and target are the same file, so that case is
    // left out.
    if (!fs::exists(version(0)) || target == folder_ + name_) return;
    const pfaOwner to = fileAt(mine_.path + target);
    to->flags |= PFA_LISTED;
    EXPECT_EQ(pfa_copy_file(true, file_.get(), PFA_AS_NAMED, to.get(), PFA_AS_NAMED), 0);
    fs::copy_file(version(0), theirs_.path + target, fs::copy_options::overwrite_existing);
  }
  void move() {
    // This may be the file itself. Then both moves succeed and change nothing.
    const std::string target = otherPlace();
    const pfaOwner to = fileAt(mine_.path + target);
    to->flags |= PFA_LISTED;
    const bool isThere = fs::exists(version(0));
    EXPECT_EQ(pfa_move_file(file_.get(), to.get()), isThere ? 0 : PFA_E_NOT_FOUND) << target;
    if (isThere) fs::rename(version(0), theirs_.path + target);
  }
  void list() {
    const pfaOwner dir = dirAt(mine_.path + folder_);
    // Sets, because a folder's entries come in no fixed order.
    std::set<std::string> found;
    std::set<std::string> wanted;
    ASSERT_EQ(pfa_open_dir(dir.get()), 0);
    pfaScratch entry;
    int32_t status;
    while ((status = pfa_read_dir_entry(dir.get(), &entry)) == 0) {
      found.insert(plat::ToUtf8(pfaEntryName(&entry)));
    }
    // PFA_E_QUIT is the regular end of the folder; another status would mean that the reading
    // broke off.
    EXPECT_EQ(status, PFA_E_QUIT);
    EXPECT_EQ(pfa_close(dir.get()), 0);
    for (const auto& one : fs::directory_iterator(theirs_.path + folder_)) {
      wanted.insert(one.path().filename());
    }
    EXPECT_EQ(found, wanted);
  }
  void copyTree() {
    if (random_() % 10 != 0) return;  // seldom, because the tree grows each time
    const pfaOwner from = dirAt(mine_.path + "one");
    const pfaOwner to = dirAt(mine_.path + "copy");
    // Copying and deleting take turns: if "copy" exists it is deleted, otherwise it is made. No
    // other step uses that folder.
    if (fs::exists(theirs_.path + "copy")) {
      EXPECT_EQ(pfa_delete_dir(to.get(), true, true), 0);
      fs::remove_all(theirs_.path + "copy");
    } else {
      EXPECT_EQ(pfa_copy_dir(from.get(), to.get()), 0);
      fs::copy(theirs_.path + "one", theirs_.path + "copy", fs::copy_options::recursive);
    }
  }

  TestFolder mine_;
  TestFolder theirs_;
  std::mt19937 random_;
  std::string folder_;
  std::string name_;
  std::string text_;
  pfaOwner file_;
};

TEST(pfaFolders, DoWhatTheStandardLibraryDoes) {
  constexpr int kTrees = 4;
  constexpr int kSteps = 1000;
  // Stops at the first step that fails, because the trees differ from then on and later failures
  // would tell nothing new.
  for (unsigned seed = 0; seed < kTrees && !HasFailure(); seed++) {
    SCOPED_TRACE(seed);
    Work work(seed);
    for (int i = 0; i < kSteps && !HasFailure(); i++) work.step(i);
    work.compare();
  }
}

}  // namespace
