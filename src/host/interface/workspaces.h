// Data management: servers, workspaces, and packages that hold a workspace.
//
// A server is known by an alias, which names places in its workspaces: "hdws://ALIAS/WORKSPACE/".
// Handles of conflicts belong to the host; the caller frees the text that describes a conflict.
#ifndef ZEM_WORKSPACES_H
#define ZEM_WORKSPACES_H

#include "host/interface/common.h"

using ZemServerconflicts = struct ZemServerconflictsObject*;
using ZemServercheckoutopts = struct ZemServercheckoutoptsObject*;
using ZemServerImpexopts = struct ZemServerImpexoptsObject*;

enum ZemCheckoutDependency : int { ZEM_CHECKOUT_ALL = 0, ZEM_CHECKOUT_NONE = 2 };

// What ZemCurrentWorkspaceExport takes.
enum ZemWorkspaceExport : int {
  ZEM_EXPORT_URLS = 0,   // an array of wide texts
  ZEM_EXPORT_NAMES = 2,  // an array of ZemMdlnameRecord
};

struct ZemMdlnameRecord {
  char16_t name[ZEM_MDLNAME_SIZE];  // without extension
  int32_t type;
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemBrowserAuthenticate, (const char16_t*, user), (const char16_t*, password))
ZEM_FUNCTION(ZemServerRegister, (const char16_t*, alias), (const char16_t*, server),
             (const char16_t*, workspace), (char16_t**, url))
ZEM_FUNCTION(ZemServerActivate, (const char16_t*, alias))
ZEM_FUNCTION(ZemServerUnregister, (const char16_t*, alias))
ZEM_FUNCTION(ZemWorkspaceRegister, (const char16_t*, name))
ZEM_FUNCTION(ZemServerModelNameToAliasedURL, (const char16_t*, alias), (const char16_t*, fileName),
             (char16_t**, url))

ZEM_FUNCTION(ZemServercheckoutoptsAlloc, (ZemServercheckoutopts*, options))
ZEM_FUNCTION(ZemServercheckoutoptsDependencySet, (ZemServercheckoutopts, options),
             (int, dependency))
ZEM_FUNCTION(ZemServercheckoutoptsFree, (ZemServercheckoutopts, options))
// With null as `options` the host decides which dependencies are checked out, too: those that the
// model requires.
ZEM_FUNCTION(ZemServerObjectsCheckout, (const void*, unused1), (const char16_t*, url),
             (int, unused2), (ZemServercheckoutopts, options), (char16_t**, checkedOut),
             (ZemServerconflicts*, conflicts))
ZEM_FUNCTION(ZemServerObjectsCheckin, (const void*, unused1), (const void*, unused2),
             (ZemServerconflicts*, conflicts))
ZEM_FUNCTION(ZemServerMultiobjectsUndocheckout, (const void*, unused),
             (ZemServerconflicts*, conflicts))
ZEM_FUNCTION(ZemServerconflictsDescriptionGet, (ZemServerconflicts, conflicts),
             (char16_t**, description))

ZEM_FUNCTION(ZemServerImpexoptsAlloc, (ZemServerImpexopts*, options))
ZEM_FUNCTION(ZemServerImpexoptsSyncflagsSet, (ZemServerImpexopts, options), (int, flag1),
             (int, flag2), (int, flag3))
ZEM_FUNCTION(ZemServerImpexoptsPasswordSet, (ZemServerImpexopts, options),
             (const char16_t*, password))
ZEM_FUNCTION(ZemServerWorkspaceImport, (const char16_t*, package), (ZemServerImpexopts, options),
             (int, unused), (ZemServerconflicts*, conflicts))
ZEM_FUNCTION(ZemCurrentWorkspaceExport, (int, kind), (void*, objects), (const char16_t*, directory))

#endif
