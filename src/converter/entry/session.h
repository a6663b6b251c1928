// Models and windows of the host's session. The job loop takes every model out again after its job.
#pragma once

#include <string>
#include <unordered_set>

#include "host/interface/zem.h"

struct dtarnFile;

// Shows the job's model in a window when its conversion needs one. Without one, what needs it is
// switched off.
void dtarnModelDisplay(dtarnFile* job);

// Notes which models the host holds before the job loads its own: an earlier job's, which it couldn't
// erase. It gives them out for any model of the same name. Each may be one when the host doesn't list them.
void dtarnSessionNote(dtarnFile* job);
bool dtarnModelIsLeftOver(dtarnFile* job, ZemMdl model);

// Whether all that the job has loaded came from folders (reported).
bool dtarnSessionIsFromFolders(dtarnFile* job);

// Whether the host says that a model was loaded from this folder.
bool dtarnModelIsFrom(ZemMdl model, const std::string& directory);

// Deletes a window. One empty window always stays.
void dtarnModelWindowDelete(int window);

// Whether a user works in this session, rather than a server or a batch of jobs.
bool dtarnSessionIsUsers();

// The models that a user works on, while a job changes others that it loads itself: those go with the
// scope. None in a server's session.
class dtarnUsersModels {
 public:
  dtarnUsersModels();
  dtarnUsersModels(const dtarnUsersModels&) = delete;
  dtarnUsersModels& operator=(const dtarnUsersModels&) = delete;
  ~dtarnUsersModels();
  bool contains(ZemMdl model) const { return models_.contains(model); }

 private:
  std::unordered_set<ZemMdl> models_;
};

// Erases a model, with all that it references unless `single`. 0 or -1 (reported).
int dtarnModelClose(ZemMdl model, bool single);

// Erases the models of the last job, and with `all` whatever else the session holds. 0, or -1 when
// the host kept some. In a user's session everything stays.
int dtarnModelCloseAll(bool all);

// Erases every model of the session, type by type. 0 or -1 (reported).
int dtarnSessionModelsErase(bool eraseNotDisplayed);
