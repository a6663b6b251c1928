// Layout of a list of moves: a line feed for each file that was started, then texts with a
// terminating zero.
//   "^" IDENTITY FOLDER   the list in the job's first folder, without which this one doesn't count
//   "/" IDENTITY FOLDER   a list in another folder of the job, whose moves are made before these
//   "-" NAME              an earlier file to remove
//   NUMBER NAME           the started file with this number gets this name
//   "." IDENTITY          end of the list; without it the move never began
// Names and folders are relative to the output folder. No other file has the same identity
// (plat::FileIdentity), so nobody can pass off another file of the user as a list by renaming it.
#include "structure/dvf/journal/move_list.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>

#include "platform/plat/file.h"
#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/user_reach.h"

namespace journal {
namespace {

// Returns the text with which the list of moves called `list` must end, without the terminating
// zero. It shows that the list is complete, and that the file is neither a copy nor was renamed.
// Otherwise no moves are made.
std::string endOf(int descriptor, const std::string& list) {
  return '.' + plat::FileIdentity(descriptor, list);
}

// Returns the name that an earlier file has, in its folder, until all new files are in place.
std::string asideName(const MoveList& list, const Step& step) {
  return list.path.substr(list.folder.size()) + "_old" + std::to_string(&step - list.steps.data());
}

bool isMoved(const MoveList& list, const Step& step) {
  return step.number != "-" && !exists(startedName(list, step.number));
}

bool isAnyMoved(const MoveList& list) {
  return std::any_of(list.steps.begin(), list.steps.end(),
                     [&](const Step& step) { return isMoved(list, step); });
}

// Gives the earlier files hidden names, unless that was done before. Returns false and sets errno
// if a file can't be renamed; `failed` gets its name.
bool hideEarlier(const MoveList& list, std::string* failed) {
  if (isAnyMoved(list)) return true;  // what has these names now is new
  UserReach reach(list.folder, list.user);
  for (const Step& step : list.steps) {
    if (step.number != "-") continue;
    const auto place = reach.find(step.name);
    if ((place && renameat(place->folder, place->name.c_str(), place->folder,
                           asideName(list, step).c_str()) == 0) ||
        errno == ENOENT) {
      continue;
    }
    *failed = list.folder + step.name;
    return false;
  }
  return true;
}

// Calls `use` with the place and the hidden name of each earlier file.
template <class Use>
void forHidden(const MoveList& list, Use use) {
  UserReach reach(list.folder, list.user);
  for (const Step& step : list.steps) {
    const auto place = step.number == "-" ? reach.find(step.name) : std::nullopt;
    if (place) use(*place, asideName(list, step).c_str());
  }
}

void giveEarlierBack(const MoveList& list) {
  forHidden(list, [](const UserReach::Place& place, const char* hidden) {
    renameat(place.folder, hidden, place.folder, place.name.c_str());
  });
}

void removeEarlier(const MoveList& list) {
  forHidden(list, [](const UserReach::Place& place, const char* hidden) {
    unlinkat(place.folder, hidden, 0);
  });
}

// Gives the output files their final names. Returns false and sets errno if that fails for one of
// them; `failed` gets its name.
bool bringNew(const MoveList& list, std::string* failed) {
  UserReach reach(list.folder, list.user);
  for (const Step& step : list.steps) {
    if (step.number == "-") continue;
    const auto place = reach.find(step.name);
    struct stat info;
    if (place && (renameat(AT_FDCWD, startedName(list, step.number).c_str(), place->folder,
                           place->name.c_str()) == 0 ||
                  (errno == ENOENT &&
                   fstatat(place->folder, place->name.c_str(), &info, AT_SYMLINK_NOFOLLOW) == 0))) {
      continue;
    }
    *failed = list.folder + step.name;
    return false;
  }
  return true;
}

// Gives all files the names back that they had before. New files go back first. If the process is
// killed meanwhile, the next job can begin anew.
void undo(const MoveList& list) {
  UserReach reach(list.folder, list.user);
  for (const Step& step : list.steps) {
    const auto place = isMoved(list, step) ? reach.find(step.name) : std::nullopt;
    if (!place) continue;
    renameat(place->folder, place->name.c_str(), AT_FDCWD, startedName(list, step.number).c_str());
  }
  giveEarlierBack(list);
}

// Reads the text `word` of a list, which refers to another list, and the folder that follows it.
// Returns false if it is no such text.
bool readOther(const std::string& word, const std::string& folder, MoveList* list) {
  const OtherList other = {.identity = word.substr(std::min<size_t>(word.size(), 1)),
                           .folder = folder};
  const std::string name = other.identity.substr(0, other.identity.find(' '));
  if (!name.starts_with(kUnfinished) || name.find('/') != std::string::npos) return false;
  if (word[0] == '^') list->first = other;
  if (word[0] == '/') list->others.push_back(other);
  return word[0] == '^' || word[0] == '/';
}

}  // namespace

std::string startedName(const MoveList& list, const std::string& number) {
  return list.path + "_" + number;
}

bool readSteps(int descriptor, MoveList* list) {
  const std::string text = readAll(descriptor);
  const std::string end = endOf(descriptor, list->path);
  list->files = std::min(text.find_first_not_of('\n'), text.size());
  for (size_t at = list->files; at < text.size();) {
    const std::string word = text.c_str() + at;
    if (word == end) return at + end.size() + 1 == text.size();
    at += word.size() + 1;
    if (at >= text.size()) break;
    const std::string name = text.c_str() + at;
    at += name.size() + 1;
    if (readOther(word, name, list)) continue;
    const bool isNumber =
        !word.empty() && word.find_first_not_of("0123456789") == std::string::npos;
    if ((word != "-" && !isNumber) || !staysInside(name)) return false;
    list->steps.push_back({word, name});
  }
  return false;
}

bool writeSteps(int descriptor, const MoveList& list) {
  std::string text;
  const auto add = [&text](char mark, const OtherList& other) {
    text += mark + other.identity + '\0' + other.folder + '\0';
  };
  if (list.first) add('^', *list.first);
  for (const OtherList& other : list.others) add('/', other);
  for (const Step& step : list.steps) text += step.number + '\0' + step.name + '\0';
  return plat::WriteAll(descriptor, text + endOf(descriptor, list.path) + '\0');
}

bool isWithinReach(const MoveList& list) {
  UserReach reach(list.folder, list.user);
  return std::all_of(list.steps.begin(), list.steps.end(), [&](const Step& step) {
    const std::string started = startedName(list, step.number).substr(list.folder.size());
    if (step.number != "-" && !reach.find(started)) return false;
    const auto place = reach.find(step.name);
    return place && faccessat(place->folder, ".", W_OK, AT_EACCESS) == 0;
  });
}

bool carryOut(const std::vector<const MoveList*>& lists, std::string* failed) {
  // The first folder has the structure file of the whole product. Without it, nobody can open an
  // earlier product whose parts in other folders are gone.
  bool isDone = hideEarlier(*lists.front(), failed);
  size_t at = lists.size();
  while (isDone && at > 0) {
    const MoveList& list = *lists[--at];
    isDone = hideEarlier(list, failed) && bringNew(list, failed);
  }
  if (isDone) {
    for (const MoveList* list : lists) removeEarlier(*list);
    return true;
  }
  const int error = errno;
  for (size_t i = lists.size(); i-- > at;) undo(*lists[i]);
  if (at > 0) giveEarlierBack(*lists.front());
  errno = error;
  return false;
}

bool isBegun(const MoveList& list) {
  return isAnyMoved(list) ||
         std::any_of(list.steps.begin(), list.steps.end(), [&](const Step& step) {
           return step.number == "-" &&
                  exists(folderOf(list.folder + step.name) + asideName(list, step));
         });
}

void removeStarted(const MoveList& list) {
  for (size_t number = 1; number <= list.files; number++) {
    unlink(startedName(list, std::to_string(number)).c_str());
  }
  unlink(list.path.c_str());
}

}  // namespace journal
