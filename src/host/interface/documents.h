// Documents of other CAD systems in a workspace. Models are published as such documents, and
// documents are imported as models.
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

// Details of the last failure, for a function that returned ZEM_TK_CHECK_LAST_ERROR.
struct ZemMqxbPublishingErr {
  int32_t code;            // -1 to -9
  ZemMqxbSource* sources;  // an array (ZemArraySizeGet tells its size) or null
};

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemMqxbPublishingErrGet, (ZemMqxbPublishingErr**, error))
ZEM_FUNCTION(ZemMqxbPublishingErrFree, (ZemMqxbPublishingErr*, error))

// Writes an empty document as a placeholder for one that is made later, and gives its name. The
// buffer `name` has ZEM_PATH_SIZE characters.
ZEM_FUNCTION(ZemIntfimportToDummy, (const char16_t*, url), (int, kind), (char16_t*, name))
ZEM_FUNCTION(ZemIntf3DExportToDummy, (const char16_t*, url), (int, format), (char16_t*, name))

ZEM_FUNCTION(ZemIntfimportSourceTypeGet, (const char16_t*, url), (int, kind), (int*, type))
ZEM_FUNCTION(ZemIntfimportModelWithOptionsMdlnameCreate, (const char16_t*, url),
             (const char16_t*, profile), (int, kind), (int, type), (int, unused1),
             (const void*, unused2), (const void*, unused3), (const void*, unused4),
             (ZemMdl*, model))

#endif
