// What a process hasn't finished, in a hidden folder beside the place where it will belong.
//
//   FOLDER/.unfinished_1, _2 ...   hidden folders of all processes that work in FOLDER
//   FOLDER/.unfinished_1/list      tells for which folder it stands; locked while its process runs
//
// Only its user can open such a folder, so nobody else can change what is in it. But others may
// rename the folder itself where they may write, so everything in it is reached through path().
// What an ended process has left is removed by the next process of the same user in FOLDER. If the
// list goes on, it is a list of moves, which the journal of the next job completes
// (structure/dvf/journal).
#pragma once

#include <sys/types.h>
#include <unistd.h>

#include <functional>
#include <memory>
#include <string>
#include <string_view>

#include "foundation/dpg/abandon.h"

class dpgUnfinished {
 public:
  // Makes a new hidden folder in `folder`, which ends with '/'. It is removed with its content at
  // the end of the returned object. Returns null and sets errno on failure.
  static std::shared_ptr<dpgUnfinished> make(const std::string& folder);

  // GONE: there is no such folder, or nothing in it. BUSY: it must stay as it is, because its
  // process is running, or because it may be another folder of this user, which somebody has
  // renamed. FOREIGN: it belongs to another user.
  enum State { LEFT, GONE, BUSY, FOREIGN };

  // Opens the hidden folder `name` in `folder`, and returns it in `left` if an ended process of
  // this user has left it there. It stays unless remove() is called.
  static State find(const std::string& folder, const std::string& name,
                    std::shared_ptr<dpgUnfinished>* left);

  // Calls `use` with the names of all hidden folders in `folder`.
  static void forEach(const std::string& folder,
                      const std::function<void(const std::string& name)>& use);

  // Returns whether a file has a name like those of the hidden folders and of other files that
  // running jobs share: ".unfinished_1".
  static bool isName(std::string_view name);

  ~dpgUnfinished();
  dpgUnfinished(const dpgUnfinished&) = delete;

  const std::string& path() const { return path_; }  // ends with '/', valid for this process only
  const std::string& name() const { return name_; }  // without the folder above

  // A text with which the list begins. No other folder has the same, nor has this one after it was
  // renamed, moved or copied. It begins with the name and a space.
  const std::string& identity() const { return identity_; }

  // These functions read and write the rest of the list, which is empty at first. add() returns
  // false and sets errno on failure.
  std::string list() const;
  bool add(const std::string& text);
  int descriptor() const { return list_; }  // of the list

  void remove() { isRemoved_ = true; }  // at the end of this object
  void keep() { isRemoved_ = false; }

 private:
  dpgUnfinished(const std::string& folder, const std::string& name);
  bool begin();
  State open();
  std::string start() const;

  const pid_t owner_ = getpid();
  const std::string name_;
  const std::string place_;  // full name, as long as nobody renames the folder
  std::string path_;
  std::string identity_;
  int hidden_ = -1;
  int list_ = -1;
  bool isRemoved_ = false;
  dpgAbandoned abandoned_;
};
