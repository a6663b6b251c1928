// Layout of a list of moves: a line feed for each file that was started, then texts with a
// terminating zero.
//   "-" NAME       an earlier file to remove
//   NUMBER NAME    the started file with this number gets this name
//   "." IDENTITY   end of the list; without it the move never began
// Names are relative to the output folder. No other file has the same identity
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

// Gives an earlier file its hidden name. Returns true if that was done or there is no such file.
bool hide(const MoveList& list, const Step& step, UserReach* reach) {
  const auto place = reach->find(step.name);
  return (place && renameat(place->folder, place->name.c_str(), place->folder,
                            asideName(list, step).c_str()) == 0) ||
         errno == ENOENT;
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
    const bool isNumber =
        !word.empty() && word.find_first_not_of("0123456789") == std::string::npos;
    if ((word != "-" && !isNumber) || !staysInside(name)) return false;
    list->steps.push_back({word, name});
  }
  return false;
}

bool writeSteps(int descriptor, const MoveList& list) {
  std::string text;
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

void hideEarlier(const MoveList& list) {
  UserReach reach(list.folder, list.user);
  for (const Step& step : list.steps) {
    if (step.number == "-") hide(list, step, &reach);
  }
}

void giveEarlierBack(const MoveList& list) {
  UserReach reach(list.folder, list.user);
  for (const Step& step : list.steps) {
    const auto place = step.number == "-" ? reach.find(step.name) : std::nullopt;
    if (!place) continue;
    renameat(place->folder, asideName(list, step).c_str(), place->folder, place->name.c_str());
  }
}

bool carryOut(const MoveList& list, std::string* failed) {
  UserReach reach(list.folder, list.user);
  const auto bring = [&](const Step& step) {
    const auto place = reach.find(step.name);
    struct stat info;
    return place && (renameat(AT_FDCWD, startedName(list, step.number).c_str(), place->folder,
                              place->name.c_str()) == 0 ||
                     (errno == ENOENT && fstatat(place->folder, place->name.c_str(), &info,
                                                 AT_SYMLINK_NOFOLLOW) == 0));
  };
  const auto isMoved = [&](const Step& step) {
    return step.number != "-" && !exists(startedName(list, step.number));
  };
  // New files go back first. If the process is killed meanwhile, the next job can begin anew.
  const auto undo = [&] {
    for (const Step& step : list.steps) {
      const auto place = isMoved(step) ? reach.find(step.name) : std::nullopt;
      if (!place) continue;
      renameat(place->folder, place->name.c_str(), AT_FDCWD,
               startedName(list, step.number).c_str());
    }
    giveEarlierBack(list);
  };
  const bool begun = std::any_of(list.steps.begin(), list.steps.end(), isMoved);
  for (const Step& step : list.steps) {
    if (step.number == "-" ? begun || hide(list, step, &reach) : bring(step)) continue;
    const int error = errno;
    *failed = list.folder + step.name;
    undo();
    errno = error;
    return false;
  }
  for (const Step& step : list.steps) {
    const auto place = step.number == "-" ? reach.find(step.name) : std::nullopt;
    if (place) unlinkat(place->folder, asideName(list, step).c_str(), 0);
  }
  return true;
}

void removeStarted(const MoveList& list) {
  for (size_t number = 1; number <= list.files; number++) {
    unlink(startedName(list, std::to_string(number)).c_str());
  }
  unlink(list.path.c_str());
}

}  // namespace journal
