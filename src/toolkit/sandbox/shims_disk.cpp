// Shims for the functions in btk_disk(), a table of the system calls for files and folders
// (platform/plat/disk.h).
#include <utility>
#include <vector>

#include "toolkit/sandbox/shim.h"
#include "toolkit/sandbox/shims.h"

namespace sb {
namespace {

plat::Disk recordedDisk;

const plat::Disk& diskOfThread() {
  return btkSbController::Instance() ? recordedDisk : btk_disk.byDefault();
}

// The function put() installs the code that records the calls of a system function. It expects a
// slot, which is a replaceable function (runtime/slot.h). The functions of btk_disk() are no slots,
// so this type gives them the members of a slot.
template <auto call>
struct DiskCall;
template <class Answer, class... Arguments, Answer (*plat::Disk::*call)(Arguments...)>
struct DiskCall<call> {
  using Function = Answer (*)(Arguments...);
  static Answer byDefault(Arguments... arguments) {
    return (btk_disk.byDefault().*call)(arguments...);
  }
  static void putInFront(Function function) { recordedDisk.*call = function; }
};
template <auto call>
constexpr DiskCall<call> disk;

struct FoundText : Field {  // the text that the call returns
  void exchange(auto& call, btkSbRecord& record) { record.text(call.result); }
};

struct Exchanges : Field {  // of two folders
  std::string paths[2];
  static bool keepsOrder(auto&) { return true; }
  void before(auto& call) {
    paths[0] = btkSbContent::Absolute(at<0>(call));
    paths[1] = btkSbContent::Absolute(at<1>(call));
  }
  void exchange(auto& call, btkSbRecord& record) {
    for (std::string& path : paths) record.text(path);
    if (!record.isReading() || !record.isRight() || !call.result) return;
    btkSbNow->content.ReplayExchanged(paths[0], paths[1]);
  }
};

bool list(const char* folder, const plat::EntryUse& use) {
  btkSbController* const controller = btkSbController::Instance();
  if (!controller) return btk_disk.byDefault().list(folder, use);
  std::vector<std::pair<std::string, unsigned char>> entries;
  bool isWhole = false;
  perform(
      controller, "list", "list(" + std::string(folder) + ")",
      [&] {
        isWhole = btk_disk.byDefault().list(folder, [&](const char* name, unsigned char type) {
          entries.emplace_back(name, type);
        });
      },
      [&](btkSbRecord& record) {
        record.same("name", folder);
        record.tag(isWhole);
        size_t count = entries.size();
        record.number(count);
        if (record.isReading()) entries.clear();
        for (size_t i = 0; i < count && record.isRight(); i++) {
          if (record.isReading()) entries.emplace_back();
          record.text(entries[i].first);
          record.number(entries[i].second);
        }
        record.errors();
      });
  const btkSbErrors errors;
  for (const auto& [name, type] : entries) use(name.c_str(), type);
  errors.restore();
  return isWhole;
}

}  // namespace

void fillDisk() {
#define DISK(name, log, ...) put<disk<&plat::Disk::name>, __VA_ARGS__>(#name, log)
  // Each entry below installs the code that records the calls of a function for files. It names the
  // function, the form of its line in the log, and the data to record. The columns are aligned by
  // hand.
  // clang-format off
  DISK(existingPath,  "(%0)",         Text<0>, FoundText, Errors);
  DISK(newPath,       "(%0)",         Text<0>, FoundText, Errors);
  DISK(realPath,      "(%0)",         Text<0>, FoundText, Errors);
  DISK(currentFolder, "()",           FoundText, Errors);
  DISK(randomNumber,  "()",           Result, Block<0>, Errors);

  DISK(stat,          "(%0)",         Text<0>, Result, Block<1>, Errors);
  DISK(lstat,         "(%0)",         Text<0>, Result, Block<1>, Errors);
  DISK(access,        "(%0, %1)",     Text<0>, Number<1>, Result, Errors);
  recordedDisk.list = list;
  DISK(statvfs,       "(%0)",         Text<0>, Result, Block<1>, Errors);

  DISK(makeFile,      "(%0, %1)",     Text<0>, Number<1>, Result, Errors, MakesFile<0>);
  DISK(mkdir,         "(%0, %1)",     Text<0>, Number<1>, Result, Errors, MakesFolder<0>);
  DISK(chmod,         "(%0, %1)",     Text<0>, Number<1>, Result, Errors);
  DISK(setGroup,      "(%0, %1)",     Text<0>, Number<1>, Result, Errors);
  DISK(link,          "(%0, %1)",     Text<0>, Text<1>, Result, Errors, Copies);
  DISK(copyFile,      "(%0, %1, %2)", Text<0>, Text<1>, Number<2>, Result, Errors, Copies);
  DISK(copyLink,      "(%0, %1, %2)", Text<0>, Text<1>, Number<2>, Result, Errors);
  DISK(rename,        "(%0, %1)",     Text<0>, Text<1>, Result, Errors, Moves);
  DISK(renameToNew,   "(%0, %1)",     Text<0>, Text<1>, Result, Errors, Moves);
  DISK(exchange,      "(%0, %1)",     Text<0>, Text<1>, Result, Errors, Exchanges);
  DISK(unlink,        "(%0)",         Text<0>, Result, Errors, Removes<0>);
  DISK(rmdir,         "(%0)",         Text<0>, Result, Errors, Removes<0>);
  DISK(removeTree,    "(%0)",         Text<0>, Result, Errors, RemovesTree<0>);
  // The list of recorded functions ends here.
  // clang-format on
#undef DISK
  btk_disk.putInFront(&diskOfThread);
}

}  // namespace sb
