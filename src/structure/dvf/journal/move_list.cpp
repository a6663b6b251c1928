// Layout of a list of moves: texts with a terminating zero.
//   "^" IDENTITY FOLDER         the job's first folder, without whose list this one doesn't count
//   "/" IDENTITY FOLDER         another folder of the job, whose moves are made before these
//   "-" NAME BEFORE ""          an earlier file to remove
//   NUMBER NAME BEFORE AFTER    the started file with this number gets this name
//   "."                         end of the list; without it the move never began
// Names and folders are relative to the output folder.
#include "structure/dvf/journal/move_list.h"

#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "structure/dvf/journal/disk.h"
#include "structure/dvf/journal/user_reach.h"

namespace journal {
namespace {

std::string stateAt(const std::optional<UserReach::Place>& place) {
  return place ? stateOf(place->folder, place->name) : "";
}

// Returns the name that an earlier file has until all new files are in place.
std::string asideName(const MoveList& list, const Step& step) {
  return list.hidden->path() + "old" + std::to_string(&step - list.steps.data());
}

bool isMoved(const MoveList& list, const Step& step) {
  return step.number != "-" && !exists(startedName(list, step.number));
}

bool isAnyMoved(const MoveList& list) {
  return std::any_of(list.steps.begin(), list.steps.end(),
                     [&](const Step& step) { return isMoved(list, step); });
}

// Moves the earlier files into the hidden folder, unless that was done before. Returns false and
// sets errno if a file can't be moved; `failed` gets its name.
bool hideEarlier(const MoveList& list, std::string* failed) {
  if (isAnyMoved(list)) return true;  // what has these names now is new
  UserReach reach(list.folder);
  for (const Step& step : list.steps) {
    const auto place = step.number == "-" ? reach.find(step.name) : std::nullopt;
    const std::string state = stateAt(place);
    // Where others may write, they can give the name to another file of this user at any time.
    if (state.empty() || state != step.before) continue;
    if (renameat(place->folder, place->name.c_str(), AT_FDCWD, asideName(list, step).c_str()) ==
        0) {
      continue;
    }
    *failed = list.folder + step.name;
    return false;
  }
  return true;
}

// What may have the names of the steps until all moves are made: what was there before, and the
// output files. Everything else is newer.
class Expected {
 public:
  explicit Expected(const MoveList& list) {
    for (const Step& step : list.steps) {
      states_.insert(step.name + '\0' + step.before);
      states_.insert(step.name + '\0' + step.after);
    }
  }
  bool has(const std::string& name, const std::string& state) const {
    return state.empty() || states_.count(name + '\0' + state) > 0;
  }

 private:
  Names states_;
};

// Gives the output files their final names. Returns false and sets errno if that fails for one of
// them; `failed` gets its name.
bool bringNew(const MoveList& list, std::string* failed) {
  const Expected expected(list);
  UserReach reach(list.folder);
  const auto bring = [&](const Step& step) {
    const auto place = reach.find(step.name);
    if (!place) return false;
    const std::string state = stateAt(place);
    errno = state.empty() ? ENOENT : EEXIST;
    if (isMoved(list, step)) return !state.empty();
    return expected.has(step.name, state) &&
           renameat(AT_FDCWD, startedName(list, step.number).c_str(), place->folder,
                    place->name.c_str()) == 0;
  };
  for (const Step& step : list.steps) {
    if (step.number == "-" || bring(step)) continue;
    *failed = list.folder + step.name;
    return false;
  }
  return true;
}

}  // namespace

std::string startedName(const MoveList& list, const std::string& number) {
  return list.hidden->path() + number;
}

bool readSteps(MoveList* list) {
  const std::string text = list->hidden->list();
  size_t at = 0;
  const auto next = [&] {
    const std::string word = at < text.size() ? text.c_str() + at : "";
    at += word.size() + 1;
    return word;
  };
  while (at < text.size()) {
    const std::string word = next();
    if (word == ".") return at == text.size();
    const std::string second = next(), third = next();
    if (word == "^") {
      list->first = {second, third};
    } else if (word == "/") {
      list->others.push_back({second, third});
    } else {
      list->steps.push_back({word, second, third, next()});
    }
  }
  return false;
}

bool writeSteps(MoveList* list) {
  std::string text;
  const auto add = [&text](std::initializer_list<std::string> words) {
    for (const std::string& word : words) text += word + '\0';
  };
  if (list->first) add({"^", list->first->identity, list->first->folder});
  for (const OtherFolder& other : list->others) add({"/", other.identity, other.folder});
  UserReach reach(list->folder);
  for (Step& step : list->steps) {
    if (step.before.empty()) step.before = stateAt(reach.find(step.name));
    if (step.number != "-") step.after = stateOf(AT_FDCWD, startedName(*list, step.number));
    add({step.number, step.name, step.before, step.after});
  }
  add({"."});
  return list->hidden->add(text);
}

bool isDone(const MoveList& list) {
  return std::all_of(list.steps.begin(), list.steps.end(),
                     [&](const Step& step) { return step.number == "-" || isMoved(list, step); });
}

bool isCurrent(const MoveList& list) {
  const Expected expected(list);
  UserReach reach(list.folder);
  return std::all_of(list.steps.begin(), list.steps.end(), [&](const Step& step) {
    return expected.has(step.name, stateAt(reach.find(step.name)));
  });
}

bool carryOut(const std::vector<const MoveList*>& lists, std::string* failed) {
  // The first folder has the structure file of the whole product. Without it, nobody can open an
  // earlier product whose parts in other folders are gone.
  bool isWhole = hideEarlier(*lists.front(), failed);
  for (size_t at = lists.size(); isWhole && at > 0;) {
    const MoveList& list = *lists[--at];
    isWhole = hideEarlier(list, failed) && bringNew(list, failed);
  }
  if (isWhole) return true;
  const int error = errno;
  std::for_each(lists.rbegin(), lists.rend(), [](const MoveList* list) { undo(*list); });
  errno = error;
  return false;
}

void undo(const MoveList& list) {
  UserReach reach(list.folder);
  // New files go back first. If the process is killed meanwhile, the next job can begin anew.
  for (const Step& step : list.steps) {
    const auto place = isMoved(list, step) ? reach.find(step.name) : std::nullopt;
    if (!place || stateAt(place) != step.after) continue;
    renameat(place->folder, place->name.c_str(), AT_FDCWD, startedName(list, step.number).c_str());
  }
  for (const Step& step : list.steps) {
    const std::string earlier = asideName(list, step);
    if (step.number != "-" || !exists(earlier)) continue;
    const auto place = reach.find(step.name, true);
    if (!stateAt(place).empty()) continue;  // something newer
    // An earlier file that can't be brought back must not be removed with the hidden folder.
    if (!place || renameat(AT_FDCWD, earlier.c_str(), place->folder, place->name.c_str()) != 0) {
      list.hidden->keep();
    }
  }
}

}  // namespace journal
