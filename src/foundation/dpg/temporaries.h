// Temporary folders, and names for folders that stay valid when others rename them.
//
// Each temporary folder lies in a hidden folder (unfinished.h), so the next process removes it if
// this one is killed.
#pragma once

#include <string>

// Creates the private folder `name` in a new hidden folder in `parent`. Returns its full name,
// which ends with '/'. It exists until dpgTemporaryRemove. Returns "" and sets errno on failure.
std::string dpgTemporaryMake(const std::string& parent, const std::string& name);

// Removes a folder of dpgTemporaryMake with everything in it, whatever it is called now. Returns
// false for all other folders.
bool dpgTemporaryRemove(const std::string& path);

// Returns false if others have replaced a folder of dpgTemporaryMake or dpgTemporaryHold, as is
// possible where others may write. Returns true for all other names.
bool dpgTemporaryIsOwn(const std::string& path);

// Returns another name for the folder `path`, which ends with '/'. Until dpgTemporaryRelease or
// dpgTemporaryRemove the new name leads to this folder, even if others rename the folder or put
// something else in its place. The new name leads nowhere if the folder can't be opened; errno then
// tells why. That is also so if the path leads through a link that another user has made.
std::string dpgTemporaryHold(const std::string& path);

// Returns the name that dpgTemporaryHold has returned for the folder `path`, or "" if it isn't held.
std::string dpgTemporaryHeld(const std::string& path);

// Ends the effect of dpgTemporaryHold. A folder of dpgTemporaryMake is held until it is removed.
void dpgTemporaryRelease(const std::string& path);

// Returns a path as messages name it. A name of dpgTemporaryHold would tell a user nothing, so the
// folder's present name on disk takes its place.
std::string dpgTemporaryShown(const std::string& path);

// Removes what ended processes of this user have left in their hidden folders in `folder`. Leaves
// those from which the journal can complete a result.
void dpgTemporariesClear(const std::string& folder);
