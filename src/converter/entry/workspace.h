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

// A workspace contains models from a data-management server, on which somebody works. Opens a
// workspace that the host knows by this name, unless it is open already. Returns the host's status.
int dtarnWorkspaceRegister(const std::string& name);

// Checks that the host has loaded a model from a folder, as requested. Some workspaces remain open
// until the host ends, and the host searches them before the folder. If the model comes from such a
// workspace, reports an error and returns false.
bool dtarnWorkspaceCheckModel(ZemMdl model);

// Switches to offline mode: from now on the host isn't told about any other data-management server.
// `alias` is the name by which it already knows the server.
void dtarnOfflineAliasSet(const char* alias);

const std::string& dtarnServerAliasGet();       // empty without a server
const std::string& dtarnAliasedWorkspaceGet();  // ALIAS:hdws:WORKSPACE; empty without one

// Returns the host's description of a conflict between the workspace and the data-management
// server, or "" if there is none.
std::string dtarnConflictDescription(ZemServerconflicts conflicts);

// Call it at the end of a job. Makes the host forget the data-management server, and restores the
// host's list of nearby file servers.
void dtarnWorkspaceClose();
