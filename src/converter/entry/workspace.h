// Opens the data-management workspace that contains a job's model. The job names it by one of these
// texts:
//
//   WORKSPACE:hdws:SERVER:user:NAME:passwd:PASSWORD   on a server; user and password are optional
//   PACKAGE:pws:passwd:PASSWORD                       a package on disk; the password is optional
//   WORKSPACE                                         a workspace that the host knows by this name
//
// The workspace remains open, so the next job with the same workspace can use it. Messages never
// show passwords.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

enum class dtarnWorkspaceResult {
  kReady,     // the model can be loaded; also returned if the job names no workspace
  kExported,  // the job asked only for source files, which have been exported
  kFailed,    // an error has been reported
};
dtarnWorkspaceResult dtarnWorkspaceOpen(dtarnFile* job);

// Opens a workspace that the host knows by name, unless it is open already. Returns the host's
// status.
int dtarnWorkspaceRegister(const std::string& name);

// Checks that a model that was requested from a folder doesn't come from a workspace. Some
// workspaces remain open until the host ends, and the host searches them first. Returns false after
// it has reported such a model.
bool dtarnWorkspaceCheckModel(ZemMdl model);

// Switches to offline mode: from now on no server is registered, and the host already knows it as
// `alias`.
void dtarnOfflineAliasSet(const char* alias);

const std::string& dtarnServerAliasGet();       // empty without a server
const std::string& dtarnAliasedWorkspaceGet();  // ALIAS:hdws:WORKSPACE; empty without one

// Returns the data management's description of a conflict, or "" if there is none.
std::string dtarnConflictDescription(ZemServerconflicts conflicts);

// Called at the end of a job. Unregisters the server and restores the host's setting of replica
// sites.
void dtarnWorkspaceClose();
