// Data management. A server stores models, a workspace is a user's own folder for models from a
// server, and a package is a file that holds a workspace.
//
// A server is known by an alias, which names places in its workspaces: "hdws://ALIAS/WORKSPACE/".
// When a server refuses an action, the reasons are given as conflicts. Their handles belong to the
// CAD program; the caller frees the text that describes them.
#ifndef ZEM_WORKSPACES_H
#define ZEM_WORKSPACES_H

#include "host/interface/common.h"

using ZemServerconflicts = struct ZemServerconflictsObject*;
using ZemServercheckoutopts = struct ZemServercheckoutoptsObject*;
using ZemServerImpexopts = struct ZemServerImpexoptsObject*;

enum ZemCheckoutDependency : int { ZEM_CHECKOUT_ALL = 0, ZEM_CHECKOUT_NONE = 2 };

// How the caller of ZemCurrentWorkspaceExport names the objects to export: the function gets a list
// of their URLs or a list of their names.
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
// Copies a model from a server into a workspace, together with models that it depends on. `options`
// says which of these are copied. When it is null, those that the model requires are copied.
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
