// Documents, which are files of other CAD systems in a workspace (workspaces.h). A model can be
// published, that is, written as such a document, and a document can be imported as a model.
#ifndef ZEM_DOCUMENTS_H
#define ZEM_DOCUMENTS_H

#include "host/interface/common.h"

enum ZemImportKind : int {
  ZEM_IMPORT_MODEL = 12,
  ZEM_IMPORT_CATPART = 19,
  ZEM_IMPORT_CATPRODUCT = 20,
  ZEM_IMPORT_CGR = 25,
};

enum ZemMqxbError : int32_t { ZEM_MQXB_DUMMY_CREATED = -9 };

struct ZemMqxbSource {
  char16_t name[ZEM_MDLNAME_SIZE];
  char16_t (*components)[ZEM_MDLNAME_SIZE];  // an array (ZemArraySizeGet tells its size) or null
};

// Says why the last call failed that had to do with documents of another CAD system and returned
// ZEM_TK_CHECK_LAST_ERROR. `sources` are the models that caused the failure.
struct ZemMqxbPublishingErr {
  int32_t code;            // -1 to -9
  ZemMqxbSource* sources;  // an array (ZemArraySizeGet tells its size) or null
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMqxbPublishingErrGet, (ZemMqxbPublishingErr**, error))
ZEM_FUNCTION(ZemMqxbPublishingErrFree, (ZemMqxbPublishingErr*, error))

// Writes an empty document as a placeholder for the document with the address `url`, which doesn't
// exist yet. `kind` is a ZemImportKind. `name` gets the file name of the placeholder; the buffer
// must have ZEM_PATH_SIZE characters.
ZEM_FUNCTION(ZemIntfimportToDummy, (const char16_t*, url), (int, kind), (char16_t*, name))
ZEM_FUNCTION(ZemIntf3DExportToDummy, (const char16_t*, url), (int, format), (char16_t*, name))

ZEM_FUNCTION(ZemIntfimportSourceTypeGet, (const char16_t*, url), (int, kind), (int*, type))
ZEM_FUNCTION(ZemIntfimportModelWithOptionsMdlnameCreate, (const char16_t*, url),
             (const char16_t*, profile), (int, kind), (int, type), (int, unused1),
             (const void*, unused2), (const void*, unused3), (const void*, unused4),
             (ZemMdl*, model))

#endif
