// Manages the models that the host has loaded, its "session", and the windows that show them. After
// each job, the job loop removes all models from the session again.
#pragma once

#include <string>
#include <unordered_set>
#include <vector>

#include "host/interface/zem.h"

struct dtarnFile;

// Shows the job's model in a window of the host if the conversion needs one, for example for
// annotations. If that fails, the job goes on without what needs the window.
void dtarnModelDisplay(dtarnFile* job);

// Lists the drawings, assemblies and parts that the host has loaded, in this order. If `areAll`
// isn't null, it tells whether the host could list all of them.
std::vector<ZemMdl> dtarnSessionModels(bool* areAll = nullptr);

// dtarnSessionNote records which models the host has loaded before the job loads its own. They can
// be left over from an earlier job if the host couldn't erase them. This matters because the host
// returns such a model for any request with the same name.
//
// dtarnModelIsLeftOver returns whether a model is one of them. If the host couldn't list its
// models, it always returns true.
void dtarnSessionNote(dtarnFile* job);
bool dtarnModelIsLeftOver(dtarnFile* job, ZemMdl model);

// Returns whether all models that the job has loaded come from ordinary folders. Reports a model
// that comes from a data-management workspace instead.
bool dtarnSessionIsFromFolders(dtarnFile* job);

// Returns whether the host has loaded a model from a file in this folder.
bool dtarnModelIsFrom(ZemMdl model, const std::string& directory);

// Closes a window of the host. The host needs at least one window, so an empty one is created if
// necessary.
void dtarnModelWindowDelete(int window);

// Returns whether a user is working with this host. If not, it runs on a server or for a batch of
// jobs.
bool dtarnSessionIsUsers();

// Remembers which models the user has open. The destructor erases all models that were loaded
// later. Does nothing if the host runs without a user, or if it can't list its models.
class dtarnUsersModels {
 public:
  dtarnUsersModels();
  dtarnUsersModels(const dtarnUsersModels&) = delete;
  dtarnUsersModels& operator=(const dtarnUsersModels&) = delete;
  ~dtarnUsersModels();
  bool contains(ZemMdl model) const { return models_.contains(model); }

 private:
  std::unordered_set<ZemMdl> models_;
  bool areKnown_ = false;
};

// Erases a model from the host's memory. Also erases all models that it refers to, unless `single`
// is set. Returns 0 on success, -1 after it has reported an error.
int dtarnModelClose(ZemMdl model, bool single);

// Erases the models of the last job from the host's memory or, if `all` is set, all models. Returns
// 0, or -1 if the host kept some. Erases nothing while a user works with the host.
int dtarnModelCloseAll(bool all);

// Erases all models from the host's memory, type by type. If some remain and `eraseNotDisplayed` is
// true, makes the host erase all models that aren't displayed. Returns 0 on success, -1 after it
// has reported an error.
int dtarnSessionModelsErase(bool eraseNotDisplayed);
