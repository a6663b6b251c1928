// The data-management workspace that holds a job's model. The job names it by a text:
//
//   WORKSPACE:hdws:SERVER:user:NAME:passwd:PASSWORD   on a server; the last two parts may be missing
//   PACKAGE:pws:passwd:PASSWORD                       a package on disk; likewise
//   WORKSPACE                                         known to the host
//
// A workspace stays open for the next job that names it. No message shows a password.
#pragma once

#include <string>

#include "host/interface/zem.h"

struct dtarnFile;

enum class dtarnWorkspaceResult {
  kReady,     // also without a workspace: the model can be loaded
  kExported,  // the job wanted the source files alone, and has them
  kFailed,    // reported
};
dtarnWorkspaceResult dtarnWorkspaceOpen(dtarnFile* job);

// Opens one that the host knows by name, unless it is open. The host's status.
int dtarnWorkspaceRegister(const std::string& name);

// For models that were asked for in a folder: some workspaces stay open until the host ends, and it
// looks there first. False, reported, when it has taken `model` from one.
bool dtarnWorkspaceCheckModel(ZemMdl model);

// From now on no server is registered: it is known to the host as `alias`.
void dtarnOfflineAliasSet(const char* alias);

const std::string& dtarnServerAliasGet();       // "" without a server
const std::string& dtarnAliasedWorkspaceGet();  // ALIAS:hdws:WORKSPACE; "" without one

// Why the data management refused; "" when it doesn't say.
std::string dtarnConflictDescription(ZemServerconflicts conflicts);

// At the end of a job: a registered server is unregistered, and the host has its replica sites back.
void dtarnWorkspaceClose();
