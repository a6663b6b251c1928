// Manages the models and windows of the host's session. After each job, the job loop removes all
// models from the session again.
#pragma once

#include <string>
#include <unordered_set>

#include "host/interface/zem.h"

struct dtarnFile;

// Displays the job's model in a window if the conversion needs one. If that fails, the features
// that need a window are switched off.
void dtarnModelDisplay(dtarnFile* job);

// Records which models are in session before the job loads its own. An earlier job may have left
// them because the host couldn't erase them, and the host returns such a model for any request with
// the same name. dtarnModelIsLeftOver returns whether a model is one of them, and always true if
// the host couldn't list its models.
void dtarnSessionNote(dtarnFile* job);
bool dtarnModelIsLeftOver(dtarnFile* job, ZemMdl model);

// Returns whether all models that the job has loaded come from folders. Reports a model that comes
// from a workspace.
bool dtarnSessionIsFromFolders(dtarnFile* job);

// Returns whether the host has loaded a model from this folder.
bool dtarnModelIsFrom(ZemMdl model, const std::string& directory);

// Deletes a window. The host needs at least one, so an empty window is created if necessary.
void dtarnModelWindowDelete(int window);

// Returns whether a user is working in this session, as opposed to a server or a batch of jobs.
bool dtarnSessionIsUsers();

// Remembers which models the user has open. Models that are loaded while the object exists are
// erased by the destructor. Does nothing in a server's session.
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

// Erases a model from the session and, unless `single` is set, all models that it references.
// Returns 0 on success, -1 after it has reported an error.
int dtarnModelClose(ZemMdl model, bool single);

// Erases the models of the last job from the session and, if `all` is set, all others. Returns 0,
// or -1 if the host kept some. Erases nothing in a user's session.
int dtarnModelCloseAll(bool all);

// Erases all models of the session, type by type. Returns 0 on success, -1 after it has reported an
// error.
int dtarnSessionModelsErase(bool eraseNotDisplayed);
