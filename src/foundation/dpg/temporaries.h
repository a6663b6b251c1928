// Files and folders that must not outlast the process that made them, however that ends.
//
//   FOLDER/.temporary_1, _2 ...   each names one in FOLDER; locked while its process lives
//
// Whoever works in FOLDER afterwards removes what unlocked ones name.
#pragma once

#include <string>
#include <string_view>

// `path`, with or without a '/' at its end, is about to be made by this process, and nobody would call
// a thing of his own so. Without a mark, as on a disk that is full or knows no locks, it merely stays
// when the process dies.
void dpgTemporaryMark(const std::string& path);

// It is gone, or stays for good. Others than marked ones are ignored.
void dpgTemporaryUnmark(const std::string& path);

// False when somebody has put something else under a name that this process has marked or holds, as he can
// where others may write, too. True for other names.
bool dpgTemporaryIsOwn(const std::string& path);

// A name of the folder `path`, with a '/' at its end, that leads there until dpgTemporaryUnmark, whatever others
// call by its own name meanwhile. When they were faster with a marked folder, the name leads nowhere.
std::string dpgTemporaryHold(const std::string& path);

// Whether a file of that name in a folder is such a mark, which nobody packs or copies.
bool dpgTemporaryIsMark(std::string_view name);

// Removes what processes that are gone have left in `folder`.
void dpgTemporariesClear(const std::string& folder);
